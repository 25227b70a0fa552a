export type PushPhase = 'off' | 'unsupported' | 'unavailable' | 'enabling' | 'enabled' | 'denied' | 'error'

export interface PushState {
  readonly phase: PushPhase
  /** What the user reads about it. */
  readonly message: string
}

/** Where a notification leads. */
export interface PushTarget {
  athleteId: string
  assignedPlanId: string
  entryDate: string | null
  /** The prescription change, the coach's answer or the report that it tells of. */
  sourceId: string | null
  /** "assignment_changed" for a prescription change. */
  kind: string
}
