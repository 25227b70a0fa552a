import {
  chooseCatalogRecipe,
  getVerifiedNutritionRecipeVersions,
} from '../../../lib/nutrition/order/catalog-choice'
import {
  invalidateNutritionDraftConfirmations,
  removeRecipesAndConfirmations,
} from '../../../lib/nutrition/order/draft-confirmations'
import {
  addExample,
  addItem,
  addMeal,
  removeItem,
  removeMeal,
} from '../../../lib/nutrition/order/draft-edits'
import { captureNutritionCoachDraft } from '../../../lib/nutrition/order/draft-form'
import { isNutritionWeekDraftKey } from '../../../lib/nutrition/week/week'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import type { MobileApp } from '../../app/mobile-app'
import { renderMealInPlace } from './render-meal'

const NEW_MEAL_SELECTOR =
  '[data-nutrition-new-meal-kind], [data-nutrition-new-meal-label], [data-nutrition-new-meal-time]'

/**
 * Edits the draft of a menu. The form on the screen contains the latest input, so most actions read it first.
 */
export class DraftActions {
  constructor(private readonly app: MobileApp) {}

  /**
   * Saves the input of the form to its draft without rendering, and invalidates the confirmations that depend
   * on `changedTarget`. Called at every keystroke. Leaves changes of the recipe list to
   * `applyNutritionCatalogSelection`, which first checks the selected recipe.
   */
  rememberNutritionDraft(form: HTMLElement, changedTarget?: Element): NutritionCoachDraft | null {
    const captured = captureNutritionCoachDraft(form)
    if (!captured || changedTarget?.matches('[data-nutrition-catalog-recipe]')) return captured
    const draft = changedTarget ? invalidateNutritionDraftConfirmations(captured, changedTarget) : captured
    if (isNutritionWeekDraftKey(draft.key)) this.app.nutrition.week.rememberNutritionWeekDraft(draft)
    else this.app.setQuietly({ nutritionDrafts: this.withDraft(draft) })
    return draft
  }

  /** Replaces the draft and renders. */
  replaceNutritionDraft(draft: NutritionCoachDraft): void {
    if (isNutritionWeekDraftKey(draft.key)) {
      this.app.nutrition.week.rememberNutritionWeekDraft(draft)
      this.app.update({ error: this.app.nutrition.getStorageError(), message: null })
    } else {
      this.app.update({ error: null, message: null, nutritionDrafts: this.withDraft(draft) })
    }
  }

  addNutritionDraftItem(form: HTMLElement, mealId: string): void {
    this.editMeal(form, mealId, addItem(this.rememberNutritionDraft(form), mealId))
  }

  /** Adds an example dish, whose recipe and allergens the coach still has to check with the canteen. */
  addNutritionExampleDish(form: HTMLElement, mealId: string, exampleId: string): void {
    const draft = this.rememberNutritionDraft(form)
    const edited = this.app.state.isBusy ? null : addExample(draft, mealId, exampleId)
    if (edited) this.editMeal(form, mealId, edited)
  }

  removeNutritionDraftItem(form: HTMLElement, mealId: string, itemId: string): void {
    this.editMeal(form, mealId, removeItem(this.rememberNutritionDraft(form), mealId, itemId))
  }

  addNutritionDraftMeal(form: HTMLElement): void {
    const fields = [...form.querySelectorAll<HTMLInputElement>(NEW_MEAL_SELECTOR)]
    const [kind = '', label = '', serviceTime = ''] = fields.map(({ value }) => value)
    const edited = addMeal(this.rememberNutritionDraft(form), { kind, label, serviceTime })
    // Resets the fields for the next new meal: the render doesn't restore fields without `data-keep`.
    if (typeof edited !== 'string') for (const field of fields) field.removeAttribute('data-keep')
    this.edit(edited)
  }

