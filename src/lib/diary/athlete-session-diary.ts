/*
 * Creates, stores, parses and compares the diary that an athlete writes about a session, which is
 * kept as marked text in the notes of block reports. Unchecked input goes through
 * createAthleteSessionDiary, which repairs it, while parseAthleteSessionDiary first refuses any
 * stored record with an invalid value. Writing, parsing and acknowledging all end in
 * createAthleteSessionDiary, so lists have one order and equal diaries get equal texts. The
 * functions never change a diary in place: a caller that acknowledges a response has to store the
 * returned diary.
 */
import type { AthleteDiaryRestriction, AthleteSessionDiary, DiaryBlocker } from '../../types/diary'
import { isOneOf, isRecord } from '../guards'
import { isReportedIsoTimestamp } from '../reported-time'
import {
  ATHLETE_SESSION_DIARY_BLOCKERS,
  ATHLETE_SESSION_DIARY_BODY_AREAS,
  ATHLETE_SESSION_DIARY_RESTRICTION_CHANGES,
  ATHLETE_SESSION_DIARY_RESTRICTION_IMPACTS,
  ATHLETE_SESSION_DIARY_SIDES,
  ATHLETE_SESSION_DIARY_SUCCESS_ASPECTS,
  COMPLETION_VALUES,
} from './athlete-session-diary-values'
import { isReferenceId, normalizeFreeText, readMarkedRecord, serializeMarkedRecord } from './marked-notes'

/**
 * Stored diaries are found by this exact text. The version is also part of the record, and a diary
 * is only read if both match.
 */
export const ATHLETE_SESSION_DIARY_PREFIX = 'KALDRIN_SESSION_DIARY_V1:'
export const ATHLETE_SESSION_DIARY_SCHEMA_VERSION = 1

/**
 * Applies to both directions: a new diary is cut to this number, and a stored one with more is
 * rejected.
 */
const MAX_ACKNOWLEDGED_RESPONSES = 50
const MAX_SESSION_MINUTES = 1440

/** Unchecked input from a form, a draft or an older record. Invalid values become null or a default. */
export interface AthleteSessionDiaryInput {
  completion?: unknown
  actualDurationMinutes?: unknown
  actualStartedAt?: unknown
  scheduleChanged?: unknown
  actualRpe?: unknown
  successfulAspects?: readonly unknown[]
  blockers?: readonly unknown[]
  restriction?: unknown
  comment?: string
  acknowledgedCoachResponseIds?: readonly string[]
}

export function createAthleteSessionDiary(input: AthleteSessionDiaryInput): AthleteSessionDiary {
  // Normalized first because the restriction depends on the result: it is kept only if pain is
  // among the known blockers.
  const blockers = normalizeBlockers(input.blockers ?? [])
  return {
    recordType: 'athlete_session_diary',
    schemaVersion: ATHLETE_SESSION_DIARY_SCHEMA_VERSION,
    completion: isOneOf(COMPLETION_VALUES, input.completion) ? input.completion : 'partial',
    actualDurationMinutes: isSessionDuration(input.actualDurationMinutes)
      ? input.actualDurationMinutes
      : null,
    actualStartedAt: isReportedIsoTimestamp(input.actualStartedAt) ? input.actualStartedAt : null,
    scheduleChanged: typeof input.scheduleChanged === 'boolean' ? input.scheduleChanged : null,
    actualRpe: isRpe(input.actualRpe) ? input.actualRpe : null,
    successfulAspects: filterKnown(ATHLETE_SESSION_DIARY_SUCCESS_ASPECTS, input.successfulAspects ?? []),
    blockers,
    restriction: hasRestriction(blockers) ? normalizeRestriction(input.restriction) : null,
    comment: normalizeFreeText(input.comment),
    sourceAuthority: 'athlete_reported',
    sourceType: 'manual',
    coachDecisionRequired: true,
    noAutoApply: true,
    acknowledgedCoachResponseIds: normalizeResponseIds(input.acknowledgedCoachResponseIds ?? []),
  }
}

/**
 * Returns the text that is stored in the notes. Equal diaries have equal texts: drafts and reports are
 * compared by them.
 */
export function serializeAthleteSessionDiary(diary: AthleteSessionDiaryInput): string {
  return serializeMarkedRecord(ATHLETE_SESSION_DIARY_PREFIX, createAthleteSessionDiary(diary))
}

/**
 * Parses the session diary in the notes of a report. Returns null for plain notes, and for an invalid diary,
 * which then counts as plain notes.
 */
