import type { CoachAthlete } from '../../types/coach-review'
import type { ReadinessEntry } from '../../types/readiness'
import type { AssignedPlan, AssignedSession, ExecutionResult } from '../../types/training'
import { compareNames, compareText } from '../compare-text'
import { readinessLocale } from '../copy-language'
import { todayValue } from '../dates'
import { groupBy, keepOnePerId } from '../lists'
import { mobileReadinessReasonLabels } from '../readiness/readiness-state'
import { rememberVariants } from '../remember'
import { endSentence } from '../text'
import { isDayRead } from '../training/day-coverage'
import { isMobileLoadBearingPlanBlock } from '../training/plans/plan-rows'
import { getKnownPlans } from '../training/training-records'
import { type CoachDiaryInboxSignal, getCoachDiaryInboxSignals, type InboxState } from './inbox'

const NAMED_REASONS = 3

export const PAIN_NEEDS_RESPONSE = 'Спортсмен сообщил о боли или ограничении; требуется ответ тренера.'
const FATIGUE_REPORTED = 'Спортсмен сообщил об усталости.'
const HIGH_RPE_REPORTED = 'Спортсмен указал высокий фактический RPE.'
/** Ends the reason about missing reports. */
export const NOT_MARKED_AS_MISSED = 'Это не отметка о пропуске.'

export type CoachDailyPriorityFilter = 'all' | 'needs_response' | 'missing_report' | 'modified'

/** What an athlete's day asks of the coach. */
export interface CoachDailyPriority {
  athleteId: string
  athleteName: string
  date: string
  needsResponseCount: number
  hasUrgentResponse: boolean
  missingReportCount: number
  modifiedReportCount: number
  /** The answers of the morning forbid a usual day. */
  isReadinessRed: boolean
  /** The report to open first. */
  responseSignalId: string | null
  reasons: string[]
}

interface FilterRule {
  id: CoachDailyPriorityFilter
  label: string
  keeps: (priority: CoachDailyPriority) => boolean
}

/** In the order in which they are offered. */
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
  /** Of every day, in the order of the inbox. */
  signals: readonly CoachDiaryInboxSignal[]
  selectedDate: string
  today: string
  filter?: CoachDailyPriorityFilter
  /** Whose reports of the day have not been read: nobody knows whether one is missing. */
  unreadAthleteIds?: readonly string[]
}

interface CoachDailyPriorities {
  /** How many athletes each filter would keep. */
  counts: Record<CoachDailyPriorityFilter, number>
  rows: CoachDailyPriority[]
}

/** The team's day as the phone knows it. */
export function getCoachDailyPriorities(
  state: InboxState & { coachDailyPriorityFilter: CoachDailyPriorityFilter },
  selectedDate: string,
): CoachDailyPriorities {
  const { coachDailyPriorityFilter: filter, data } = state
  const signals = getCoachDiaryInboxSignals(state)
  const today = todayValue()
  const unreadAthleteIds = data.athletes
    .map(({ athleteId }) => athleteId)
    .filter(athleteId => !isDayRead(state, athleteId, selectedDate, 'execution'))
  return prioritiesOfSignals(signals, `${filter} ${selectedDate} ${today} ${unreadAthleteIds}`, () =>
    buildCoachDailyPriorities({
      ...data,
      assignedPlans: getKnownPlans(data),
      signals,
      selectedDate,
      today,
      filter,
      unreadAthleteIds,
    }),
  )
}

/** The same data gives the same signals, and most renders show the same day again. */
const prioritiesOfSignals = rememberVariants<CoachDiaryInboxSignal[], CoachDailyPriorities>(4)

/** Whom the coach should look at first. */
export function buildCoachDailyPriorities(input: CoachDailyPrioritiesInput): CoachDailyPriorities {
  const { filter = 'all', selectedDate } = input
  const plans = groupBy(
    keepOnePerId(input.assignedPlans.filter(({ day }) => day.dayDate === selectedDate)),
    plan => plan.athleteId,
  )
  const signals = groupBy(
    input.signals.filter(({ trainingDate }) => trainingDate === selectedDate),
    signal => signal.athleteId,
  )
  const unread = new Set(input.unreadAthleteIds)
  const red = (input.readinessHistory ?? []).filter(
    ({ entryDate, status }) => entryDate === selectedDate && status === 'red',
  )
  const isReported = findReports(input)
  const priorities = [...new Map(input.athletes.map(athlete => [athlete.athleteId, athlete])).values()]
    .map(athlete => {
      const ownPlans = plans.get(athlete.athleteId) ?? []
      const ownSignals = (signals.get(athlete.athleteId) ?? []).filter(signal =>
        ownPlans.some(({ id }) => id === signal.assignedPlanId),
      )
      // Nobody owes a report of a day to come.
      const isOpen = selectedDate > input.today || unread.has(athlete.athleteId)
      const missing = isOpen ? [] : ownPlans.flatMap(plan => findUnreportedSessions(plan, isReported))
      const readiness = red.find(({ athleteId }) => athleteId === athlete.athleteId)
      return toPriority(athlete, selectedDate, ownSignals, missing.length, readiness)
    })
    .sort(comparePriorities)
  const count = (id: CoachDailyPriorityFilter) => keepFiltered(priorities, id).length
  return {
    counts: {
      all: count('all'),
      needs_response: count('needs_response'),
      missing_report: count('missing_report'),
      modified: count('modified'),
    },
    rows: keepFiltered(priorities, filter),
  }
}

