/*
 * Supplies fixed results behind the signatures that callers compile against. The screen renderers
 * end in one shared empty panel, the action classes hold the app without using it, and the async
 * functions resolve at once and never reject. Only `renderWatchPanel` reaches back into the app,
 * and `nutritionWeekKey` computes its result from its argument. No state is kept between calls, so
 * their order doesn't matter. The app types are imported as types only, which leaves `renderEmpty`
 * as the sole import at run time.
 */
import type { MobileApiClient } from '../../api/client'
import type { Markup } from '../../lib/markup'
import type { CoachAiReview } from '../../types/coach-review'
import type { HealthSyncTrigger } from '../../types/device-health'
import type { DirectWatchSessionPacket, DirectWatchSessionStatus } from '../../types/direct-watch'
import type { CoachDayData } from '../../types/training-day'
import { renderEmpty } from './empty.view'
import type { MobileApp } from './mobile-app'
import type { AppState } from './state'

/**
 * Stand-ins for what the shell calls and what is still to be built. They do nothing and say so. Whoever
 * builds a thing deletes its lines here and imports it from its own file; an empty file ends the work.
 */

// Screens

const renderScreenToCome = (): Markup =>
  renderEmpty('Раздел готовится', 'Он появится в одном из следующих обновлений приложения.')

export const renderCoachTeamDashboardScreen = (_state: AppState, _selectedDayDate: string): Markup =>
  renderScreenToCome()
/**
 * These constants copy the function when the module loads, so `renderScreenToCome` has to be
 * defined above them. It takes no parameters, which TypeScript accepts for types whose callers
 * pass some.
 */
export const renderAthletesScreen: Screen = renderScreenToCome
export const renderReadinessScreen: Screen = renderScreenToCome
export const renderWatchesScreen: Screen = renderScreenToCome
export const renderCoachDiaryInboxScreen: Screen = renderScreenToCome
export const renderCoachDeviceWorkoutDetailScreen: WorkoutScreen = renderScreenToCome
export const renderNutritionScreen: NutritionScreen = renderScreenToCome

type Screen = (state: AppState) => Markup
type WorkoutScreen = (state: AppState, athleteId: string | null, workoutId: string) => Markup
type NutritionScreen = (state: AppState, nutritionUi: NutritionRecipeUiState) => Markup

// Charts and the watch screen

export const mountMobileLineCharts = (_scope: HTMLElement): MobileApp['mountedLineCharts'] => []
export const resetMobileChartPayloads = (): void => {}
/**
 * Runs a full render, not one of the panel alone. A full render must therefore not call this
 * function, or the two would call each other without end.
 */
export const renderWatchPanel = (app: MobileApp): void => app.render()

// Coach review

export interface CoachDiaryInboxSignal {
  id: string
  athleteId: string
  assignedPlanId: string
  trainingDate: string
  sourceExecutionResultId: string
}
/**
 * Builds a new array on each call, so a caller that changes its result doesn't affect another.
 */
export const getCoachDiaryInboxSignals = (_state: AppState): CoachDiaryInboxSignal[] => []
/**
 * Null instead of markup means that there is no card; callers have to handle it before they insert
 * the result.
 */
export const renderCoachAiReviewCard = (
  _dayData: CoachDayData,
  _review: CoachAiReview | null,
  _reviewHistory: readonly CoachAiReview[],
  _isBusy: boolean,
): Markup | null => null

// Cycle journal

export class MenstrualJournalController {
  /**
   * Keeps neither the host nor the client, so `clear` has nothing to release and repeated calls
   * don't add up.
   */
  mount(
    _host: HTMLElement | null,
    _owner: string | null,
    _athleteId: string | null,
    _client: MobileApiClient,
    _isOnline: boolean,
  ): void {}
  clear(): void {}
}

// Device health

export class DeviceHealthActions {
  constructor(readonly app: MobileApp) {}
  startHealthSyncReliabilityLifecycle(): void {}
  async refreshWatchSourceResolution(_entryDate?: string): Promise<void> {}
  /**
   * Resolves to null for every date and trigger. The `unknown` type makes callers check the result
   * before they read from it.
   */
  async syncDeviceHealth(_entryDate: string, _options: { trigger: HealthSyncTrigger }): Promise<unknown> {
    return null
  }
}

/**
 * A refusal arrives as a value and not as a rejected promise: callers have to check `granted`,
 * since a `catch` would not notice it.
 */
