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
import { readActivePlans } from './active-plans'
import { readList, readPlans, readRecord } from './answers'
import { selectResultsOfDay, shouldRequestReadinessDate } from './asked-days'
import type { MobileApiClient } from './client'
import { path, withQuery } from './paths'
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
  /** The same for each athlete of a team whose day is read. */
  team?: TeamAnswers
  signal?: AbortSignal
}

/** What one answer tells a coach of a day for all athletes: the first of their reads asks for it. */
export interface TeamAnswers {
  plans?: Promise<AssignedPlan[]>
  diary?: Promise<CoachDiaryEntry[]>
}

type LoadedDomains = TrainingDataLoadResult['domains']

interface FocusedRead {
  scope: TrainingDataScope
  isCoach: boolean
  team: TeamAnswers | undefined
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
    team: options.team,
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
  plans: async ({ scope, get, team }) => {
    const { athleteId, entryDate, planMode } = scope
    const read = (url: string) => get(url, readPlans)
    const readDay = (whose: string | null) =>
      read(withQuery('/plans/assigned', { scope: 'all', athleteId: whose, entryDate }))
    if (team && planMode === 'day') team.plans ??= readDay(null)
    const plans =
      planMode === 'day'
        ? await (team?.plans ?? readDay(athleteId))
        : (await readActivePlans(read, { scope: 'active', athleteId })).plans
    const isInScope = (plan: AssignedPlan) =>
      plan.athleteId === athleteId && (planMode === 'active' || plan.day.dayDate === entryDate)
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

  diary: async ({ scope, isCoach, get, team }) => {
    const { athleteId, entryDate } = scope
    const readDay = (whose: string | null) =>
      get(withQuery(isCoach ? '/coach/diary' : '/diary', { athleteId: whose, entryDate }), answer =>
        readList<CoachDiaryEntry>(answer, 'entries'),
      )
    if (team) team.diary ??= readDay(null)
    const entries = await (team?.diary ?? readDay(athleteId))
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
    const url = isCoach ? path`/coach/athletes/${athleteId}/adapted-plan` : '/adapted-plan'
    const answer = await ask(withQuery(url, { entryDate }))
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
