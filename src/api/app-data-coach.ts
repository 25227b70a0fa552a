import type { CoachAthlete } from '../types/coach-review'
import type { DeviceHealthDailySummary } from '../types/device-health'
import type { ReadinessEntry } from '../types/readiness'
import type { AssignedPlan, ExecutionResult } from '../types/training'
import {
  type AppDataContext,
  type LoadedWorkouts,
  loadDeviceWorkouts,
  loadOptionalList,
  type RoleFields,
  resolveAll,
  startCommonRequests,
} from './app-data-reads'
import { path, withQuery } from './paths'
import { shouldRequestReadinessDate } from './requested-days'
import { readList } from './responses'

/**
 * Loads the data of a coach. The requests for each athlete follow when the plans and the list of athletes
 * have arrived.
 */
export async function loadCoachFields(context: AppDataContext): Promise<RoleFields> {
  const { nutritionDay, ...fields } = await resolveAll({
    ...startCommonRequests(context),
    athletes: loadOptionalList(context, 'athletes', '/coach/athletes', 'athletes'),
    coachAiReviews: loadOptionalList(context, 'coachAiReviews', '/coach/ai-day-reviews', 'reviews'),
    coachDiaryEntries: loadOptionalList(context, 'coachDiaryEntries', '/coach/diary', 'entries'),
  })

  const { assignedPlans, athletes } = fields
  const athleteIds = resolveCoachDataAthleteIds(assignedPlans, athletes, context.athleteId, true)
  const { workouts, ...athleteFields } = await resolveAll({
    executionResults: loadCoachExecutionResults(context, athleteIds),
    readinessHistory: loadCoachReadinessEntries(context, athleteIds),
    deviceHealthSummaries: loadCoachDeviceHealthSummaries(context, athleteIds),
    workouts: loadCoachDeviceWorkouts(context, athleteIds),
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
 * Returns the athletes whose data is loaded: the selected one, or everyone with a plan or in the list of
 * athletes. A selected athlete who is in neither is ignored, unless `isForced` is true.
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

/**
 * Loads the reports of all athletes. If one request fails, the whole load fails, because coaches make
 * decisions based on the reports.
 */
function loadCoachExecutionResults(
  { client, entryDate }: AppDataContext,
  athleteIds: readonly string[],
): Promise<ExecutionResult[]> {
  return loadPerAthlete(athleteIds, async athleteId => {
    const url = withQuery(path`/coach/athletes/${athleteId}/execution`, { scope: 'all', entryDate })
    return client.requestForScreen(url, response => readList<ExecutionResult>(response, 'results'))
  })
}

/** Loads the recent readiness entries, and those of the selected day, which may be older. */
async function loadCoachReadinessEntries(
  context: AppDataContext,
  athleteIds: readonly string[],
): Promise<ReadinessEntry[]> {
  const read = (query: { entryDate?: string }) =>
    loadPerAthlete(athleteIds, athleteId =>
      loadOptionalList(
        context,
        'readinessHistory',
        withQuery(path`/coach/athletes/${athleteId}/readiness`, query),
        'entries',
      ),
    )
  const recent = await read({})
  const ofDay = shouldRequestReadinessDate(context.entryDate)
    ? await read({ entryDate: context.entryDate })
    : []
  const entries = [...recent, ...ofDay].map(
    entry => [`${entry.athleteId}:${entry.entryDate}`, entry] as const,
  )
  return [...new Map(entries).values()]
}

function loadCoachDeviceHealthSummaries(
  context: AppDataContext,
  athleteIds: readonly string[],
): Promise<DeviceHealthDailySummary[]> {
  return loadPerAthlete(athleteIds, athleteId =>
    loadOptionalList(
      context,
      'deviceHealthSummaries',
      withQuery(path`/coach/athletes/${athleteId}/device-health`, { entryDate: context.entryDate }),
      'summaries',
    ),
  )
}

function loadCoachDeviceWorkouts(
  context: AppDataContext,
  athleteIds: readonly string[],
): Promise<LoadedWorkouts> {
  const query = { includeSamples: false, entryDate: context.entryDate }
  return loadDeviceWorkouts(
    context,
    athleteIds.map(athleteId => withQuery(path`/coach/athletes/${athleteId}/device-workouts`, query)),
  )
}