export interface HealthAuthorization {
  granted: boolean
  reason: string | null
}
export const requestAppleHealthAuthorization = async (): Promise<HealthAuthorization> => ({
  granted: false,
  reason: 'Apple Health ещё не подключён в iOS-сборке KALDRIN QEV.',
})
export const requestHealthConnectAuthorization = async (): Promise<HealthAuthorization> => ({
  granted: false,
  reason: 'Health Connect ещё не подключён в Android-сборке KALDRIN QEV.',
})

// Direct watch link

export interface DirectWatchSyncRequest {
  requested: boolean
}
export class DirectWatchActions {
  constructor(readonly app: MobileApp) {}
  startDirectWatchAutoSync(): void {}
  async syncDirectWatchNativeCoordinatorConfig(): Promise<void> {}
  async handleDirectWatchNativeSyncRequest(_request: DirectWatchSyncRequest): Promise<void> {}
  async ackDirectWatchRawCachesAfterQueueFlush(_isCurrent: () => boolean): Promise<void> {}
}
/**
 * Constant, so a branch that depends on true is not taken on any device.
 */
export const isDirectWatchRuntime = (): boolean => false
export const clearDirectWatchRawCacheEntries = (): void => {}
/**
 * The listener is dropped and never called. The promise carries no handle for unsubscribing; the
 * same holds for the two functions below.
 */
export const addDirectWatchPacketListener = async (
  _listen: (packet: DirectWatchSessionPacket) => void,
): Promise<void> => {}
export const addDirectWatchSessionListener = async (
  _listen: (session: DirectWatchSessionStatus) => void,
): Promise<void> => {}
export const addDirectWatchSyncRequestListener = async (
  _listen: (request: DirectWatchSyncRequest) => void,
): Promise<void> => {}
export const getDirectWatchSyncServiceStatus = async (): Promise<Record<string, unknown>> => ({
  running: false,
})
export const getDirectWatchSyncCoordinatorStatus = async (): Promise<Record<string, unknown>> => ({
  configured: false,
  enabled: false,
})
/**
 * Ignores the configuration and keeps nothing of it, so `getDirectWatchSyncCoordinatorStatus`
 * gives the same answer before and after this call.
 */
export const configureDirectWatchSyncCoordinator = async (
  _configuration: Record<string, unknown>,
): Promise<Record<string, unknown>> => ({ configured: false, enabled: false })
export const stopDirectWatchSyncService = async (): Promise<Record<string, unknown>> => ({ running: false })
export const clearDirectWatchBackgroundSyncResult = async (): Promise<Record<string, unknown>> => ({
  available: false,
})

// Nutrition

export type NutritionCoachDraft = Record<string, unknown>
interface NutritionWeekWorkspace {
  athleteId: string
  canteenId: string
  startDate: string
}
export interface NutritionRecipeUiState {
  section: 'orders' | 'recipes' | 'week' | 'plan-week'
  selectedCanteenId: string | null
  week: { workspace: NutritionWeekWorkspace | null }
}
/**
 * Creates the nested `week` object anew as well, so two states never share a workspace.
 */
export const createInitialNutritionRecipeUiState = (): NutritionRecipeUiState => ({
  section: 'orders',
  selectedCanteenId: null,
  week: { workspace: null },
})
/**
 * JSON keeps the borders between the parts: 'a-b' with 'c' and 'a' with 'b-c' give different keys,
 * while joining them with a hyphen would not. The order of the fields is part of the key, so
 * changing it would orphan entries stored under the old one.
 */
export const nutritionWeekKey = (week: NutritionWeekWorkspace): string =>
  JSON.stringify([week.athleteId, week.canteenId, week.startDate])
export const loadNutritionCoachDrafts = (_ownerUserId: string): Record<string, NutritionCoachDraft> => ({})
export const clearNutritionRecipeCatalogCache = (_ownerUserId: string): void => {}
export const clearNutritionWeekWorkspaces = (_ownerUserId: string): void => {}

export class NutritionActions {
  constructor(readonly app: MobileApp) {}
  /**
   * Returns true without writing, whatever `_immediate` is.
   */
  persistNutritionDrafts(_immediate = false): boolean {
    return true
  }
  cancelNutritionDraftPersistence(): void {}
  persistNutritionWeek(): boolean {
    return true
  }
  /**
   * The result has three values. Null is not the same as false, so compare explicitly: a plain
   * truth test would merge the two.
   */
  async refreshNutritionData(_silent = false): Promise<boolean | null> {
    return null
  }
  async refreshNutritionRecipeCatalog(_canteenId: string, _silent = false): Promise<boolean | null> {
    return null
  }
}
