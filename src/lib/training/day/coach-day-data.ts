import type { HasSnapshot, MobileDataSnapshot } from '../../../types/snapshot'
import type { CoachDayData } from '../../../types/training-day'
import { type CopyLanguage, readinessLocale } from '../../copy-language'
import {
  getDeviceHealthSummaryForDate,
  getDeviceWorkoutLinksForDate,
  getDeviceWorkoutsForDate,
} from '../../device-health/day/device-health-day'
import { getCoachDiaryDisplayText } from '../../diary/coach-diary-response'
import { getReadinessEntryForDate } from '../../readiness/readiness-day'
import { remember } from '../../remember'
import { getExecutionDayNoteForGroups } from '../plans/day-notes'
import { getExecutionPlanGroups } from '../plans/plan-selectors'
import { type BlockFact, readBlockFacts, readSessionFacts } from './block-facts'
import { toCoachDayBlockRow } from './coach-day-rows'
import { getCoachDaySummary } from './coach-day-summary'
import { getPlansOfDay } from './day-facts'

const NO_COACH_NOTE = 'Комментария тренера за выбранный день пока нет.'

/**
 * Everything that is known of one athlete's day, from both sides and from the devices. A screen shows it in the
 * language of the phone; what leaves the phone names its own.
 */
export function getCoachDayCleanSummary(
  state: HasSnapshot,
  athleteId: string,
  date: string,
  language = readinessLocale(),
): CoachDayData {
  const days = daysOfSnapshot(state.data)
  const key = `${date} ${language} ${athleteId}`
  const day = days.get(key) ?? readCoachDay(state, athleteId, date, language)
  days.set(key, day)
  return day
}

/** True if the athlete has reported pain or a restriction on this day, whether or not a coach has answered. */
export function hasReportedPain({ restrictions = [] }: Pick<CoachDayData, 'restrictions'>): boolean {
  return restrictions.length > 0
}

/** Most renders show a day of the same snapshot again. */
const daysOfSnapshot = remember((_: MobileDataSnapshot) => new Map<string, CoachDayData>())

function readCoachDay(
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

  const isLinked = ({ item }: BlockFact): boolean =>
    deviceWorkoutLinks.some(
      link => link.assignedPlanId === item.plan.id && link.assignedBlockId === item.block.id,
    )
  const facts = groups
    .flatMap(({ plan }) => readBlockFacts(state, plan))
    .filter(fact => fact.isActive || fact.result !== null || isLinked(fact))

  return {
    athlete,
    athleteId,
    athleteName: athlete?.fullName || plans[0]?.athleteName || 'Спортсмен',
    date,
    plans,
    summary,
    blocks: facts.flatMap(fact => toCoachDayBlockRow(fact, language) ?? []),
    readinessEntry: getReadinessEntryForDate(state, athleteId, date),
    deviceHealthSummary: getDeviceHealthSummaryForDate(state, athleteId, date),
    deviceWorkouts: getDeviceWorkoutsForDate(state, athleteId, date),
    deviceWorkoutLinks,
    restrictions: plans
      .flatMap(plan => readSessionFacts(state, plan))
      .flatMap(({ diary }) => diary?.restriction ?? []),
    hasExecutionMarks: facts.some(fact => fact.result !== null),
    latestDiaryEntry: summary.latestDiaryEntry,
    coachNote: getCoachDiaryDisplayText(summary.latestDiaryEntry?.notes) || NO_COACH_NOTE,
    athleteExecutionNote: getExecutionDayNoteForGroups(state, groups, language),
  }
}
