import { saveSnapshot } from '../../storage/stored-snapshot'
import type { DirectWatchDiagnosticState } from '../../types/direct-watch'
import type { MobileDataSnapshot, TrainingDataScope, TrainingDomain } from '../../types/snapshot'
import { AccountActions } from '../account/account.actions'
import { ConsentActions } from '../account/consent.actions'
import { PageOwner } from '../account/page-owner'
import { PushActions } from '../account/push.actions'
import { SessionActions } from '../account/session.actions'
import { CoachReviewActions } from '../coach-review/coach-review.actions'
import type { DeviceReading } from '../common/device-reading'
import { captureSignedInUser, type SignedInUser } from '../common/sign-in'
import type { AppState } from '../common/state'
import { DeviceHealthActions } from '../device-health/device-health.actions'
import { HealthWriteActions } from '../device-health/health-writes.actions'
import { WorkoutLinkActions } from '../device-health/workout-links.actions'
import { NutritionActions } from '../nutrition/nutrition.actions'
import { FlushActions } from '../outbox/flush.actions'
import { SubmitActions } from '../outbox/submit.actions'
import { MenstrualJournalController } from '../readiness/journal/menstrual-journal'
import { ReadinessActions } from '../readiness/readiness.actions'
import { DayChoiceActions } from '../reads/day-choice.actions'
import { DiaryViewport } from '../reads/diary-viewport'
import { LiveRefreshActions } from '../reads/live-refresh.actions'
import { RefreshActions } from '../reads/refresh.actions'
import { TrainingReadActions } from '../reads/training-reads.actions'
import { CompetitionResultActions } from '../training/competitions/competition-result.actions'
import { CoachMessageActions } from '../training/home/coach-messages.actions'
import { PrescriptionChangeActions } from '../training/home/prescription-changes.actions'
import { PlanEditActions } from '../training/plans/plan-edits.actions'
import { PlansUiMemory, type PlansUiState } from '../training/plans-ui-state'
import { ExecutionReportActions } from '../training/report/execution-report.actions'
import { CoachDiaryActions } from '../training/results/coach-diary.actions'
import { ExecutionCorrectionActions } from '../training/results/execution-correction.actions'
import type { MountedLineChart } from '../watch/charts/line-charts'
import { WatchActions } from '../watch/watch.actions'
import { DirectWatchActions } from '../watch-link/direct-watch.actions'
import { ConnectionActions } from './connection.actions'
import { ErrorReports } from './error-reports'
import { NestedViews } from './nested-views'
import { RenderCycle } from './render'
import { StatusLines } from './status-lines'
import { describeUnsavedWork } from './unsaved-work'

/** The whole application: one line a theme, the state, and what several themes share. */
export class MobileApp {
  readonly session = new SessionActions(this)
  readonly pageOwner = new PageOwner(this)
  readonly connection = new ConnectionActions(this)
  readonly refresh = new RefreshActions(this)
  readonly dayChoice = new DayChoiceActions(this)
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

  /** Raised by every change of the signed-in user and by nothing else. */
  sessionGeneration = 0
  /**
   * Raised before and after a training write that somebody waits for, and after a pass of the queue from which the
   * server has taken one: a read that began before is out of date.
   */
  assignedSessionMutationGeneration = 0
  /** Raised whenever a training answer or a history page enters the snapshot. */
  trainingApplyGeneration = 0
  /** Raised by every change of `isBusy`: an operation clears only the flag that it set itself. */
  busyGeneration = 0

  /** When the last full refresh began, in milliseconds. */
  lastFullRefreshAt = 0
  /** By partition: what was applied last, and at which `trainingApplyGeneration`. */
  readonly appliedTrainingPartitions = new Map<string, AppliedTrainingPartition>()
  /** By athlete: the `trainingApplyGeneration` of the last history page. */
  readonly appliedHistoryPages = new Map<string, number>()
  /** By read: the last answer seen. */
  readonly trainingResponses = new Map<string, SeenTrainingResponse>()
  syncQueueFlushInFlight = false
  /** The reading of a watch or a health store that the athlete waits for. */
  deviceReading: DeviceReading | null = null

