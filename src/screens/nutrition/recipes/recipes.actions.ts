import type { MobileApiClient } from '../../../api/client'
import { MobileApiError, withTimeout } from '../../../api/request'
import { compareText } from '../../../lib/compare-text'
import { formatDateTime } from '../../../lib/dates'
import { toFriendlyError } from '../../../lib/friendly-error'
import { isRecord } from '../../../lib/guards'
import { NUTRITION_RECIPE_CACHE_WARNING } from '../../../lib/nutrition/messages'
import {
  clearNutritionRecipeCatalogCache,
  loadNutritionRecipeCatalogCache,
  normalizeNutritionRecipeCatalogForMemory,
  saveNutritionRecipeCatalogCache,
} from '../../../storage/nutrition/recipe-cache'
import type { NutritionRecipe } from '../../../types/nutrition-recipe'
import type { MobileApp } from '../../app/mobile-app'
import { isOnline } from '../../common/online'
import type { NutritionRecipeCatalogView, NutritionUiState } from '../nutrition-ui'

/**
 * After one of these status codes, the stored recipes are deleted, because the user has no access to them any
 * more.
 */
const ACCESS_ERRORS: readonly (number | null)[] = [401, 403, 404]

/** Loads the recipes of each canteen (its "catalog") and stores them for offline use. */
export class RecipeActions {
  /**
   * The number of recipes that were saved. If it changes during a request for the catalog, the response may
   * lack the saved recipe.
   */
  private savedRecipes = 0

  constructor(private readonly app: MobileApp) {}

  /**
   * Shows the stored recipes, then fetches the latest ones. Returns true if recipes were fetched, or if there
   * is no connection and stored ones are shown, and false after an error. Returns null if the response was
   * ignored because of a later request or another user.
   */
  async refreshNutritionRecipeCatalog(canteenId: string, silent = false): Promise<boolean | null> {
    const { app } = this
    const { nutrition, state } = app
    const role = state.session.user?.role
    if (!role || role === 'athlete') return false
    nutrition.nutritionRecipeCatalogSequence += 1
    const sequence = nutrition.nutritionRecipeCatalogSequence
    const owner = app.captureSignedInUser()
    const isCurrent = (): boolean =>
      sequence === nutrition.nutritionRecipeCatalogSequence &&
      owner.isCurrent() &&
      state.session.user?.role === role &&
      nutrition.nutritionUi.selectedCanteenId === canteenId

    this.hydrateNutritionRecipeCatalog(canteenId)
    this.showLoading(canteenId, silent)
    if (!isOnline(state)) return this.showStoredCatalog(canteenId)
    try {
      const catalog = await this.fetchLatestCatalog(owner.api, canteenId, isCurrent)
      if (!isCurrent()) return null
      if (!isRecord(catalog) || catalog.canteenId !== canteenId) {
        throw new Error('Сервер вернул каталог другой столовой.')
      }
      const { cacheSaved } = this.persistNutritionRecipeCatalog(catalog, owner.ownerId ?? '', 'network')
      this.end({ error: null, message: cacheSaved ? null : NUTRITION_RECIPE_CACHE_WARNING })
      return true
    } catch (error) {
      if (!isCurrent()) return null
      if (error instanceof MobileApiError && ACCESS_ERRORS.includes(error.statusCode))
        this.deleteCatalog(canteenId)
      const message = this.findCachedCatalog(canteenId)
        ? 'Свежий каталог недоступен: сохранённая копия открыта только для чтения.'
        : null
      this.end({ error: toFriendlyError(error), message })
      return false
    }
  }

  /**
   * Makes the known recipes read-only until the server has confirmed them, without a render. Takes them from
   * memory or else from local storage. Returns false if there are none.
   */
  hydrateNutritionRecipeCatalog(canteenId: string): boolean {
    const { nutrition, state } = this.app
    const ownerId = state.session.user?.id
    if (!ownerId) return false
    const current = nutrition.nutritionUi.catalogs.get(canteenId)
    const copy = current ?? loadNutritionRecipeCatalogCache(ownerId, canteenId)
    if (copy) this.setCatalog(canteenId, { catalog: copy.catalog, savedAt: copy.savedAt, source: 'cache' })
    return copy !== null
  }

  /** Saves a catalog in the state and in local storage. Throws if it is invalid. */
  persistNutritionRecipeCatalog(
    received: unknown,
    ownerUserId: string,
    source: NutritionRecipeCatalogView['source'],
  ): { cacheSaved: boolean; view: NutritionRecipeCatalogView } {
    const savedAt = new Date().toISOString()
    const entry = normalizeNutritionRecipeCatalogForMemory(received, ownerUserId, savedAt)
    if (!entry) throw new Error('Каталог рецептур не прошёл локальную проверку.')
    const current = this.app.nutrition.nutritionUi.catalogs.get(entry.catalog.canteenId)
    const recipes = reuseUnchangedRecipes(current?.catalog.recipes ?? [], entry.catalog.recipes)
    const catalog = { ...entry.catalog, recipes }
    const view: NutritionRecipeCatalogView = { catalog, savedAt, source }
    this.setCatalog(catalog.canteenId, view)
    const cacheSaved =
      this.app.pageOwner.isSignedIn() && saveNutritionRecipeCatalogCache(catalog, ownerUserId, savedAt)
    return { cacheSaved, view }
  }

