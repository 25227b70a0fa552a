export type FormDraftKind =
  | 'readiness'
  | 'execution'
  | 'execution-correction'
  | 'coach-reply'
  | 'assigned-exercise'
  | 'session-diary'
  | 'competition-result'

/** Identifies a draft by its owner and its form. A draft is found only if all parts are equal. */
export interface FormDraftScope {
  apiBaseUrl: string
  ownerUserId: string
  athleteId: string
  kind: FormDraftKind
  /**
   * The date of the record that the form edits. Empty for a competition result, because the date depends on
   * the competition that the coach selects in the form.
   */
  day: string
  assignedPlanId?: string
  /** The id of the execution result for a coach's response or correction, and "day-comment" for a comment. */
  sessionId?: string
  blockId?: string
  exerciseId?: string
}

/** Maps the name of each control to its text, or to true or false for a checkbox. */
export type FormDraftFields = Record<string, string | boolean>

export interface UnsavedFormInput {
  fields: FormDraftFields
  /** The version of the record that the form showed when the user began to type. */
  version: string | null
}
