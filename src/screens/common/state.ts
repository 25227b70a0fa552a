import type { CoachDailyPriorityFilter } from '../../lib/coach-review/daily-priorities'
import { todayValue } from '../../lib/dates'
import type { WatchPeriod } from '../../lib/device-health/day/watch-periods'
import type { CoachReadinessChartMetric, CoachReadinessChartPeriod } from '../../storage/chart-preferences'
import type { CoachAiReview } from '../../types/coach-review'
import type { HealthSyncReliabilityState, WatchSourceResolution } from '../../types/device-health'
import type { DirectWatchDiagnosticState } from '../../types/direct-watch'
import type { NutritionInvitationReceipt } from '../../types/nutrition'
import type { NutritionCoachDraft } from '../../types/nutrition-draft'
import type {
  AccountDeletionRequest,
  HealthDataConsent,
  MobileConnectionState,
  MobileSession,
} from '../../types/session'
import type { HasSnapshot } from '../../types/snapshot'
import type { PendingSyncAction } from '../../types/sync'

export type ScreenId =
  | 'dashboard'
  | 'athletes'
  | 'inbox'
  | 'plans'
  | 'nutrition'
  | 'calendar'
  | 'results'
  | 'readiness'
  | 'watches'
  | 'messages'
  | 'privacy'
  | 'health-onboarding'

/** The coach's typed and unsent reply to an inbox item. */
export interface CoachDiaryResponseDraft {
  sourceExecutionResultId: string
  decision: string
  message: string
}

/** Everything the views read. They never change it. */
export interface AppState extends StoredState, ViewState {
  connection: MobileConnectionState
  accountDeletionRequest: AccountDeletionRequest | null
  nutritionInvitationReceipt: NutritionInvitationReceipt | null
  watchSourceResolution: WatchSourceResolution | null
  isOnline: boolean
  /** An operation that the user started is running. */
  isBusy: boolean
  /** The operation that holds `isBusy`; the page’s root bears its name in `data-busy-with`. */
  busyWith: string | null
  /** The user has asked for what a watch or the phone's health store holds. Everything else goes on meanwhile. */
  isReadingDevice: boolean
  /** What is being saved, in the words of the button that started it; null when nothing is or no button asks. */
  savingKey: string | null
  /** A flush of the queue that the user sees is running. */
  isSyncing: boolean
  /** The polite status line. */
  message: string | null
  /** The alert line. */
  error: string | null
}

/** What start-up finds on the phone. */
export interface StoredState extends HasSnapshot {
  session: MobileSession
  /** Every owner's queued writes. */
  queue: PendingSyncAction[]
  healthDataConsent: HealthDataConsent
  healthSyncReliability: HealthSyncReliabilityState
  /** By athlete and day; see `getCoachDayAiReviewKey`. */
  aiReviewByDay: Record<string, CoachAiReview>
  nutritionDrafts: Record<string, NutritionCoachDraft>
  nutritionInvitationAcceptanceDraft: { fullName: string; token: string } | null
  selectedScreen: ScreenId
  selectedAthleteId: string | null
  coachReadinessChartMetrics: CoachReadinessChartMetric[]
  coachReadinessChartPeriod: CoachReadinessChartPeriod
}

/** What the user has opened, chosen or begun. A change of sign-in puts all of it back. */
export interface ViewState {
  accountDeletionConfirmationOpen: boolean
  coachAiStatus: Record<string, unknown> | null
  coachDailyPriorityFilter: CoachDailyPriorityFilter
  coachDeviceWorkoutDetailId: string | null
  coachDiaryInboxSignalId: string | null
  coachDiaryResponseDraft: CoachDiaryResponseDraft | null
  /** What an athlete has confirmed since the messages were opened: it keeps its place under the finger. */
  confirmedMessageIds?: readonly string[]
  directWatchDiagnostic: DirectWatchDiagnosticState
  executionDateFilter: string | null
  executionEditDate: string | null
  executionEditSessionKey: string | null
  executionOpenSessionKey: string | null
  /** The server has ended the session, and its user signs in again over everything that is open. */
  isSignInOpen: boolean
  planDateFilter: string | null
  readinessEditMode: boolean
  /** The day chosen on the readiness screen; absent until one is chosen. */
  readinessSelectedDate?: string | undefined
  /** The day on which it was chosen. */
  readinessDateChosenOn?: string | undefined
  selectedDayDate: string
  /** Opened workouts whose points have not come from the server. */
  unloadedWorkoutIds: readonly string[]
  watchDetailMetric: string | null
  watchDetailPeriod: WatchPeriod
  watchSettingsOpen: boolean
  watchWorkoutDetailId: string | null
  watchWorkoutHistoryOpen: boolean
  watchWorkoutHistoryPeriod: WatchPeriod
}

export function createAppState(
  stored: StoredState & Pick<AppState, 'connection'>,
  isOnline = navigator.onLine,
): AppState {
  return {
    ...createViewState(),
    accountDeletionRequest: null,
    nutritionInvitationReceipt: null,
    watchSourceResolution: null,
    isOnline,
    isBusy: false,
    busyWith: null,
    isReadingDevice: false,
    savingKey: null,
    isSyncing: false,
    message: null,
    error: null,
    ...stored,
  }
}

/** Nothing lies over the watch tab. */
export const CLOSED_WATCH_VIEWS = {
  watchDetailMetric: null,
  watchSettingsOpen: false,
  watchWorkoutDetailId: null,
  watchWorkoutHistoryOpen: false,
}

export function createViewState(): ViewState {
  return {
    accountDeletionConfirmationOpen: false,
    coachAiStatus: null,
    coachDailyPriorityFilter: 'all',
    coachDeviceWorkoutDetailId: null,
    coachDiaryInboxSignalId: null,
    coachDiaryResponseDraft: null,
    confirmedMessageIds: [],
    directWatchDiagnostic: {
      classicProbe: null,
      devices: [],
      inspectedDeviceId: null,
      inspection: null,
      packets: [],
      scannedAt: null,
      session: null,
      syncCoordinatorStatus: null,
      serviceStatus: null,
    },
    executionDateFilter: null,
    executionEditDate: null,
    executionEditSessionKey: null,
    executionOpenSessionKey: null,
    isSignInOpen: false,
    planDateFilter: null,
    readinessEditMode: false,
    readinessSelectedDate: undefined,
    readinessDateChosenOn: undefined,
    selectedDayDate: todayValue(),
    unloadedWorkoutIds: [],
    ...CLOSED_WATCH_VIEWS,
    watchDetailPeriod: 'day',
    watchWorkoutHistoryPeriod: 'day',
  }
}
