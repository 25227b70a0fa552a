import { todayValue } from '../lib/dates'
import type { DeviceWorkout, DeviceWorkoutLink } from '../types/device-health'
import type { NutritionDay } from '../types/nutrition'
import type { UserRole } from '../types/session'
import type { AppDataLoadResult, MobileDataSnapshot, SnapshotField } from '../types/snapshot'
import type { AdaptedPlan, AssignedPlan } from '../types/training'
import { readMissingPlans } from './active-plans'
import { readList, readOptionalList, readPlans, readRecord } from './answers'
import type { MobileApiClient } from './client'
import { adaptedPlanPath, withQuery } from './paths'
import { isAccessRefusal } from './request'

/** One reading of all data under way. */
export interface AppDataReading {
  client: MobileApiClient
  role: UserRole
  entryDate: string
  nutritionDate: string
  /** The signed-in athlete, or the one that a coach has chosen; null for the whole team. */
  athleteId: string | null
  /** Parts whose reads failed. */
  unavailableFields: Set<SnapshotField>
  /** The plans have shown that the server's today is not the phone's. */
  isTodayElsewhere?: boolean
}

/** What is read for each role in its own way. */
export type RoleFields = Omit<
  AppDataLoadResult,
  'assignedPlanHistory' | 'prescriptionChanges' | 'prescriptionChangesUnavailable' | 'loadScope'
>

/** The answers of several reads under their names; the first failure is the failure of all. */
export async function readTogether<Reads extends Record<string, Promise<unknown>>>(
  reads: Reads,
): Promise<{ [Name in keyof Reads]: Awaited<Reads[Name]> }> {
  const answers = await Promise.all(Object.values(reads))
  const names = Object.keys(reads)
  return Object.fromEntries(names.map((name, index) => [name, answers[index]])) as {
    [Name in keyof Reads]: Awaited<Reads[Name]>
  }
}

/** A read that the others can do without: should it fail, its field is marked and stays empty. */
async function supplementary<Value>(
  reading: AppDataReading,
  field: SnapshotField,
  empty: Value,
  read: Promise<Value>,
): Promise<Value> {
  try {
    return await read
  } catch (error) {
    if (isAccessRefusal(error)) throw error
    reading.unavailableFields.add(field)
    return empty
  }
}

type ListField = {
  [Field in SnapshotField]: MobileDataSnapshot[Field] extends unknown[] ? Field : never
}[SnapshotField]

/** No page says "nothing" for want of them. */
const UNAWAITED: ReadonlySet<SnapshotField> = new Set<SnapshotField>([
  'coachAiReviews',
  'deviceHealthSamples',
])

export function supplementaryList<Field extends ListField>(
  reading: AppDataReading,
  field: Field,
  path: string,
  name: string,
): Promise<MobileDataSnapshot[Field]> {
  const take = (answer: unknown) => readList(answer, name) as MobileDataSnapshot[Field]
  const read = UNAWAITED.has(field)
    ? reading.client.request(path).then(take)
    : reading.client.read(path, take)
  return supplementary(reading, field, [] as MobileDataSnapshot[Field], read)
}

export function supplementaryRecord<Field extends 'adaptedPlan' | 'readinessEntry'>(
  reading: AppDataReading,
  field: Field,
  path: string,
  name: string,
): Promise<MobileDataSnapshot[Field]> {
  const read = reading.client
    .request(path)
    .then(answer => readRecord<MobileDataSnapshot[Field]>(answer, name))
  return supplementary(reading, field, null, read)
}

/** The reads that an athlete and a coach have in common, started at once. */
export function startCommonReads(reading: AppDataReading) {
  const { client, role, nutritionDate, athleteId } = reading
  const chosenAthleteId = role === 'athlete' ? null : athleteId
  const query = { athleteId: chosenAthleteId }
  const assignedPlans = loadAssignedPlans(reading)
  return {
    assignedPlans,
    adaptedPlan: loadAdaptedPlan(reading, assignedPlans),
    competitions: supplementaryList(
      reading,
      'competitions',
      withQuery('/competitions', query),
      'competitions',
    ),
    competitionPlans: supplementaryList(
      reading,
      'competitionPlans',
      withQuery('/competition-plans', query),
      'competitionPlans',
    ),
    nutritionDay: client
      .loadNutritionDay(nutritionDate, chosenAthleteId)
      .then(answer => toMobileNutritionLoadResult(answer.nutrition))
      .catch(() => toMobileNutritionLoadResult(undefined)),
  }
}

