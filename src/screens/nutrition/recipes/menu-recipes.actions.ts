import { isPersonalNutritionId } from '../../../lib/nutrition/day/personal-plan'
import type { MobileApp } from '../../app/mobile-app'
import { isOnline } from '../../common/online'
import { FULL_DATA_REFRESH_INTERVAL_MS, isWithinLast } from '../../reads/refresh-intervals'

/** A catalog is long, and changes a few times a day. */
const CATALOG_INTERVAL_MS = 5 * 60_000

/** Reads the recipes by which the menus on the page were made: a newer version may hold another allergen. */
export class MenuRecipeActions {
  /** When each canteen was asked last. */
  private readonly asked = new Map<string, number>()

  constructor(private readonly app: MobileApp) {}

  /** After each render: whatever has brought these menus to the page. */
  readForPage(): void {
    const { nutrition, state } = this.app
    const { catalogs, loadingCanteenId, section } = nutrition.nutritionUi
    const { nutrition: day } = state.data
    if (state.selectedScreen !== 'nutrition' || section === 'recipes') return
    if (day === null || day.role === 'athlete') return
    const orders = day.role === 'canteen' ? day.orders : day.orders.map(({ order }) => order)
    const canteenIds = new Set(orders.map(({ canteenId }) => canteenId).filter(Boolean))
    for (const canteenId of canteenIds) {
      const isAsked = isWithinLast(FULL_DATA_REFRESH_INTERVAL_MS, this.asked.get(canteenId) ?? 0)
      if (isAsked || canteenId === loadingCanteenId || isPersonalNutritionId(canteenId)) continue
      const isFound = !catalogs.has(canteenId) && nutrition.recipes.hydrateNutritionRecipeCatalog(canteenId)
      if (isFound) this.app.renderInBackground()
      this.read(canteenId, CATALOG_INTERVAL_MS)
    }
  }

  /** Quietly, and not when it was read within the interval. Without an answer, what is known goes on. */
  async read(canteenId: string, interval = FULL_DATA_REFRESH_INTERVAL_MS): Promise<void> {
    const { app } = this
    const { nutritionUi, recipes } = app.nutrition
    const held = nutritionUi.catalogs.get(canteenId)
    const isFresh = held?.source === 'network' && isWithinLast(interval, Date.parse(held.savedAt))
    if (isFresh || !isOnline(app.state)) return
    this.asked.set(canteenId, Date.now())
    const { api, isCurrent, ownerId } = app.captureSignedInUser()
    try {
      const catalog = await recipes.askForCatalog(api, canteenId, isCurrent)
      if (!isCurrent()) return
      recipes.persistNutritionRecipeCatalog(catalog, ownerId ?? '', 'network')
      app.renderInBackground()
    } catch {
      // Who opens the recipes themselves is told why they cannot be read.
    }
  }
}
