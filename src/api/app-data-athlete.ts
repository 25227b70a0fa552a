import type { DeviceHealthSample } from '../types/device-health'
import type { AssignedPlan, ExecutionResult } from '../types/training'
import { readList } from './answers'
import {
  type FullLoad,
  loadDeviceWorkouts,
  type RoleFields,
  readTogether,
  startCommonReads,
  supplementaryList,
  supplementaryRecord,
} from './app-data-reads'
import { selectResultsOfDay } from './asked-days'
import { withQuery } from './paths'

const DEVICE_HEALTH_SAMPLE_METRICS = ['heart_rate', 'oxygen_saturation', 'stress']

/** An athlete's own data, all read at once. */
export async function loadAthleteFields(load: FullLoad): Promise<RoleFields> {
  const { client, entryDate } = load
  const { nutritionDay, workouts, results, ...fields } = await readTogether({
    ...startCommonReads(load),
    coachDiaryEntries: supplementaryList(load, 'coachDiaryEntries', '/diary', 'entries'),
    deviceHealthSummaries: supplementaryList(
      load,
      'deviceHealthSummaries',
      '/device-health/daily-summaries',
      'summaries',
    ),
    deviceHealthSamples: loadDeviceHealthSamples(load),
    workouts: loadDeviceWorkouts(load, [
      withQuery('/device-health/workouts', { includeSamples: false }),
      withQuery('/device-health/workouts', { entryDate, includeSamples: false }),
    ]),
    readinessEntry: supplementaryRecord(load, 'readinessEntry', '/readiness/today', 'entry'),
    readinessHistory: supplementaryList(load, 'readinessHistory', '/readiness/recent', 'entries'),
    adaptedPlan: supplementaryRecord(load, 'adaptedPlan', '/adapted-plan', 'adaptedPlan'),
    results: client
      .request(withQuery('/execution', { scope: 'all', entryDate }))
      .then(answer => readList<ExecutionResult>(answer, 'results')),
  })
  return {
    ...fields,
    ...nutritionDay,
    ...workouts,
    executionResults: selectOwnResults(load, results, fields.assignedPlans),
    athletes: [],
    coachAiReviews: [],
  }
}

async function loadDeviceHealthSamples(load: FullLoad): Promise<DeviceHealthSample[]> {
  const samples = await Promise.all(
    DEVICE_HEALTH_SAMPLE_METRICS.map(metric =>
      supplementaryList(
        load,
        'deviceHealthSamples',
        withQuery('/device-health/samples', { metric, entryDate: load.entryDate }),
        'samples',
      ),
    ),
  )
  return samples.flat()
}

function selectOwnResults(
  { athleteId, entryDate, unavailableFields }: FullLoad,
  results: readonly ExecutionResult[],
  plans: readonly AssignedPlan[],
): ExecutionResult[] {
  const { ofDay, areAllDated } = selectResultsOfDay(results, plans, entryDate)
  if (!areAllDated) unavailableFields.add('executionResults')
  return ofDay.filter(result => !athleteId || result.athleteId === athleteId)
}
