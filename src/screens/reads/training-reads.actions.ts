import { withTimeout } from '../../api/request'
import { DEFAULT_DOMAINS } from '../../api/training-data'
import { todayValue } from '../../lib/dates'
import { getActiveAthleteId, isCoachRole } from '../../lib/selection'
import { getTrainingDomainKey, isDayLoaded } from '../../lib/training/day-coverage'
import { listStoredPlans } from '../../lib/training/training-records'
import { normalizeMobileDataSnapshot } from '../../storage/snapshot'
import { mergeTrainingData } from '../../storage/training-data'
import type { MobileUser } from '../../types/session'
import type {
  MobileDataSnapshot,
  TrainingDataLoadResult,
  TrainingDataScope,
  TrainingDomain,
  TrainingPlanMode,
} from '../../types/snapshot'
import type { MobileApp } from '../app/mobile-app'
import { describeNotLoaded } from '../common/not-loaded.view'
import type { SignedInUser } from '../common/sign-in'
import { getPartitionsAppliedSince, reapplyPartitions } from './applied-training'
import { PlanHistoryActions } from './plan-history-reads'
import { isWithinLast } from './refresh-intervals'
import { isTrainingDataUnchanged } from './unchanged-training'

/** For how long a request is not repeated, unless it is forced. */
const REPEAT_AFTER_MS = 1_000

interface TrainingReadOptions {
  /** By default the active athlete. */
  athleteId?: string
  /** By default the selected day. */
  entryDate?: string
  planMode?: TrainingPlanMode
  domains?: readonly TrainingDomain[]
  force?: boolean
  /**
   * True if the caller saves and renders the data after many requests. Otherwise each response is saved,
   * which takes a tenth of a second on a phone.
   */
  isOneOfMany?: boolean
}

/** One call of `refreshTrainingData`. */
interface TrainingRefresh {
  owner: SignedInUser
  user: MobileUser
  scope: TrainingDataScope
  isForced: boolean
  isOneOfMany: boolean
  /** `assignedSessionMutationGeneration` at the start. */
  mutation: number
  /** `trainingApplyGeneration` at the start. */
  appliedBefore: number
  /** Returns false when the responses can no longer be applied. */
  isWanted: () => boolean
}

interface RunningRequest {
  isWanted: () => boolean
  finished: Promise<void>
}

/**
 * Refreshes the training data of one athlete and day. Each kind of data is fetched and applied separately, so
 * that a slow response doesn't delay the others.
 */
export class TrainingReadActions {
  private readonly planHistory: PlanHistoryActions
  private readonly trainingReads = new Map<string, RunningRequest>()
  /** How many times each request was sent. Only the response to the newest one is applied. */
  private readonly trainingReadVersions = new Map<string, number>()

  constructor(private readonly app: MobileApp) {
    this.planHistory = new PlanHistoryActions(app)
  }

  /**
   * Replaces the current data with a snapshot into which a response was merged. Saves and renders the data,
   * unless the response is one of many.
   */
  applyTrainingSnapshot(
    snapshot: MobileDataSnapshot,
    { isOneOfMany = false }: TrainingReadOptions = {},
  ): void {
    this.app.trainingApplyGeneration += 1
    if (isOneOfMany) {
      this.app.changeDataInMemory(() => snapshot)
      return
    }
    this.app.changeData(() => snapshot)
    this.app.renderInBackground()
  }