export function parseAthleteSessionDiary(notes: unknown): AthleteSessionDiary | null {
  const record = readMarkedRecord(ATHLETE_SESSION_DIARY_PREFIX, notes)
  // A record of another version is not converted but treated as plain notes.
  if (!record || !isDiaryOfThisVersion(record)) return null

  // The default only replaces a missing list. A stored null is not a list and makes the diary
  // invalid.
  const { successfulAspects, blockers, comment, acknowledgedCoachResponseIds = [] } = record
  const { completion, actualDurationMinutes, actualStartedAt, scheduleChanged, actualRpe, restriction } =
    record
  if (!isListOf(ATHLETE_SESSION_DIARY_SUCCESS_ASPECTS, successfulAspects)) return null
  if (!isListOf(ATHLETE_SESSION_DIARY_BLOCKERS, blockers)) return null
  if (typeof comment !== 'string' || !isResponseIdList(acknowledgedCoachResponseIds)) return null

  // These checks have to come before createAthleteSessionDiary, which would silently turn an
  // unknown completion into 'partial' or an RPE of 11 into null. `== null` also accepts a missing
  // key, whereas RPE has to be present, if only as null.
  const readable =
    isOneOf(COMPLETION_VALUES, completion) &&
    (actualDurationMinutes == null || isSessionDuration(actualDurationMinutes)) &&
    (actualStartedAt == null || isReportedIsoTimestamp(actualStartedAt)) &&
    (scheduleChanged == null || typeof scheduleChanged === 'boolean') &&
    (actualRpe === null || isRpe(actualRpe)) &&
    isRestriction(restriction, blockers)
  if (!readable) return null

  // Creating the diary anew drops unknown keys, sorts the lists and removes duplicates, so
  // ['none', 'fatigue', 'fatigue'] becomes ['fatigue'].
  return createAthleteSessionDiary({
    completion,
    actualDurationMinutes,
    actualStartedAt,
    scheduleChanged,
    actualRpe,
    successfulAspects,
    blockers,
    restriction,
    comment,
    acknowledgedCoachResponseIds,
  })
}

/**
 * True if two notes say the same, apart from acknowledgements of coach responses. An acknowledgement is
 * stored in only one block report of a session and must not make the reports differ.
 */
export function isSameSessionNote(first: string, second: string): boolean {
  // Identical texts need no parsing. Otherwise both are rewritten without acknowledgements, and
  // plain notes are compared unchanged.
  return first === second || withoutAcknowledgements(first) === withoutAcknowledgements(second)
}

export function getAthleteSessionDiaryComment(notes: string | null | undefined): string {
  // `??` keeps the empty comment of a valid diary. With `||`, the stored text with its marker
  // would be returned instead.
  return parseAthleteSessionDiary(notes)?.comment ?? notes?.trim() ?? ''
}

export type DiaryReviewReason =
  'missed_session' | 'modified_session' | 'pain_or_restriction' | 'fatigue' | 'very_high_actual_rpe'

/**
 * Returns the reasons why a coach has to respond to this diary. An empty list means that no response is
 * needed.
 */
export function getAthleteSessionDiaryManualReviewReasons(diary: AthleteSessionDiary): DiaryReviewReason[] {
  // The reasons are independent and can add up: a changed session with pain, fatigue and an RPE of
  // 9 gives four, in the order of these checks.
  const reasons: DiaryReviewReason[] = []
  if (diary.completion === 'missed') reasons.push('missed_session')
  if (diary.completion === 'modified') reasons.push('modified_session')
  if (diary.blockers.includes('pain_or_restriction')) reasons.push('pain_or_restriction')
  if (diary.blockers.includes('fatigue')) reasons.push('fatigue')
  if (diary.actualRpe !== null && diary.actualRpe >= 9) reasons.push('very_high_actual_rpe')
  return reasons
}

export function acknowledgeCoachResponse(
  diary: AthleteSessionDiary,
  coachResponseId: string,
): AthleteSessionDiary {
  return addAcknowledgedCoachResponses(diary, [coachResponseId])
}

/**
 * Adds acknowledgements of coach responses. Existing ones stay, because an acknowledgement can't be
 * withdrawn.
 */
export function addAcknowledgedCoachResponses(
  diary: AthleteSessionDiary,
  coachResponseIds: readonly string[],
): AthleteSessionDiary {
  // Existing ids come first because the list is cut at its end. In a full diary, new ids are
  // therefore dropped and old ones stay.
  return createAthleteSessionDiary({
    ...diary,
    acknowledgedCoachResponseIds: [...diary.acknowledgedCoachResponseIds, ...coachResponseIds],
  })
}

export function hasAcknowledgedCoachResponse(diary: AthleteSessionDiary, coachResponseId: string): boolean {
  return diary.acknowledgedCoachResponseIds.includes(coachResponseId)
}

export function getAthleteMessagePlanContextLabel(dayLabel: string | null | undefined): string {
  // A blank label counts as missing, because trimming leaves nothing of it and `||` then picks the
  // fallback.
  return dayLabel?.trim() || 'Назначенная тренировка'
}

