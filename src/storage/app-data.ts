import { todayValue } from '../lib/dates'
import {
  keepDeviceWorkoutSamples,
  mergeDeviceHealthSamples,
} from '../lib/device-health/merge/device-health-upserts'
import type { DataLoadScope, MobileDataSnapshot } from '../types/snapshot'
import type { AssignedPlan } from '../types/training'
import {
  createResultDating,
  invalidateChangedAdaptation,
  mergePrescriptionFeed,
  readDayKey,
  readId,
  replacePartition,
  toElapsedPlan,
} from './partitions'

/** What is read besides the nutrition day. */
export type LoadedFields = Omit<
  MobileDataSnapshot,
  'savedAt' | 'nutrition' | 'todaysNutrition' | 'trainingCoverage' | 'historyCoverage'
>

/**
 * The snapshot with everything that was read, each in the place of what it speaks for: the days and the athletes
 * that were asked for. An answer without a scope is taken whole.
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
  // An adapted plan is read for one athlete alone.
  return invalidateChangedAdaptation(current, { ...merged, adaptedPlan: current.adaptedPlan })
}

/** Whom an answer speaks for. Without the roster only those with a plan are known. */
export function findAskedAthletes(
  { assignedPlans, athletes }: Pick<LoadedFields, 'assignedPlans' | 'athletes'>,
  { athleteId, unavailableFields }: DataLoadScope,
): Set<string> {
  if (athleteId) return new Set([athleteId])
  const roster = unavailableFields.includes('athletes') ? [] : athletes
  return new Set([...roster, ...assignedPlans].map(item => item.athleteId))
}

/** A failed read must never pass for an empty list. */
function withoutFailedFields(loaded: LoadedFields, scope: DataLoadScope): Partial<LoadedFields> {
  const failed = new Set<string>(scope.unavailableFields)
  return Object.fromEntries(Object.entries(loaded).filter(([field]) => !failed.has(field)))
}

/**
 * The list of a whole team begins with the server's today, which may not be the phone's: a plan of today goes with the
 * reads of its athlete's day alone, or with the athlete.
 */
function mergePlansOfTeam(current: MobileDataSnapshot, read: MobileDataSnapshot): AssignedPlan[] {
  const today = todayValue()
  const team = new Set(read.athletes.map(({ athleteId }) => athleteId))
  const isCovered = (plan: AssignedPlan) => plan.day.dayDate !== today || !team.has(plan.athleteId)
  return replacePartition(current.assignedPlans, read.assignedPlans, readId, isCovered)
}

/** Plans of past days, and of today, that the server no longer lists as active. */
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
 * What goes by athlete and day. Only what is missing from the day that was asked for counts as deleted; what else is
 * known goes when an athlete has left the team.
 */
function mergeDays(
  current: MobileDataSnapshot,
  read: MobileDataSnapshot,
  scope: DataLoadScope,
): Partial<MobileDataSnapshot> {
  const { athleteId, entryDate, unavailableFields } = scope
  const asked = findAskedAthletes(read, scope)
  const isAsked = (item: OwnRecord): boolean => asked.has(item.athleteId ?? '')
  const isWholeTeam = !athleteId && !unavailableFields.includes('athletes')
  const hasLeft = (item: OwnRecord): boolean => isWholeTeam && !isAsked(item)
  const isCovered = (item: OwnRecord, day: string | undefined): boolean =>
    hasLeft(item) || (isAsked(item) && (!entryDate || day === entryDate))
  const replaceDay = <Item extends OwnRecord>(
    stored: readonly Item[],
    incoming: readonly Item[],
    dayOf: (item: Item) => string | undefined = item => item.entryDate,
  ): Item[] =>
    replacePartition(stored, incoming.filter(isAsked), readId, item => isCovered(item, dayOf(item)))

  const dayOfResult = createResultDating(
    current.assignedPlans,
    current.assignedPlanHistory,
    read.assignedPlans,
  )
  const workouts = keepDeviceWorkoutSamples(current.deviceWorkouts, read.deviceWorkouts)
  return {
    executionResults: replaceDay(current.executionResults, read.executionResults, dayOfResult),
    // The latest answers come along with those of the day.
    readinessHistory: replacePartition(
      current.readinessHistory,
      read.readinessHistory.filter(isAsked),
      readDayKey,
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
  const isOwn = (item: OwnRecord): boolean => item.athleteId === athleteId
  const replaceOwn = <Item extends OwnRecord>(stored: readonly Item[], read: readonly Item[]): Item[] =>
    replacePartition(stored, read.filter(isOwn), readId, isOwn)
  return {
    ...merged,
    assignedPlans: assignedPlansScoped
      ? replaceOwn(current.assignedPlans, merged.assignedPlans)
      : merged.assignedPlans,
    competitions: replacePartition(current.competitions, merged.competitions, readId),
    competitionPlans: replaceOwn(current.competitionPlans, merged.competitionPlans),
  }
}

interface OwnRecord {
  id?: string
  athleteId?: string
  entryDate?: string
}