/** The lower, the sooner. */
export function priorityRank(priority: CoachDailyPriority): number {
  if (priority.hasUrgentResponse) return -1
  if (priority.needsResponseCount > 0) return 0
  if (priority.missingReportCount > 0) return 1
  return priority.modifiedReportCount > 0 ? 2 : 3
}

function toPriority(
  { athleteId, fullName }: CoachAthlete,
  date: string,
  signals: readonly CoachDiaryInboxSignal[],
  missingReportCount: number,
  redReadiness: ReadinessEntry | undefined,
): CoachDailyPriority {
  const owed = signals.filter(({ status }) => status === 'needs_response').sort(compareOwed)
  const changed = signals.filter(({ diary, isCorrected }) => !isCorrected && diary.completion !== 'completed')
  return {
    athleteId,
    athleteName: fullName,
    date,
    needsResponseCount: owed.length,
    hasUrgentResponse: owed.some(isUrgent),
    missingReportCount,
    modifiedReportCount: changed.length,
    isReadinessRed: redReadiness !== undefined,
    responseSignalId: owed[0]?.id ?? null,
    reasons: [
      ...explainOwed(owed),
      ...explainReadiness(redReadiness),
      ...(missingReportCount > 0
        ? [`Не получен отчёт по тренировкам: ${missingReportCount}. ${NOT_MARKED_AS_MISSED}`]
        : []),
      ...explainChanged(changed),
    ],
  }
}

/** The gravest come first. */
function explainReadiness(entry: ReadinessEntry | undefined): string[] {
  if (!entry?.explanation.length) return []
  const reasons = new Set(mobileReadinessReasonLabels(entry, readinessLocale()))
  return [endSentence([...reasons].slice(0, NAMED_REASONS).join(' · '))]
}

/** Of what troubled the athletes only the gravest is named. */
function explainOwed(owed: readonly CoachDiaryInboxSignal[]): string[] {
  if (owed.length === 0) return []
  const count = `Нужен ответ на отчёты: ${owed.length}.`
  if (owed.some(({ diary }) => diary.blockers.includes('pain_or_restriction'))) {
    return [count, PAIN_NEEDS_RESPONSE]
  }
  if (owed.some(({ diary }) => diary.blockers.includes('fatigue'))) return [count, FATIGUE_REPORTED]
  if (owed.some(({ manualReviewReasons }) => manualReviewReasons.includes('very_high_actual_rpe'))) {
    return [count, HIGH_RPE_REPORTED]
  }
  return [count]
}

/** Splits the reasons of an athlete into those about unanswered reports, which come first, and all others. */
export function splitReasons({ needsResponseCount, reasons }: CoachDailyPriority): {
  unanswered: string[]
  others: string[]
} {
  const isExplained = [PAIN_NEEDS_RESPONSE, FATIGUE_REPORTED, HIGH_RPE_REPORTED].includes(reasons[1] ?? '')
  const count = needsResponseCount === 0 ? 0 : isExplained ? 2 : 1
  return { unanswered: reasons.slice(0, count), others: reasons.slice(count) }
}

const CHANGE_LABELS = {
  completed: '',
  modified: 'с изменениями',
  partial: 'частично',
  missed: 'не выполнена',
}

function explainChanged(changed: readonly CoachDiaryInboxSignal[]): string[] {
  const labels = new Set(changed.map(({ diary }) => CHANGE_LABELS[diary.completion]))
  return labels.size > 0 ? [`Спортсмен отметил: ${[...labels].join(', ')}.`] : []
}

type IsReported = (plan: AssignedPlan, assignedBlockId: string) => boolean

function findReports({ executionResults, selectedDate }: CoachDailyPrioritiesInput): IsReported {
  const describe = (...ids: string[]) => JSON.stringify(ids)
  const reported = new Set(
    executionResults
      .filter(({ trainingDate }) => !trainingDate || trainingDate === selectedDate)
      .map(result => describe(result.athleteId, result.assignedPlanId, result.assignedBlockId)),
  )
  return (plan, assignedBlockId) => reported.has(describe(plan.athleteId, plan.id, assignedBlockId))
}

/** A session of notes and recovery rows alone asks for no report, nor does a plan that was taken off. */
function findUnreportedSessions(plan: AssignedPlan, isReported: IsReported): AssignedSession[] {
  if (plan.status === 'archived') return []
  return plan.day.sessions.filter(({ blocks }) => {
    const reportable = blocks.filter(isMobileLoadBearingPlanBlock)
    return reportable.length > 0 && !reportable.some(({ id }) => isReported(plan, id))
  })
}

function keepFiltered(
  priorities: readonly CoachDailyPriority[],
  filter: CoachDailyPriorityFilter,
): CoachDailyPriority[] {
  const rule = COACH_DAILY_PRIORITY_FILTERS.find(({ id }) => id === filter)
  return priorities.filter(priority => rule?.keeps(priority))
}

/** Who has waited longest for an answer comes first. */
function compareOwed(left: CoachDiaryInboxSignal, right: CoachDiaryInboxSignal): number {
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