  /** A pointer is pressed on the page. */
  trainingPointerActive = false
  /** A full render is owed as soon as the page is left alone. */
  deferredTrainingRender = false
  /** The day on which the page was drawn. */
  renderedDay = ''
  /** What the page was drawn from. */
  renderedData: MobileDataSnapshot | null = null
  /** The plans view that is on the page. */
  renderedPlansUi: PlansUiState | null = null
  mountedLineCharts: MountedLineChart[] = []
  /** By save key: the `sessionGeneration` at the start of the save. */
  readonly assignedExerciseSavesInFlight = new Map<string, number>()

  readonly menstrualJournal = new MenstrualJournalController()

  private readonly plansUi = new PlansUiMemory(this)
  private readonly renderCycle = new RenderCycle(this)

  constructor(
    readonly root: HTMLElement,
    readonly state: AppState,
  ) {}

  /** For what the user has done: the page follows at once. */
  update(patch: Partial<AppState>): void {
    this.setQuietly(patch)
    this.render()
  }

  /** Says why what the user has asked for is not done. */
  refuse(error: string | null): void {
    this.update({ error, message: null })
  }

  /**
   * For results that nobody waits for: timers, network events, silent reads. While the user presses or has
   * a control in use, only the status lines change; the page follows as soon as it is left alone.
   */
  updateInBackground(patch: Partial<AppState>): void {
    this.setQuietly(patch)
    this.renderInBackground()
  }

  /** Changes the watch screen alone; its charts and lists are too heavy for a full render at every tap. */
  updateWatchState(patch: Partial<AppState>): void {
    this.setQuietly(patch)
    this.renderCycle.renderWatchPanel()
  }

  updateDirectWatchDiagnostic(patch: Partial<DirectWatchDiagnosticState>): void {
    this.updateInBackground({ directWatchDiagnostic: { ...this.state.directWatchDiagnostic, ...patch } })
  }

  /** Changes the state and leaves the page as it is; the next render shows it. */
  setQuietly(patch: Partial<AppState>): void {
    Object.assign(this.state, patch)
    if ('isBusy' in patch) {
      this.busyGeneration += 1
      this.state.savingKey = patch.savingKey ?? null
      this.state.busyWith = patch.busyWith ?? null
      this.root.dataset['busyWith'] = patch.busyWith ?? ''
    }
    if ('error' in patch) this.statusLines.noteError(patch)
    if ('message' in patch) this.statusLines.beginStay()
    if ('nutritionDrafts' in patch) this.nutrition.draftStore.persistNutritionDrafts()
  }

  /**
   * The one way to new data: applies the change to the data of this very moment and stores the outcome. False when
   * the phone has not taken the copy. The next render shows it.
   */
  changeData(change: (data: MobileDataSnapshot) => MobileDataSnapshot): boolean {
    const data = change(this.state.data)
    this.setQuietly({ data })
    return this.pageOwner.isSignedIn() && saveSnapshot(data, this.state.session.user?.id)
  }

  /** For what the phone's copy leaves out anyway, or what is stored at the end of many reads: each copy holds up the page. */
  changeDataInMemory(change: (data: MobileDataSnapshot) => MobileDataSnapshot): void {
    this.setQuietly({ data: change(this.state.data) })
  }

  render(): void {
    this.renderCycle.render()
  }

  renderInBackground(): void {
    this.renderCycle.renderInBackground()
  }

  /** Ask it after every wait whether the same user is still there. */
  captureSignedInUser(): SignedInUser {
    return captureSignedInUser(this)
  }

  /** How the user left the plans of the active athlete. */
  getPlansUi(): PlansUiState {
    return this.plansUi.getPlansUi()
  }

  /** Of a cancelled or restored session, of any athlete. */
  hasTypedPlanReason(): boolean {
    return this.plansUi.hasTypedReason()
  }

  /** What a sign-out would lose; see `unsaved-work.ts`. */
  describeUnsavedWork(isFoodKept: boolean): string | null {
    return describeUnsavedWork(this, isFoodKept)
  }

  scrollToScreenTop(): void {
    this.scrollToPlace(0)
  }

  /** On the next frame, when what was just drawn has its height. */
  scrollToPlace(top: number): void {
    requestAnimationFrame(() => window.scrollTo(0, top))
  }
}

export interface AppliedTrainingPartition {
  scope: TrainingDataScope
  domain: TrainingDomain
  version: number
}

interface SeenTrainingResponse {
  /** The JSON text of the answer's data. */
  signature: string
  mutation: number
  at: number
}
