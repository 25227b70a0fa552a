import type { DeviceHealthSample } from '../types/device-health'
import type { AssignedPlan, ExecutionResult } from '../types/training'
import { readList } from './answers'
import {
  type AppDataReading,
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
export async function loadAthleteFields(reading: AppDataReading): Promise<RoleFields> {
  const { client, entryDate } = reading
  const { nutritionDay, workouts, results, ...fields } = await readTogether({
    ...startCommonReads(reading),
    coachDiaryEntries: supplementaryList(reading, 'coachDiaryEntries', '/diary', 'entries'),
    deviceHealthSummaries: supplementaryList(
      reading,
      'deviceHealthSummaries',
      '/device-health/daily-summaries',
      'summaries',
    ),
    deviceHealthSamples: loadDeviceHealthSamples(reading),
    workouts: loadDeviceWorkouts(reading, [
      withQuery('/device-health/workouts', { includeSamples: false }),
      withQuery('/device-health/workouts', { entryDate, includeSamples: false }),
    ]),
    readinessEntry: supplementaryRecord(reading, 'readinessEntry', '/readiness/today', 'entry'),
    readinessHistory: supplementaryList(reading, 'readinessHistory', '/readiness/recent', 'entries'),
    results: client.read(withQuery('/execution', { scope: 'all', entryDate }), answer =>
      readList<ExecutionResult>(answer, 'results'),
    ),
  })
  return {
    ...fields,
    ...nutritionDay,
    ...workouts,
    executionResults: selectOwnResults(reading, results, fields.assignedPlans),
    athletes: [],
    coachAiReviews: [],
  }
}

async function loadDeviceHealthSamples(reading: AppDataReading): Promise<DeviceHealthSample[]> {
  const samples = await Promise.all(
    DEVICE_HEALTH_SAMPLE_METRICS.map(metric =>
      supplementaryList(
        reading,
        'deviceHealthSamples',
        withQuery('/device-health/samples', { metric, entryDate: reading.entryDate }),
        'samples',
      ),
    ),
  )
  return samples.flat()
}

function selectOwnResults(
  { athleteId, entryDate, unavailableFields }: AppDataReading,
  results: readonly ExecutionResult[],
  plans: readonly AssignedPlan[],
): ExecutionResult[] {
  const { ofDay, areAllDated } = selectResultsOfDay(results, plans, entryDate)
  if (!areAllDated) unavailableFields.add('executionResults')
  return ofDay.filter(result => !athleteId || result.athleteId === athleteId)
}
