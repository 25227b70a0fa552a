export type FormDraftKind =
  | 'readiness'
  | 'execution'
  | 'execution-correction'
  | 'coach-reply'
  | 'assigned-exercise'
  | 'session-diary'
  | 'competition-result'

/** Whose input a draft is and what it is about: every part of it must match to find the draft again. */
export interface FormDraftScope {
  apiBaseUrl: string
  ownerUserId: string
  athleteId: string
  kind: FormDraftKind
  /** Empty for the result of a start: the coach chooses the start in the form itself. */
  day: string
  assignedPlanId?: string
  /** A coach's reply or correction names the execution result here; a comment is the "day-comment". */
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