  /**
   * Fetches and applies the training data of one athlete and day. Never rejects: data that can't be fetched
   * stays as it is until the next refresh.
   */
  async refreshTrainingData(options: TrainingReadOptions = {}): Promise<void> {
    const { app } = this
    const { selectedAthleteId, selectedDayDate, session } = app.state
    const { user } = session
    const athleteId = options.athleteId ?? getActiveAthleteId(app.state)
    if (!user || user.role === 'canteen' || !athleteId || !navigator.onLine) return

    const owner = app.captureSignedInUser()
    const mutation = app.assignedSessionMutationGeneration
    const refresh: TrainingRefresh = {
      owner,
      user,
      scope: {
        athleteId,
        entryDate: options.entryDate ?? selectedDayDate,
        planMode: options.planMode ?? (selectedDayDate < todayValue() ? 'day' : 'active'),
      },
      isForced: options.force ?? false,
      isOneOfMany: options.isOneOfMany ?? false,
      mutation,
      appliedBefore: app.trainingApplyGeneration,
      isWanted: () =>
        owner.isCurrent() &&
        app.state.selectedAthleteId === selectedAthleteId &&
        app.state.selectedDayDate === selectedDayDate &&
        app.assignedSessionMutationGeneration === mutation,
    }
    const textBefore = describeNotLoaded(app.state)
    await Promise.all((options.domains ?? DEFAULT_DOMAINS).map(domain => this.fetchOrJoin(refresh, domain)))
    // Renders if the text for missing data has changed, for example from "loading" to "not loaded".
    const hasTextChanged = owner.isCurrent() && describeNotLoaded(app.state) !== textBefore
    if (hasTextChanged && !refresh.isOneOfMany) app.renderInBackground()
  }

  loadPlanHistory(more = false, renderResult = true, force = false): Promise<void> {
    return this.planHistory.loadPlanHistory(more, renderResult, force)
  }

  /**
   * Fetches the plan history if the screen shows it or lets a coach select its days. Does nothing if it was
   * fetched less than a minute ago.
   */
  refreshVisibleHistory(): void {
    const { selectedScreen, session } = this.app.state
    const isHistoryOpen = selectedScreen === 'plans' && this.app.getPlansUi().section === 'history'
    const isHistorySelectable = selectedScreen === 'results' && isCoachRole(session.user?.role)
    if (isHistoryOpen || isHistorySelectable) this.loadPlanHistory()
  }

  /** Fetches the adapted plan again. The server calculates a new one after its plan has changed. */
  refetchAdaptedPlan(athleteId: string, entryDate: string): Promise<void> {
    return this.refreshTrainingData({ athleteId, entryDate, domains: ['adaptedPlan'], force: true })
  }

  private fetchOrJoin(refresh: TrainingRefresh, domain: TrainingDomain): Promise<void> | undefined {
    const { apiBaseUrl } = this.app.state.session
    const partition = getTrainingDomainKey(refresh.scope, domain)
    const identity = JSON.stringify([
      apiBaseUrl,
      refresh.owner.ownerId,
      this.app.sessionGeneration,
      partition,
    ])
    const key = `${identity}:${refresh.mutation}`

    const runningRequest = this.trainingReads.get(key)
    // Waits for a running request instead of sending another one, unless its response will be discarded. A
    // forced request for the adapted plan is always sent, because the plan or the readiness entry may have
    // changed.
    const mustSendAgain = refresh.isForced && domain === 'adaptedPlan'
    if (runningRequest?.isWanted() && !mustSendAgain) return runningRequest.finished

    const lastResponse = this.app.trainingResponses.get(identity)
    const isFetchedRecently =
      lastResponse?.mutation === refresh.mutation && isWithinLast(REPEAT_AFTER_MS, lastResponse.at)
    if (isFetchedRecently && !refresh.isForced) return undefined

    const request: RunningRequest = {
      isWanted: refresh.isWanted,
      finished: this.fetchDomain(refresh, domain, identity)
        .catch(() => undefined)
        .finally(() => {
          if (this.trainingReads.get(key) === request) this.trainingReads.delete(key)
        }),
    }
    this.trainingReads.set(key, request)
    return request.finished
  }

  private async fetchDomain(
    refresh: TrainingRefresh,
    domain: TrainingDomain,
    identity: string,
  ): Promise<void> {
    const { app } = this
    const { scope, mutation } = refresh
    const version = (this.trainingReadVersions.get(identity) ?? 0) + 1
    this.trainingReadVersions.set(identity, version)
    const lastResponse = app.trainingResponses.get(identity)
    const plansBefore = domain === 'adaptedPlan' && serializePlansOfDay(app.state.data, scope)
    const isOutdated = this.createOutdatedCheck(scope, domain)

    const response = await withTimeout(
      refresh.owner.api.loadTrainingData(refresh.user.role, {
        ...scope,
        domains: [domain],
        knownPlans: listStoredPlans(app.state.data),
      }),
    )
    const loaded = response.domains[domain]
    const isNewest = this.trainingReadVersions.get(identity) === version && !isOutdated()
    if (loaded === undefined || !refresh.isWanted() || !isNewest) return
    if (plansBefore !== false && plansBefore !== serializePlansOfDay(app.state.data, scope)) {
      this.refetchAdaptedPlan(scope.athleteId, scope.entryDate)
      return
    }

    const signature = JSON.stringify(loaded)
    app.trainingResponses.set(identity, { signature, mutation, at: Date.now() })
    const isUnchanged = lastResponse?.signature === signature && lastResponse.mutation === mutation
    const isShown = domain !== 'adaptedPlan' || JSON.stringify(app.state.data.adaptedPlan) === signature
    if (isUnchanged && isShown) this.updateCoverage(refresh, domain, response.loadedAt)
    else this.applyDomain(refresh, domain, response)
  }

