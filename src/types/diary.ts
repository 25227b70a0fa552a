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
 * An athlete's report of a whole training session. It is stored as text in the `notes` of every block report
 * of the session, with the keys in the order given here.
 */
export interface AthleteSessionDiary {
  recordType: 'athlete_session_diary'
  schemaVersion: 1
  completion: DiaryCompletion
  actualDurationMinutes: number | null
  /** The time exactly as the athlete reported it, without conversion. */
  actualStartedAt: string | null
  /** Null if the athlete did not answer. */
  scheduleChanged: boolean | null
  actualRpe: number | null
  successfulAspects: DiarySuccessAspect[]
  /** Never empty. "none" is never combined with other values. */
  blockers: DiaryBlocker[]
  /** Set if, and only if, `blockers` contains "pain_or_restriction". */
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

/** A coach's response to an athlete's report. It is stored as text in the `notes` of a coach diary entry. */
export interface CoachDiaryResponse {
  recordType: 'coach_diary_response'
  schemaVersion: 1
  /** The id of the block report to which the coach responds. */
  sourceExecutionResultId: string
  decision: CoachDiaryResponseDecision
  message: string
  sourceAuthority: 'coach_entered'
  requiresAcknowledgement: true
  noAutoApply: true
  /**
   * The restriction that the report contained when the coach read it, or null if there was none. Missing in
   * responses from older app versions.
   */
  readRestriction?: AthleteDiaryRestriction | null
}
