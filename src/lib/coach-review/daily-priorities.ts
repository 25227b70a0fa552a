import type { CoachAthlete } from '../../types/coach-review'
import type { ReadinessEntry } from '../../types/readiness'
import type { AssignedPlan, AssignedSession, ExecutionResult } from '../../types/training'
import { compareNames, compareText } from '../compare-text'
import { readinessLocale } from '../copy-language'
import { todayValue } from '../dates'
import { isDefined } from '../guards'
import { groupBy, uniqueById } from '../lists'
import { memoizeVariants } from '../memoize'
import { findReadinessPainLabel, mobileReadinessReasonLabels } from '../readiness/readiness-state'
import { withFullStop } from '../text'
import { isDayLoaded } from '../training/day-coverage'
import { isMobileLoadBearingPlanBlock } from '../training/plans/plan-rows'
import { listStoredPlans } from '../training/training-records'
import { type CoachDiaryInboxSignal, getCoachDiaryInboxSignals, type InboxState } from './inbox'

const MAX_REASONS = 3

export type CoachDailyPriorityFilter = 'all' | 'needs_response' | 'missing_report' | 'modified'

/** What needs the coach's attention on an athlete's day, in parts that a screen can show differently. */
export interface PriorityReasons {
  /** The number of reports that need a response, and the most serious problem in them. */
  unanswered: { count: string; problem: string | null; isAboutPain: boolean } | null
  /** Pain from the readiness entry. For a red readiness, also its other main reasons. */
  readiness: string | null
  /** The `note` only explains the `text`. */
  missingReports: { text: string; note: string } | null
  /** How the athlete has deviated from the plan. */
  changes: string | null
}

/** What a coach has to know and do about one athlete's day. */
export interface CoachDailyPriority {
  athleteId: string
  athleteName: string
  date: string
  needsResponseCount: number
  hasUrgentResponse: boolean
  missingReportCount: number
  modifiedReportCount: number
  isReadinessRed: boolean
  /** True if the athlete has reported pain in the readiness entry. */
  hasPainInReadiness: boolean
  /** The report in the inbox that the coach should open first. */
  responseSignalId: string | null
  /** All sentences of `reasonParts`. */
  reasons: string[]
  reasonParts: PriorityReasons
}

interface FilterRule {
  id: CoachDailyPriorityFilter
  label: string
  keeps: (priority: CoachDailyPriority) => boolean
}

/** The filters, in the order of their buttons. */
export const COACH_DAILY_PRIORITY_FILTERS: readonly FilterRule[] = [
  { id: 'all', label: 'Все', keeps: () => true },
  { id: 'needs_response', label: 'Нужен ответ', keeps: priority => priority.needsResponseCount > 0 },
  { id: 'missing_report', label: 'Нет отчёта', keeps: priority => priority.missingReportCount > 0 },
  { id: 'modified', label: 'С изменениями', keeps: priority => priority.modifiedReportCount > 0 },
]

export function isCoachDailyPriorityFilter(value: unknown): value is CoachDailyPriorityFilter {
  return COACH_DAILY_PRIORITY_FILTERS.some(({ id }) => id === value)
}

interface CoachDailyPrioritiesInput {
  athletes: readonly CoachAthlete[]
  assignedPlans: readonly AssignedPlan[]
  executionResults: readonly ExecutionResult[]
  readinessHistory?: readonly ReadinessEntry[]
  /** The signals (reported sessions) of all days, in the order of the inbox. */
  signals: readonly CoachDiaryInboxSignal[]
  selectedDate: string
  today: string
  filter?: CoachDailyPriorityFilter
  /** Athletes whose reports of this day aren't loaded. Their reports don't count as missing. */
  unreadAthleteIds?: readonly string[]
}

interface CoachDailyPriorities {
  /** The number of athletes that match each filter. */
  counts: Record<CoachDailyPriorityFilter, number>
  rows: CoachDailyPriority[]
}

/**
 * Returns the priorities of the whole team from the app state. Uses `buildCoachDailyPriorities` and caches
 * the result.
 */
export function getCoachDailyPriorities(
  state: InboxState & { coachDailyPriorityFilter: CoachDailyPriorityFilter },
  selectedDate: string,
): CoachDailyPriorities {
  const { coachDailyPriorityFilter: filter, data } = state
  const signals = getCoachDiaryInboxSignals(state)
  const today = todayValue()
  const unreadAthleteIds = data.athletes
    .map(({ athleteId }) => athleteId)
    .filter(athleteId => !isDayLoaded(state, athleteId, selectedDate, 'execution'))
  return getCachedPriorities(signals, `${filter} ${selectedDate} ${today} ${unreadAthleteIds}`, () =>
    buildCoachDailyPriorities({
      ...data,
      assignedPlans: listStoredPlans(data),
      signals,
      selectedDate,
      today,
      filter,
      unreadAthleteIds,
    }),
  )
}

