import { todayValue } from '../lib/dates'
import {
  keepDeviceWorkoutSamples,
  mergeDeviceHealthSamples,
} from '../lib/device-health/merge/device-health-upserts'
import type { DataLoadScope, MobileDataSnapshot } from '../types/snapshot'
import type { AssignedPlan } from '../types/training'
import {
  createResultDateLookup,
  getAthleteDayKey,
  invalidateChangedAdaptation,
  mergePrescriptionFeed,
  readId,
  replacePartition,
  toElapsedPlan,
} from './partitions'

/** All loaded data except the nutrition day. */
export type LoadedFields = Omit<
  MobileDataSnapshot,
  'savedAt' | 'nutrition' | 'todaysNutrition' | 'trainingCoverage' | 'historyCoverage'
>

/**
 * Merges the response to a full refresh into the snapshot. Without a `scope`, the loaded fields replace the
 * stored ones. With a `scope`, only records of its athletes and days are replaced.
 */
export function mergeScopedBootstrapData(
  current: MobileDataSnapshot,
  loaded: LoadedFields,
  scope: DataLoadScope | undefined,
): MobileDataSnapshot {
  if (!scope) return { ...current, ...loaded }
  const read = { ...current, ...withoutFailedFields(loaded, scope) }
  if (!scope.athleteId) read.assignedPlans = mergePlansOfTeam(current, read)
  const merged: MobileDataSnapshot = {
    ...read,
    ...mergeDays(current, read, scope),
    coachDiaryEntries: replacePartition(current.coachDiaryEntries, read.coachDiaryEntries, readId),
    assignedPlanHistory: [...current.assignedPlanHistory, ...findElapsedPlans(current, read, scope)],
  }
  if (loaded.prescriptionChanges) {
    merged.prescriptionChangesUnavailable = loaded.prescriptionChangesUnavailable ?? false
    merged.prescriptionChanges = mergePrescriptionFeed(
      current.prescriptionChanges ?? [],
      loaded.prescriptionChanges,
      change => !scope.athleteId || change.athleteId === scope.athleteId,
    )
  }
  if (scope.athleteId) return mergeOneAthlete(current, merged, scope, scope.athleteId)
  // Keeps the stored adapted plan, because a load of the whole team returns none.
  return invalidateChangedAdaptation(current, { ...merged, adaptedPlan: current.adaptedPlan })
}

/**
 * Returns the athletes for whom the response contains all data. If the list of athletes could not be loaded,
 * returns only those with a plan.
 */
export function getCoveredAthleteIds(
  { assignedPlans, athletes }: Pick<LoadedFields, 'assignedPlans' | 'athletes'>,
  { athleteId, unavailableFields }: DataLoadScope,
): Set<string> {
  if (athleteId) return new Set([athleteId])
  const roster = unavailableFields.includes('athletes') ? [] : athletes
  return new Set([...roster, ...assignedPlans].map(item => item.athleteId))
}

/**
 * Leaves out fields that could not be loaded. They would look like empty lists and delete the stored data.
 */
function withoutFailedFields(loaded: LoadedFields, scope: DataLoadScope): Partial<LoadedFields> {
  const failed = new Set<string>(scope.unavailableFields)
  return Object.fromEntries(Object.entries(loaded).filter(([field]) => !failed.has(field)))
}

/**
 * Merges the plans of a whole team. Keeps stored plans of today that are missing in the response, because the
 * server's date may differ from the phone's. Only a load of the athlete's day can remove them.
 */
function mergePlansOfTeam(current: MobileDataSnapshot, read: MobileDataSnapshot): AssignedPlan[] {
  const today = todayValue()
  const team = new Set(read.athletes.map(({ athleteId }) => athleteId))
  const isCovered = (plan: AssignedPlan) => plan.day.dayDate !== today || !team.has(plan.athleteId)
  return replacePartition(current.assignedPlans, read.assignedPlans, readId, isCovered)
}

/**
 * Returns the stored plans up to today that the server no longer lists as active. They belong to the history
 * now.
 */