  /**
   * Adds a recipe that the server has just saved to the catalog in memory and in local storage. Replaces an
   * older copy of the same recipe.
   */
  mergeNutritionRecipeEnvelope(
    canteenId: string,
    recipe: unknown,
    capabilities: unknown,
    ownerUserId: string,
  ): { cacheSaved: boolean; view: NutritionRecipeCatalogView } {
    if (!isRecipeOf(canteenId, recipe)) throw new Error('Сервер вернул рецептуру другой столовой.')
    const current = this.app.nutrition.nutritionUi.catalogs.get(canteenId)?.catalog.recipes ?? []
    const isKnown = current.some(({ id }) => id === recipe.id)
    const recipes = isKnown
      ? current.map(previous => (previous.id === recipe.id ? recipe : previous))
      : [...current, recipe]
    recipes.sort((left, right) => compareText(left.createdAt, right.createdAt))
    const merged = this.persistNutritionRecipeCatalog(
      { canteenId, capabilities, recipes },
      ownerUserId,
      'network',
    )
    this.savedRecipes += 1
    return merged
  }

  /**
   * Fetches a catalog. Repeats the request if a recipe was saved in the meantime: it might be missing in the
   * response, and the user might create it again.
   */
  async fetchLatestCatalog(
    api: MobileApiClient,
    canteenId: string,
    isCurrent: () => boolean,
  ): Promise<unknown> {
    const { savedRecipes } = this
    const catalog = await withTimeout(api.listNutritionRecipes(canteenId))
    const isOutdated = savedRecipes !== this.savedRecipes && isCurrent()
    return isOutdated ? this.fetchLatestCatalog(api, canteenId, isCurrent) : catalog
  }

  private showLoading(canteenId: string, silent: boolean): void {
    const copy = this.findCachedCatalog(canteenId)
    this.app.nutrition.changeUi({
      ...(!silent && { error: null }),
      loadingCanteenId: canteenId,
      message: copy ? `Показана сохранённая копия от ${formatDateTime(copy.savedAt)}.` : null,
      selectedCanteenId: canteenId,
    })
    if (silent) this.app.renderInBackground()
    else this.app.render()
  }

  private showStoredCatalog(canteenId: string): boolean {
    const hasCopy = this.findCachedCatalog(canteenId) !== null
    this.end(
      hasCopy
        ? { error: null, message: 'Офлайн: показан сохранённый каталог только для чтения.' }
        : { error: 'Сохранённого каталога этой столовой нет. Подключитесь к серверу.', message: null },
    )
    return hasCopy
  }

  /** Renders in the background, because the coach may be typing a menu. */
  private end(status: Pick<NutritionUiState, 'error' | 'message'>): void {
    this.app.nutrition.changeUi({ ...status, loadingCanteenId: null })
    this.app.renderInBackground()
  }

  /** Deletes the stored recipes of a canteen. Keeps the unsaved input of the editor. */
  private deleteCatalog(canteenId: string): void {
    const { nutrition, state } = this.app
    clearNutritionRecipeCatalogCache(state.session.user?.id ?? '', canteenId)
    const catalogs = new Map(nutrition.nutritionUi.catalogs)
    catalogs.delete(canteenId)
    nutrition.changeUi({ catalogs, portionPreview: null, selectedRecipeId: null, selectedVersionId: null })
  }

  private setCatalog(canteenId: string, view: NutritionRecipeCatalogView): void {
    const { nutrition } = this.app
    nutrition.changeUi({ catalogs: new Map(nutrition.nutritionUi.catalogs).set(canteenId, view) })
  }

  private findCachedCatalog(canteenId: string): NutritionRecipeCatalogView | null {
    const view = this.app.nutrition.nutritionUi.catalogs.get(canteenId)
    return view?.source === 'cache' ? view : null
  }
}

/**
 * Returns the received recipes, but reuses the existing object of each unchanged one. Values that are
 * computed from a recipe are cached for its object, and computing them again for hundreds of recipes takes a
 * phone half a second.
 */
function reuseUnchangedRecipes(
  current: readonly NutritionRecipe[],
  received: readonly NutritionRecipe[],
): NutritionRecipe[] {
  const known = new Map(current.map(recipe => [recipe.id, recipe]))
  return received.map(recipe => {
    const previous = known.get(recipe.id)
    return previous && JSON.stringify(previous) === JSON.stringify(recipe) ? previous : recipe
  })
}

function isRecipeOf(
  canteenId: string,
  recipe: unknown,
): recipe is { id: unknown; createdAt: string; versions: unknown[] } {
  return (
    isRecord(recipe) &&
    recipe.canteenId === canteenId &&
    typeof recipe.createdAt === 'string' &&
    Array.isArray(recipe.versions) &&
    recipe.versions.every(
      version => isRecord(version) && version.canteenId === canteenId && version.recipeId === recipe.id,
    )
  )
}
