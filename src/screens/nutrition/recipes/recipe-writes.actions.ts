import type { MobileApiClient } from '../../../api/client'
import { MobileApiError } from '../../../api/request'
import { toFriendlyError } from '../../../lib/friendly-error'
import { isRecord } from '../../../lib/guards'
import { NUTRITION_RECIPE_CACHE_WARNING } from '../../../lib/nutrition/messages'
import { createNutritionMutationId } from '../../../lib/nutrition/mutations'
import { getLatestNutritionRecipeVersion } from '../../../lib/nutrition/recipes/recipe-editor'
import { isCoachRole } from '../../../lib/selection'
import { RECIPE_FORM } from '../../../storage/nutrition/unsaved-recipe'
import type { NutritionRecipe, NutritionRecipeEditor } from '../../../types/nutrition-recipe'
import type { MobileApp } from '../../app/mobile-app'
import { isOnline } from '../../common/online'
import type { NutritionUiState } from '../nutrition-ui'
import { getShownRecipeCanteenId } from './shown-canteen'

type RecipeCall = (api: MobileApiClient, idempotencyKey: string) => Promise<unknown>

/**
 * Sends changes of recipes to the server, one at a time. They are never queued. A repeated attempt uses the
 * same idempotency key.
 */
export class RecipeWriteActions {
  constructor(private readonly app: MobileApp) {}

  /**
   * Sends a change and returns the recipe as the server has saved it, or null if this failed. A repeated
   * attempt is recognized by its `fingerprint`. A successful save of `submitted` closes the editor.
   */
  async runNutritionRecipeMutation(
    canteenId: string,
    fingerprint: string,
    successMessage: string,
    action: RecipeCall,
    submitted: NutritionRecipeEditor | null = null,
  ): Promise<NutritionRecipe | null> {
    const { nutrition, state } = this.app
    if (nutrition.nutritionUi.isMutating) return null
    if (!isOnline(state)) {
      this.show({ error: 'Офлайн-каталог доступен только для чтения.', message: null })
      return null
    }
    const { user } = state.session
    if (!user || user.role === 'athlete') return null

    const owner = this.app.captureSignedInUser()
    // The editor has its own key, so that a change of another version in between doesn't replace it.
    const slot = submitted ? 'mutationIntent' : 'versionIntent'
    const previousIntent = nutrition.nutritionUi[slot]
    const intent =
      previousIntent?.fingerprint === fingerprint
        ? previousIntent
        : { fingerprint, idempotencyKey: createNutritionMutationId('recipe') }
    this.show({ error: null, isMutating: true, message: null, [slot]: intent })
    if (submitted) nutrition.recipeEditor.saveInput()
    try {
      const response = await action(owner.api, intent.idempotencyKey)
      return owner.isCurrent() ? this.succeed(canteenId, response, successMessage, submitted) : null
    } catch (error) {
      if (owner.isCurrent()) await this.fail(canteenId, error, owner.isCurrent)
      return null
    }
  }

  /**
   * Verifies or retires a version of a recipe. Canteens can't accept menus that contain a retired version.
   */
  async transitionNutritionRecipe(
    action: 'verify' | 'retire',
    recipeId: string,
    versionId: string,
  ): Promise<void> {
    const { nutrition, state } = this.app
    const canteenId = getShownRecipeCanteenId(state, nutrition.nutritionUi)
    const catalog = nutrition.nutritionUi.catalogs.get(canteenId ?? '')?.catalog
    const recipe = catalog?.recipes.find(({ id }) => id === recipeId)
    const version = recipe?.versions.find(({ id }) => id === versionId)
    const latest = recipe && getLatestNutritionRecipeVersion(recipe)?.version
    if (!canteenId || !catalog || !version || !latest) {
      this.show({ error: 'Версия рецептуры устарела. Обновите каталог.' })
      return
    }
    if (!isCoachRole(state.session.user?.role)) {
      this.show({ error: 'Это действие доступно только тренеру или администратору.' })
      return
    }
    const { canRetire, canVerify } = catalog.capabilities
    if (!(action === 'verify' ? canVerify : canRetire)) {
      this.show({ error: 'Сервер не разрешает это действие.' })
      return
    }
    const question = `Вывести версию ${version.version} «${version.name}» из использования? Меню с ней, которые столовая ещё не приняла, принять будет нельзя: замените блюдо и отправьте их заново. Уже принятые останутся с ней: их нужно изменить вручную.`
    if (action === 'retire' && !confirm(question)) return

    await this.runNutritionRecipeMutation(
      canteenId,
      JSON.stringify([action, canteenId, recipeId, versionId, latest]),
      action === 'verify' ? 'Рецептура проверена.' : 'Версия выведена из использования.',
      (api, key) => api.transitionNutritionRecipe(action, canteenId, recipeId, versionId, latest, key),
    )
  }

  private succeed(
    canteenId: string,
    response: unknown,
    successMessage: string,
    submitted: NutritionRecipeEditor | null,
  ): NutritionRecipe | null {
    const { nutrition, state } = this.app
    const { capabilities, recipe: written } = isRecord(response) ? response : {}
    const { cacheSaved, view } = nutrition.recipes.mergeNutritionRecipeEnvelope(
      canteenId,
      written,
      capabilities,
      state.session.user?.id ?? '',
    )
    if (submitted) nutrition.unsavedForms.delete(RECIPE_FORM)
    const writtenId = isRecord(written) ? written.id : null
    const recipe = view.catalog.recipes.find(({ id }) => id === writtenId) ?? null
    this.end({
      ...(submitted ? { editor: null, mutationIntent: null } : { versionIntent: null }),
      error: null,
      message: cacheSaved ? successMessage : `${successMessage} ${NUTRITION_RECIPE_CACHE_WARNING}`,
      selectedRecipeId: recipe?.id ?? null,
      selectedVersionId: (recipe && getLatestNutritionRecipeVersion(recipe)?.id) ?? null,
    })
    return recipe
  }

  /** Shows the error. Keeps the input and the idempotency key for the next attempt. */
  private async fail(canteenId: string, error: unknown, isCurrent: () => boolean): Promise<void> {
    const status = error instanceof MobileApiError ? error.statusCode : null
    const isOutdated = status === 404 || status === 409
    if (isOutdated) {
      const isFresh = await this.app.nutrition.recipes.refreshNutritionRecipeCatalog(canteenId, true)
      if (!isCurrent()) return
      if (isFresh === null) {
        // Shows no error if a newer request for the recipes has replaced this one, because the newer one
        // shows its own messages.
        this.end({})
        return
      }
    }
    this.end({ error: describeFailure(status, toFriendlyError(error)), message: null })
  }

  private show(patch: Partial<NutritionUiState>): void {
    this.app.nutrition.changeUi(patch)
    this.app.render()
  }

  /** Renders in the background, because the user may be typing on another screen. */
  private end(patch: Partial<NutritionUiState>): void {
    this.app.nutrition.changeUi({ ...patch, isMutating: false })
    this.app.renderInBackground()
  }
}

function describeFailure(status: number | null, text: string): string {
  if (status === 409) return 'Рецептура уже изменилась. Каталог обновлён — проверьте свежую версию.'
  return status === 404 ? `${text} Каталог обновлён; выберите доступную версию.` : text
}