function findElapsedPlans(
  current: MobileDataSnapshot,
  read: MobileDataSnapshot,
  scope: DataLoadScope,
): AssignedPlan[] {
  const today = todayValue()
  const knownIds = new Set([...read.assignedPlans, ...current.assignedPlanHistory].map(plan => plan.id))
  return current.assignedPlans
    .filter(plan => plan.day.dayDate <= today && !knownIds.has(plan.id))
    .filter(plan => !scope.assignedPlansScoped || plan.athleteId === scope.athleteId)
    .map(toElapsedPlan)
}

/**
 * Merges the records that belong to an athlete and a day. A stored record is removed only if it belongs to
 * the requested day and is missing in the response, or if its athlete has left the team.
 */
function mergeDays(
  current: MobileDataSnapshot,
  read: MobileDataSnapshot,
  scope: DataLoadScope,
): Partial<MobileDataSnapshot> {
  const { athleteId, entryDate, unavailableFields } = scope
  const coveredIds = getCoveredAthleteIds(read, scope)
  const isOfCoveredAthlete = (item: AthleteRecord): boolean => coveredIds.has(item.athleteId ?? '')
  const isWholeTeam = !athleteId && !unavailableFields.includes('athletes')
  const hasLeft = (item: AthleteRecord): boolean => isWholeTeam && !isOfCoveredAthlete(item)
  const isCovered = (item: AthleteRecord, day: string | undefined): boolean =>
    hasLeft(item) || (isOfCoveredAthlete(item) && (!entryDate || day === entryDate))
  const replaceDay = <Item extends AthleteRecord>(
    stored: readonly Item[],
    incoming: readonly Item[],
    getDate: (item: Item) => string | undefined = item => item.entryDate,
  ): Item[] =>
    replacePartition(stored, incoming.filter(isOfCoveredAthlete), readId, item =>
      isCovered(item, getDate(item)),
    )

  const getResultDate = createResultDateLookup(
    current.assignedPlans,
    current.assignedPlanHistory,
    read.assignedPlans,
  )
  const workouts = keepDeviceWorkoutSamples(current.deviceWorkouts, read.deviceWorkouts)
  return {
    executionResults: replaceDay(current.executionResults, read.executionResults, getResultDate),
    // Merges the entries by athlete and day, because the response contains the latest ones of each athlete,
    // not only those of the requested day.
    readinessHistory: replacePartition(
      current.readinessHistory,
      read.readinessHistory.filter(isOfCoveredAthlete),
      getAthleteDayKey,
      hasLeft,
    ),
    deviceHealthSummaries: replaceDay(current.deviceHealthSummaries, read.deviceHealthSummaries),
    deviceWorkouts: replaceDay(current.deviceWorkouts, workouts),
    deviceWorkoutLinks: replaceDay(
      current.deviceWorkoutLinks,
      read.deviceWorkoutLinks,
      link => link.workout.entryDate,
    ),
    deviceHealthSamples: mergeDeviceHealthSamples(
      current.deviceHealthSamples.filter(sample => !isCovered(sample, sample.entryDate)),
      read.deviceHealthSamples,
    ),
  }
}

function mergeOneAthlete(
  current: MobileDataSnapshot,
  merged: MobileDataSnapshot,
  { assignedPlansScoped }: DataLoadScope,
  athleteId: string,
): MobileDataSnapshot {
  const isOfAthlete = (item: AthleteRecord): boolean => item.athleteId === athleteId
  const replaceOfAthlete = <Item extends AthleteRecord>(
    stored: readonly Item[],
    read: readonly Item[],
  ): Item[] => replacePartition(stored, read.filter(isOfAthlete), readId, isOfAthlete)
  return {
    ...merged,
    assignedPlans: assignedPlansScoped
      ? replaceOfAthlete(current.assignedPlans, merged.assignedPlans)
      : merged.assignedPlans,
    competitions: replacePartition(current.competitions, merged.competitions, readId),
    competitionPlans: replaceOfAthlete(current.competitionPlans, merged.competitionPlans),
  }
}

interface AthleteRecord {
  id?: string
  athleteId?: string
  entryDate?: string
}
