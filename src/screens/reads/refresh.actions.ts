import { buildCoachAiReviewByDay } from '../../lib/coach-review/reviews'
import { formatDateTime, todayValue } from '../../lib/dates'
import { blurActiveControl } from '../../lib/forms'
import { toFriendlyError } from '../../lib/friendly-error'
import { isCoachRole, resolveSelectedAthleteId } from '../../lib/selection'
import { isTeamDayLoaded } from '../../lib/training/day-coverage'
import { tryToStore } from '../../storage/json-records'
import { saveSelectedAthleteId } from '../../storage/local-store'
import { withNutritionDay, withNutritionTimestamp } from '../../storage/nutrition/todays-nutrition'
import {
  mergeMobileAppDataLoadResult,
  normalizeMobileDataSnapshot,
  upsertCoachAiReviewHistory,
} from '../../storage/snapshot'
import type { AppDataLoadResult, MobileDataSnapshot } from '../../types/snapshot'
import type { MobileApp } from '../app/mobile-app'
import type { SignedInUser } from '../common/sign-in'
import type { AppState } from '../common/state'
import { beginOperation, type UserOperation } from '../common/user-operation'
import { getPartitionsAppliedSince, reapplyHistory, reapplyPartitions } from './applied-training'
import { FULL_DATA_REFRESH_INTERVAL_MS, isWithinLast } from './refresh-intervals'
import { fetchRefreshData, type RefreshResponse, type RefreshSelection } from './refresh-responses'

/**
 * The longest time for which a refresh disables controls and lets callers wait. After this time, the refresh
 * continues in the background.
 */
const MAX_BUSY_MS = 120_000

/** A running full refresh, with the values of the state at its start. */
interface Refresh {
  isSilent: boolean
  /** True after the server has confirmed the user. */
  isUserConfirmed: boolean
  beganAt: number
  /** The value of `lostRequestCount` at the start. */
  lostCountBefore: number
  /** The value of `failedReads` at the start. */
  failedReadsBefore: readonly string[]
  sequence: number
  nutritionSequence: number
  owner: SignedInUser
  /** The value of `assignedSessionMutationGeneration` at the start. */
  mutation: number
  /** The value of `trainingApplyGeneration` at the start. */
  appliedBefore: number
  selection: RefreshSelection
  accountDeletionRequest: AppState['accountDeletionRequest']
  aiReviewByDay: AppState['aiReviewByDay']
}

/** The full refresh: fetches all data that the user's role can see. */
export class RefreshActions {
  /** The start time of the refresh whose response was applied last. */
  lastAppliedStart = 0
  private dataRefreshSequence = 0
  private hasRetriedLost = false
  /** The highest `sequence` of all refreshes that have ended. */
  private endedSequence = 0
  /** When the running refresh began. If several refreshes overlap, when the first of them began. */
  private runningSince = 0
  private newestRefresh: Refresh | null = null
  /** The texts that the last failed refresh has put into the status lines. */
  private shownFailure: Pick<AppState, 'error' | 'message'> = { error: null, message: null }

  constructor(private readonly app: MobileApp) {}

  /**
   * Fetches and applies all data. Has no time limit while data arrives, but fails after two minutes without
   * data. Discards the response if the user has selected another athlete or day in the meantime, or has
   * changed training data. Never rejects, and returns after two minutes even if the refresh continues.
   */
  async refreshData(silent = false): Promise<void> {
    const { app } = this
    if (!app.state.session.user) return
    if (!silent) blurActiveControl()
    const refresh = this.begin(silent)
    const operation = beginOperation(app, 'refreshData', { isSilent: silent })
    await new Promise<void>((resolve, reject) => {
      const busyTimer = setTimeout(() => {
        operation.end()
        resolve()
      }, MAX_BUSY_MS)
      this.run(refresh, operation)
        .finally(() => clearTimeout(busyTimer))
        .then(resolve, reject)
    })
  }

