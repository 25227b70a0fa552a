/**
 * A contact stop is a coach response that forbids contact training. This file finds the contact stops that
 * apply to the athlete, and the latest coach entry.
 */
import type { AthleteSessionDiary, CoachDiaryResponse } from '../../types/diary'
import type { HasSnapshot } from '../../types/snapshot'
import type { CoachDiaryEntry, ExecutionResult } from '../../types/training'
import { compareText } from '../compare-text'
import { addDays, countDaysBetween, todayValue } from '../dates'
import { getNewestDiary } from '../training/report/session-notes'
import {
  compareNewestFirst,
  getCoachDiaryEntriesForAthleteDate,
  getExecutionResultForBlock,
} from '../training/training-records'
import { parseCoachDiaryResponse } from './coach-diary-response'
import {
  type AthleteCoachMessageItem,
  getAthleteCoachMessageItems,
  type MessagesState,
  toMessageItem,
} from './coach-messages'
import { isContactStop, isRestrictionReadByCoach } from './reported-restriction'

/** An unacknowledged contact stop ends after a week: by then, the athlete has been told in person. */
const UNACKNOWLEDGED_STOP_DAYS = 7
/**
 * An acknowledged contact stop counts for two days, because a stop from yesterday is about today's training.
 */
const ACKNOWLEDGED_STOP_DAYS = 2

/**
 * Returns the contact stops that the signed-in athlete still has to acknowledge, newest first. Leaves out a
 * contact stop until the athlete's report to which it responds is loaded, because the report contains the
 * acknowledgement.
 */
export function getUnacknowledgedContactStops(
  state: MessagesState,
  today = todayValue(),
): AthleteCoachMessageItem[] {
  return getActiveContactStops(state, today).filter(
    ({ entry, unread }) => unread && findReports(state, entry).length > 0,
  )
}

/** Returns the contact stops that apply to the signed-in athlete today, acknowledged or not. */
export function getActiveContactStops(state: MessagesState, today = todayValue()): AthleteCoachMessageItem[] {
  return filterActiveStops(state, getAthleteCoachMessageItems(state), today)
}

/** Like `getActiveContactStops`, but returns the contact stops of any athlete, for a coach. */
export function getActiveContactStopsOfAthlete(
  state: Omit<MessagesState, 'session'>,
  athleteId: string,
  today = todayValue(),
): AthleteCoachMessageItem[] {
  // Skips old entries before parsing the others, because a coach has thousands of entries.
  const items = state.data.coachDiaryEntries
    .filter(entry => entry.athleteId === athleteId && getAgeInDays(entry, today) < UNACKNOWLEDGED_STOP_DAYS)
    .sort(compareNewestFirst)
    .map(entry => toMessageItem(state, entry))
  return filterActiveStops(state, items, today)
}

/** Returns the active contact stops among the messages to one athlete. */
function filterActiveStops(
  state: HasSnapshot,
  items: readonly AthleteCoachMessageItem[],
  today: string,
): AthleteCoachMessageItem[] {
  return items.filter(stop => {
    const { entry, response, unread } = stop
    if (!isContactStop(response)) return false
    const isOver = getAgeInDays(entry, today) >= (unread ? UNACKNOWLEDGED_STOP_DAYS : ACKNOWLEDGED_STOP_DAYS)
    return !isOver && !isSuperseded(stop, getNewestDiary(findReports(state, entry)), items)
  })
}

function getAgeInDays(entry: CoachDiaryEntry, today: string): number {
  return countDaysBetween(getWritingDate(entry) ?? entry.entryDate, today) ?? 0
}

function findReports(state: HasSnapshot, entry: CoachDiaryEntry): ExecutionResult[] {
  return entry.assignedBlockIds
    .map(id => getExecutionResultForBlock(state, entry.assignedPlanId, id))
    .filter(report => report !== null)
}

/**
 * True if the athlete has changed the reported pain since this contact stop, and a coach has responded to the
 * changed report. A later response to the unchanged report doesn't end the stop, because its coach may not
 * have known about the stop.
 */
function isSuperseded(
  { entry, response }: AthleteCoachMessageItem,
  diary: AthleteSessionDiary | null,
  items: readonly AthleteCoachMessageItem[],
): boolean {
  if (!diary || !response || isRestrictionReadByCoach(response, diary) !== false) return false
  return items.some(
    other =>
      other.response !== null &&
      other.entry.assignedPlanId === entry.assignedPlanId &&
      other.entry.assignedBlockIds.some(id => entry.assignedBlockIds.includes(id)) &&
      compareText(other.entry.updatedAt, entry.updatedAt) > 0 &&
      isRestrictionReadByCoach(other.response, diary) === true,
  )
}

/** The latest coach entry that matters to the athlete today. */
export interface LatestCoachEntry {
  entry: CoachDiaryEntry
  /** Null for a plain comment. */
  response: CoachDiaryResponse | null
  /** True if the entry was written yesterday: a "tomorrow" in its text means today. */
  isOfYesterday: boolean
}

/**
 * Returns the newest coach entry about today. If there is none, returns the newest about yesterday, because
 * it may be about today's training.
 */
export function getLatestCoachEntry(
  state: MessagesState,
  athleteId: string,
  today = todayValue(),
): LatestCoachEntry | null {
  const [ofToday] = getCoachDiaryEntriesForAthleteDate(state, athleteId, today)
  const entry = ofToday ?? getCoachDiaryEntriesForAthleteDate(state, athleteId, addDays(today, -1))[0]
  if (!entry) return null
  return {
    entry,
    response: parseCoachDiaryResponse(entry.notes),
    isOfYesterday: !ofToday && getWritingDate(entry) !== today,
  }
}

function getWritingDate({ updatedAt }: CoachDiaryEntry): string | null {
  const writtenAt = new Date(updatedAt)
  return Number.isNaN(writtenAt.getTime()) ? null : todayValue(writtenAt)
}
