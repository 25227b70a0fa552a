import type { AthleteSessionDiary, CoachDiaryResponse } from '../../types/diary'
import type { HasSnapshot } from '../../types/snapshot'
import type { CoachDiaryEntry, ExecutionResult } from '../../types/training'
import { compareText } from '../compare-text'
import { addDays, countDaysBetween, todayValue } from '../dates'
import { getNewestDiary } from '../training/report/session-notes'
import { getCoachDiaryEntriesForAthleteDate, getExecutionResultForBlock } from '../training/training-records'
import { parseCoachDiaryResponse } from './coach-diary-response'
import {
  type AthleteCoachMessageItem,
  getAthleteCoachMessageItems,
  type MessagesState,
} from './coach-messages'
import { hasReadReport, isContactStop } from './read-pain'

/** Whoever has not read it by then has been told in the hall. */
const UNREAD_STOP_DAYS = 7
/** That of yesterday is for the training of today. */
const STOP_DAYS = 2

/**
 * Where the signed-in athlete was told to stop contact work and has not confirmed it, newest first. Whether he has stands
 * in the report that was answered: nothing is asked of him before this phone has read that.
 */
export function getStandingStops(state: MessagesState, today = todayValue()): AthleteCoachMessageItem[] {
  return listStops(state, today).filter(({ entry, unread }) => unread && findReports(state, entry).length > 0)
}

/** The stops that speak against the plan of today, confirmed or not: they were not taken back. */
export function listStops(state: MessagesState, today = todayValue()): AthleteCoachMessageItem[] {
  const items = getAthleteCoachMessageItems(state)
  return items.filter(stop => {
    const { entry, response, unread } = stop
    if (!isContactStop(response)) return false
    const age = countDaysBetween(findDayOfWriting(entry) ?? entry.entryDate, today) ?? 0
    const isOver = age >= (unread ? UNREAD_STOP_DAYS : STOP_DAYS)
    return !isOver && !isTakenBack(stop, getNewestDiary(findReports(state, entry)), items)
  })
}

function findReports(state: HasSnapshot, entry: CoachDiaryEntry): ExecutionResult[] {
  return entry.assignedBlockIds
    .map(id => getExecutionResultForBlock(state, entry.assignedPlanId, id))
    .filter(report => report !== null)
}

/**
 * The athlete has changed his report since, and a coach has answered what it says now. Another answer to what the stop
 * was said to leaves it in force: its coach may not have known of it.
 */
function isTakenBack(
  { entry, response }: AthleteCoachMessageItem,
  diary: AthleteSessionDiary | null,
  items: readonly AthleteCoachMessageItem[],
): boolean {
  if (!diary || !response || hasReadReport(response, diary) !== false) return false
  return items.some(
    other =>
      other.response !== null &&
      other.entry.assignedPlanId === entry.assignedPlanId &&
      other.entry.assignedBlockIds.some(id => entry.assignedBlockIds.includes(id)) &&
      compareText(other.entry.updatedAt, entry.updatedAt) > 0 &&
      hasReadReport(other.response, diary) === true,
  )
}

/** What a coach has said last, as an athlete reads it today. */
export interface CoachWord {
  entry: CoachDiaryEntry
  /** Null for a plain comment. */
  response: CoachDiaryResponse | null
  /** It was written for yesterday: "tomorrow" in it is today. */
  isOfYesterday: boolean
}

/** The newest word about today. Until there is one, that about yesterday counts: it may speak of today. */
export function getNewestCoachWord(
  state: MessagesState,
  athleteId: string,
  today = todayValue(),
): CoachWord | null {
  const [ofToday] = getCoachDiaryEntriesForAthleteDate(state, athleteId, today)
  const entry = ofToday ?? getCoachDiaryEntriesForAthleteDate(state, athleteId, addDays(today, -1))[0]
  if (!entry) return null
  return {
    entry,
    response: parseCoachDiaryResponse(entry.notes),
    isOfYesterday: !ofToday && findDayOfWriting(entry) !== today,
  }
}

function findDayOfWriting({ updatedAt }: CoachDiaryEntry): string | null {
  const writtenAt = new Date(updatedAt)
  return Number.isNaN(writtenAt.getTime()) ? null : todayValue(writtenAt)
}
