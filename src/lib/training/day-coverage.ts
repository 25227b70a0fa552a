import type { HasSnapshot, MobileDataSnapshot, TrainingDataScope, TrainingDomain } from '../../types/snapshot'
import type { AssignedPlan } from '../../types/training'
import type { CoachDayData, CoachDaySummary, ExecutionDaySummary } from '../../types/training-day'
import { todayValue } from '../dates'

/**
 * What the phone reads of an athlete's day. What watches and health stores have measured comes as one, and which
 * workouts are tied to the plan comes with it or alone.
 */
export type DayPart = TrainingDomain | 'devices' | 'links'

/** All that is known of a day goes by these. */
export const DAY_PARTS: readonly DayPart[] = ['plans', 'execution', 'readiness', 'diary', 'devices']

type Coverage = NonNullable<MobileDataSnapshot['trainingCoverage']>

/** Marks that the list of the coach's athletes has been read. */
export const TEAM_KEY = JSON.stringify(['team'])
/** Of a day to come there is nothing to read. */
const HAPPENED_PARTS: ReadonlySet<DayPart> = new Set<DayPart>(['execution', 'readiness', 'devices', 'links'])

/**
 * Whether these parts of an athlete's day have been read, so that what the phone lacks of them does not exist. A past
 * day must have been read after it was over: who had not reported by noon may have done so in the evening.
 */
export function isDayRead(
  { data }: HasSnapshot,
  athleteId: string | null | undefined,
  date: string,
  ...parts: DayPart[]
): boolean {
  if (!athleteId) return false
  const coverage = data.trainingCoverage ?? {}
  const today = todayValue()
  return parts.every(part => {
    if (part === 'plans') return arePlansRead(coverage, athleteId, date)
    if (date > today && HAPPENED_PARTS.has(part)) return true
    if (part === 'links' && isDayRead({ data }, athleteId, date, 'devices')) return true
    const readOn = toDay(coverage[getDayKey(athleteId, part, date)])
    if (readOn === null) return false
    return date < today ? readOn > date : readOn === today || date > today
  })
}

export type DayOutcome = Pick<CoachDayData, 'athleteId' | 'date' | 'plans'> & {
  summary: { status: CoachDaySummary['status'] | ExecutionDaySummary['status']; statusLabel: string }
}

/**
 * Whether it is known how an athlete's day went. That nothing was planned or done is known only of what has been read;
 * what nobody has reported may have been confirmed by a watch.
 */
export function isOutcomeKnown(state: HasSnapshot, { athleteId, date, plans, summary }: DayOutcome): boolean {
  if (plans.length === 0) return isDayRead(state, athleteId, date, 'plans')
  return summary.status !== 'missed' || isDayRead(state, athleteId, date, 'execution', 'links')
}

/** Of a day gone by, reports that nobody has read may hold whatever it seems to lack. */
export function isPastOutcomeKnown(
  state: HasSnapshot,
  { athleteId, day }: AssignedPlan,
  { completenessPercent, completion, status }: ExecutionDaySummary,
): boolean {
  if (status === 'completed' || completion.totalCount === 0) return true
  const parts: DayPart[] = completenessPercent === 100 ? ['execution'] : ['execution', 'links']
  return isDayRead(state, athleteId, day.dayDate, ...parts)
}

/** Whether these parts of the day have been read for the whole team; nobody's are before the team itself is known. */
export function isTeamDayRead(state: HasSnapshot, date: string, ...parts: DayPart[]): boolean {
  const { athletes } = state.data
  return isTeamRead(state) && athletes.every(({ athleteId }) => isDayRead(state, athleteId, date, ...parts))
}

/** Whether it is known who the athletes of the coach are. */
export function isTeamRead({ data }: HasSnapshot): boolean {
  return data.athletes.length > 0 || data.trainingCoverage?.[TEAM_KEY] !== undefined
}

/** Whether the starts of an athlete have been read; they do not go by day. */
export function areStartsRead({ data }: HasSnapshot, athleteId: string | null | undefined): boolean {
  return Boolean(athleteId && data.trainingCoverage?.[getStartsKey(athleteId)])
}

export function getStartsKey(athleteId: string): string {
  return JSON.stringify([athleteId, 'starts'])
}

/** Names what one read covers: the active plans of an athlete are one list, everything else goes by day. */
export function getTrainingDomainKey(scope: TrainingDataScope, domain: TrainingDomain): string {
  const slice = domain === 'plans' && scope.planMode === 'active' ? 'active' : scope.entryDate
  return getDayKey(scope.athleteId, domain, slice)
}

export function getDayKey(athleteId: string, part: DayPart, date: string): string {
  return JSON.stringify([athleteId, part, date])
}

/** The list of active plans names all that lie ahead on the day on which it is read. */
function arePlansRead(coverage: Coverage, athleteId: string, date: string): boolean {
  const activeOn = toDay(coverage[getDayKey(athleteId, 'plans', 'active')])
  return (
    coverage[getDayKey(athleteId, 'plans', date)] !== undefined || (activeOn !== null && activeOn <= date)
  )
}

function toDay(readAt: string | undefined): string | null {
  const time = Date.parse(readAt ?? '')
  return Number.isNaN(time) ? null : todayValue(new Date(time))
}

/** For data that is let go of to save room: its days count as never read. */
export function forgetReads(
  coverage: Coverage | undefined,
  isForgotten: (part: string, date: string) => boolean,
): Coverage {
  const kept = Object.entries(coverage ?? {}).filter(([key]) => {
    const [, part = '', date = ''] = key.match(DAY_KEY) ?? []
    return !isForgotten(part, date)
  })
  return Object.fromEntries(kept)
}

/** For plans ahead of which only these days are kept: the list of all that lie ahead is no longer known. */
export function narrowActivePlans(coverage: Coverage | undefined, days: readonly string[]): Coverage {
  const kept = Object.entries(coverage ?? {}).flatMap(([key, readAt]) =>
    ACTIVE_KEY.test(key) ? days.map(day => [key.replace(ACTIVE_KEY, `"${day}"]`), readAt]) : [[key, readAt]],
  )
  return Object.fromEntries(kept)
}

const ACTIVE_KEY = /"active"\]$/
/** The last two of the three texts in a key. */
const DAY_KEY = /"([a-zA-Z]+)","([\d-]+)"\]$/
