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
import { loadForUser, type RefreshAnswers, type RefreshSelection } from './refresh-answers'
import { FULL_DATA_REFRESH_INTERVAL_MS, isWithinLast } from './refresh-intervals'

/** One full refresh, with what it found when it began. */
interface Refresh {
  isSilent: boolean
  /** The server has named the user. */
  isServerThere: boolean
  beganAt: number
  /** `lostReads` */
  lostBefore: number
  /** `failedReads` */
  failedBefore: readonly string[]
  sequence: number
  nutritionSequence: number
  owner: SignedInUser
  /** `assignedSessionMutationGeneration` */
  mutation: number
  /** `trainingApplyGeneration` */
  appliedBefore: number
  selection: RefreshSelection
  accountDeletionRequest: AppState['accountDeletionRequest']
  aiReviewByDay: AppState['aiReviewByDay']
}

/** The broad read of everything that a role sees. */
export class RefreshActions {
  /** When the refresh began whose answer is the last to have entered the state. */
  enteredFrom = 0
  private dataRefreshSequence = 0
  private hasAskedAgain = false
  /** The newest refresh that has come to its end. */
  private endedSequence = 0
  /** Since when there has always been one under way. */
  private busySince = 0
  /** What the newest one reads. */
  private selection: RefreshSelection | null = null
  /** What the last failure has put into the status lines. */
  private said: Pick<AppState, 'error' | 'message'> = { error: null, message: null }

  constructor(private readonly app: MobileApp) {}

  /**
   * Never fails, and ends after two minutes even if a response stalls. An answer is dropped without a word when the
   * page no longer shows what it was asked for.
   * A silent refresh leaves the focus, the busy flag and the message alone.
   */
  async refreshData(silent = false): Promise<void> {
    const { app } = this
    if (!app.state.session.user) return
    if (!silent) blurActiveControl()
    const refresh = this.begin(silent)
    const operation = beginOperation(app, 'refreshData', { isSilent: silent })

    let answers: RefreshAnswers | null = null
    let patch: Partial<AppState> | null
    try {
      answers = await withTimeout(this.ask(refresh))
      patch = answers && this.enter(refresh, answers)
    } catch (error) {
      patch = this.describeFailure(refresh, error)
    }
    this.endedSequence = Math.max(this.endedSequence, refresh.sequence)
    operation.end(patch ?? {})
    if (patch?.error) this.app.statusLines.isOfRead = true
    if (this.isLatest(refresh)) this.askAgainForLost(refresh)
    if (!answers || !patch?.data) return
    this.retryFailedReads(refresh)
    app.account.followDeletionRequest()
    if (refresh.selection.selectedScreen !== 'dashboard') this.askForTeam()
    this.replaceLostAdaptation(answers, patch.data)
    // It brings every answer of the coach, and the reports of today alone.
    app.coachMessages.readMessageDays()
    app.healthWrites.hydrateOpenDeviceWorkout()
    // The first refresh of a coach chooses an athlete, whose past days nobody has asked for.
    if (patch.selectedAthleteId === refresh.selection.selectedAthleteId) return
    app.reads.readShownHistory()
    // A read of the day's meals that overtook it was still for nobody.
    if (!this.ownsNutrition(refresh)) app.nutrition.day.refreshNutritionData(true)
  }

  /**
   * An answer that was lost on the way while others came is asked for at the next tick, once. A server that cannot be
   * reached or refuses has its minute.
   */
  private askAgainForLost({ isServerThere, lostBefore }: Refresh): void {
    const isLost = isServerThere && this.app.connection.lostRequestCount > lostBefore
    if (isLost && !this.hasAskedAgain) this.app.lastFullRefreshAt = 0
    this.hasAskedAgain = isLost
  }

  /**
   * Repeats the requests that failed before the refresh and are still in `failedReads`, for example those of an earlier
   * day, and discards their responses. Leaves requests that failed during the refresh to the next refresh, which also
   * applies their data.
   */
  private async retryFailedReads(refresh: Refresh): Promise<void> {
    for (const path of refresh.failedBefore) {
      const { failedReads, session } = this.app.state.connection
      if (!this.isLatest(refresh) || session === 'expired') return
      if (failedReads.includes(path)) await refresh.owner.api.request(path).catch(() => {})
    }
  }

