import { isPersonalNutritionId } from '../../../lib/nutrition/day/personal-plan'
import type { MobileApp } from '../../app/mobile-app'
import { isOnline } from '../../common/online'
import { FULL_DATA_REFRESH_INTERVAL_MS, isWithinLast } from '../../reads/refresh-intervals'

/** A catalog is long, and changes a few times a day. */
const CATALOG_INTERVAL_MS = 5 * 60_000
const PATIENCE_MS = 4_000

/** Reads the recipes by which the menus on the page were made: a newer version may hold another allergen. */
export class MenuRecipeActions {
  /** When each canteen was asked last. */
  private readonly asked = new Map<string, number>()
  private readonly underWay = new Map<string, Promise<void>>()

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

  /** Before a menu is sent or accepted. A slow network holds up no kitchen: after a moment what is known goes on. */
  async readForMenu(canteenId: string): Promise<void> {
    const limit = new Promise<void>(resolve => setTimeout(resolve, PATIENCE_MS))
    await Promise.race([this.read(canteenId, FULL_DATA_REFRESH_INTERVAL_MS), limit])
  }

  /** Quietly, once at a time, and not when it was read within the interval. */
  private read(canteenId: string, interval: number): Promise<void> {
    const held = this.app.nutrition.nutritionUi.catalogs.get(canteenId)
    const isFresh = held?.source === 'network' && isWithinLast(interval, Date.parse(held.savedAt))
    if (isFresh || !isOnline(this.app.state)) return Promise.resolve()
    const reading = this.underWay.get(canteenId) ?? this.ask(canteenId)
    this.underWay.set(canteenId, reading)
    return reading.finally(() => this.underWay.delete(canteenId))
  }

  private async ask(canteenId: string): Promise<void> {
    const { app } = this
    const { recipes } = app.nutrition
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
