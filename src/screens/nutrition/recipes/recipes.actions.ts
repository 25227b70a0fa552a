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

/** Who may not see the recipes loses the phone's copy of them. */
const DENIALS: readonly (number | null)[] = [401, 403, 404]

/** The recipes of each canteen: in memory, on the phone and fresh from the server. */
export class RecipeActions {
  /** Raised by every recipe that was written: a catalog that is still on its way may lack it. */
  private mergedRecipes = 0

  constructor(private readonly app: MobileApp) {}

  /**
   * Shows the phone's copy, then asks the server. True: the catalog is fresh, or read from the phone without a network.
   * False: refused, failed, or offline without a copy. Null: a later read or another user has taken its place.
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
    this.showBeginning(canteenId, silent)
    if (!isOnline(state)) return this.endOffline(canteenId)
    try {
      const catalog = await this.askForCatalog(owner.api, canteenId, isCurrent)
      if (!isCurrent()) return null
      if (!isRecord(catalog) || catalog.canteenId !== canteenId) {
        throw new Error('Сервер вернул каталог другой столовой.')
      }
      const { cacheSaved } = this.persistNutritionRecipeCatalog(catalog, owner.ownerId ?? '', 'network')
      this.end({ error: null, message: cacheSaved ? null : NUTRITION_RECIPE_CACHE_WARNING })
      return true
    } catch (error) {
      if (!isCurrent()) return null
      if (error instanceof MobileApiError && DENIALS.includes(error.statusCode)) this.forget(canteenId)
      const message = this.findCopy(canteenId)
        ? 'Свежий каталог недоступен: сохранённая копия открыта только для чтения.'
        : null
      this.end({ error: toFriendlyError(error), message })
      return false
    }
  }

  /** Makes what is known a copy for reading: from memory, which no phone is ahead of, or from the phone. */
  hydrateNutritionRecipeCatalog(canteenId: string): boolean {
    const { nutrition, state } = this.app
    const ownerId = state.session.user?.id
    if (!ownerId) return false
    const held = nutrition.nutritionUi.catalogs.get(canteenId)
    const copy = held ?? loadNutritionRecipeCatalogCache(ownerId, canteenId)
    if (copy) this.hold(canteenId, { catalog: copy.catalog, savedAt: copy.savedAt, source: 'cache' })
    return copy !== null
  }

  /** Keeps a catalog in memory and on the phone, and throws when it is not sound enough for either. */
  persistNutritionRecipeCatalog(
    received: unknown,
    ownerUserId: string,
    source: NutritionRecipeCatalogView['source'],
  ): { cacheSaved: boolean; view: NutritionRecipeCatalogView } {
    const savedAt = new Date().toISOString()
    const entry = normalizeNutritionRecipeCatalogForMemory(received, ownerUserId, savedAt)
    if (!entry) throw new Error('Каталог рецептур не прошёл локальную проверку.')
    const held = this.app.nutrition.nutritionUi.catalogs.get(entry.catalog.canteenId)
    const recipes = keepUnchanged(held?.catalog.recipes ?? [], entry.catalog.recipes)
    const catalog = { ...entry.catalog, recipes }
    const view: NutritionRecipeCatalogView = { catalog, savedAt, source }
    this.hold(catalog.canteenId, view)
    const cacheSaved =
      this.app.pageOwner.isSignedIn() && saveNutritionRecipeCatalogCache(catalog, ownerUserId, savedAt)
    return { cacheSaved, view }
  }

  /** Puts a recipe that the server has just written in the place of its former copy. */
  mergeNutritionRecipeEnvelope(
    canteenId: string,
    recipe: unknown,
    capabilities: unknown,
    ownerUserId: string,
  ): { cacheSaved: boolean; view: NutritionRecipeCatalogView } {
    if (!isRecipeOf(canteenId, recipe)) throw new Error('Сервер вернул рецептуру другой столовой.')
    const held = this.app.nutrition.nutritionUi.catalogs.get(canteenId)?.catalog.recipes ?? []
    const isKnown = held.some(({ id }) => id === recipe.id)
    const recipes = isKnown
      ? held.map(former => (former.id === recipe.id ? recipe : former))
      : [...held, recipe]
    recipes.sort((left, right) => compareText(left.createdAt, right.createdAt))
    const merged = this.persistNutritionRecipeCatalog(
      { canteenId, capabilities, recipes },
      ownerUserId,
      'network',
    )
    this.mergedRecipes += 1
    return merged
  }

  /** Asks again when a recipe was written meanwhile: it would disappear, and somebody would write it twice. */
  async askForCatalog(api: MobileApiClient, canteenId: string, isCurrent: () => boolean): Promise<unknown> {
    const { mergedRecipes } = this
    const catalog = await withTimeout(api.listNutritionRecipes(canteenId))
    const isOutdated = mergedRecipes !== this.mergedRecipes && isCurrent()
    return isOutdated ? this.askForCatalog(api, canteenId, isCurrent) : catalog
  }

  private showBeginning(canteenId: string, silent: boolean): void {
    const copy = this.findCopy(canteenId)
    this.app.nutrition.changeUi({
      ...(!silent && { error: null }),
      loadingCanteenId: canteenId,
      message: copy ? `Показана сохранённая копия от ${formatDateTime(copy.savedAt)}.` : null,
      selectedCanteenId: canteenId,
    })
    if (silent) this.app.renderInBackground()
    else this.app.render()
  }

  private endOffline(canteenId: string): boolean {
    const hasCopy = this.findCopy(canteenId) !== null
    this.end(
      hasCopy
        ? { error: null, message: 'Офлайн: показан сохранённый каталог только для чтения.' }
        : { error: 'Сохранённого каталога этой столовой нет. Подключитесь к серверу.', message: null },
    )
    return hasCopy
  }

  /** A coach may be typing a menu by now. */
  private end(said: Pick<NutritionUiState, 'error' | 'message'>): void {
    this.app.nutrition.changeUi({ ...said, loadingCanteenId: null })
    this.app.renderInBackground()
  }

  /** What is typed in the editor stays all the same. */
  private forget(canteenId: string): void {
    const { nutrition, state } = this.app
    clearNutritionRecipeCatalogCache(state.session.user?.id ?? '', canteenId)
    const catalogs = new Map(nutrition.nutritionUi.catalogs)
    catalogs.delete(canteenId)
    nutrition.changeUi({ catalogs, portionPreview: null, selectedRecipeId: null, selectedVersionId: null })
  }

  private hold(canteenId: string, view: NutritionRecipeCatalogView): void {
    const { nutrition } = this.app
    nutrition.changeUi({ catalogs: new Map(nutrition.nutritionUi.catalogs).set(canteenId, view) })
  }

  private findCopy(canteenId: string): NutritionRecipeCatalogView | null {
    const view = this.app.nutrition.nutritionUi.catalogs.get(canteenId)
    return view?.source === 'cache' ? view : null
  }
}

/** What was found out about a recipe is remembered with it, and to look through hundreds takes a phone half a second. */
function keepUnchanged(
  held: readonly NutritionRecipe[],
  received: readonly NutritionRecipe[],
): NutritionRecipe[] {
  const known = new Map(held.map(recipe => [recipe.id, recipe]))
  return received.map(recipe => {
    const former = known.get(recipe.id)
    return former && JSON.stringify(former) === JSON.stringify(recipe) ? former : recipe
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
