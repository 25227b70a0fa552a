import { todayValue } from '../lib/dates'
import type { DeviceWorkout, DeviceWorkoutLink } from '../types/device-health'
import type { NutritionDay } from '../types/nutrition'
import type { UserRole } from '../types/session'
import type { AppDataLoadResult, MobileDataSnapshot, SnapshotField } from '../types/snapshot'
import type { AdaptedPlan, AssignedPlan } from '../types/training'
import { loadMissingPlansOfToday } from './active-plans'
import type { MobileApiClient } from './client'
import { adaptedPlanPath, withQuery } from './paths'
import { isAccessRefusal } from './request'
import { readList, readOptionalList, readPlans, readRecord } from './responses'

/** The parameters of one call of `loadAppData`, and what it has found out so far. */
export interface AppDataContext {
  client: MobileApiClient
  role: UserRole
  entryDate: string
  nutritionDate: string
  /** The signed-in athlete, or the one whom a coach has selected. Null for the whole team. */
  athleteId: string | null
  /** Fields that could not be loaded. */
  unavailableFields: Set<SnapshotField>
  /** True if the plans show that the server has another date than the phone. */
  hasServerOtherDate?: boolean
}

/** The fields that are loaded in a different way for each role. */
export type RoleFields = Omit<
  AppDataLoadResult,
  'assignedPlanHistory' | 'prescriptionChanges' | 'prescriptionChangesUnavailable' | 'loadScope'
>

/** Like `Promise.all`, but for an object. Rejects with the first error. */
export async function resolveAll<Reads extends Record<string, Promise<unknown>>>(
  reads: Reads,
): Promise<{ [Name in keyof Reads]: Awaited<Reads[Name]> }> {
  const responses = await Promise.all(Object.values(reads))
  const names = Object.keys(reads)
  return Object.fromEntries(names.map((name, index) => [name, responses[index]])) as {
    [Name in keyof Reads]: Awaited<Reads[Name]>
  }
}

/**
 * Waits for a request that may fail. If it does, returns `empty` and marks the field as unavailable. Throws
 * only if the server refuses access.
 */
async function allowFailure<Value>(
  context: AppDataContext,
  field: SnapshotField,
  empty: Value,
  read: Promise<Value>,
): Promise<Value> {
  try {
    return await read
  } catch (error) {
    if (isAccessRefusal(error)) throw error
    context.unavailableFields.add(field)
    return empty
  }
}

type ListField = {
  [Field in SnapshotField]: MobileDataSnapshot[Field] extends unknown[] ? Field : never
}[SnapshotField]

/**
 * Fields for which screens don't distinguish between "no data" and "not loaded yet". Their requests are not
 * reported as data that a screen needs.
 */
const FIELDS_WITHOUT_LOADING_STATE: ReadonlySet<SnapshotField> = new Set<SnapshotField>([
  'coachAiReviews',
  'deviceHealthSamples',
])

export function loadOptionalList<Field extends ListField>(
  context: AppDataContext,
  field: Field,
  path: string,
  name: string,
): Promise<MobileDataSnapshot[Field]> {
  const parse = (response: unknown) => readList(response, name) as MobileDataSnapshot[Field]
  const read = FIELDS_WITHOUT_LOADING_STATE.has(field)
    ? context.client.request(path).then(parse)
    : context.client.requestForScreen(path, parse)
  return allowFailure(context, field, [] as MobileDataSnapshot[Field], read)
}

export function loadOptionalRecord<Field extends 'adaptedPlan' | 'readinessEntry'>(
  context: AppDataContext,
  field: Field,
  path: string,
  name: string,
): Promise<MobileDataSnapshot[Field]> {
  const read = context.client
    .request(path)
    .then(response => readRecord<MobileDataSnapshot[Field]>(response, name))
  return allowFailure(context, field, null, read)
}

