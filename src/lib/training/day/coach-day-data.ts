import type { HasSnapshot, MobileDataSnapshot } from '../../../types/snapshot'
import type { CoachDayData } from '../../../types/training-day'
import { type CopyLanguage, readinessLocale } from '../../copy-language'
import {
  getDeviceHealthSummaryForDate,
  getDeviceWorkoutLinksForDate,
  getDeviceWorkoutsForDate,
} from '../../device-health/day/device-health-day'
import { getCoachDiaryDisplayText } from '../../diary/coach-diary-response'
import { memoize } from '../../memoize'
import { getReadinessEntryForDate } from '../../readiness/readiness-day'
import { getExecutionDayNoteForGroups } from '../plans/day-notes'
import { getExecutionPlanGroups } from '../plans/plan-selectors'
import { type BlockExecution, getBlockExecutions, getSessionExecutions } from './block-executions'
import { toCoachDayBlockRow } from './coach-day-rows'
import { getCoachDaySummary } from './coach-day-summary'
import { getPlansOfDay } from './execution-totals'

const NO_COACH_NOTE = 'Комментария тренера за выбранный день пока нет.'

/**
 * Returns everything that is known about one athlete's day: plans, reports, readiness and device data. Texts
 * are in the language of the phone. Pass `language` for data that is sent to the server, which must not
 * depend on the phone.
 */
export function getCoachDayCleanSummary(
  state: HasSnapshot,
  athleteId: string,
  date: string,
  language = readinessLocale(),
): CoachDayData {
  const days = getDayCache(state.data)
  const key = `${date} ${language} ${athleteId}`
  const day = days.get(key) ?? buildCoachDay(state, athleteId, date, language)
  days.set(key, day)
  return day
}

/** True if the athlete has reported pain or a restriction on this day, whether or not a coach has answered. */
export function hasReportedPain({ restrictions = [] }: Pick<CoachDayData, 'restrictions'>): boolean {
  return restrictions.length > 0
}

/** Caches the days of each snapshot, because most renders show the same day again. */
const getDayCache = memoize((_: MobileDataSnapshot) => new Map<string, CoachDayData>())

function buildCoachDay(
  state: HasSnapshot,
  athleteId: string,
  date: string,
  language: CopyLanguage,
): CoachDayData {
  const athlete = state.data.athletes.find(candidate => candidate.athleteId === athleteId) ?? null
  const plans = getPlansOfDay(state, athleteId, date)
  const groups = getExecutionPlanGroups(plans)
  const summary = getCoachDaySummary(state, athleteId, date, language)
  const deviceWorkoutLinks = getDeviceWorkoutLinksForDate(state, athleteId, date)

  const isLinked = ({ item }: BlockExecution): boolean =>
    deviceWorkoutLinks.some(
      link => link.assignedPlanId === item.plan.id && link.assignedBlockId === item.block.id,
    )
  const executions = groups
    .flatMap(({ plan }) => getBlockExecutions(state, plan))
    .filter(execution => execution.isActive || execution.result !== null || isLinked(execution))

  return {
    athlete,
    athleteId,
    athleteName: athlete?.fullName || plans[0]?.athleteName || 'Спортсмен',
    date,
    plans,
    summary,
    blocks: executions.flatMap(execution => toCoachDayBlockRow(execution, language) ?? []),
    readinessEntry: getReadinessEntryForDate(state, athleteId, date),
    deviceHealthSummary: getDeviceHealthSummaryForDate(state, athleteId, date),
    deviceWorkouts: getDeviceWorkoutsForDate(state, athleteId, date),
    deviceWorkoutLinks,
    restrictions: plans
      .flatMap(plan => getSessionExecutions(state, plan))
      .flatMap(({ diary }) => diary?.restriction ?? []),
    hasExecutionMarks: executions.some(execution => execution.result !== null),
    latestDiaryEntry: summary.latestDiaryEntry,
    coachNote: getCoachDiaryDisplayText(summary.latestDiaryEntry?.notes) || NO_COACH_NOTE,
    athleteExecutionNote: getExecutionDayNoteForGroups(state, groups, language),
  }
}
