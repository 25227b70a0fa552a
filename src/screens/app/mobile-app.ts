import { todayValue } from '../../lib/dates'
import { saveSnapshot } from '../../storage/stored-snapshot'
import type { MobileDataSnapshot } from '../../types/snapshot'
import { AccountActions } from '../account/account.actions'
import { ConsentActions } from '../account/consent.actions'
import { PushActions } from '../account/push.actions'
import { SessionActions } from '../account/session.actions'
import { TabSession } from '../account/tab-session'
import { CoachReviewActions } from '../coach-review/coach-review.actions'
import type { DeviceReadOperation } from '../common/device-read'
import { captureSignedInUser, type SignedInUser } from '../common/sign-in'
import type { AppState, DirectWatchDiagnosticState } from '../common/state'
import { DeviceHealthActions } from '../device-health/device-health.actions'
import { HealthWriteActions } from '../device-health/health-writes.actions'
import { WorkoutLinkActions } from '../device-health/workout-links.actions'
import { NutritionActions } from '../nutrition/nutrition.actions'
import { FlushActions } from '../outbox/flush.actions'
import { SubmitActions } from '../outbox/submit.actions'
import { MenstrualJournalController } from '../readiness/journal/menstrual-journal'
import { ReadinessActions } from '../readiness/readiness.actions'
import type { AppliedTrainingPartition } from '../reads/applied-training'
import { DaySelectionActions } from '../reads/day-selection.actions'
import { DiaryViewport } from '../reads/diary-viewport'
import { LiveRefreshActions } from '../reads/live-refresh.actions'
import { RefreshActions } from '../reads/refresh.actions'
import { TrainingReadActions } from '../reads/training-reads.actions'
import { CompetitionResultActions } from '../training/competitions/competition-result.actions'
import { CoachMessageActions } from '../training/home/coach-messages.actions'
import { PrescriptionChangeActions } from '../training/home/prescription-changes.actions'
import { PlanEditActions } from '../training/plans/plan-edits.actions'
import { type PlansUiState, PlansUiStates } from '../training/plans-ui-state'
import { ExecutionReportActions } from '../training/report/execution-report.actions'
import { CoachDiaryActions } from '../training/results/coach-diary.actions'
import { ExecutionCorrectionActions } from '../training/results/execution-correction.actions'
import type { MountedLineChart } from '../watch/charts/line-charts'
import { WatchActions } from '../watch/watch.actions'
import { DirectWatchActions } from '../watch-link/direct-watch.actions'
import { ConnectionActions } from './connection.actions'
import { ErrorReports } from './error-reports'
import { isLeavingView, NestedViews } from './nested-views'
import { RenderCycle } from './render'
import { StatusLines } from './status-lines'
import { describeUnsavedWork } from './unsaved-work'

/** The whole application: the actions of each feature, the state, and what several features share. */
export class MobileApp {
  readonly session = new SessionActions(this)
  readonly pageOwner = new TabSession(this)
  readonly connection = new ConnectionActions(this)
  readonly refresh = new RefreshActions(this)
  readonly dayChoice = new DaySelectionActions(this)
  readonly reads = new TrainingReadActions(this)
  readonly live = new LiveRefreshActions(this)
  readonly outbox = new SubmitActions(this)
  readonly queue = new FlushActions(this)
  readonly consent = new ConsentActions(this)
  readonly account = new AccountActions(this)
  readonly push = new PushActions(this)
  readonly errorReports = new ErrorReports(this)
  readonly diaryViewport = new DiaryViewport(this)
  readonly nestedViews = new NestedViews(this)
  readonly statusLines = new StatusLines(this)
  readonly plans = new PlanEditActions(this)
  readonly executionReports = new ExecutionReportActions(this)
  readonly corrections = new ExecutionCorrectionActions(this)
  readonly coachDiary = new CoachDiaryActions(this)
  readonly coachMessages = new CoachMessageActions(this)
  readonly prescriptionChanges = new PrescriptionChangeActions(this)
  readonly competitionResults = new CompetitionResultActions(this)
  readonly readiness = new ReadinessActions(this)
  readonly workoutLinks = new WorkoutLinkActions(this)
  readonly watch = new WatchActions(this)
  readonly deviceHealth = new DeviceHealthActions(this)
  readonly healthWrites = new HealthWriteActions(this)
  readonly directWatch = new DirectWatchActions(this)
  readonly coachReview = new CoachReviewActions(this)
  readonly nutrition = new NutritionActions(this)

  /** Incremented only when the signed-in user changes. */
  sessionGeneration = 0
  /**
   * Incremented before and after a training write that the user waits for, and after a flush that has
   * delivered other data than health data. Responses to requests that began before are outdated.
   */
  assignedSessionMutationGeneration = 0
  /**
   * Incremented whenever a response with training data, or a page of the plan history, is applied to the
   * state.
   */
  trainingApplyGeneration = 0
  /**
   * Incremented by every change of `isBusy`, so that an operation clears the busy flag only if it has set it.
   */
  busyGeneration = 0

  /**
   * When the last full refresh began, in milliseconds. Set it to 0 to start a full refresh with the next live
   * refresh.
   */
  lastFullRefreshAt = 0
  /** The last applied response for each partition (one kind of data about one athlete and day). */
  readonly appliedTrainingPartitions = new Map<string, AppliedTrainingPartition>()
  /**
   * Maps each athlete to the value of `trainingApplyGeneration` when a page of the plan history was applied
   * last.
   */
  readonly appliedHistoryPages = new Map<string, number>()
  /** Maps each request for training data to its last response. */
  readonly trainingResponses = new Map<string, SeenTrainingResponse>()
  syncQueueFlushInFlight = false
  /** The device read that the user waits for (see `device-read.ts`). */
  deviceReading: DeviceReadOperation | null = null