/** Starts the requests that athletes and coaches have in common, and returns their promises. */
export function startCommonRequests(context: AppDataContext) {
  const { client, role, nutritionDate, athleteId } = context
  const chosenAthleteId = role === 'athlete' ? null : athleteId
  const query = { athleteId: chosenAthleteId }
  const assignedPlans = loadAssignedPlans(context)
  return {
    assignedPlans,
    adaptedPlan: loadAdaptedPlan(context, assignedPlans),
    competitions: loadOptionalList(
      context,
      'competitions',
      withQuery('/competitions', query),
      'competitions',
    ),
    competitionPlans: loadOptionalList(
      context,
      'competitionPlans',
      withQuery('/competition-plans', query),
      'competitionPlans',
    ),
    nutritionDay: client
      .loadNutritionDay(nutritionDate, chosenAthleteId)
      .then(response => toMobileNutritionLoadResult(response.nutrition))
      .catch(() => toMobileNutritionLoadResult(undefined)),
  }
}

async function loadAssignedPlans(context: AppDataContext): Promise<AssignedPlan[]> {
  const { athleteId, client, unavailableFields } = context
  const read = (path: string) => client.requestForScreen(path, readPlans)
  const plans = await read(withQuery('/plans/assigned', { athleteId }))
  if (!athleteId) return plans
  const missing = await allowFailure(
    context,
    'assignedPlans',
    [],
    loadMissingPlansOfToday(read, athleteId, plans),
  )
  // Keeps the stored adapted plan if today's plans could not be loaded. The date of the server is not known
  // then, and the adapted plan may belong to another day.
  if (unavailableFields.has('assignedPlans')) unavailableFields.add('adaptedPlan')
  const today = todayValue()
  context.hasServerOtherDate = missing.length > 0 || plans.some(({ day }) => day.dayDate < today)
  return [...plans, ...missing].filter(plan => plan.athleteId === athleteId)
}

/**
 * Loads the plan that is adapted to today's readiness. If the server has another date than the phone,
 * requests the plan for the phone's date, with a short timeout because not every server supports this. If
 * there is no such plan, the stored adapted plan stays.
 */
async function loadAdaptedPlan(
  context: AppDataContext,
  plansRead: Promise<unknown>,
): Promise<AdaptedPlan | null> {
  const { athleteId, client, role, unavailableFields } = context
  if (role !== 'athlete' && !athleteId) return null
  const url = adaptedPlanPath(role, athleteId)
  const adaptedPlan = await loadOptionalRecord(context, 'adaptedPlan', url, 'adaptedPlan')
  await plansRead
  const entryDate = todayValue()
  if (!context.hasServerOtherDate || adaptedPlan?.dayDate === entryDate) return adaptedPlan
  const ofToday = await client
    .request(withQuery(url, { entryDate }), { timeoutMs: 5_000 })
    .then(response => readRecord<AdaptedPlan>(response, 'adaptedPlan'))
    .catch(() => null)
  if (ofToday?.dayDate === entryDate) return ofToday
  unavailableFields.add('adaptedPlan')
  return null
}

/**
 * Returns the nutrition fields for the result of a load. Null means that the day has no meals, and undefined
 * that the nutrition data could not be loaded.
 */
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

/**
 * Loads workouts with several requests. If two responses contain the same workout, the one of the later path
 * counts.
 */
export async function loadDeviceWorkouts(
  context: AppDataContext,
  paths: readonly string[],
): Promise<LoadedWorkouts> {
  const nothing: LoadedWorkouts = { deviceWorkouts: [], deviceWorkoutLinks: [] }
  const responses = await Promise.all(
    paths.map(path => allowFailure(context, 'deviceWorkouts', nothing, loadWorkouts(context.client, path))),
  )
  return {
    deviceWorkouts: removeDuplicates(responses.flatMap(response => response.deviceWorkouts)),
    deviceWorkoutLinks: removeDuplicates(responses.flatMap(response => response.deviceWorkoutLinks)),
  }
}

function loadWorkouts(client: MobileApiClient, path: string): Promise<LoadedWorkouts> {
  return client.requestForScreen(path, response => ({
    deviceWorkouts: readList(response, 'workouts'),
    deviceWorkoutLinks: readOptionalList(response, 'links'),
  }))
}

/** Keeps the last record of each id, at the position of the first one. */
function removeDuplicates<Item extends { id?: string }>(items: readonly Item[]): Item[] {
  return [...new Map(items.map(item => [item.id ?? item, item])).values()]
}
