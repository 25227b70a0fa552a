export type PushPhase = 'off' | 'unsupported' | 'unavailable' | 'enabling' | 'enabled' | 'denied' | 'error'

export interface PushState {
  readonly phase: PushPhase
  /** The text that the user sees. */
  readonly message: string
}

/** The record that a notification opens. */
export interface PushTarget {
  athleteId: string
  assignedPlanId: string
  entryDate: string | null
  /** The id of the prescription change, coach response or report that caused the notification. */
  sourceId: string | null
  /** "assignment_changed", "coach_response" or "execution_report". */
  kind: string
}