  /**
   * The next tick brings the watches of the whole team to its screen: on another one a refresh reads those of the chosen
   * athlete alone. The newest is left to end, since its answers would be dropped; an overtaken one is waited for by nobody.
   */
  askForTeam(): void {
    const { selectedDayDate, selectedScreen, session } = this.app.state
    const isTeamShown = selectedScreen === 'dashboard' && isCoachRole(session.user?.role)
    if (!isTeamShown || this.isUnderWay()) return
    if (!isTeamDayLoaded(this.app.state, selectedDayDate, 'devices')) this.app.lastFullRefreshAt = 0
  }

  /**
   * Whether the other reads of a team wait, or this one would run into its time limit. Nobody waits for answers that will
   * be dropped, nor for more than a minute: on a poor line one refresh may follow the other without end.
   */
  needsLine(): boolean {
    const { selection } = this
    const isOfTeam = selection?.selectedScreen === 'dashboard' && this.isStillChosen(selection)
    return isOfTeam && this.isUnderWay() && isWithinLast(FULL_DATA_REFRESH_INTERVAL_MS, this.busySince)
  }

  /** Whether the error line tells of a failed refresh. */
  isFailureShown(): boolean {
    const { state, statusLines } = this.app
    return statusLines.isOfRead && this.said.error !== null && this.said.error === state.error
  }

  private begin(isSilent: boolean): Refresh {
    const { app } = this
    const { accountDeletionRequest, aiReviewByDay, selectedAthleteId, selectedDayDate, selectedScreen } =
      app.state
    if (!this.isUnderWay()) this.busySince = Date.now()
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
      isServerThere: false,
      beganAt: app.lastFullRefreshAt,
      lostBefore: app.connection.lostRequestCount,
      failedBefore: app.state.connection.failedReads,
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

  /** Null when the refresh was overtaken before it knew whom to read for. */
  private async ask(refresh: Refresh): Promise<RefreshAnswers | null> {
    const { api, ownerId = '' } = refresh.owner
    const answer: unknown = await api.me()
    if (!this.isLatest(refresh)) return null
    const user = this.app.connection.confirmUserOrThrow(answer, ownerId)
    refresh.isServerThere = true
    return loadForUser(api, user, refresh.selection)
  }

  /** Stores what was read, unless the page has moved on, and says what is to be shown. */
  private enter(refresh: Refresh, answers: RefreshAnswers): Partial<AppState> | null {
    const { app } = this
    const { state } = app
    const { user, load, coachAiStatus } = answers
    if (!this.isLatest(refresh)) return null
    const isSameChoice = this.isStillChosen(refresh.selection)
    if (!isSameChoice || refresh.mutation !== app.assignedSessionMutationGeneration) {
      // The next tick repeats it, or lists that only a full refresh brings would stay as they are for a minute.
      app.lastFullRefreshAt = 0
      return null
    }

    const newReviews = findNewReviews(refresh.aiReviewByDay, state.aiReviewByDay)
    const merged = this.mergeLoad(refresh, load)
    const coachAiReviews = Object.values(newReviews).reduce(upsertCoachAiReviewHistory, merged.coachAiReviews)
    const data: MobileDataSnapshot = { ...merged, coachAiReviews }
    const selectedAthleteId = resolveSelectedAthleteId(user, data, state.selectedAthleteId)
    app.trainingResponses.clear()
    app.changeData(() => data)
    app.readiness.dropSavedDrafts()
    app.executionReports.dropSavedDrafts()
    this.enteredFrom = refresh.beganAt
    app.connection.removeMissedReads(refresh.beganAt)
    tryToStore(() => saveSelectedAthleteId(selectedAthleteId))
    // What the user has requested or cancelled since the refresh began is newer than its answer.
    const isAnswerNewest = state.accountDeletionRequest === refresh.accountDeletionRequest
    const { accountDeletionRequest } = isAnswerNewest ? answers : state
    // A confirmation that closes by itself would put another button under the thumb.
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
      ...(this.ownsNutrition(refresh) && this.takeBack()),
    }
  }

