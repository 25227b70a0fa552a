import type { CoachDailyPriorityFilter } from '../../lib/coach-review/daily-priorities'
import { todayValue } from '../../lib/dates'
import type { WatchPeriod } from '../../lib/device-health/day/watch-periods'
import type {
  DirectWatchDevice,
  DirectWatchInspection,
  DirectWatchSessionPacket,
  DirectWatchSessionStatus,
} from '../../lib/direct-watch/device-records'
import type {
  DirectWatchBackgroundSyncResult,
  DirectWatchProbeResult,
  DirectWatchServiceSyncResult,
} from '../../lib/direct-watch/result-records'
import type {
  DirectWatchSyncCoordinatorStatus,
  DirectWatchSyncServiceStatus,
} from '../../lib/direct-watch/service-records'
import type { CoachReadinessChartMetric, CoachReadinessChartPeriod } from '../../storage/chart-preferences'
import type { CoachAiReview } from '../../types/coach-review'
import type { HealthSyncReliabilityState, WatchSourceResolution } from '../../types/device-health'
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

/** The coach's unsent reply to an inbox item. */
export interface CoachDiaryResponseDraft {
  sourceExecutionResultId: string
  decision: string
  message: string
}

/** The whole state of the app. Views read it and never change it. */
export interface AppState extends StoredState, ViewState {
  connection: MobileConnectionState
  accountDeletionRequest: AccountDeletionRequest | null
  nutritionInvitationReceipt: NutritionInvitationReceipt | null
  watchSourceResolution: WatchSourceResolution | null
  isOnline: boolean
  /** True while an operation runs that the user has started. */
  isBusy: boolean
  /** The name of the operation that has set `isBusy`. The root element shows it in `data-busy-with`. */
  busyWith: string | null
  /** True during a device read that the user has started. Other operations are possible at the same time. */
  isReadingDevice: boolean
  /**
   * The key of the save button whose operation runs. Only the label of this button changes (see
   * `renderSaveLabel`).
   */
  savingKey: string | null
  /** True while the queue is being sent. Silent flushes don't set it. */
  isSyncing: boolean
  /** The status message. Screen readers finish the current sentence before they read it. */
  message: string | null
  /** The error message. Screen readers read it immediately. */
  error: string | null
}

/** The part of the state that is loaded from local storage when the app starts. */
export interface StoredState extends HasSnapshot {
  session: MobileSession
  /** The pending writes of all users of this phone. */
  queue: PendingSyncAction[]
  healthDataConsent: HealthDataConsent
  healthSyncReliability: HealthSyncReliabilityState
  /** The keys come from `getCoachDayAiReviewKey`. */
  aiReviewByDay: Record<string, CoachAiReview>
  nutritionDrafts: Record<string, NutritionCoachDraft>
  nutritionInvitationAcceptanceDraft: { fullName: string; token: string } | null
  selectedScreen: ScreenId
  selectedAthleteId: string | null
  coachReadinessChartMetrics: CoachReadinessChartMetric[]
  coachReadinessChartPeriod: CoachReadinessChartPeriod
}

/** What the user has opened, selected or entered. Reset when the signed-in user changes. */
export interface ViewState {
  accountDeletionConfirmationOpen: boolean
  coachAiStatus: Record<string, unknown> | null
  coachDailyPriorityFilter: CoachDailyPriorityFilter
  coachDeviceWorkoutDetailId: string | null
  coachDiaryInboxSignalId: string | null
  coachDiaryResponseDraft: CoachDiaryResponseDraft | null
  /**
   * Messages that the athlete has confirmed since opening the screen. They stay in their place on the screen
   * until the athlete leaves it.
   */
  confirmedMessageIds?: readonly string[]
  directWatchDiagnostic: DirectWatchDiagnosticState
  executionDateFilter: string | null
  executionEditDate: string | null
  executionEditSessionKey: string | null
  executionOpenSessionKey: string | null
  /**
   * True while a user whose login session has expired signs in again. The sign-in form covers the current
   * screen, which is restored afterwards.
   */
  isSignInOpen: boolean
  planDateFilter: string | null
  readinessEditMode: boolean
  /** The selected day on the readiness screen. Missing until the user selects a day. */
  readinessSelectedDate?: string | undefined
  /** The date on which the user has selected `readinessSelectedDate`. */
  readinessDateChosenOn?: string | undefined
  selectedDayDate: string
  /** Opened workouts whose samples could not be loaded from the server. */
  unloadedWorkoutIds: readonly string[]
  watchDetailMetric: string | null
  watchDetailPeriod: WatchPeriod
  watchSettingsOpen: boolean
  watchWorkoutDetailId: string | null
  watchWorkoutHistoryOpen: boolean
  watchWorkoutHistoryPeriod: WatchPeriod
}

/** What the app has learned about the connection to the watch since it was started. Never stored. */
export interface DirectWatchDiagnosticState {
  classicProbe: DirectWatchProbeResult | DirectWatchServiceSyncResult | DirectWatchBackgroundSyncResult | null
  devices: DirectWatchDevice[]
  inspectedDeviceId: string | null
  inspection: DirectWatchInspection | null
  /** The newest 8 packets, newest first. */
  packets: DirectWatchSessionPacket[]
  scannedAt: string | null
  session: DirectWatchSessionStatus | null
  syncCoordinatorStatus: DirectWatchSyncCoordinatorStatus | null
  /** Null until the status of the service has been requested. */
  serviceStatus: DirectWatchSyncServiceStatus | null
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

/** The change of the state that closes all detail views of the watch tab. */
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