function withoutAcknowledgements(notes: string): string {
  const diary = parseAthleteSessionDiary(notes)
  return diary ? serializeAthleteSessionDiary({ ...diary, acknowledgedCoachResponseIds: [] }) : notes
}

function normalizeBlockers(values: readonly unknown[]): DiaryBlocker[] {
  // 'none' is removed and only put back if nothing else is left. The list is thus never empty, and
  // 'none' never stands next to another blocker.
  const blockers = filterKnown(ATHLETE_SESSION_DIARY_BLOCKERS, values).filter(blocker => blocker !== 'none')
  return blockers.length > 0 ? blockers : ['none']
}

function normalizeRestriction(value: unknown): AthleteDiaryRestriction {
  // Each field falls back on its own, so a valid body area survives an invalid side. Input that is
  // no record gives the defaults of all four fields.
  const { bodyArea, side, change, impact } = isRecord(value) ? value : {}
  return {
    bodyArea: isOneOf(ATHLETE_SESSION_DIARY_BODY_AREAS, bodyArea) ? bodyArea : 'other',
    side: isOneOf(ATHLETE_SESSION_DIARY_SIDES, side) ? side : 'unspecified',
    change: isOneOf(ATHLETE_SESSION_DIARY_RESTRICTION_CHANGES, change) ? change : 'unchanged',
    impact: isOneOf(ATHLETE_SESSION_DIARY_RESTRICTION_IMPACTS, impact) ? impact : 'reduced_selected_work',
  }
}

function normalizeResponseIds(values: readonly string[]): string[] {
  // Trimming comes before the check and the removal of duplicates, so ' a ' and 'a' become one id.
  // The set keeps the order in which ids first appear, which decides what the limit cuts off.
  const ids = values.map(value => value.trim()).filter(isReferenceId)
  return [...new Set(ids)].slice(0, MAX_ACKNOWLEDGED_RESPONSES)
}

/** Returns the known values that `values` contains, in the order of `known`. */
function filterKnown<Value extends string>(known: readonly Value[], values: readonly unknown[]): Value[] {
  // Filtering `known` instead of `values` sorts the result and removes duplicates in one step:
  // ['working_pace', 'coach_task'] becomes ['coach_task', 'working_pace']. Equal texts for equal
  // diaries depend on this.
  return known.filter(value => values.includes(value))
}

function isDiaryOfThisVersion(record: Record<string, unknown>): boolean {
  // createAthleteSessionDiary writes these constants into each diary, so a record that lacks one
  // or has another value is refused. The comparison is strict: a version of '1' as text fails.
  return (
    record.recordType === 'athlete_session_diary' &&
    record.schemaVersion === ATHLETE_SESSION_DIARY_SCHEMA_VERSION &&
    record.sourceAuthority === 'athlete_reported' &&
    record.sourceType === 'manual' &&
    record.coachDecisionRequired === true &&
    record.noAutoApply === true
  )
}

function isRestriction(value: unknown, blockers: readonly DiaryBlocker[]): boolean {
  // Pain and restriction have to agree: with the pain blocker all four fields must be valid,
  // without it the value must be null. A missing key is undefined and is refused.
  return hasRestriction(blockers) ? isDiaryRestriction(value) : value === null
}

/**
 * Unlike normalizeRestriction, this fills in no defaults: one missing or unknown field makes the
 * restriction invalid.
 */
export function isDiaryRestriction(value: unknown): value is AthleteDiaryRestriction {
  return (
    isRecord(value) &&
    isOneOf(ATHLETE_SESSION_DIARY_BODY_AREAS, value.bodyArea) &&
    isOneOf(ATHLETE_SESSION_DIARY_SIDES, value.side) &&
    isOneOf(ATHLETE_SESSION_DIARY_RESTRICTION_CHANGES, value.change) &&
    isOneOf(ATHLETE_SESSION_DIARY_RESTRICTION_IMPACTS, value.impact)
  )
}

function hasRestriction(blockers: readonly DiaryBlocker[]): boolean {
  return blockers.includes('pain_or_restriction')
}

function isResponseIdList(value: unknown): value is string[] {
  return Array.isArray(value) && value.length <= MAX_ACKNOWLEDGED_RESPONSES && value.every(isReferenceId)
}

function isListOf<Value extends string>(known: readonly Value[], value: unknown): value is Value[] {
  // Order and duplicates are not checked, and an empty list passes, since
  // createAthleteSessionDiary tidies the list afterwards.
  return Array.isArray(value) && value.every(item => isOneOf(known, item))
}

export function isSessionDuration(value: unknown): value is number {
  // Fractions such as 42.5 are valid, but 0 is not. NaN fails both comparisons. The division of
  // minutes among block reports uses the same check.
  return typeof value === 'number' && value > 0 && value <= MAX_SESSION_MINUTES
}

function isRpe(value: unknown): value is number {
  return typeof value === 'number' && Number.isInteger(value) && value >= 1 && value <= 10
}
