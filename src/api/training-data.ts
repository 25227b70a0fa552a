/*
 * Loads the requested domains at the same time, each with its own loader, and merges what they
 * return into one result. A loader that fails only makes its own domain unavailable, but a
 * cancelled load or a refused access rejects the whole call. Loaders drop records of another
 * athlete or day, because the caller takes the result as the state of exactly this scope.
 * Execution results are narrowed to the day only after all loaders have ended, since their dates
 * may come from the loaded plans.
 */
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
import { loadMissingPlansOfToday } from './active-plans'
import type { MobileApiClient } from './client'
import { adaptedPlanPath, path, withQuery } from './paths'
import { createExpectedAthleteHeader, isAccessRefusal, MobileApiError } from './request'
import { selectResultsOfDay, shouldRequestReadinessDate } from './requested-days'
import { readList, readPlans, readRecord } from './responses'

/**
 * Used if the caller names no domains. `adaptedPlan` is not included and has to be requested by
 * name.
 */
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
  /**
   * "active" if omitted. With "day", only the plans of `entryDate` are returned.
   */
  planMode?: TrainingPlanMode
  domains?: readonly TrainingDomain[]
  /**
   * The stored current and past plans. Older servers send execution results without a date, which is then
   * taken from the plan.
   */
  knownPlans?: readonly AssignedPlan[]
  signal?: AbortSignal
}

type LoadedDomains = TrainingDataLoadResult['domains']

interface LoadContext {
  scope: TrainingDataScope
  isCoach: boolean
  load: <Value>(path: string, parse: (response: unknown) => Value) => Promise<Value>
  /** Like `load`, but for data that screens don't wait for, because older servers don't return it. */
  request: (path: string) => Promise<unknown>
}

/**
 * Loads the training data of one athlete and day. Kinds of data that could not be loaded are listed in
 * `unavailable` and missing in `domains`.
 */
export async function loadTrainingData(
  client: MobileApiClient,
  role: UserRole,
  options: TrainingDataOptions,
): Promise<TrainingDataLoadResult> {
  const { athleteId, entryDate, planMode = 'active', signal } = options
  // Checked before any request is sent. The role "canteen" has no training data, and an empty id
  // would build addresses without an athlete.
  if (role === 'canteen' || !athleteId) throw new MobileApiError('Training scope is unavailable', 403)

  // Every role that gets here, except "athlete", uses the endpoints for coaches.
  const isCoach = role !== 'athlete'
  const headers = isCoach ? {} : createExpectedAthleteHeader(athleteId)
  const scope = { athleteId, entryDate, planMode }
  const context: LoadContext = {
    scope,
    isCoach,
    load: (path, parse) => client.requestForScreen(path, parse, { headers, signal }),
    request: path => client.request(path, { headers, signal }),
  }

  const unavailable: TrainingDomain[] = []
  // The set removes repeated domains, so each one is requested once and can't be listed twice by
  // its loader.
  const loaded = await Promise.all(
    [...new Set(options.domains ?? DEFAULT_DOMAINS)].map(async domain => {
      try {
        return await DOMAIN_LOADERS[domain](context)
      } catch (error) {
        // These errors concern the whole load. Listing them as an unavailable domain would hide
        // from the caller that access was refused or the load was cancelled.
        if (signal?.aborted || isAccessRefusal(error)) throw error
        unavailable.push(domain)
        return {}
      }
    }),
  )
  // Each loader returns only its own key or nothing, so the order of the parts doesn't matter.
  const domains = loaded.reduce((all, part) => Object.assign(all, part), {})

  if (domains.execution) {
    // The loaded plans come last: if an id occurs twice, the later plan sets the date, so a fresh
    // plan wins over the stored one.
    const plans = [...(options.knownPlans ?? []), ...(domains.plans ?? [])]
    const ownPlans = plans.filter(plan => plan.athleteId === athleteId)
    const { ofDay, areAllDated } = selectResultsOfDay(domains.execution, ownPlans, entryDate)
    if (areAllDated) {
      domains.execution = ofDay
    } else {
      // An undated result could belong to this day, so a partial list is not returned. For
      // example, one result with an unknown plan among five makes all five unavailable.
      delete domains.execution
      unavailable.push('execution')
    }
  }
  return { scope, loadedAt: new Date().toISOString(), domains, unavailable }
}

