export type DiaryCompletion = 'completed' | 'modified' | 'partial' | 'missed'

export type DiarySuccessAspect = 'coach_task' | 'movement_quality' | 'strength_block' | 'working_pace'

export type DiaryBlocker = 'none' | 'fatigue' | 'pain_or_restriction' | 'time_or_conditions' | 'unclear_task'

export type DiaryBodyArea =
  'ankle_or_foot' | 'knee' | 'hip' | 'back' | 'shoulder' | 'elbow_or_wrist' | 'neck_or_head' | 'other'

export type DiarySide = 'unspecified' | 'left' | 'right' | 'both'

export type DiaryRestrictionChange = 'appeared' | 'unchanged' | 'improved' | 'worsened'

export type DiaryRestrictionImpact =
  'reduced_selected_work' | 'reduced_session' | 'avoided_contact_or_support' | 'stopped_session'

export interface AthleteDiaryRestriction {
  bodyArea: DiaryBodyArea
  side: DiarySide
  change: DiaryRestrictionChange
  impact: DiaryRestrictionImpact
}

/**
 * How a whole session went, as the athlete tells it. It travels as marked text in the notes of every
 * block report of the session; the order of the keys is the order of that text.
 */
export interface AthleteSessionDiary {
  recordType: 'athlete_session_diary'
  schemaVersion: 1
  completion: DiaryCompletion
  actualDurationMinutes: number | null
  /** A reported timestamp, kept exactly as it was written. */
  actualStartedAt: string | null
  /** Null when the athlete did not say. */
  scheduleChanged: boolean | null
  actualRpe: number | null
  successfulAspects: DiarySuccessAspect[]
  /** Never empty; "none" only stands alone. */
  blockers: DiaryBlocker[]
  /** Present exactly when the blockers name pain or a restriction. */
  restriction: AthleteDiaryRestriction | null
  comment: string
  sourceAuthority: 'athlete_reported'
  sourceType: 'manual'
  coachDecisionRequired: true
  noAutoApply: true
  /** Ids of the coach's diary entries whose response the athlete acknowledged, at most 50. */
  acknowledgedCoachResponseIds: string[]
}

export type CoachDiaryResponseDecision =
  'no_change' | 'adjust_next_session' | 'stop_contact_work' | 'discuss_in_person'

/** A coach's answer to a session diary, carried as marked text in the notes of a coach diary entry. */
export interface CoachDiaryResponse {
  recordType: 'coach_diary_response'
  schemaVersion: 1
  /** The block report that the response answers. */
  sourceExecutionResultId: string
  decision: CoachDiaryResponseDecision
  message: string
  sourceAuthority: 'coach_entered'
  requiresAcknowledgement: true
  noAutoApply: true
  /**
   * What the coach had read in the report, null when it told of no restriction. An answer of an older version does not
   * say.
   */
  readRestriction?: AthleteDiaryRestriction | null
}
