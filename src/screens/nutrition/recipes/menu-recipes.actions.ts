import { isPersonalNutritionId } from '../../../lib/nutrition/day/personal-plan'
import type { MobileApp } from '../../app/mobile-app'
import { isOnline } from '../../common/online'
import { FULL_DATA_REFRESH_INTERVAL_MS, isWithinLast } from '../../reads/refresh-intervals'
import { getShownRecipeCanteenId } from './shown-canteen'

/**
 * The recipes of a canteen are not loaded again within this time, because they are many and change only a few
 * times a day.
 */
const CATALOG_INTERVAL_MS = 5 * 60_000
/** How long sending or accepting a menu waits for the latest recipes. */
const MAX_WAIT_MS = 4_000

/**
 * Loads the recipes of the menus on the screen, because a newer version of a recipe may contain another
 * allergen.
 */
export class MenuRecipeActions {
  /** The time of the last request, by canteen ID. */
  private readonly requestedAt = new Map<string, number>()
  /** By canteen ID. */
  private readonly pendingRequests = new Map<string, Promise<void>>()

  constructor(private readonly app: MobileApp) {}

  /** Loads the recipes of all canteens whose menus are on the screen. Called after each render. */
  loadForScreen(): void {
    const { nutrition, state } = this.app
    const { catalogs, loadingCanteenId, section } = nutrition.nutritionUi
    if (state.selectedScreen !== 'nutrition' || section === 'recipes') return
    for (const canteenId of this.listCanteensOfMenus()) {
      const isRecentlyRequested = isWithinLast(
        FULL_DATA_REFRESH_INTERVAL_MS,
        this.requestedAt.get(canteenId) ?? 0,
      )
      if (isRecentlyRequested || canteenId === loadingCanteenId) continue
      const isFound = !catalogs.has(canteenId) && nutrition.recipes.hydrateNutritionRecipeCatalog(canteenId)
      if (isFound) this.app.renderInBackground()
      this.refresh(canteenId, CATALOG_INTERVAL_MS)
    }
  }

  /**
   * Loads the recipes of the nutrition screen again, even if they have just been loaded. Does nothing on other
   * screens. Call this when the user asks for new data or has signed in again.
   */
  reloadForScreen(): void {
    const { nutrition, state } = this.app
    const { isMutating, loadingCanteenId, section } = nutrition.nutritionUi
    if (state.selectedScreen !== 'nutrition') return
    if (section !== 'recipes') {
      for (const canteenId of this.listCanteensOfMenus()) this.refresh(canteenId, 0)
      return
    }
    const canteenId = getShownRecipeCanteenId(state, nutrition.nutritionUi)
    const isLoading = canteenId === loadingCanteenId
    if (canteenId && !isLoading && !isMutating && isOnline(state))
      nutrition.recipes.refreshNutritionRecipeCatalog(canteenId)
  }

  /**
   * Loads the recipes before a menu is sent or accepted. Returns after a few seconds even if the request has
   * not finished, so that a slow network doesn't block the canteen.
   */
  async loadForMenu(canteenId: string): Promise<void> {
    const limit = new Promise<void>(resolve => setTimeout(resolve, MAX_WAIT_MS))
    await Promise.race([this.refresh(canteenId, FULL_DATA_REFRESH_INTERVAL_MS), limit])
  }

  /** Returns the IDs of the canteens that cook the menus of the loaded day. */
  private listCanteensOfMenus(): string[] {
    const { nutrition: day } = this.app.state.data
    if (day === null || day.role === 'athlete') return []
    const orders = day.role === 'canteen' ? day.orders : day.orders.map(({ order }) => order)
    const canteenIds = new Set(orders.map(({ canteenId }) => canteenId).filter(Boolean))
    return [...canteenIds].filter(id => !isPersonalNutritionId(id))
  }

  /**
   * Loads the recipes unless they were loaded within `interval`. Waits for a request that is already running
   * instead of starting another one.
   */
  private refresh(canteenId: string, interval: number): Promise<void> {
    const current = this.app.nutrition.nutritionUi.catalogs.get(canteenId)
    const isFresh = current?.source === 'network' && isWithinLast(interval, Date.parse(current.savedAt))
    if (isFresh || !isOnline(this.app.state)) return Promise.resolve()
    const request = this.pendingRequests.get(canteenId) ?? this.fetchRecipes(canteenId)
    this.pendingRequests.set(canteenId, request)
    return request.finally(() => this.pendingRequests.delete(canteenId))
  }

  private async fetchRecipes(canteenId: string): Promise<void> {
    const { app } = this
    const { recipes } = app.nutrition
    this.requestedAt.set(canteenId, Date.now())
    const { api, isCurrent, ownerId } = app.captureSignedInUser()
    try {
      const catalog = await recipes.fetchLatestCatalog(api, canteenId, isCurrent)
      if (!isCurrent()) return
      recipes.persistNutritionRecipeCatalog(catalog, ownerId ?? '', 'network')
      app.renderInBackground()
    } catch {
      // Shows no error here. The recipe section shows one if its own request fails.
    }
  }
}