  /** The refusal of an operation that has ended meanwhile is left for whoever has yet to read it. */
  private takeBack(): Partial<AppState> {
    const { said } = this
    const { message } = this.app.state
    const isFailureShown = this.isFailureShown()
    this.said = { error: null, message: null }
    return {
      ...(isFailureShown && { error: null }),
      ...(message !== null && message === said.message && { message: null }),
    }
  }

  /** Small reads that were applied while the load was on its way are newer than it. */
  private mergeLoad(refresh: Refresh, load: AppDataLoadResult): MobileDataSnapshot {
    const { app } = this
    const current = app.state.data
    const now = new Date().toISOString()
    const newerPartitions = getPartitionsAppliedSince(app, refresh.appliedBefore)
    let data = mergeMobileAppDataLoadResult(current, load, now)
    data = reapplyPartitions(data, current, newerPartitions, current.savedAt ?? now)
    for (const [athleteId, appliedAt] of app.appliedHistoryPages) {
      if (appliedAt > refresh.appliedBefore) data = reapplyHistory(data, current, athleteId)
    }
    const isNutritionRead = this.ownsNutrition(refresh) && load.nutritionLoadState !== 'unavailable'
    const { nutrition, todaysNutrition } = isNutritionRead
      ? withNutritionDay(current, refresh.selection.nutritionDate, load.nutrition)
      : withNutritionTimestamp(current)
    return normalizeMobileDataSnapshot({ ...data, nutrition, todaysNutrition })
  }

  private describeFailure(refresh: Refresh, error: unknown): Partial<AppState> | null {
    const { app } = this
    const isCurrent =
      this.isLatest(refresh) &&
      refresh.mutation === app.assignedSessionMutationGeneration &&
      this.ownsNutrition(refresh)
    // The error of a failed write stays until the next operation.
    const isWriteErrorShown = app.state.error !== null && !app.statusLines.isOfRead
    if (!isCurrent || isWriteErrorShown) return null
    const { savedAt } = app.state.data
    const said = {
      error: toFriendlyError(error),
      message: savedAt ? `Показаны сохранённые данные от ${formatDateTime(savedAt)}` : null,
    }
    // The next tick fails as well: the message that has stepped back need not come again each minute.
    const isKnown = refresh.isSilent && said.error === this.said.error && this.isFailureShown()
    this.said = said
    return isKnown ? null : said
  }

  /** A load that changes the adapted plan's own plan brings an adaptation that no longer fits. */
  private replaceLostAdaptation({ user, load }: RefreshAnswers, data: MobileDataSnapshot): void {
    if (user.role !== 'athlete' || !user.athleteId || !load.adaptedPlan || data.adaptedPlan) return
    this.app.reads.rereadAdaptedPlan(user.athleteId, todayValue())
  }

  private isUnderWay(): boolean {
    return this.endedSequence < this.dataRefreshSequence
  }

  private isStillChosen({ selectedAthleteId, selectedDayDate }: RefreshSelection): boolean {
    const { state } = this.app
    return selectedAthleteId === state.selectedAthleteId && selectedDayDate === state.selectedDayDate
  }

  private isLatest(refresh: Refresh): boolean {
    return refresh.sequence === this.dataRefreshSequence && refresh.owner.isCurrent()
  }

  /** The day's meals are also read on their own; whoever asked last brings them. */
  private ownsNutrition(refresh: Refresh): boolean {
    return refresh.nutritionSequence === this.app.nutrition.nutritionRefreshSequence
  }
}

/** What has been made since a refresh began, which its list of reviews may lack. */
function findNewReviews(
  before: AppState['aiReviewByDay'],
  now: AppState['aiReviewByDay'],
): AppState['aiReviewByDay'] {
  return Object.fromEntries(Object.entries(now).filter(([day, review]) => before[day] !== review))
}