  /**
   * Returns a function that tells if the response to a request is outdated, because a full refresh that began
   * later has already applied the same data. Call this when the request is sent.
   */
  private createOutdatedCheck(scope: TrainingDataScope, domain: TrainingDomain): () => boolean {
    const { refresh, state } = this.app
    const key = getTrainingDomainKey(scope, domain)
    const beganAt = Date.now()
    const coverageBefore = state.data.trainingCoverage?.[key]
    return () => refresh.lastAppliedStart > beganAt && state.data.trainingCoverage?.[key] !== coverageBefore
  }

  private applyDomain(
    refresh: TrainingRefresh,
    domain: TrainingDomain,
    response: TrainingDataLoadResult,
  ): void {
    const { app } = this
    const { scope, user } = refresh
    const current = app.state.data
    const partition = getTrainingDomainKey(scope, domain)
    let merged = mergeTrainingData(current, response)
    if (domain === 'plans') {
      // Keeps newer plans from other requests. They can contain the same plans, because a plan of a single
      // day can also be one of the active plans.
      const newerPlans = getPartitionsAppliedSince(app, refresh.appliedBefore).filter(
        newer =>
          newer.domain === 'plans' &&
          newer.scope.athleteId === scope.athleteId &&
          getTrainingDomainKey(newer.scope, 'plans') !== partition,
      )
      merged = reapplyPartitions(merged, current, newerPlans, response.loadedAt)
    }
    if (isTrainingDataUnchanged(current, merged)) {
      this.updateCoverage(refresh, domain, response.loadedAt)
      return
    }
    const version = app.trainingApplyGeneration + 1
    app.appliedTrainingPartitions.set(partition, { scope, domain, version })
    this.applyTrainingSnapshot(normalizeMobileDataSnapshot(merged), refresh)

    const removedAdaptation = merged.adaptedPlan ? null : current.adaptedPlan
    const today = todayValue()
    const isOwnToday = removedAdaptation?.athleteId === scope.athleteId && removedAdaptation.dayDate === today
    if (domain === 'plans' && user.role === 'athlete' && isOwnToday) {
      this.refetchAdaptedPlan(scope.athleteId, today)
    }
  }

  /**
   * Marks the day as loaded even if the response contains nothing new. Otherwise the screen can't tell "no
   * data" from "not loaded yet".
   */
  private updateCoverage(
    { isOneOfMany, scope }: TrainingRefresh,
    domain: TrainingDomain,
    loadedAt: string,
  ): void {
    const { app } = this
    const isLoaded = () => isDayLoaded(app.state, scope.athleteId, scope.entryDate, domain)
    if (isLoaded()) return
    const key = getTrainingDomainKey(scope, domain)
    app.changeDataInMemory(data => ({
      ...data,
      trainingCoverage: { ...data.trainingCoverage, [key]: loadedAt },
    }))
    if (!isOneOfMany && isLoaded()) app.renderInBackground()
  }
}

/** Returns the plans from which the server calculates the adapted plan, as text that can be compared. */
function serializePlansOfDay(
  snapshot: MobileDataSnapshot,
  { athleteId, entryDate }: TrainingDataScope,
): string {
  const isOfDay = (plan: { athleteId: string; day: { dayDate: string } }): boolean =>
    plan.athleteId === athleteId && plan.day.dayDate === entryDate
  return JSON.stringify(listStoredPlans(snapshot).filter(isOfDay))
}