  private async run(refresh: Refresh, operation: UserOperation): Promise<void> {
    const { app } = this
    let response: RefreshResponse | null = null
    let patch: Partial<AppState> | null
    try {
      response = await refresh.owner.api.waitWhileDataArrives(this.fetch(refresh))
      patch = response && this.applyResponse(refresh, response)
    } catch (error) {
      // Cancels the other requests, which would otherwise occupy the browser's few connections.
      refresh.owner.api.cancel()
      patch = this.buildFailurePatch(refresh, error)
    }
    this.endedSequence = Math.max(this.endedSequence, refresh.sequence)
    operation.end(patch ?? {})
    if (patch?.error) this.app.statusLines.isFetchError = true
    if (this.isLatest(refresh)) this.scheduleRetryOfLost(refresh)
    if (!response || !patch?.data) return
    this.retryFailedReads(refresh)
    app.account.revokeConsentAfterDeletionRequest()
    if (refresh.selection.selectedScreen !== 'dashboard') this.scheduleTeamRefresh()
    this.refetchLostAdaptation(response, patch.data)
    // Fetches the older reports to which the coach has responded. The refresh has loaded the coach entries of
    // all days, but only the reports of today.
    app.coachMessages.refreshMessageDays()
    app.healthWrites.hydrateOpenDeviceWorkout()
    // Continues only if the response has changed the selected athlete, for example because a coach had none
    // selected before the first refresh. Then also fetches the plan history of the new athlete, which is not
    // part of the refresh.
    if (patch.selectedAthleteId === refresh.selection.selectedAthleteId) return
    app.reads.refreshVisibleHistory()
    // Repeats the request for the meals if a newer one was sent during the refresh, because that one was sent
    // before the athlete was selected.
    if (!this.isLatestNutritionRequest(refresh)) app.nutrition.day.refreshNutritionData(true)
  }

  /**
   * Repeats the refresh with the next live refresh if one of its responses was lost although the server can
   * be reached. If the repeated refresh loses a response too, the next one follows after the usual minute.
   */
  private scheduleRetryOfLost({ isUserConfirmed, lostCountBefore }: Refresh): void {
    const isLost = isUserConfirmed && this.app.connection.lostRequestCount > lostCountBefore
    if (isLost && !this.hasRetriedLost) this.app.lastFullRefreshAt = 0
    this.hasRetriedLost = isLost
  }

  /**
   * Repeats requests that failed before the refresh, for example those of an earlier day. Discards the
   * responses: the purpose is only to remove successful requests from `failedReads`. Requests that failed
   * during the refresh are repeated by the next refresh, which also applies their data.
   */
  private async retryFailedReads(refresh: Refresh): Promise<void> {
    for (const path of refresh.failedReadsBefore) {
      const { failedReads, session } = this.app.state.connection
      if (!this.isLatest(refresh) || session === 'expired') return
      if (failedReads.includes(path)) await refresh.owner.api.request(path).catch(() => {})
    }
  }

  /**
   * Makes the next live refresh start a full refresh if the team screen is open, but the watch data of the
   * whole team isn't loaded yet. Other screens load it only for the selected athlete. Does nothing while a
   * refresh runs, because a new one would discard its response.
   */
  scheduleTeamRefresh(): void {
    const { selectedDayDate, selectedScreen, session } = this.app.state
    const isTeamShown = selectedScreen === 'dashboard' && isCoachRole(session.user?.role)
    if (!isTeamShown || this.isRunning()) return
    if (!isTeamDayLoaded(this.app.state, selectedDayDate, 'devices')) this.app.lastFullRefreshAt = 0
  }

  /**
   * True if requests for single athletes must wait, so that a running refresh of the whole team doesn't time
   * out. False if refreshes have been running for a minute without a break: on a slow connection, the
   * requests would otherwise wait forever.
   */
  mustTeamRequestsWait(): boolean {
    const selection = this.newestRefresh?.selection
    const isTeamRefresh = selection?.selectedScreen === 'dashboard' && this.isSameSelection(selection)
    return isTeamRefresh && this.isRunning() && isWithinLast(FULL_DATA_REFRESH_INTERVAL_MS, this.runningSince)
  }

  /**
   * True if a refresh is running that still receives data, and whose response can be applied. An automatic
   * refresh must not replace it: on a slow network, no refresh would ever end. After the phone has slept for
   * minutes, a refresh receives no more data.
   */
  isRunningRefreshUseful(): boolean {
    const refresh = this.newestRefresh
    if (!refresh || !this.isRunning() || !refresh.owner.api.isReceivingData()) return false
    return this.isLatest(refresh) && !this.isOutdated(refresh)
  }

  /** Cancels the requests of the running refresh. */
  cancelRunningRefresh(): void {
    if (this.isRunning()) this.newestRefresh?.owner.api.cancel()
  }

