/*
 * Lists the values that a session diary accepts. Parsing a stored diary fails on a value outside
 * these lists, while creating one drops the value or uses a default. The types only check that
 * each entry belongs to its union, not that the whole union is listed.
 */
import type {
  DiaryBlocker,
  DiaryBodyArea,
  DiaryCompletion,
  DiaryRestrictionChange,
  DiaryRestrictionImpact,
  DiarySide,
  DiarySuccessAspect,
} from '../../types/diary'

/** The order of each list is the order of the values in a written diary. */

export const COMPLETION_VALUES: readonly DiaryCompletion[] = ['completed', 'modified', 'partial', 'missed']

export const ATHLETE_SESSION_DIARY_SUCCESS_ASPECTS: readonly DiarySuccessAspect[] = [
  'coach_task',
  'movement_quality',
  'strength_block',
  'working_pace',
]

/**
 * 'none' stands for an empty list and is removed as soon as another known blocker is present.
 */
export const ATHLETE_SESSION_DIARY_BLOCKERS: readonly DiaryBlocker[] = [
  'none',
  'fatigue',
  'pain_or_restriction',
  'time_or_conditions',
  'unclear_task',
]

export const ATHLETE_SESSION_DIARY_BODY_AREAS: readonly DiaryBodyArea[] = [
  'ankle_or_foot',
  'knee',
  'hip',
  'back',
  'shoulder',
  'elbow_or_wrist',
  'neck_or_head',
  'other',
]

export const ATHLETE_SESSION_DIARY_SIDES: readonly DiarySide[] = ['unspecified', 'left', 'right', 'both']

export const ATHLETE_SESSION_DIARY_RESTRICTION_CHANGES: readonly DiaryRestrictionChange[] = [
  'appeared',
  'unchanged',
  'improved',
  'worsened',
]

export const ATHLETE_SESSION_DIARY_RESTRICTION_IMPACTS: readonly DiaryRestrictionImpact[] = [
  'reduced_selected_work',
  'reduced_session',
  'avoided_contact_or_support',
  'stopped_session',
]