/** Caches the priorities for each list of signals, because most renders show the same day again. */
const getCachedPriorities = memoizeVariants<CoachDiaryInboxSignal[], CoachDailyPriorities>(4)

/** Returns the athletes in the order in which the coach should look at them. */
export function buildCoachDailyPriorities(input: CoachDailyPrioritiesInput): CoachDailyPriorities {
  const { filter = 'all', selectedDate } = input
  const plans = groupBy(
    uniqueById(input.assignedPlans.filter(({ day }) => day.dayDate === selectedDate)),
    plan => plan.athleteId,
  )
  const signals = groupBy(
    input.signals.filter(({ trainingDate }) => trainingDate === selectedDate),
    signal => signal.athleteId,
  )
  const unread = new Set(input.unreadAthleteIds)
  const readinessOfDay = (input.readinessHistory ?? []).filter(({ entryDate }) => entryDate === selectedDate)
  const isReported = createReportLookup(input)
  const priorities = [...new Map(input.athletes.map(athlete => [athlete.athleteId, athlete])).values()]
    .map(athlete => {
      const ownPlans = plans.get(athlete.athleteId) ?? []
      const ownSignals = (signals.get(athlete.athleteId) ?? []).filter(signal =>
        ownPlans.some(({ id }) => id === signal.assignedPlanId),
      )
      // Counts no report as missing if the day is in the future or if the athlete's reports aren't loaded.
      const isUndecided = selectedDate > input.today || unread.has(athlete.athleteId)
      const missing = isUndecided ? [] : ownPlans.flatMap(plan => findUnreportedSessions(plan, isReported))
      const readiness = readinessOfDay.find(({ athleteId }) => athleteId === athlete.athleteId)
      return buildPriority(athlete, selectedDate, ownSignals, missing.length, readiness)
    })
    .sort(comparePriorities)
  const count = (id: CoachDailyPriorityFilter) => filterPriorities(priorities, id).length
  return {
    counts: {
      all: count('all'),
      needs_response: count('needs_response'),
      missing_report: count('missing_report'),
      modified: count('modified'),
    },
    rows: filterPriorities(priorities, filter),
  }
}

/** Returns a number for sorting. Athletes with a lower number come first. */
export function priorityRank(priority: CoachDailyPriority): number {
  if (priority.hasUrgentResponse) return -1
  if (priority.needsResponseCount > 0) return 0
  if (priority.missingReportCount > 0) return 1
  return priority.modifiedReportCount > 0 ? 2 : 3
}

function buildPriority(
  { athleteId, fullName }: CoachAthlete,
  date: string,
  signals: readonly CoachDiaryInboxSignal[],
  missingReportCount: number,
  readiness: ReadinessEntry | undefined,
): CoachDailyPriority {
  const unanswered = signals.filter(({ status }) => status === 'needs_response').sort(compareUnanswered)
  const changed = signals.filter(({ diary, isCorrected }) => !isCorrected && diary.completion !== 'completed')
  const reasonParts: PriorityReasons = {
    unanswered: explainUnanswered(unanswered),
    readiness: explainReadiness(readiness),
    missingReports: explainMissingReports(missingReportCount),
    changes: explainChanged(changed),
  }
  return {
    athleteId,
    athleteName: fullName,
    date,
    needsResponseCount: unanswered.length,
    hasUrgentResponse: unanswered.some(isUrgent),
    missingReportCount,
    modifiedReportCount: changed.length,
    isReadinessRed: readiness?.status === 'red',
    hasPainInReadiness: getReadinessReasons(readiness).pain.length > 0,
    responseSignalId: unanswered[0]?.id ?? null,
    reasons: listReasons(reasonParts),
    reasonParts,
  }
}

function listReasons({ changes, missingReports, readiness, unanswered }: PriorityReasons): string[] {
  return [
    unanswered?.count,
    unanswered?.problem,
    readiness,
    missingReports && `${missingReports.text} ${missingReports.note}`,
    changes,
  ].filter(isDefined)
}

