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
import { describeUnread } from '../common/not-loaded.view'
import type { SignedInUser } from '../common/sign-in'
import { getPartitionsAppliedSince, reapplyPartitions } from './applied-training'
import { PlanHistoryReads } from './plan-history-reads'
import { isWithinLast } from './refresh-intervals'
import { isTrainingUnchanged } from './unchanged-training'

/** Within this time the same read is not repeated unless it is forced. */
const REPEAT_AFTER_MS = 1_000

interface TrainingReadOptions {
  /** The active athlete unless given. */
  athleteId?: string
  /** The selected day unless given. */
  entryDate?: string
  planMode?: TrainingPlanMode
  domains?: readonly TrainingDomain[]
  force?: boolean
  /** The caller stores and shows at once what many reads have brought: each copy takes a phone a tenth of a second. */
  isOneOfMany?: boolean
}

/** One call of `refreshTrainingData`. */
interface ReadRun {
  owner: SignedInUser
  user: MobileUser
  scope: TrainingDataScope
  isForced: boolean
  isOneOfMany: boolean
  /** `assignedSessionMutationGeneration` at the start. */
  mutation: number
  /** `trainingApplyGeneration` at the start. */
  appliedBefore: number
  /** False from the moment in which the answers can no longer be applied. */
  isWanted: () => boolean
}

interface ReadInFlight {
  isWanted: () => boolean
  finished: Promise<void>
}

/**
 * Keeps the training of one athlete and day fresh in small pieces. Each domain is read and applied on its own,
 * so that a slow list of plans never holds back a new report.
 */
export class TrainingReadActions {
  private readonly planHistory: PlanHistoryReads
  private readonly trainingReads = new Map<string, ReadInFlight>()
  /** By read identity: how many reads have started. Only the newest one is applied. */
  private readonly trainingReadVersions = new Map<string, number>()

  constructor(private readonly app: MobileApp) {
    this.planHistory = new PlanHistoryReads(app)
  }

  /** Stores and shows data that has just come from the server. */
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

