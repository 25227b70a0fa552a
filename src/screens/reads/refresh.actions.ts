import { withTimeout } from '../../api/request'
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
import { beginOperation } from '../common/user-operation'
import { getPartitionsAppliedSince, reapplyHistory, reapplyPartitions } from './applied-training'
import { fetchForUser, type RefreshResponse, type RefreshSelection } from './refresh-answers'
import { FULL_DATA_REFRESH_INTERVAL_MS, isWithinLast } from './refresh-intervals'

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
  /** Since when at least one refresh has been running without a break. */
  private runningSince = 0
  /** What the newest refresh fetches. */
  private selection: RefreshSelection | null = null
  /** The texts that the last failed refresh has put into the status lines. */
  private shownFailure: Pick<AppState, 'error' | 'message'> = { error: null, message: null }

  constructor(private readonly app: MobileApp) {}

  /**
   * Fetches and applies all data. Never rejects, and ends after two minutes even if a response stalls.
   * Discards the response if the user has selected another athlete or day in the meantime.
   */
  async refreshData(silent = false): Promise<void> {
    const { app } = this
    if (!app.state.session.user) return
    if (!silent) blurActiveControl()
    const refresh = this.begin(silent)
    const operation = beginOperation(app, 'refreshData', { isSilent: silent })

    let response: RefreshResponse | null = null
    let patch: Partial<AppState> | null
    try {
      response = await withTimeout(this.fetch(refresh))
      patch = response && this.applyResponse(refresh, response)
    } catch (error) {
      patch = this.buildFailurePatch(refresh, error)
    }
    this.endedSequence = Math.max(this.endedSequence, refresh.sequence)
    operation.end(patch ?? {})
    if (patch?.error) this.app.statusLines.isOfRead = true
    if (this.isLatest(refresh)) this.scheduleRetryOfLost(refresh)
    if (!response || !patch?.data) return
    this.retryFailedReads(refresh)
    app.account.followDeletionRequest()
    if (refresh.selection.selectedScreen !== 'dashboard') this.scheduleTeamRefresh()
    this.refetchLostAdaptation(response, patch.data)
    // The response contains all coach responses, but only the reports of today. This fetches the other
    // reports to which the coach has responded.
    app.coachMessages.readMessageDays()
    app.healthWrites.hydrateOpenDeviceWorkout()
    // The first refresh selects an athlete for the coach. In this case, also fetches the history and the
    // meals of this athlete.
    if (patch.selectedAthleteId === refresh.selection.selectedAthleteId) return
    app.reads.refreshVisibleHistory()
    // A newer request for the meals was sent before the athlete was selected, so it is repeated.
    if (!this.isLatestNutritionRequest(refresh)) app.nutrition.day.refreshNutritionData(true)
  }

  /**
   * Repeats the refresh with the next live refresh if a response was lost although the server can be reached.
   * Does this only one time in a row. Otherwise the next refresh follows after a minute.
   */
  private scheduleRetryOfLost({ isUserConfirmed, lostCountBefore }: Refresh): void {
    const isLost = isUserConfirmed && this.app.connection.lostRequestCount > lostCountBefore
    if (isLost && !this.hasRetriedLost) this.app.lastFullRefreshAt = 0
    this.hasRetriedLost = isLost
  }

  /**
   * Repeats the requests that failed before the refresh and are still in `failedReads`, for example those of an earlier
   * day, and discards their responses. Leaves requests that failed during the refresh to the next refresh, which also
   * applies their data.
   */
  private async retryFailedReads(refresh: Refresh): Promise<void> {
    for (const path of refresh.failedReadsBefore) {
      const { failedReads, session } = this.app.state.connection
      if (!this.isLatest(refresh) || session === 'expired') return
      if (failedReads.includes(path)) await refresh.owner.api.request(path).catch(() => {})
    }
  }

  /**
   * Starts a full refresh with the next live refresh if the team screen needs the watch data of all athletes:
   * other screens fetch it only for one. Does nothing while a refresh runs, because a new one would discard
   * its response.
   */
  scheduleTeamRefresh(): void {
    const { selectedDayDate, selectedScreen, session } = this.app.state
    const isTeamShown = selectedScreen === 'dashboard' && isCoachRole(session.user?.role)
    if (!isTeamShown || this.isRunning()) return
    if (!isTeamDayLoaded(this.app.state, selectedDayDate, 'devices')) this.app.lastFullRefreshAt = 0
  }

  /**
   * True if requests for single athletes must wait, so that a running refresh of the whole team doesn't time
   * out. False after a minute: on a slow connection, one refresh may follow the other without end.
   */
  mustTeamReadsWait(): boolean {
    const { selection } = this
    const isTeamRefresh = selection?.selectedScreen === 'dashboard' && this.isSameSelection(selection)
    return isTeamRefresh && this.isRunning() && isWithinLast(FULL_DATA_REFRESH_INTERVAL_MS, this.runningSince)
  }

  /** True if the visible error is that of a failed refresh. */
  isFailureShown(): boolean {
    const { state, statusLines } = this.app
    return statusLines.isOfRead && this.shownFailure.error !== null && this.shownFailure.error === state.error
  }

  private begin(isSilent: boolean): Refresh {
    const { app } = this
    const { accountDeletionRequest, aiReviewByDay, selectedAthleteId, selectedDayDate, selectedScreen } =
      app.state
    if (!this.isRunning()) this.runningSince = Date.now()
    this.selection = {
      nutritionDate: selectedScreen === 'nutrition' ? selectedDayDate : todayValue(),
      selectedAthleteId,
      selectedDayDate,
      selectedScreen,
    }
    this.dataRefreshSequence += 1
    app.nutrition.nutritionRefreshSequence += 1
    app.lastFullRefreshAt = Date.now()
    return {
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
      selection: this.selection,
      accountDeletionRequest,
      aiReviewByDay,
    }
  }

  /** Confirms the user and fetches the data. Returns null if a newer refresh has begun in between. */
  private async fetch(refresh: Refresh): Promise<RefreshResponse | null> {
    const { api, ownerId = '' } = refresh.owner
    const identity: unknown = await api.me()
    if (!this.isLatest(refresh)) return null
    const user = this.app.connection.confirmUserOrThrow(identity, ownerId)
    refresh.isUserConfirmed = true
    return fetchForUser(api, user, refresh.selection)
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
    const isSameChoice = this.isSameSelection(refresh.selection)
    if (!isSameChoice || refresh.mutation !== app.assignedSessionMutationGeneration) {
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
    app.readiness.dropSavedDrafts()
    app.executionReports.deleteAllSentDrafts()
    this.lastAppliedStart = refresh.beganAt
    app.connection.removeMissedReads(refresh.beganAt)
    tryToStore(() => saveSelectedAthleteId(selectedAthleteId))
    // If the user has requested or cancelled the deletion during the refresh, the state is newer than the
    // response.
    const isResponseNewest = state.accountDeletionRequest === refresh.accountDeletionRequest
    const { accountDeletionRequest } = isResponseNewest ? response : state
    // A silent refresh doesn't close the confirmation, because another button would move under the user's
    // finger.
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
    // The error of a failed write stays until the next operation.
    const isWriteErrorShown = app.state.error !== null && !app.statusLines.isOfRead
    if (!isCurrent || isWriteErrorShown) return null
    const { savedAt } = app.state.data
    const shownFailure = {
      error: toFriendlyError(error),
      message: savedAt ? `Показаны сохранённые данные от ${formatDateTime(savedAt)}` : null,
    }
    // While the server can't be reached, each refresh fails. Shows the message only after the first one.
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

  private isSameSelection({ selectedAthleteId, selectedDayDate }: RefreshSelection): boolean {
    const { state } = this.app
    return selectedAthleteId === state.selectedAthleteId && selectedDayDate === state.selectedDayDate
  }

  private isLatest(refresh: Refresh): boolean {
    return refresh.sequence === this.dataRefreshSequence && refresh.owner.isCurrent()
  }

  /** True if no newer request for the day's meals has begun. The newest request applies them. */
  private isLatestNutritionRequest(refresh: Refresh): boolean {
    return refresh.nutritionSequence === this.app.nutrition.nutritionRefreshSequence
  }
}

/** Returns the reviews that were created during a refresh. Its response may not contain them. */
function findNewReviews(
  before: AppState['aiReviewByDay'],
  now: AppState['aiReviewByDay'],
): AppState['aiReviewByDay'] {
  return Object.fromEntries(Object.entries(now).filter(([day, review]) => before[day] !== review))
}
