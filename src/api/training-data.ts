import { isRecord } from '../lib/guards'
import type { ReadinessEntry } from '../types/readiness'
import type { UserRole } from '../types/session'
import type {
  TrainingDataLoadResult,
  TrainingDataScope,
  TrainingDomain,
  TrainingPlanMode,
} from '../types/snapshot'
import type {
  AdaptedPlan,
  AssignedPlan,
  CoachDiaryEntry,
  ExecutionResult,
  PrescriptionChange,
} from '../types/training'
import { readMissingPlans } from './active-plans'
import { readList, readPlans, readRecord } from './answers'
import { selectResultsOfDay, shouldRequestReadinessDate } from './asked-days'
import type { MobileApiClient } from './client'
import { adaptedPlanPath, path, withQuery } from './paths'
import { expectAthlete, isAccessRefusal, MobileApiError } from './request'

export const DEFAULT_DOMAINS: readonly TrainingDomain[] = [
  'plans',
  'execution',
  'diary',
  'readiness',
  'prescriptionChanges',
]

export interface TrainingDataOptions {
  athleteId: string
  entryDate: string
  planMode?: TrainingPlanMode
  domains?: readonly TrainingDomain[]
  /** The stored plans, current and past: they tell the day of a result that carries none. */
  knownPlans?: readonly AssignedPlan[]
  signal?: AbortSignal
}

type LoadedDomains = TrainingDataLoadResult['domains']

interface FocusedRead {
  scope: TrainingDataScope
  isCoach: boolean
  get: <Value>(path: string, take: (answer: unknown) => Value) => Promise<Value>
  /** For what older servers have not, and no page waits for. */
  ask: (path: string) => Promise<unknown>
}

/** One athlete's training on a day. A domain that could not be read is named, never empty. */
export async function loadTrainingData(
  client: MobileApiClient,
  role: UserRole,
  options: TrainingDataOptions,
): Promise<TrainingDataLoadResult> {
  const { athleteId, entryDate, planMode = 'active', signal } = options
  if (role === 'canteen' || !athleteId) throw new MobileApiError('Training scope is unavailable', 403)

  const isCoach = role !== 'athlete'
  const headers = isCoach ? {} : expectAthlete(athleteId)
  const scope = { athleteId, entryDate, planMode }
  const focus: FocusedRead = {
    scope,
    isCoach,
    get: (path, take) => client.read(path, take, { headers, signal }),
    ask: path => client.request(path, { headers, signal }),
  }

  const unavailable: TrainingDomain[] = []
  const loaded = await Promise.all(
    [...new Set(options.domains ?? DEFAULT_DOMAINS)].map(async domain => {
      try {
        return await DOMAIN_READS[domain](focus)
      } catch (error) {
        if (signal?.aborted || isAccessRefusal(error)) throw error
        unavailable.push(domain)
        return {}
      }
    }),
  )
  const domains = loaded.reduce((all, part) => Object.assign(all, part), {})

  if (domains.execution) {
    const plans = [...(options.knownPlans ?? []), ...(domains.plans ?? [])]
    const ownPlans = plans.filter(plan => plan.athleteId === athleteId)
    const { ofDay, areAllDated } = selectResultsOfDay(domains.execution, ownPlans, entryDate)
    if (areAllDated) {
      domains.execution = ofDay
    } else {
      delete domains.execution
      unavailable.push('execution')
    }
  }
  return { scope, loadedAt: new Date().toISOString(), domains, unavailable }
}

const DOMAIN_READS: Record<TrainingDomain, (focus: FocusedRead) => Promise<LoadedDomains>> = {
  plans: async ({ scope, get }) => {
    const { athleteId, entryDate, planMode } = scope
    const read = (url: string) => get(url, readPlans)
    const isDay = planMode === 'day'
    const query = { scope: isDay ? 'all' : 'active', athleteId, entryDate: isDay ? entryDate : null }
    const plans = await read(withQuery('/plans/assigned', query))
    if (!isDay) plans.push(...(await readMissingPlans(read, athleteId, plans)))
    const isInScope = (plan: AssignedPlan) =>
      plan.athleteId === athleteId && (!isDay || plan.day.dayDate === entryDate)
    return { plans: plans.filter(isInScope) }
  },

  execution: async ({ scope, isCoach, get }) => {
    const { athleteId, entryDate } = scope
    const url = isCoach ? path`/coach/athletes/${athleteId}/execution` : '/execution'
    const results = await get(withQuery(url, { scope: 'all', entryDate }), answer =>
      readList<ExecutionResult>(answer, 'results'),
    )
    return { execution: results.filter(result => result.athleteId === athleteId) }
  },

  diary: async ({ scope, isCoach, get }) => {
    const { athleteId, entryDate } = scope
    const url = withQuery(isCoach ? '/coach/diary' : '/diary', { athleteId, entryDate })
    const entries = await get(url, answer => readList<CoachDiaryEntry>(answer, 'entries'))
    return { diary: selectDay(scope, entries) }
  },

  readiness: async ({ scope, isCoach, get }) => {
    const { athleteId, entryDate } = scope
    if (!shouldRequestReadinessDate(entryDate)) return {}
    if (isCoach) {
      const url = withQuery(path`/coach/athletes/${athleteId}/readiness`, { entryDate })
      const entries = await get(url, answer => readList<ReadinessEntry>(answer, 'entries'))
      return { readiness: selectDay(scope, entries) }
    }
    const entry = await get(withQuery('/readiness/day', { date: entryDate }), answer =>
      readRecord<ReadinessEntry>(answer, 'entry'),
    )
    return { readiness: selectDay(scope, entry ? [entry] : []) }
  },

  prescriptionChanges: async ({ scope, ask }) => {
    const { athleteId, entryDate } = scope
    const answer = await ask(withQuery('/plans/assigned-changes', { athleteId, entryDate }))
    return { prescriptionChanges: selectDay(scope, readList<PrescriptionChange>(answer, 'changes')) }
  },

  adaptedPlan: async ({ scope, isCoach, ask }) => {
    const { athleteId, entryDate } = scope
    const answer = await ask(adaptedPlanPath(isCoach ? 'coach' : 'athlete', athleteId))
    // Older servers adapt no plans, which is no failure.
    if (isRecord(answer) && !('adaptedPlan' in answer)) return {}
    const adaptedPlan = readRecord<AdaptedPlan>(answer, 'adaptedPlan')
    if (adaptedPlan && (adaptedPlan.athleteId !== athleteId || adaptedPlan.dayDate !== entryDate)) {
      throw new MobileApiError('The adapted plan is of another day', 502)
    }
    return { adaptedPlan }
  },
}

function selectDay<Item extends { athleteId: string; entryDate: string }>(
  { athleteId, entryDate }: TrainingDataScope,
  items: readonly Item[],
): Item[] {
  return items.filter(item => item.athleteId === athleteId && item.entryDate === entryDate)
}
