/*
 * Loads the snapshot fields of a signed-in athlete from several endpoints in parallel and merges
 * them into one object. An optional read that fails gives an empty value and adds its field to
 * `unavailableFields` of the shared context, unless access was refused. The execution results have
 * no such fallback, so a failure there rejects the whole load. They are filtered last, because
 * that needs the loaded plans.
 */
import type { DeviceHealthSample } from '../types/device-health'
import type { AssignedPlan, ExecutionResult } from '../types/training'
import {
  type AppDataContext,
  loadDeviceWorkouts,
  loadOptionalList,
  loadOptionalRecord,
  type RoleFields,
  resolveAll,
  startCommonRequests,
} from './app-data-reads'
import { withQuery } from './paths'
import { selectResultsOfDay } from './requested-days'
import { readList } from './responses'

const DEVICE_HEALTH_SAMPLE_METRICS = ['heart_rate', 'oxygen_saturation', 'stress']

/** Loads the data of the signed-in athlete, with all requests at the same time. */
export async function loadAthleteFields(context: AppDataContext): Promise<RoleFields> {
  const { client, entryDate } = context
  // `nutritionDay` and `workouts` each hold several fields, so they are taken out here and spread
  // into the result below. The workout path with `entryDate` comes second, so its version wins if
  // both responses contain the same workout.
  const { nutritionDay, workouts, results, ...fields } = await resolveAll({
    ...startCommonRequests(context),
    coachDiaryEntries: loadOptionalList(context, 'coachDiaryEntries', '/diary', 'entries'),
    deviceHealthSummaries: loadOptionalList(
      context,
      'deviceHealthSummaries',
      '/device-health/daily-summaries',
      'summaries',
    ),
    deviceHealthSamples: loadDeviceHealthSamples(context),
    workouts: loadDeviceWorkouts(context, [
      withQuery('/device-health/workouts', { includeSamples: false }),
      withQuery('/device-health/workouts', { entryDate, includeSamples: false }),
    ]),
    readinessEntry: loadOptionalRecord(context, 'readinessEntry', '/readiness/today', 'entry'),
    readinessHistory: loadOptionalList(context, 'readinessHistory', '/readiness/recent', 'entries'),
    results: client.requestForScreen(withQuery('/execution', { scope: 'all', entryDate }), response =>
      readList<ExecutionResult>(response, 'results'),
    ),
  })
  return {
    ...fields,
    ...nutritionDay,
    ...workouts,
    executionResults: selectOwnResults(context, results, fields.assignedPlans),
    athletes: [],
    coachAiReviews: [],
  }
}

async function loadDeviceHealthSamples(context: AppDataContext): Promise<DeviceHealthSample[]> {
  // Each metric has its own request. If one fails, the samples of the others are kept, but the
  // field still counts as unavailable.
  const samples = await Promise.all(
    DEVICE_HEALTH_SAMPLE_METRICS.map(metric =>
      loadOptionalList(
        context,
        'deviceHealthSamples',
        withQuery('/device-health/samples', { metric, entryDate: context.entryDate }),
        'samples',
      ),
    ),
  )
  return samples.flat()
}

function selectOwnResults(
  { athleteId, entryDate, unavailableFields }: AppDataContext,
  results: readonly ExecutionResult[],
  plans: readonly AssignedPlan[],
): ExecutionResult[] {
  const { ofDay, areAllDated } = selectResultsOfDay(results, plans, entryDate)
  // The results found are still returned, but the field is marked as unavailable if they could not
  // all be dated.
  if (!areAllDated) unavailableFields.add('executionResults')
  // Without an athlete id, the results of the day aren't narrowed further.
  return ofDay.filter(result => !athleteId || result.athleteId === athleteId)
}