  removeNutritionDraftMeal(form: HTMLElement, mealId: string): void {
    const draft = this.rememberNutritionDraft(form)
    const edited = removeMeal(draft, mealId)
    const meal = draft?.meals.find(({ id }) => id === mealId)
    const isFilled = typeof edited !== 'string' && meal?.items.some(({ name }) => name.trim())
    if (isFilled && !confirm(`Удалить «${meal?.label}» со всеми блюдами?`)) return
    this.edit(edited)
  }

  /**
   * Changes the canteen of a new menu. Removes the selected recipes and all confirmations, because each
   * canteen has its own recipes.
   */
  changeNutritionDraftCanteen(select: HTMLElement): void {
    const form = select.closest<HTMLElement>('[data-nutrition-draft-form]')
    const draft = form && captureNutritionCoachDraft(form)
    if (!draft) return
    this.app.update({
      error: null,
      message: 'Столовая изменена. Рецептуры и подтверждения нужно выбрать заново.',
      nutritionDrafts: this.withDraft(removeRecipesAndConfirmations(draft)),
    })
    this.app.nutrition.recipes.refreshNutritionRecipeCatalog(draft.canteenId, true)
  }

  /**
   * Loads the recipes of the menu's canteen. Shows the error in the status line, because the recipe section,
   * which normally shows it, is not visible.
   */
  async loadRecipesForMenu(canteenId: string): Promise<void> {
    const { nutrition } = this.app
    const isLoaded = await nutrition.recipes.refreshNutritionRecipeCatalog(canteenId, true)
    const isMissing = isLoaded === false && !nutrition.nutritionUi.catalogs.has(canteenId)
    if (isMissing) this.app.updateInBackground({ error: nutrition.nutritionUi.error, message: null })
  }

  /**
   * Fills in the dish from the selected recipe of the catalog. Without a selection, makes its fields editable
   * again.
   */
  applyNutritionCatalogSelection(select: HTMLSelectElement): void {
    const { app } = this
    const form = select.closest<HTMLElement>('[data-nutrition-draft-form]')
    const itemId = select.closest<HTMLElement>('[data-nutrition-draft-item]')?.dataset['nutritionItemId']
    const capturedDraft = form && captureNutritionCoachDraft(form)
    if (!capturedDraft || !itemId) return
    const catalog = app.nutrition.nutritionUi.catalogs.get(capturedDraft.canteenId)?.catalog
    const choices = catalog ? getVerifiedNutritionRecipeVersions(catalog) : []
    const choice = choices.find(({ version }) => version.id === select.value) ?? null
    if (select.value && !choice) {
      app.refuse('Проверенная версия недоступна. Обновите каталог столовой.')
      return
    }

    const draft = chooseCatalogRecipe(capturedDraft, itemId, choice)
    if (isNutritionWeekDraftKey(draft.key)) {
      this.replaceNutritionDraft(draft)
      return
    }
    const message = choice
      ? 'Проверенная версия выбрана. Перед отправкой заново подтвердите рацион.'
      : 'Выбран ручной ввод рецептуры.'
    app.update({ error: null, message, nutritionDrafts: this.withDraft(draft) })
  }

  /**
   * Replaces the draft. On the screen for a single day, renders only the changed meal. The week planner shows
   * the number of dishes elsewhere too, so it is rendered as a whole.
   */
  private editMeal(form: HTMLElement, mealId: string, edited: NutritionCoachDraft | string): void {
    if (typeof edited === 'string' || isNutritionWeekDraftKey(edited.key)) {
      this.edit(edited)
      return
    }
    this.app.setQuietly({ error: null, message: null, nutritionDrafts: this.withDraft(edited) })
    if (renderMealInPlace(this.app, form, edited, mealId)) this.app.statusLines.updateStatusLines()
    else this.app.render()
  }

  private edit(edited: NutritionCoachDraft | string): void {
    if (typeof edited === 'string') this.app.update({ error: edited })
    else this.replaceNutritionDraft(edited)
  }

  private withDraft(draft: NutritionCoachDraft): Record<string, NutritionCoachDraft> {
    return { ...this.app.state.nutritionDrafts, [draft.key]: draft }
  }
}