const DOMAIN_LOADERS: Record<TrainingDomain, (context: LoadContext) => Promise<LoadedDomains>> = {
  plans: async ({ scope, load }) => {
    const { athleteId, entryDate, planMode } = scope
    const read = (url: string) => load(url, readPlans)
    const isDay = planMode === 'day'
    // In "active" mode the date is null and does not appear in the address.
    const query = { scope: isDay ? 'all' : 'active', athleteId, entryDate: isDay ? entryDate : null }
    const plans = await read(withQuery('/plans/assigned', query))
    // An error here also fails the plans that were already read, so `plans` is either complete or
    // unavailable.
    if (!isDay) plans.push(...(await loadMissingPlansOfToday(read, athleteId, plans)))
    const isInScope = (plan: AssignedPlan) =>
      plan.athleteId === athleteId && (!isDay || plan.day.dayDate === entryDate)
    return { plans: plans.filter(isInScope) }
  },

  execution: async ({ scope, isCoach, load }) => {
    const { athleteId, entryDate } = scope
    const url = isCoach ? path`/coach/athletes/${athleteId}/execution` : '/execution'
    const results = await load(withQuery(url, { scope: 'all', entryDate }), response =>
      readList<ExecutionResult>(response, 'results'),
    )
    // Removes other athletes before the dates are checked. Otherwise an undated result of someone
    // else could make the whole domain unavailable.
    return { execution: results.filter(result => result.athleteId === athleteId) }
  },

  diary: async ({ scope, isCoach, load }) => {
    const { athleteId, entryDate } = scope
    const url = withQuery(isCoach ? '/coach/diary' : '/diary', { athleteId, entryDate })
    const entries = await load(url, response => readList<CoachDiaryEntry>(response, 'entries'))
    return { diary: selectDay(scope, entries) }
  },

  readiness: async ({ scope, isCoach, load }) => {
    const { athleteId, entryDate } = scope
    // Returns no key instead of an empty list: an empty list would say that the server was asked
    // and has no entry.
    if (!shouldRequestReadinessDate(entryDate)) return {}
    if (isCoach) {
      const url = withQuery(path`/coach/athletes/${athleteId}/readiness`, { entryDate })
      const entries = await load(url, response => readList<ReadinessEntry>(response, 'entries'))
      return { readiness: selectDay(scope, entries) }
    }
    const entry = await load(withQuery('/readiness/day', { date: entryDate }), response =>
      readRecord<ReadinessEntry>(response, 'entry'),
    )
    // A null entry is a valid answer and gives an empty list. An entry of another athlete or day
    // is dropped the same way.
    return { readiness: selectDay(scope, entry ? [entry] : []) }
  },

  prescriptionChanges: async ({ scope, request }) => {
    const { athleteId, entryDate } = scope
    const response = await request(withQuery('/plans/assigned-changes', { athleteId, entryDate }))
    // `request` returns the response unread, so it is checked here. A malformed list throws and
    // makes only this domain unavailable.
    return { prescriptionChanges: selectDay(scope, readList<PrescriptionChange>(response, 'changes')) }
  },

  adaptedPlan: async ({ scope, isCoach, request }) => {
    const { athleteId, entryDate } = scope
    const response = await request(adaptedPlanPath(isCoach ? 'coach' : 'athlete', athleteId))
    // Returns nothing for an older server, which doesn't adapt plans. This is not an error.
    if (isRecord(response) && !('adaptedPlan' in response)) return {}
    const adaptedPlan = readRecord<AdaptedPlan>(response, 'adaptedPlan')
    // Null passes and means that the server has no adapted plan. A plan of another day throws
    // instead of becoming null, because that would wrongly say that there is none for this day.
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
