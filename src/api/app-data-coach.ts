import type { CoachAthlete } from '../types/coach-review'
import type { DeviceHealthDailySummary } from '../types/device-health'
import type { ReadinessEntry } from '../types/readiness'
import type { AssignedPlan, ExecutionResult } from '../types/training'
import { readList } from './answers'
import {
  type FullLoad,
  type LoadedWorkouts,
  loadDeviceWorkouts,
  type RoleFields,
  readTogether,
  startCommonReads,
  supplementaryList,
  supplementaryRecord,
} from './app-data-reads'
import { shouldRequestReadinessDate } from './asked-days'
import { path, withQuery } from './paths'

/** A coach's data: first what tells who the athletes are, then the reads for each of them. */
export async function loadCoachFields(load: FullLoad): Promise<RoleFields> {
  const { nutritionDay, ...fields } = await readTogether({
    ...startCommonReads(load),
    athletes: supplementaryList(load, 'athletes', '/coach/athletes', 'athletes'),
    coachAiReviews: supplementaryList(load, 'coachAiReviews', '/coach/ai-day-reviews', 'reviews'),
    coachDiaryEntries: supplementaryList(load, 'coachDiaryEntries', '/coach/diary', 'entries'),
    adaptedPlan: load.athleteId
      ? supplementaryRecord(
          load,
          'adaptedPlan',
          path`/coach/athletes/${load.athleteId}/adapted-plan`,
          'adaptedPlan',
        )
      : Promise.resolve(null),
  })

  const athleteIds = load.athleteId
    ? [load.athleteId]
    : resolveCoachDataAthleteIds(fields.assignedPlans, fields.athletes)
  const { workouts, ...athleteFields } = await readTogether({
    executionResults: loadCoachExecutionResults(load, athleteIds),
    readinessHistory: loadCoachReadinessEntries(load, athleteIds),
    deviceHealthSummaries: loadCoachDeviceHealthSummaries(load, athleteIds),
    workouts: loadCoachDeviceWorkouts(load, athleteIds),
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

/** A plan may belong to someone whom the roster lacks, and an athlete may have no plan. */
export function resolveCoachDataAthleteIds(
  plans: readonly AssignedPlan[],
  athletes: readonly CoachAthlete[],
): string[] {
  return [...new Set([...plans, ...athletes].map(({ athleteId }) => athleteId))].filter(Boolean)
}

async function loadPerAthlete<Item>(
  athleteIds: readonly string[],
  read: (athleteId: string) => Promise<Item[]>,
): Promise<Item[]> {
  return (await Promise.all(athleteIds.map(read))).flat()
}

/** Reports are what a coach decides by: without any one of them the load fails. */
function loadCoachExecutionResults(
  { client, entryDate }: FullLoad,
  athleteIds: readonly string[],
): Promise<ExecutionResult[]> {
  return loadPerAthlete(athleteIds, async athleteId => {
    const url = withQuery(path`/coach/athletes/${athleteId}/execution`, { scope: 'all', entryDate })
    return readList(await client.request(url), 'results')
  })
}

/** The recent answers may lack the chosen day, so it is asked for too, and its answer counts. */
async function loadCoachReadinessEntries(
  load: FullLoad,
  athleteIds: readonly string[],
): Promise<ReadinessEntry[]> {
  const read = (query: { entryDate?: string }) =>
    loadPerAthlete(athleteIds, athleteId =>
      supplementaryList(
        load,
        'readinessHistory',
        withQuery(path`/coach/athletes/${athleteId}/readiness`, query),
        'entries',
      ),
    )
  const recent = await read({})
  const ofDay = shouldRequestReadinessDate(load.entryDate) ? await read({ entryDate: load.entryDate }) : []
  const entries = [...recent, ...ofDay].map(
    entry => [`${entry.athleteId}:${entry.entryDate}`, entry] as const,
  )
  return [...new Map(entries).values()]
}

function loadCoachDeviceHealthSummaries(
  load: FullLoad,
  athleteIds: readonly string[],
): Promise<DeviceHealthDailySummary[]> {
  return loadPerAthlete(athleteIds, athleteId =>
    supplementaryList(
      load,
      'deviceHealthSummaries',
      withQuery(path`/coach/athletes/${athleteId}/device-health`, { entryDate: load.entryDate }),
      'summaries',
    ),
  )
}

function loadCoachDeviceWorkouts(load: FullLoad, athleteIds: readonly string[]): Promise<LoadedWorkouts> {
  const query = { includeSamples: false, entryDate: load.entryDate }
  return loadDeviceWorkouts(
    load,
    athleteIds.map(athleteId => withQuery(path`/coach/athletes/${athleteId}/device-workouts`, query)),
  )
}
