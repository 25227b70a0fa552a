import { todayValue } from '../lib/dates'
import {
  keepDeviceWorkoutSamples,
  mergeDeviceHealthSamples,
} from '../lib/device-health/device-health-upserts'
import type { DataLoadScope, MobileDataSnapshot } from '../types/snapshot'
import type { AssignedPlan, ExecutionResult } from '../types/training'
import {
  createResultDating,
  mergePrescriptionFeed,
  readDayKey,
  readId,
  replacePartition,
  toElapsedPlan,
} from './partitions'

/** What is read besides the nutrition day. */
type LoadedFields = Omit<
  MobileDataSnapshot,
  'savedAt' | 'nutrition' | 'todaysNutrition' | 'trainingCoverage' | 'historyCoverage'
>

/**
 * The snapshot with everything that was read, each in the place of what it speaks for: one athlete's day,
 * one athlete's plans, or everything. An answer without a scope is taken whole.
 */
export function mergeScopedBootstrapData(
  current: MobileDataSnapshot,
  loaded: LoadedFields,
  scope: DataLoadScope | undefined,
): MobileDataSnapshot {
  if (!scope) return { ...current, ...loaded }
  const read = { ...current, ...withoutFailedFields(loaded, scope) }
  const merged: MobileDataSnapshot = {
    ...read,
    coachDiaryEntries: replacePartition(current.coachDiaryEntries, read.coachDiaryEntries, readId),
    assignedPlanHistory: [...current.assignedPlanHistory, ...findElapsedPlans(current, read, scope)],
    executionResults: mergeExecutionResults(current, read, scope),
    deviceWorkouts: keepDeviceWorkoutSamples(current.deviceWorkouts, read.deviceWorkouts),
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
  return scope.unavailableFields.includes('athletes') ? mergeWithoutRoster(current, merged) : merged
}

/** A failed read must never pass for an empty list. */
function withoutFailedFields(loaded: LoadedFields, scope: DataLoadScope): Partial<LoadedFields> {
  const failed = new Set<string>(scope.unavailableFields)
  return Object.fromEntries(Object.entries(loaded).filter(([field]) => !failed.has(field)))
}

/** Plans of past days that the server no longer lists as active. */
function findElapsedPlans(
  current: MobileDataSnapshot,
  read: MobileDataSnapshot,
  scope: DataLoadScope,
): AssignedPlan[] {
  const today = todayValue()
  const knownIds = new Set([...read.assignedPlans, ...current.assignedPlanHistory].map(plan => plan.id))
  return current.assignedPlans
    .filter(plan => plan.day.dayDate < today && !knownIds.has(plan.id))
    .filter(plan => !scope.assignedPlansScoped || plan.athleteId === scope.athleteId)
    .map(toElapsedPlan)
}

function mergeExecutionResults(
  current: MobileDataSnapshot,
  read: MobileDataSnapshot,
  { athleteId, entryDate, executionDateScoped }: DataLoadScope,
): ExecutionResult[] {
  if (!athleteId && !executionDateScoped) return read.executionResults
  const dateOf = createResultDating(current.assignedPlans, current.assignedPlanHistory, read.assignedPlans)
  const isCovered = (result: ExecutionResult): boolean =>
    (!athleteId || result.athleteId === athleteId) && (!entryDate || dateOf(result) === entryDate)
  return replacePartition(
    current.executionResults,
    read.executionResults.filter(isCovered),
    readId,
    isCovered,
  )
}

/**
 * What was read for one athlete. The recent days that came along are kept; only what is missing from
 * the chosen day counts as deleted.
 */
function mergeOneAthlete(
  current: MobileDataSnapshot,
  merged: MobileDataSnapshot,
  { entryDate, assignedPlansScoped, executionDateScoped }: DataLoadScope,
  athleteId: string,
): MobileDataSnapshot {
  const isOwn = (item: OwnRecord): boolean => item.athleteId === athleteId
  const isOfDay = (item: OwnRecord): boolean => !entryDate || item.entryDate === entryDate
  const isCovered = (item: OwnRecord): boolean => isOwn(item) && isOfDay(item)
  const replaceOwn = <Item extends OwnRecord>(
    stored: readonly Item[],
    read: readonly Item[],
    isReplaced: (item: Item) => boolean,
  ): Item[] => replacePartition(stored, read.filter(isOwn), readId, isReplaced)

  return {
    ...merged,
    assignedPlans: assignedPlansScoped
      ? replaceOwn(current.assignedPlans, merged.assignedPlans, isOwn)
      : merged.assignedPlans,
    readinessHistory: replacePartition(
      current.readinessHistory,
      merged.readinessHistory.filter(isOwn),
      readDayKey,
    ),
    deviceHealthSummaries: replaceOwn(current.deviceHealthSummaries, merged.deviceHealthSummaries, isCovered),
    deviceWorkouts: replaceOwn(current.deviceWorkouts, merged.deviceWorkouts, isCovered),
    deviceWorkoutLinks: replaceOwn(
      current.deviceWorkoutLinks,
      merged.deviceWorkoutLinks,
      link => isOwn(link) && isOfDay(link.workout),
    ),
    // An athlete's own reading brings the samples of one day, while the watch screen always shows today.
    deviceHealthSamples: executionDateScoped
      ? mergeDeviceHealthSamples(
          current.deviceHealthSamples.filter(sample => !isCovered(sample)),
          merged.deviceHealthSamples,
        )
      : merged.deviceHealthSamples,
  }
}

/** Without the roster only the athletes with a plan are known; what is stored of the others stays. */
function mergeWithoutRoster(current: MobileDataSnapshot, merged: MobileDataSnapshot): MobileDataSnapshot {
  const readIds = new Set<string | undefined>(merged.assignedPlans.map(plan => plan.athleteId))
  const isRead = (item: OwnRecord): boolean => readIds.has(item.athleteId)
  const replaceRead = <Item extends OwnRecord>(stored: readonly Item[], read: readonly Item[]): Item[] =>
    replacePartition(stored, read, readId, isRead)

  return {
    ...merged,
    executionResults: replaceRead(current.executionResults, merged.executionResults),
    readinessHistory: replacePartition(current.readinessHistory, merged.readinessHistory, readDayKey, isRead),
    deviceHealthSummaries: replaceRead(current.deviceHealthSummaries, merged.deviceHealthSummaries),
    deviceWorkouts: replaceRead(current.deviceWorkouts, merged.deviceWorkouts),
    deviceWorkoutLinks: replaceRead(current.deviceWorkoutLinks, merged.deviceWorkoutLinks),
  }
}

interface OwnRecord {
  id?: string
  athleteId?: string
  entryDate?: string
}