  /** True if the visible error is that of a failed refresh. */
  isFailureShown(): boolean {
    const { state, statusLines } = this.app
    return (
      statusLines.isFetchError && this.shownFailure.error !== null && this.shownFailure.error === state.error
    )
  }

  private begin(isSilent: boolean): Refresh {
    const { app } = this
    const { accountDeletionRequest, aiReviewByDay, selectedAthleteId, selectedDayDate, selectedScreen } =
      app.state
    if (!this.isRunning()) this.runningSince = Date.now()
    // Only the response of the newest refresh is applied.
    this.cancelRunningRefresh()
    const selection: RefreshSelection = {
      nutritionDate: selectedScreen === 'nutrition' ? selectedDayDate : todayValue(),
      selectedAthleteId,
      selectedDayDate,
      selectedScreen,
    }
    this.dataRefreshSequence += 1
    app.nutrition.nutritionRefreshSequence += 1
    app.lastFullRefreshAt = Date.now()
    const refresh: Refresh = {
      isSilent,
      isUserConfirmed: false,
      beganAt: app.lastFullRefreshAt,
      lostCountBefore: app.connection.lostRequestCount,
      failedReadsBefore: app.state.connection.failedReads,
      sequence: this.dataRefreshSequence,
      nutritionSequence: app.nutrition.nutritionRefreshSequence,
      owner: app.captureSignedInUser(),
      mutation: app.assignedSessionMutationGeneration,
      appliedBefore: app.trainingApplyGeneration,
      selection,
      accountDeletionRequest,
      aiReviewByDay,
    }
    this.newestRefresh = refresh
    return refresh
  }

  /**
   * Confirms the user, then fetches the data. Returns null if a newer refresh has begun after the first of
   * these requests.
   */
  private async fetch(refresh: Refresh): Promise<RefreshResponse | null> {
    const { api, ownerId = '' } = refresh.owner
    const identity: unknown = await api.me()
    if (!this.isLatest(refresh)) return null
    const user = this.app.connection.confirmUserOrThrow(identity, ownerId)
    refresh.isUserConfirmed = true
    return fetchRefreshData(api, user, refresh.selection)
  }

  /**
   * Applies the response and saves it to local storage. Returns further changes of the state for the caller.
   * Returns null if the response was discarded.
   */
  private applyResponse(refresh: Refresh, response: RefreshResponse): Partial<AppState> | null {
    const { app } = this
    const { state } = app
    const { user, load, coachAiStatus } = response
    if (!this.isLatest(refresh)) return null
    if (this.isOutdated(refresh)) {
      // Repeats the refresh with the next live refresh. Otherwise data that only a full refresh fetches would
      // stay old for a minute.
      app.lastFullRefreshAt = 0
      return null
    }

    const newReviews = findNewReviews(refresh.aiReviewByDay, state.aiReviewByDay)
    const merged = this.mergeResponse(refresh, load)
    const coachAiReviews = Object.values(newReviews).reduce(upsertCoachAiReviewHistory, merged.coachAiReviews)
    const data: MobileDataSnapshot = { ...merged, coachAiReviews }
    const selectedAthleteId = resolveSelectedAthleteId(user, data, state.selectedAthleteId)
    app.trainingResponses.clear()
    app.changeData(() => data)
    app.readiness.deleteSavedDrafts()
    app.executionReports.deleteAllSentDrafts()
    this.lastAppliedStart = refresh.beganAt
    app.connection.removeMissedReads(refresh.beganAt)
    tryToStore(() => saveSelectedAthleteId(selectedAthleteId))
    // If the user has requested or cancelled the deletion of the account during the refresh, the state is
    // newer than the response.
    const isResponseNewest = state.accountDeletionRequest === refresh.accountDeletionRequest
    const { accountDeletionRequest } = isResponseNewest ? response : state
    // A silent refresh doesn't close the confirmation of this deletion, because another button would move
    // under the user's finger.
    const isConfirming =
      refresh.isSilent &&
      accountDeletionRequest?.status !== 'requested' &&
      state.accountDeletionConfirmationOpen
    return {
      accountDeletionConfirmationOpen: isConfirming,
      accountDeletionRequest,
      aiReviewByDay: {
        ...state.aiReviewByDay,
        ...buildCoachAiReviewByDay(data.coachAiReviews),
        ...newReviews,
      },
      coachAiStatus,
      data,
      selectedAthleteId,
      session: { ...state.session, user },
      ...(this.isLatestNutritionRequest(refresh) && this.buildClearFailurePatch()),
    }
  }

