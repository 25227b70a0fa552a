import type { CoachAthlete } from '../types/coach-review'
import type { DeviceHealthDailySummary } from '../types/device-health'
import type { ReadinessEntry } from '../types/readiness'
import type { AssignedPlan, ExecutionResult } from '../types/training'
import { readList } from './answers'
import {
  type AppDataReading,
  type LoadedWorkouts,
  loadDeviceWorkouts,
  type RoleFields,
  readTogether,
  startCommonReads,
  supplementaryList,
} from './app-data-reads'
import { shouldRequestReadinessDate } from './asked-days'
import { path, withQuery } from './paths'

/** A coach's data: first what tells who the athletes are, then the reads for each of them. */
export async function loadCoachFields(reading: AppDataReading): Promise<RoleFields> {
  const { nutritionDay, ...fields } = await readTogether({
    ...startCommonReads(reading),
    athletes: supplementaryList(reading, 'athletes', '/coach/athletes', 'athletes'),
    coachAiReviews: supplementaryList(reading, 'coachAiReviews', '/coach/ai-day-reviews', 'reviews'),
    coachDiaryEntries: supplementaryList(reading, 'coachDiaryEntries', '/coach/diary', 'entries'),
  })

  const { assignedPlans, athletes } = fields
  const athleteIds = resolveCoachDataAthleteIds(assignedPlans, athletes, reading.athleteId, true)
  const { workouts, ...athleteFields } = await readTogether({
    executionResults: loadCoachExecutionResults(reading, athleteIds),
    readinessHistory: loadCoachReadinessEntries(reading, athleteIds),
    deviceHealthSummaries: loadCoachDeviceHealthSummaries(reading, athleteIds),
    workouts: loadCoachDeviceWorkouts(reading, athleteIds),
  })
  return {
    ...fields,
    ...nutritionDay,
    ...athleteFields,
    ...workouts,
    deviceHealthSamples: [],
    readinessEntry: null,
  }
}

/**
 * The chosen athlete alone, where he is one of the coach's or the choice is `forced`. A plan may belong to someone whom the
 * roster lacks, and an athlete may have no plan.
 */
export function resolveCoachDataAthleteIds(
  plans: readonly AssignedPlan[],
  athletes: readonly CoachAthlete[],
  chosenId: string | null = null,
  isForced = false,
): string[] {
  const ids = [...new Set([...plans, ...athletes].map(({ athleteId }) => athleteId))].filter(Boolean)
  return chosenId && (isForced || ids.includes(chosenId)) ? [chosenId] : ids
}

async function loadPerAthlete<Item>(
  athleteIds: readonly string[],
  read: (athleteId: string) => Promise<Item[]>,
): Promise<Item[]> {
  return (await Promise.all(athleteIds.map(read))).flat()
}

/** Reports are what a coach decides by: without any one of them the reading fails. */
function loadCoachExecutionResults(
  { client, entryDate }: AppDataReading,
  athleteIds: readonly string[],
): Promise<ExecutionResult[]> {
  return loadPerAthlete(athleteIds, async athleteId => {
    const url = withQuery(path`/coach/athletes/${athleteId}/execution`, { scope: 'all', entryDate })
    return client.read(url, answer => readList<ExecutionResult>(answer, 'results'))
  })
}

/** The recent answers may lack the chosen day, so it is asked for too, and its answer counts. */
async function loadCoachReadinessEntries(
  reading: AppDataReading,
  athleteIds: readonly string[],
): Promise<ReadinessEntry[]> {
  const read = (query: { entryDate?: string }) =>
    loadPerAthlete(athleteIds, athleteId =>
      supplementaryList(
        reading,
        'readinessHistory',
        withQuery(path`/coach/athletes/${athleteId}/readiness`, query),
        'entries',
      ),
    )
  const recent = await read({})
  const ofDay = shouldRequestReadinessDate(reading.entryDate)
    ? await read({ entryDate: reading.entryDate })
    : []
  const entries = [...recent, ...ofDay].map(
    entry => [`${entry.athleteId}:${entry.entryDate}`, entry] as const,
  )
  return [...new Map(entries).values()]
}

function loadCoachDeviceHealthSummaries(
  reading: AppDataReading,
  athleteIds: readonly string[],
): Promise<DeviceHealthDailySummary[]> {
  return loadPerAthlete(athleteIds, athleteId =>
    supplementaryList(
      reading,
      'deviceHealthSummaries',
      withQuery(path`/coach/athletes/${athleteId}/device-health`, { entryDate: reading.entryDate }),
      'summaries',
    ),
  )
}

function loadCoachDeviceWorkouts(
  reading: AppDataReading,
  athleteIds: readonly string[],
): Promise<LoadedWorkouts> {
  const query = { includeSamples: false, entryDate: reading.entryDate }
  return loadDeviceWorkouts(
    reading,
    athleteIds.map(athleteId => withQuery(path`/coach/athletes/${athleteId}/device-workouts`, query)),
  )
}
