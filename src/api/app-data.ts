import type { UserRole } from '../types/session'
import type { AppDataLoadResult, DataLoadScope } from '../types/snapshot'
import type { PrescriptionChange } from '../types/training'
import { readList } from './answers'
import { loadAthleteFields } from './app-data-athlete'
import { loadCoachFields } from './app-data-coach'
import { type AppDataReading, toMobileNutritionLoadResult } from './app-data-reads'
import type { MobileApiClient } from './client'
import { withQuery } from './paths'
import { isAccessRefusal, MobileApiError } from './request'

/**
 * Everything that a role sees on a day. A part whose read failed is named in the result, so that the phone
 * keeps what it has stored of it. The history of plans is not among it: it is read page by page.
 */
export async function loadAppData(
  client: MobileApiClient,
  role: UserRole,
  entryDate: string,
  athleteId: string | null,
  { nutritionDate = entryDate }: { nutritionDate?: string } = {},
): Promise<AppDataLoadResult> {
  if (role === 'canteen') return loadCanteenData(client, nutritionDate)
  const reading: AppDataReading = {
    client,
    role,
    entryDate,
    nutritionDate,
    athleteId,
    unavailableFields: new Set(),
  }
  const prescriptionChanges = loadPrescriptionChanges(reading)
  // It is waited for last; should another read fail before, its own failure has been seen to.
  prescriptionChanges.catch(() => undefined)

  const fields = await (role === 'athlete' ? loadAthleteFields(reading) : loadCoachFields(reading))
  return {
    ...fields,
    ...(await prescriptionChanges),
    assignedPlanHistory: [],
    loadScope: describeScope(reading),
  }
}

/** The kitchen sees the meals of the day and nothing else. */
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
}: AppDataReading): Promise<
  Pick<AppDataLoadResult, 'prescriptionChanges' | 'prescriptionChangesUnavailable'>
> {
  try {
    const path = withQuery('/plans/assigned-changes', { athleteId: role === 'athlete' ? null : athleteId })
    const prescriptionChanges = readList<PrescriptionChange>(await client.request(path), 'changes')
    return { prescriptionChanges, prescriptionChangesUnavailable: false }
  } catch (error) {
    if (isAccessRefusal(error)) throw error
    // Older servers have no such feed.
    const isUnknown = error instanceof MobileApiError && error.statusCode === 404
    return isUnknown
      ? { prescriptionChanges: [], prescriptionChangesUnavailable: false }
      : { prescriptionChangesUnavailable: true }
  }
}

function describeScope({ role, athleteId, entryDate, unavailableFields }: AppDataReading): DataLoadScope {
  return {
    athleteId,
    entryDate,
    assignedPlansScoped: Boolean(athleteId),
    executionDateScoped: role === 'athlete',
    historyOmitted: true,
    // The links come in the answer of the workouts.
    unavailableFields: unavailableFields.has('deviceWorkouts')
      ? [...unavailableFields, 'deviceWorkoutLinks']
      : [...unavailableFields],
  }
}