/** Returns the main reasons for a red readiness, pain first. For any other status, returns only pain. */
function explainReadiness(entry: ReadinessEntry | undefined): string | null {
  const { all, pain } = getReadinessReasons(entry)
  const reasons = new Set(entry?.status === 'red' ? [...pain, ...all] : pain)
  return reasons.size > 0 ? withFullStop([...reasons].slice(0, MAX_REASONS).join(' · ')) : null
}

function getReadinessReasons(entry: ReadinessEntry | undefined): { all: string[]; pain: string[] } {
  if (!entry?.explanation.length) return { all: [], pain: [] }
  const locale = readinessLocale()
  return {
    all: mobileReadinessReasonLabels(entry, locale),
    pain: [findReadinessPainLabel(entry, locale)].filter(isDefined),
  }
}

function explainMissingReports(count: number): PriorityReasons['missingReports'] {
  if (count === 0) return null
  return { text: `Не получен отчёт по тренировкам: ${count}.`, note: 'Это не отметка о пропуске.' }
}

function explainUnanswered(unanswered: readonly CoachDiaryInboxSignal[]): PriorityReasons['unanswered'] {
  if (unanswered.length === 0) return null
  const isAboutPain = unanswered.some(({ diary }) => diary.blockers.includes('pain_or_restriction'))
  return {
    count: `Нужен ответ на отчёты: ${unanswered.length}.`,
    problem: isAboutPain
      ? 'Спортсмен сообщил о боли или ограничении; требуется ответ тренера.'
      : describeFatigueOrHighRpe(unanswered),
    isAboutPain,
  }
}

function describeFatigueOrHighRpe(unanswered: readonly CoachDiaryInboxSignal[]): string | null {
  if (unanswered.some(({ diary }) => diary.blockers.includes('fatigue'))) {
    return 'Спортсмен сообщил об усталости.'
  }
  return unanswered.some(({ manualReviewReasons }) => manualReviewReasons.includes('very_high_actual_rpe'))
    ? 'Спортсмен указал высокий фактический RPE.'
    : null
}

const CHANGE_LABELS = {
  completed: '',
  modified: 'с изменениями',
  partial: 'частично',
  missed: 'не выполнена',
}

function explainChanged(changed: readonly CoachDiaryInboxSignal[]): string | null {
  const labels = new Set(changed.map(({ diary }) => CHANGE_LABELS[diary.completion]))
  return labels.size > 0 ? `Спортсмен отметил: ${[...labels].join(', ')}.` : null
}

type IsReported = (plan: AssignedPlan, assignedBlockId: string) => boolean

function createReportLookup({ executionResults, selectedDate }: CoachDailyPrioritiesInput): IsReported {
  const describe = (...ids: string[]) => JSON.stringify(ids)
  const reported = new Set(
    executionResults
      .filter(({ trainingDate }) => !trainingDate || trainingDate === selectedDate)
      .map(result => describe(result.athleteId, result.assignedPlanId, result.assignedBlockId)),
  )
  return (plan, assignedBlockId) => reported.has(describe(plan.athleteId, plan.id, assignedBlockId))
}

/**
 * Returns the sessions without a report. Ignores archived plans, and sessions that contain only notes and
 * recovery.
 */
function findUnreportedSessions(plan: AssignedPlan, isReported: IsReported): AssignedSession[] {
  if (plan.status === 'archived') return []
  return plan.day.sessions.filter(({ blocks }) => {
    const reportable = blocks.filter(isMobileLoadBearingPlanBlock)
    return reportable.length > 0 && !reportable.some(({ id }) => isReported(plan, id))
  })
}

function filterPriorities(
  priorities: readonly CoachDailyPriority[],
  filter: CoachDailyPriorityFilter,
): CoachDailyPriority[] {
  const rule = COACH_DAILY_PRIORITY_FILTERS.find(({ id }) => id === filter)
  return priorities.filter(priority => rule?.keeps(priority))
}

/** Sorts urgent reports first, then the report that has waited longest for a response. */
function compareUnanswered(left: CoachDiaryInboxSignal, right: CoachDiaryInboxSignal): number {
  return (
    Number(isUrgent(right)) - Number(isUrgent(left)) ||
    compareText(left.updatedAt, right.updatedAt) ||
    compareText(left.id, right.id)
  )
}

function comparePriorities(left: CoachDailyPriority, right: CoachDailyPriority): number {
  return (
    priorityRank(left) - priorityRank(right) ||
    Number(right.isReadinessRed) - Number(left.isReadinessRed) ||
    compareNames(left.athleteName, right.athleteName) ||
    compareText(left.athleteId, right.athleteId)
  )
}

function isUrgent({ priority }: CoachDiaryInboxSignal): boolean {
  return priority === 'urgent'
}
