import type { UserRole } from '../types/session'
import type { AppDataLoadResult, DataLoadScope } from '../types/snapshot'
import type { PrescriptionChange } from '../types/training'
import { loadAthleteFields } from './app-data-athlete'
import { loadCoachFields } from './app-data-coach'
import { type AppDataContext, toMobileNutritionLoadResult } from './app-data-reads'
import type { MobileApiClient } from './client'
import { withQuery } from './paths'
import { isAccessRefusal, MobileApiError } from './request'
import { readList } from './responses'

/**
 * Loads everything that a user sees on a day, except the plan history. Fields that could not be loaded are
 * listed in the result, so that their stored data is kept.
 */
export async function loadAppData(
  client: MobileApiClient,
  role: UserRole,
  entryDate: string,
  athleteId: string | null,
  { nutritionDate = entryDate }: { nutritionDate?: string } = {},
): Promise<AppDataLoadResult> {
  if (role === 'canteen') return loadCanteenData(client, nutritionDate)
  const context: AppDataContext = {
    client,
    role,
    entryDate,
    nutritionDate,
    athleteId,
    unavailableFields: new Set(),
  }
  const prescriptionChanges = loadPrescriptionChanges(context)
  // Prevents an unhandled rejection. This promise is awaited last, and another request may end the load
  // before.
  prescriptionChanges.catch(() => undefined)

  const fields = await (role === 'athlete' ? loadAthleteFields(context) : loadCoachFields(context))
  return {
    ...fields,
    ...(await prescriptionChanges),
    assignedPlanHistory: [],
    loadScope: describeScope(context),
  }
}

/** Loads the meals of the day, which is all that a canteen may see. */
async function loadCanteenData(client: MobileApiClient, date: string): Promise<AppDataLoadResult> {
  const { nutrition } = await client.loadNutritionDay(date)
  return {
    adaptedPlan: null,
    assignedPlans: [],
    assignedPlanHistory: [],
    athletes: [],
    coachAiReviews: [],
    coachDiaryEntries: [],
    competitionPlans: [],
    competitions: [],
    deviceHealthSamples: [],
    deviceHealthSummaries: [],
    deviceWorkoutLinks: [],
    deviceWorkouts: [],
    executionResults: [],
    readinessEntry: null,
    readinessHistory: [],
    ...toMobileNutritionLoadResult(nutrition),
  }
}

async function loadPrescriptionChanges({
  client,
  role,
  athleteId,
}: AppDataContext): Promise<
  Pick<AppDataLoadResult, 'prescriptionChanges' | 'prescriptionChangesUnavailable'>
> {
  try {
    const path = withQuery('/plans/assigned-changes', { athleteId: role === 'athlete' ? null : athleteId })
    const prescriptionChanges = readList<PrescriptionChange>(await client.request(path), 'changes')
    return { prescriptionChanges, prescriptionChangesUnavailable: false }
  } catch (error) {
    if (isAccessRefusal(error)) throw error
    // Treats a missing endpoint as an empty list, because older servers don't have it.
    const isUnknown = error instanceof MobileApiError && error.statusCode === 404
    return isUnknown
      ? { prescriptionChanges: [], prescriptionChangesUnavailable: false }
      : { prescriptionChangesUnavailable: true }
  }
}

function describeScope({ role, athleteId, entryDate, unavailableFields }: AppDataContext): DataLoadScope {
  return {
    athleteId,
    entryDate,
    assignedPlansScoped: Boolean(athleteId),
    executionDateScoped: role === 'athlete',
    historyOmitted: true,
    // Adds the links between workouts and plans, because the response with the workouts contains them.
    unavailableFields: unavailableFields.has('deviceWorkouts')
      ? [...unavailableFields, 'deviceWorkoutLinks']
      : [...unavailableFields],
  }
}