  /** Never fails: what could not be read stays as it is stored, and the next read tries again. */
  async refreshTrainingData(options: TrainingReadOptions = {}): Promise<void> {
    const { app } = this
    const { selectedAthleteId, selectedDayDate, session } = app.state
    const { user } = session
    const athleteId = options.athleteId ?? getActiveAthleteId(app.state)
    if (!user || user.role === 'canteen' || !athleteId || !navigator.onLine) return

    const owner = app.captureSignedInUser()
    const mutation = app.assignedSessionMutationGeneration
    const run: ReadRun = {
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
    const unread = describeUnread(app.state)
    await Promise.all((options.domains ?? DEFAULT_DOMAINS).map(domain => this.joinOrRead(run, domain)))
    // Whoever waits for a day is told that it has not come.
    const isToldOtherwise = owner.isCurrent() && describeUnread(app.state) !== unread
    if (isToldOtherwise && !run.isOneOfMany) app.renderInBackground()
  }

  loadPlanHistory(more = false, renderResult = true, force = false): Promise<void> {
    return this.planHistory.loadPlanHistory(more, renderResult, force)
  }

  /** The past days that the screen lists, or that a coach chooses from, unless they have just been read. */
  readShownHistory(): void {
    const { selectedScreen, session } = this.app.state
    const isListed = selectedScreen === 'plans' && this.app.getPlansUi().section === 'history'
    const isChosenFrom = selectedScreen === 'results' && isCoachRole(session.user?.role)
    if (isListed || isChosenFrom) this.loadPlanHistory()
  }

  /** An adaptation is worked out anew by the server when its plan has changed. */
  rereadAdaptedPlan(athleteId: string, entryDate: string): Promise<void> {
    return this.refreshTrainingData({ athleteId, entryDate, domains: ['adaptedPlan'], force: true })
  }

  private joinOrRead(run: ReadRun, domain: TrainingDomain): Promise<void> | undefined {
    const { apiBaseUrl } = this.app.state.session
    const partition = getTrainingDomainKey(run.scope, domain)
    const identity = JSON.stringify([apiBaseUrl, run.owner.ownerId, this.app.sessionGeneration, partition])
    const key = `${identity}:${run.mutation}`

    // A read whose answer will be dropped, because another athlete has been chosen since, helps nobody.
    const running = this.trainingReads.get(key)
    // Whoever forces it knows of a changed plan or morning, which the adaptation under way may have missed.
    const startsAnew = run.isForced && domain === 'adaptedPlan'
    if (running?.isWanted() && !startsAnew) return running.finished

    const seen = this.app.trainingResponses.get(identity)
    const isRepeat = seen?.mutation === run.mutation && isWithinLast(REPEAT_AFTER_MS, seen.at)
    if (isRepeat && !run.isForced) return undefined

    const read: ReadInFlight = {
      isWanted: run.isWanted,
      finished: this.readDomain(run, domain, identity)
        .catch(() => undefined)
        .finally(() => {
          if (this.trainingReads.get(key) === read) this.trainingReads.delete(key)
        }),
    }
    this.trainingReads.set(key, read)
    return read.finished
  }

  private async readDomain(run: ReadRun, domain: TrainingDomain, identity: string): Promise<void> {
    const { app } = this
    const { scope, mutation } = run
    const version = (this.trainingReadVersions.get(identity) ?? 0) + 1
    this.trainingReadVersions.set(identity, version)
    const seen = app.trainingResponses.get(identity)
    const adaptedFrom = domain === 'adaptedPlan' && describePlansOfDay(app.state.data, scope)
    const isOvertaken = this.watchRefreshes(scope, domain)

    const answer = await withTimeout(
      run.owner.api.loadTrainingData(run.user.role, {
        ...scope,
        domains: [domain],
        knownPlans: listStoredPlans(app.state.data),
      }),
    )
    const loaded = answer.domains[domain]
    const isNewest = this.trainingReadVersions.get(identity) === version && !isOvertaken()
    if (loaded === undefined || !run.isWanted() || !isNewest) return
    if (adaptedFrom !== false && adaptedFrom !== describePlansOfDay(app.state.data, scope)) {
      this.rereadAdaptedPlan(scope.athleteId, scope.entryDate)
      return
    }

    const signature = JSON.stringify(loaded)
    app.trainingResponses.set(identity, { signature, mutation, at: Date.now() })
    const isUnchanged = seen?.signature === signature && seen.mutation === mutation
    const isShown = domain !== 'adaptedPlan' || JSON.stringify(app.state.data.adaptedPlan) === signature
    if (isUnchanged && isShown) this.noteCoverage(run, domain, answer.loadedAt)
    else this.applyDomain(run, domain, answer)
  }

  /** Tells later whether a full refresh that began after this moment has brought the same: its answer is the newer one. */
  private watchRefreshes(scope: TrainingDataScope, domain: TrainingDomain): () => boolean {
    const { refresh, state } = this.app
    const key = getTrainingDomainKey(scope, domain)
    const beganAt = Date.now()
    const known = state.data.trainingCoverage?.[key]
    return () => refresh.enteredFrom > beganAt && state.data.trainingCoverage?.[key] !== known
  }

  private applyDomain(run: ReadRun, domain: TrainingDomain, answer: TrainingDataLoadResult): void {
    const { app } = this
    const { scope, user } = run
    const current = app.state.data
    const partition = getTrainingDomainKey(scope, domain)
    let merged = mergeTrainingData(current, answer)
    if (domain === 'plans') {
      // The active plans and those of single days overlap.
      const newerPlans = getPartitionsAppliedSince(app, run.appliedBefore).filter(
        newer =>
          newer.domain === 'plans' &&
          newer.scope.athleteId === scope.athleteId &&
          getTrainingDomainKey(newer.scope, 'plans') !== partition,
      )
      merged = reapplyPartitions(merged, current, newerPlans, answer.loadedAt)
    }
    if (isTrainingUnchanged(current, merged)) {
      this.noteCoverage(run, domain, answer.loadedAt)
      return
    }
    const version = app.trainingApplyGeneration + 1
    app.appliedTrainingPartitions.set(partition, { scope, domain, version })
    this.applyTrainingSnapshot(normalizeMobileDataSnapshot(merged), run)

    const dropped = merged.adaptedPlan ? null : current.adaptedPlan
    const today = todayValue()
    const isOwnToday = dropped?.athleteId === scope.athleteId && dropped.dayDate === today
    if (domain === 'plans' && user.role === 'athlete' && isOwnToday) {
      this.rereadAdaptedPlan(scope.athleteId, today)
    }
  }

  /** An answer without anything new still tells that there is nothing, which the page may not have known. */
  private noteCoverage({ isOneOfMany, scope }: ReadRun, domain: TrainingDomain, loadedAt: string): void {
    const { app } = this
    const isKnown = () => isDayLoaded(app.state, scope.athleteId, scope.entryDate, domain)
    if (isKnown()) return
    const key = getTrainingDomainKey(scope, domain)
    app.changeDataInMemory(data => ({
      ...data,
      trainingCoverage: { ...data.trainingCoverage, [key]: loadedAt },
    }))
    if (!isOneOfMany && isKnown()) app.renderInBackground()
  }
}

/** What the server adapts a plan from. */
function describePlansOfDay(
  snapshot: MobileDataSnapshot,
  { athleteId, entryDate }: TrainingDataScope,
): string {
  const isOfDay = (plan: { athleteId: string; day: { dayDate: string } }): boolean =>
    plan.athleteId === athleteId && plan.day.dayDate === entryDate
  return JSON.stringify(listStoredPlans(snapshot).filter(isOfDay))
}
