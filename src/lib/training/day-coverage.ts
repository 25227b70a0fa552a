/**
 * Coverage: when each kind of data was last loaded from the server, by athlete and date (`trainingCoverage`).
 * With it, screens can tell "there is no data" from "not loaded yet".
 */
import type { HasSnapshot, MobileDataSnapshot, TrainingDataScope, TrainingDomain } from '../../types/snapshot'
import type { AssignedPlan } from '../../types/training'
import type { CoachDayData, CoachDaySummary, ExecutionDaySummary } from '../../types/training-day'
import { todayValue } from '../dates'

/**
 * A kind of data about one day of an athlete. "devices" is everything from watches and health stores,
 * including the links between workouts and plans. "links" is only these links, which can also be loaded
 * alone.
 */
export type DayDataKind = TrainingDomain | 'devices' | 'links'

/** All kinds of data about a day. The links are part of "devices". */
export const DAY_DATA_KINDS: readonly DayDataKind[] = ['plans', 'execution', 'readiness', 'diary', 'devices']

type Coverage = NonNullable<MobileDataSnapshot['trainingCoverage']>

/** The coverage key for the list of the coach's athletes. */
export const TEAM_KEY = JSON.stringify(['team'])
/** These kinds of data don't exist for future days, so they need not be loaded. */
const KINDS_WITHOUT_FUTURE: ReadonlySet<DayDataKind> = new Set<DayDataKind>([
  'execution',
  'readiness',
  'devices',
  'links',
])

/**
 * True if these kinds of data about an athlete's day are loaded and complete. Except for plans, data of today
 * must have been loaded today, and data of a past day after that day, because reports may have arrived in its
 * evening.
 */
export function isDayLoaded(
  { data }: HasSnapshot,
  athleteId: string | null | undefined,
  date: string,
  ...kinds: DayDataKind[]
): boolean {
  if (!athleteId) return false
  const coverage = data.trainingCoverage ?? {}
  const today = todayValue()
  return kinds.every(kind => {
    if (kind === 'plans') return arePlansLoaded(coverage, athleteId, date)
    if (date > today && KINDS_WITHOUT_FUTURE.has(kind)) return true
    if (kind === 'links' && isDayLoaded({ data }, athleteId, date, 'devices')) return true
    const readOn = toDay(coverage[getCoverageKey(athleteId, kind, date)])
    if (readOn === null) return false
    return date < today ? readOn > date : readOn === today || date > today
  })
}

export type DayOutcome = Pick<CoachDayData, 'athleteId' | 'date' | 'plans'> & {
  summary: { status: CoachDaySummary['status'] | ExecutionDaySummary['status']; statusLabel: string }
}

/**
 * True if enough data is loaded to tell how an athlete's day went. A day without plans is certain only if the
 * plans are loaded. A missed day is certain only if the reports and device workouts are loaded, because they
 * may show the opposite.
 */
export function isOutcomeKnown(state: HasSnapshot, { athleteId, date, plans, summary }: DayOutcome): boolean {
  if (plans.length === 0) return isDayLoaded(state, athleteId, date, 'plans')
  return summary.status !== 'missed' || isDayLoaded(state, athleteId, date, 'execution', 'links')
}

/**
 * Like `isOutcomeKnown`, but for a plan in the history. A partly done day also needs its reports, because a
 * report that isn't loaded yet may complete the day.
 */
export function isPastOutcomeKnown(
  state: HasSnapshot,
  { athleteId, day }: AssignedPlan,
  { completenessPercent, completion, status }: ExecutionDaySummary,
): boolean {
  if (status === 'completed' || completion.totalCount === 0) return true
  const kinds: DayDataKind[] = completenessPercent === 100 ? ['execution'] : ['execution', 'links']
  return isDayLoaded(state, athleteId, day.dayDate, ...kinds)
}

/**
 * True if these kinds of data are loaded for all athletes of the coach. False until the list of athletes is
 * loaded.
 */
export function isTeamDayLoaded(state: HasSnapshot, date: string, ...kinds: DayDataKind[]): boolean {
  const { athletes } = state.data
  return (
    isTeamLoaded(state) && athletes.every(({ athleteId }) => isDayLoaded(state, athleteId, date, ...kinds))
  )
}

/** True if the list of the coach's athletes is loaded. */
export function isTeamLoaded({ data }: HasSnapshot): boolean {
  return data.athletes.length > 0 || data.trainingCoverage?.[TEAM_KEY] !== undefined
}

/** True if the athlete's competitions are loaded. One request loads them for all dates. */
export function areCompetitionsLoaded({ data }: HasSnapshot, athleteId: string | null | undefined): boolean {
  return Boolean(athleteId && data.trainingCoverage?.[getCompetitionsKey(athleteId)])
}

export function getCompetitionsKey(athleteId: string): string {
  return JSON.stringify([athleteId, 'starts'])
}

/**
 * Returns the coverage key of one request. The list of active plans has a key of its own, everything else a
 * key with the date.
 */
export function getTrainingDomainKey(scope: TrainingDataScope, domain: TrainingDomain): string {
  const slice = domain === 'plans' && scope.planMode === 'active' ? 'active' : scope.entryDate
  return getCoverageKey(scope.athleteId, domain, slice)
}

export function getCoverageKey(athleteId: string, kind: DayDataKind, date: string): string {
  return JSON.stringify([athleteId, kind, date])
}

/**
 * True if the plans of this date are loaded, alone or with the list of active plans. This list contains the
 * plans from the date on which it was loaded.
 */
function arePlansLoaded(coverage: Coverage, athleteId: string, date: string): boolean {
  const activeOn = toDay(coverage[getCoverageKey(athleteId, 'plans', 'active')])
  return (
    coverage[getCoverageKey(athleteId, 'plans', date)] !== undefined ||
    (activeOn !== null && activeOn <= date)
  )
}

function toDay(readAt: string | undefined): string | null {
  const time = Date.parse(readAt ?? '')
  return Number.isNaN(time) ? null : todayValue(new Date(time))
}

/**
 * Removes the entries for which `isDeleted` returns true. Their data was deleted to save storage, so it must
 * not count as loaded.
 */
export function removeCoverage(
  coverage: Coverage | undefined,
  isDeleted: (kind: string, date: string) => boolean,
): Coverage {
  const kept = Object.entries(coverage ?? {}).filter(([key]) => {
    const [, kind = '', date = ''] = key.match(DAY_KEY) ?? []
    return !isDeleted(kind, date)
  })
  return Object.fromEntries(kept)
}

/**
 * Returns the coverage for a snapshot that keeps the active plans of these days only. The key of the whole
 * list is replaced by one key for each day.
 */
export function limitPlanCoverage(coverage: Coverage | undefined, days: readonly string[]): Coverage {
  const kept = Object.entries(coverage ?? {}).flatMap(([key, readAt]) =>
    ACTIVE_KEY.test(key) ? days.map(day => [key.replace(ACTIVE_KEY, `"${day}"]`), readAt]) : [[key, readAt]],
  )
  return Object.fromEntries(kept)
}

const ACTIVE_KEY = /"active"\]$/
/** Matches the kind of data and the date at the end of a key. */
const DAY_KEY = /"([a-zA-Z]+)","([\d-]+)"\]$/