async function loadAssignedPlans(reading: AppDataReading): Promise<AssignedPlan[]> {
  const { athleteId, client, unavailableFields } = reading
  const read = (path: string) => client.read(path, readPlans)
  const plans = await read(withQuery('/plans/assigned', { athleteId }))
  if (!athleteId) return plans
  const missing = await supplementary(reading, 'assignedPlans', [], readMissingPlans(read, athleteId, plans))
  // Nobody knows then which day the server takes for today.
  if (unavailableFields.has('assignedPlans')) unavailableFields.add('adaptedPlan')
  const today = todayValue()
  reading.isTodayElsewhere = missing.length > 0 || plans.some(({ day }) => day.dayDate < today)
  return [...plans, ...missing].filter(plan => plan.athleteId === athleteId)
}

/**
 * Where the server has another today than the phone, it is asked for the phone's. Not every server answers that, so nothing
 * waits for it long; what a server says of its own day leaves the phone the adaptation that it has.
 */
async function loadAdaptedPlan(
  reading: AppDataReading,
  plansRead: Promise<unknown>,
): Promise<AdaptedPlan | null> {
  const { athleteId, client, role, unavailableFields } = reading
  if (role !== 'athlete' && !athleteId) return null
  const url = adaptedPlanPath(role, athleteId)
  const adaptedPlan = await supplementaryRecord(reading, 'adaptedPlan', url, 'adaptedPlan')
  await plansRead
  const entryDate = todayValue()
  if (!reading.isTodayElsewhere || adaptedPlan?.dayDate === entryDate) return adaptedPlan
  const ofToday = await client
    .request(withQuery(url, { entryDate }), { timeoutMs: 5_000 })
    .then(answer => readRecord<AdaptedPlan>(answer, 'adaptedPlan'))
    .catch(() => null)
  if (ofToday?.dayDate === entryDate) return ofToday
  unavailableFields.add('adaptedPlan')
  return null
}

/** Null is the server's word that the day has no meals; a missing value says nothing. */
export function toMobileNutritionLoadResult(
  nutrition: NutritionDay | null | undefined,
): Pick<AppDataLoadResult, 'nutrition' | 'nutritionLoadState'> {
  if (nutrition) return { nutrition, nutritionLoadState: 'available' }
  return { nutrition: null, nutritionLoadState: nutrition === null ? 'empty' : 'unavailable' }
}

export interface LoadedWorkouts {
  deviceWorkouts: DeviceWorkout[]
  deviceWorkoutLinks: DeviceWorkoutLink[]
}

/** The workouts of several answers; where two hold the same one, the later answer counts. */
export async function loadDeviceWorkouts(
  reading: AppDataReading,
  paths: readonly string[],
): Promise<LoadedWorkouts> {
  const nothing: LoadedWorkouts = { deviceWorkouts: [], deviceWorkoutLinks: [] }
  const answers = await Promise.all(
    paths.map(path => supplementary(reading, 'deviceWorkouts', nothing, loadWorkouts(reading.client, path))),
  )
  return {
    deviceWorkouts: mergeById(answers.flatMap(answer => answer.deviceWorkouts)),
    deviceWorkoutLinks: mergeById(answers.flatMap(answer => answer.deviceWorkoutLinks)),
  }
}

function loadWorkouts(client: MobileApiClient, path: string): Promise<LoadedWorkouts> {
  return client.read(path, answer => ({
    deviceWorkouts: readList(answer, 'workouts'),
    deviceWorkoutLinks: readOptionalList(answer, 'links'),
  }))
}

/** Each record once, where it first stood and as it last came. */
function mergeById<Item extends { id?: string }>(items: readonly Item[]): Item[] {
  return [...new Map(items.map(item => [item.id ?? item, item])).values()]
}