  /** True while the user presses a mouse button or touches the app. */
  trainingPointerActive = false
  /** True if a full render waits until the user has left the control in use. */
  deferredTrainingRender = false
  /** The date of the last full render. */
  renderedDay = ''
  /** The data at the last full render. */
  renderedData: MobileDataSnapshot | null = null
  /** The state of the visible plans screen. Null on other screens. */
  renderedPlansUi: PlansUiState | null = null
  mountedLineCharts: MountedLineChart[] = []
  /**
   * The running saves of planned exercises. Maps the key of each save to `sessionGeneration` at its start.
   */
  readonly assignedExerciseSavesInFlight = new Map<string, number>()

  readonly menstrualJournal = new MenstrualJournalController()

  private readonly plansUi = new PlansUiStates(this)
  private readonly renderCycle = new RenderCycle(this)

  constructor(
    readonly root: HTMLElement,
    readonly state: AppState,
  ) {}

  /** Changes the state and renders. Use this for everything that the user does. */
  update(patch: Partial<AppState>): void {
    this.setQuietly(patch)
    this.render()
  }

  /** Shows an error and removes the status message. */
  refuse(error: string | null): void {
    this.update({ error, message: null })
  }

  /**
   * Changes the state for results that the user doesn't wait for, for example of timers. While a control is
   * in use, updates only the status lines and busy controls. The render follows later.
   */
  updateInBackground(patch: Partial<AppState>): void {
    this.setQuietly(patch)
    this.renderInBackground()
  }

  /**
   * Changes the state and renders only the watch screen. Its charts and lists would make a full render too
   * slow for every tap.
   */
  updateWatchState(patch: Partial<AppState>): void {
    this.setQuietly(patch)
    this.renderCycle.renderWatchPanel()
  }

  updateDirectWatchDiagnostic(patch: Partial<DirectWatchDiagnosticState>): void {
    this.updateInBackground({ directWatchDiagnostic: { ...this.state.directWatchDiagnostic, ...patch } })
  }

  /**
   * Changes the state without a render. A change of `isBusy` also resets the fields that belong to it, and
   * changed drafts of menus are saved to local storage. If the changes leave a view, removes the error of
   * that view, unless they contain a new one.
   */
  setQuietly(changes: Partial<AppState>): void {
    const patch = isLeavingView(this.state, changes) ? { error: null, ...changes } : changes
    Object.assign(this.state, patch)
    if ('isBusy' in patch) {
      this.busyGeneration += 1
      this.state.savingKey = patch.savingKey ?? null
      this.state.busyWith = patch.busyWith ?? null
      this.root.dataset['busyWith'] = patch.busyWith ?? ''
    }
    if ('error' in patch) this.statusLines.classifyError(patch)
    if ('message' in patch) this.statusLines.beginStay()
    if (patch.error) this.statusLines.appearedOn.error = todayValue()
    if (patch.message) this.statusLines.appearedOn.message = todayValue()
    if ('nutritionDrafts' in patch) this.nutrition.draftStore.persistNutritionDrafts()
  }

  /**
   * Applies the change to the current data and saves the result to local storage. Doesn't render. Returns
   * false if the data could not be saved.
   */
  changeData(change: (data: MobileDataSnapshot) => MobileDataSnapshot): boolean {
    const data = change(this.state.data)
    this.setQuietly({ data })
    return this.pageOwner.isSignedIn() && saveSnapshot(data, this.state.session.user?.id)
  }

  /**
   * Like `changeData`, but doesn't save to local storage, because this blocks the app for a moment. Use it
   * for data that is never stored there, or that is saved after many requests at once.
   */
  changeDataInMemory(change: (data: MobileDataSnapshot) => MobileDataSnapshot): void {
    this.setQuietly({ data: change(this.state.data) })
  }

  render(): void {
    this.renderCycle.render()
  }

  renderInBackground(): void {
    this.renderCycle.renderInBackground()
  }

  /**
   * Returns the current user. Check `isCurrent` after every `await`, because another user may have signed in.
   */
  captureSignedInUser(): SignedInUser {
    return captureSignedInUser(this)
  }

  /** Returns the state of the plans screen for the active athlete. */
  getPlansUi(): PlansUiState {
    return this.plansUi.getPlansUi()
  }

  /**
   * True if the coach has typed a reason for cancelling or restoring a training session and hasn't sent it.
   * Includes the sessions of all athletes.
   */
  hasUnsavedPlanReason(): boolean {
    return this.plansUi.hasUnsentReason()
  }

  /** Returns a sentence about the input that a sign-out would delete, or null. See `unsaved-work.ts`. */
  describeUnsavedWork(isFoodKept: boolean): string | null {
    return describeUnsavedWork(this, isFoodKept)
  }

  scrollToScreenTop(): void {
    this.scrollToPlace(0)
  }

  /** Scrolls on the next frame, because rendered elements have no height before. */
  scrollToPlace(top: number): void {
    requestAnimationFrame(() => window.scrollTo(0, top))
  }
}

interface SeenTrainingResponse {
  /** The data of the response as JSON text. */
  signature: string
  mutation: number
  at: number
}
