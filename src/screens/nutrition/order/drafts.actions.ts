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
import { redrawNutritionMeal } from './meal-redraw'

const NEW_MEAL_FIELDS =
  '[data-nutrition-new-meal-kind], [data-nutrition-new-meal-label], [data-nutrition-new-meal-time]'

/** What a coach does to a menu before it is saved: the page holds the form, the state its last reading. */
export class DraftActions {
  constructor(private readonly app: MobileApp) {}

  /**
   * At every keystroke: keeps what the form says, without a render. A choice from the catalog is left to
   * `applyNutritionCatalogSelection`, which first looks whether there is such a recipe.
   */
  rememberNutritionDraft(form: HTMLElement, changedTarget?: Element): NutritionCoachDraft | null {
    const captured = captureNutritionCoachDraft(form)
    if (!captured || changedTarget?.matches('[data-nutrition-catalog-recipe]')) return captured
    const draft = changedTarget ? invalidateNutritionDraftConfirmations(captured, changedTarget) : captured
    if (isNutritionWeekDraftKey(draft.key)) this.app.nutrition.week.rememberNutritionWeekDraft(draft)
    else this.app.setQuietly({ nutritionDrafts: this.withDraft(draft) })
    return draft
  }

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

  /** An example dish that the coach still has to check with the canteen. */
  addNutritionExampleDish(form: HTMLElement, mealId: string, exampleId: string): void {
    const draft = this.rememberNutritionDraft(form)
    const edited = this.app.state.isBusy ? null : addExample(draft, mealId, exampleId)
    if (edited) this.editMeal(form, mealId, edited)
  }

  removeNutritionDraftItem(form: HTMLElement, mealId: string, itemId: string): void {
    this.editMeal(form, mealId, removeItem(this.rememberNutritionDraft(form), mealId, itemId))
  }

  addNutritionDraftMeal(form: HTMLElement): void {
    const fields = [...form.querySelectorAll<HTMLInputElement>(NEW_MEAL_FIELDS)]
    const [kind = '', label = '', serviceTime = ''] = fields.map(({ value }) => value)
    const edited = addMeal(this.rememberNutritionDraft(form), { kind, label, serviceTime })
    // The next new meal begins afresh.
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

  /** Another kitchen cooks from other recipes. */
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

  /** Why there is nothing to choose from is said here: the recipe view, which says it too, is not on the page. */
  async loadCatalogOfMenu(canteenId: string): Promise<void> {
    const { nutrition } = this.app
    const isLoaded = await nutrition.recipes.refreshNutritionRecipeCatalog(canteenId, true)
    const isMissing = isLoaded === false && !nutrition.nutritionUi.catalogs.has(canteenId)
    if (isMissing) this.app.updateInBackground({ error: nutrition.nutritionUi.error, message: null })
  }

  /** Takes a dish from the canteen's catalog, or gives it back to the coach. */
  applyNutritionCatalogSelection(select: HTMLSelectElement): void {
    const { app } = this
    const form = select.closest<HTMLElement>('[data-nutrition-draft-form]')
    const itemId = select.closest<HTMLElement>('[data-nutrition-draft-item]')?.dataset['nutritionItemId']
    const read = form && captureNutritionCoachDraft(form)
    if (!read || !itemId) return
    const catalog = app.nutrition.nutritionUi.catalogs.get(read.canteenId)?.catalog
    const choices = catalog ? getVerifiedNutritionRecipeVersions(catalog) : []
    const choice = choices.find(({ version }) => version.id === select.value) ?? null
    if (select.value && !choice) {
      app.refuse('Проверенная версия недоступна. Обновите каталог столовой.')
      return
    }

    const draft = chooseCatalogRecipe(read, itemId, choice)
    if (isNutritionWeekDraftKey(draft.key)) {
      this.replaceNutritionDraft(draft)
      return
    }
    const message = choice
      ? 'Проверенная версия выбрана. Перед отправкой заново подтвердите рацион.'
      : 'Выбран ручной ввод рецептуры.'
    app.update({ error: null, message, nutritionDrafts: this.withDraft(draft) })
  }

  /** The day's page shows the dishes of one meal nowhere else; the week counts them. */
  private editMeal(form: HTMLElement, mealId: string, edited: NutritionCoachDraft | string): void {
    if (typeof edited === 'string' || isNutritionWeekDraftKey(edited.key)) {
      this.edit(edited)
      return
    }
    this.app.setQuietly({ error: null, message: null, nutritionDrafts: this.withDraft(edited) })
    if (redrawNutritionMeal(this.app, form, edited, mealId)) this.app.statusLines.show()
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