  /**
   * Returns the change of the state that removes the error and the message of the last failed refresh. Errors
   * of other operations stay.
   */
  private buildClearFailurePatch(): Partial<AppState> {
    const { shownFailure } = this
    const { message } = this.app.state
    const isFailureShown = this.isFailureShown()
    this.shownFailure = { error: null, message: null }
    return {
      ...(isFailureShown && { error: null }),
      ...(message !== null && message === shownFailure.message && { message: null }),
    }
  }

  /**
   * Merges the response into the current data. Keeps data from smaller requests that was applied during the
   * refresh, because it is newer.
   */
  private mergeResponse(refresh: Refresh, load: AppDataLoadResult): MobileDataSnapshot {
    const { app } = this
    const current = app.state.data
    const now = new Date().toISOString()
    const newerPartitions = getPartitionsAppliedSince(app, refresh.appliedBefore)
    let data = mergeMobileAppDataLoadResult(current, load, now)
    data = reapplyPartitions(data, current, newerPartitions, current.savedAt ?? now)
    for (const [athleteId, appliedAt] of app.appliedHistoryPages) {
      if (appliedAt > refresh.appliedBefore) data = reapplyHistory(data, current, athleteId)
    }
    const isNutritionRead =
      this.isLatestNutritionRequest(refresh) && load.nutritionLoadState !== 'unavailable'
    const { nutrition, todaysNutrition } = isNutritionRead
      ? withNutritionDay(current, refresh.selection.nutritionDate, load.nutrition)
      : withNutritionTimestamp(current)
    return normalizeMobileDataSnapshot({ ...data, nutrition, todaysNutrition })
  }

  private buildFailurePatch(refresh: Refresh, error: unknown): Partial<AppState> | null {
    const { app } = this
    const isCurrent =
      this.isLatest(refresh) &&
      refresh.mutation === app.assignedSessionMutationGeneration &&
      this.isLatestNutritionRequest(refresh)
    // Keeps the error of a failed write until the next operation.
    const isWriteErrorShown = app.state.error !== null && !app.statusLines.isFetchError
    if (!isCurrent || isWriteErrorShown) return null
    const { savedAt } = app.state.data
    const shownFailure = {
      error: toFriendlyError(error),
      message: savedAt ? `Показаны сохранённые данные от ${formatDateTime(savedAt)}` : null,
    }
    // Shows the texts only after the first failure, because every refresh fails while the server can't be
    // reached.
    const isAlreadyShown =
      refresh.isSilent && shownFailure.error === this.shownFailure.error && this.isFailureShown()
    this.shownFailure = shownFailure
    return isAlreadyShown ? null : shownFailure
  }

  /** Fetches the adapted plan again if the merge has removed it, because its plan has changed. */
  private refetchLostAdaptation({ user, load }: RefreshResponse, data: MobileDataSnapshot): void {
    if (user.role !== 'athlete' || !user.athleteId || !load.adaptedPlan || data.adaptedPlan) return
    this.app.reads.refetchAdaptedPlan(user.athleteId, todayValue())
  }

  private isRunning(): boolean {
    return this.endedSequence < this.dataRefreshSequence
  }

  /** True if the user has selected another athlete or day, or has changed training data. */
  private isOutdated({ mutation, selection }: Refresh): boolean {
    return !this.isSameSelection(selection) || mutation !== this.app.assignedSessionMutationGeneration
  }

  private isSameSelection({ selectedAthleteId, selectedDayDate }: RefreshSelection): boolean {
    const { state } = this.app
    return selectedAthleteId === state.selectedAthleteId && selectedDayDate === state.selectedDayDate
  }

  private isLatest(refresh: Refresh): boolean {
    return refresh.sequence === this.dataRefreshSequence && refresh.owner.isCurrent()
  }

  /** True if no newer request for the day's meals has begun. Only the newest request can apply its meals. */
  private isLatestNutritionRequest(refresh: Refresh): boolean {
    return refresh.nutritionSequence === this.app.nutrition.nutritionRefreshSequence
  }
}

/**
 * Returns the reviews that were created during a refresh. The response of the refresh may not contain them.
 */
function findNewReviews(
  before: AppState['aiReviewByDay'],
  now: AppState['aiReviewByDay'],
): AppState['aiReviewByDay'] {
  return Object.fromEntries(Object.entries(now).filter(([day, review]) => before[day] !== review))
}
