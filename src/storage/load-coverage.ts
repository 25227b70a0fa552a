import { todayValue } from '../lib/dates'
import { type DayPart, getDayKey, getStartsKey, TEAM_KEY } from '../lib/training/day-coverage'
import type { DataLoadScope, MobileDataSnapshot, SnapshotField } from '../types/snapshot'
import { findAskedAthletes, type LoadedFields } from './app-data'

/** What must have come for a part of the day to count as read. */
const FIELDS: Partial<Record<DayPart, readonly SnapshotField[]>> = {
  plans: ['assignedPlans'],
  execution: ['executionResults'],
  diary: ['coachDiaryEntries'],
  readiness: ['readinessHistory', 'readinessEntry'],
  // The single measurements are for graphs alone.
  devices: ['deviceHealthSummaries', 'deviceWorkouts'],
}

const STARTS: readonly SnapshotField[] = ['competitions', 'competitionPlans']

/**
 * An athlete's own records come with the latest of each kind, whatever day was chosen, and only reports for that day
 * alone. An old check-in need not be among them. A coach reads the chosen day and the latest check-ins.
 */
function listDays(part: DayPart, entryDate: string, isAthlete: boolean | undefined): string[] {
  if (part === 'plans') return ['active']
  if (!isAthlete) return part === 'readiness' ? [entryDate, todayValue()] : [entryDate]
  if (part === 'execution') return [entryDate]
  return part === 'readiness' ? [todayValue()] : [entryDate, todayValue()]
}

/** What a reading of all data has covered, in the same terms as the small reads of single days. */
export function describeLoadCoverage(
  loaded: LoadedFields,
  scope: DataLoadScope | undefined,
  loadedAt: string,
): NonNullable<MobileDataSnapshot['trainingCoverage']> {
  if (!scope) return {}
  const { entryDate, executionDateScoped: isAthlete, unavailableFields } = scope
  const parts = (Object.keys(FIELDS) as DayPart[]).filter(
    part => !FIELDS[part]?.some(field => unavailableFields.includes(field)),
  )
  const hasStarts = !STARTS.some(field => unavailableFields.includes(field))
  const keys = [...findAskedAthletes(loaded, scope)].flatMap(athleteId => [
    ...(hasStarts ? [getStartsKey(athleteId)] : []),
    ...parts.flatMap(part =>
      listDays(part, entryDate, isAthlete).map(day => getDayKey(athleteId, part, day)),
    ),
  ])
  if (!isAthlete && !unavailableFields.includes('athletes')) keys.push(TEAM_KEY)
  return Object.fromEntries(keys.map(key => [key, loadedAt]))
}

/** The records of somebody who has left the team go. Should they be wanted again, they count as never read. */
export function forgetLeavers(before: MobileDataSnapshot, after: MobileDataSnapshot): Record<string, string> {
  const team = new Set(after.athletes.map(({ athleteId }) => athleteId))
  const left = before.athletes.filter(({ athleteId }) => !team.has(athleteId))
  const starts = left.map(({ athleteId }) => JSON.stringify([athleteId]).replace(/]$/, ','))
  const isKept = ([key]: [string, string]) => !starts.some(start => key.startsWith(start))
  return Object.fromEntries(Object.entries(before.trainingCoverage ?? {}).filter(isKept))
}
