export type FormDraftKind = 'readiness' | 'execution' | 'coach-reply' | 'assigned-exercise' | 'session-diary'

/** Whose input a draft is and what it is about: every part of it must match to find the draft again. */
export interface FormDraftScope {
  apiBaseUrl: string
  ownerUserId: string
  athleteId: string
  kind: FormDraftKind
  day: string
  assignedPlanId?: string
  /** A coach's reply names the answered execution result here, or "day-comment". */
  sessionId?: string
  blockId?: string
  exerciseId?: string
}

/** From the name of a control to its text, or to whether its box is ticked. */
export type FormDraftFields = Record<string, string | boolean>

/** What somebody has changed in a form and not sent. */
export interface TypedForm {
  fields: FormDraftFields
  /** Of the record that the form was about when they began to fill it in. */
  version: string | null
}
