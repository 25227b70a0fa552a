import { todayValue } from '../lib/dates'
import { type DayDataKind, getCompetitionsKey, getCoverageKey, TEAM_KEY } from '../lib/training/day-coverage'
import type { DataLoadScope, MobileDataSnapshot, SnapshotField } from '../types/snapshot'
import { getCoveredAthleteIds, type LoadedFields } from './app-data'

/**
 * The snapshot fields that contain each kind of data. A full refresh marks a kind of data as loaded only if
 * all of its fields were loaded.
 */
const FIELDS_BY_PART: Partial<Record<DayDataKind, readonly SnapshotField[]>> = {
  plans: ['assignedPlans'],
  execution: ['executionResults'],
  diary: ['coachDiaryEntries'],
  readiness: ['readinessHistory', 'readinessEntry'],
  // `deviceHealthSamples` is not listed, because only charts need it.
  devices: ['deviceHealthSummaries', 'deviceWorkouts'],
}

const COMPETITION_FIELDS: readonly SnapshotField[] = ['competitions', 'competitionPlans']

/**
 * Returns the days for which a full refresh loads this kind of data completely. For athletes, this includes
 * today, except that reports are loaded only for the requested day. For coaches, it is the requested day, and
 * for readiness entries also today.
 */
function listDays(part: DayDataKind, entryDate: string, isAthlete: boolean | undefined): string[] {
  if (part === 'plans') return ['active']
  if (!isAthlete) return part === 'readiness' ? [entryDate, todayValue()] : [entryDate]
  if (part === 'execution') return [entryDate]
  return part === 'readiness' ? [todayValue()] : [entryDate, todayValue()]
}

/**
 * Returns the entries that a full refresh adds to `trainingCoverage`, which stores when each kind of data was
 * last loaded for an athlete and a day. They are the same as if each day had been loaded with a request of
 * its own.
 */
export function getLoadCoverage(
  loaded: LoadedFields,
  scope: DataLoadScope | undefined,
  loadedAt: string,
): NonNullable<MobileDataSnapshot['trainingCoverage']> {
  if (!scope) return {}
  const { entryDate, executionDateScoped: isAthlete, unavailableFields } = scope
  const parts = (Object.keys(FIELDS_BY_PART) as DayDataKind[]).filter(
    part => !FIELDS_BY_PART[part]?.some(field => unavailableFields.includes(field)),
  )
  const hasStarts = !COMPETITION_FIELDS.some(field => unavailableFields.includes(field))
  const keys = [...getCoveredAthleteIds(loaded, scope)].flatMap(athleteId => [
    ...(hasStarts ? [getCompetitionsKey(athleteId)] : []),
    ...parts.flatMap(part =>
      listDays(part, entryDate, isAthlete).map(day => getCoverageKey(athleteId, part, day)),
    ),
  ])
  if (!isAthlete && !unavailableFields.includes('athletes')) keys.push(TEAM_KEY)
  return Object.fromEntries(keys.map(key => [key, loadedAt]))
}

/**
 * Returns `trainingCoverage` without the athletes who have left the team. Their records are deleted, so they
 * must count as not loaded if the athletes come back.
 */
export function getCoverageOfRemainingTeam(
  before: MobileDataSnapshot,
  after: MobileDataSnapshot,
): Record<string, string> {
  const team = new Set(after.athletes.map(({ athleteId }) => athleteId))
  const left = before.athletes.filter(({ athleteId }) => !team.has(athleteId))
  const starts = left.map(({ athleteId }) => JSON.stringify([athleteId]).replace(/]$/, ','))
  const isKept = ([key]: [string, string]) => !starts.some(start => key.startsWith(start))
  return Object.fromEntries(Object.entries(before.trainingCoverage ?? {}).filter(isKept))
}
