import {
  captureNutritionRecipeEditor,
  createEmptyNutritionRecipeEditor,
  createEmptyNutritionRecipeIngredientEditor,
  createNutritionRecipeEditorFromVersion,
  getLatestNutritionRecipeVersion,
  nutritionRecipeEditorToDraft,
  rebaseRecipe,
  uncheckRecipeEvidence,
} from '../../../lib/nutrition/recipes/recipe-editor'
import { MAX_RECIPE_INGREDIENTS } from '../../../lib/nutrition/recipes/recipe-rules'
import { isUnsavedRecipe, RECIPE_FORM } from '../../../storage/nutrition/unsaved-recipe'
import type { NutritionRecipeCatalog, NutritionRecipeEditor } from '../../../types/nutrition-recipe'
import type { MobileApp } from '../../app/mobile-app'
import { isOnline } from '../../common/online'

/** What the source was seen to prove depends on these fields. */
const COMPOSITION =
  '[data-ingredient-field], [data-recipe-field="allergens"], [data-recipe-field="yieldGrams"]'

/** A recipe while it is written. Its last reading is in the view's memory, from which every render draws the form. */
export class RecipeEditorActions {
  /** Something was typed since the editor was opened: nothing closes it unasked. */
  private isEdited = false

  constructor(private readonly app: MobileApp) {}

  /** What was typed before the page was closed, with the key of a try whose answer may have been lost. */
  reopen(): void {
    const { nutrition } = this.app
    const typed = nutrition.nutritionUi.editor ? null : nutrition.unsavedForms.find(RECIPE_FORM)
    if (!isUnsavedRecipe(typed)) return
    this.isEdited = true
    const { editor, mutationIntent } = typed
    nutrition.changeUi({ editor, mutationIntent, selectedCanteenId: editor.canteenId })
  }

  /** At every keystroke, and as it is sent. */
  store(): void {
    const { editor, mutationIntent } = this.app.nutrition.nutritionUi
    if (editor) this.app.nutrition.unsavedForms.save(RECIPE_FORM, { editor, mutationIntent })
  }

  openNewRecipe(canteenId: string): void {
    if (this.getWritableCatalog(canteenId) && this.mayClose()) {
      this.open(createEmptyNutritionRecipeEditor(canteenId), null)
    }
  }

  openNewVersion(canteenId: string, recipeId: string, versionId: string): void {
    const recipe = this.getWritableCatalog(canteenId)?.recipes.find(({ id }) => id === recipeId)
    const version = recipe?.versions.find(({ id }) => id === versionId)
    if (recipe && version && this.mayClose()) {
      this.open(createNutritionRecipeEditorFromVersion(recipe, version), versionId)
    }
  }

  closeEditor(): void {
    if (!this.mayClose()) return
    this.app.nutrition.unsavedForms.delete(RECIPE_FORM)
    this.app.nutrition.changeUi({ editor: null, error: null, mutationIntent: null })
    this.app.render()
  }

  /** A recipe belongs to its canteen: it is given up for another one, and waits for whoever comes back to it. */
  changeCanteen(canteenId: string): void {
    const { nutrition } = this.app
    const isOfCanteen = nutrition.nutritionUi.editor?.canteenId === canteenId
    if (!isOfCanteen && !this.mayClose()) {
      // The picker goes back to the canteen that is shown.
      this.app.render()
      return
    }
    if (!isOfCanteen) nutrition.unsavedForms.delete(RECIPE_FORM)
    nutrition.nutritionRecipePortionSequence += 1
    nutrition.changeUi({
      ...(!isOfCanteen && { editor: null, mutationIntent: null }),
      error: null,
      message: null,
      portionPreview: null,
      selectedCanteenId: canteenId,
      selectedRecipeId: null,
      selectedVersionId: null,
    })
    nutrition.recipes.refreshNutritionRecipeCatalog(canteenId)
  }

  /** At every keystroke, without a render. */
  rememberEditor(form: HTMLElement, changed: Element | null): void {
    if (changed?.matches(COMPOSITION)) uncheckRecipeEvidence(form)
    const editor = captureNutritionRecipeEditor(form)
    if (editor) this.keep(editor)
  }

  addIngredient(form: HTMLElement): void {
    uncheckRecipeEvidence(form)
    const editor = captureNutritionRecipeEditor(form)
    if (!editor || editor.ingredients.length >= MAX_RECIPE_INGREDIENTS) return
    const row = createEmptyNutritionRecipeIngredientEditor()
    this.keep({ ...editor, ingredients: [...editor.ingredients, row] })
    this.app.render()
    const name = `[data-ingredient-id="${row.id}"] [data-ingredient-field="name"]`
    this.app.root.querySelector<HTMLElement>(name)?.focus()
  }

  removeIngredient(form: HTMLElement, ingredientId: string): void {
    uncheckRecipeEvidence(form)
    const editor = captureNutritionRecipeEditor(form)
    if (!editor || editor.ingredients.length < 2) return
    this.keep({ ...editor, ingredients: editor.ingredients.filter(({ id }) => id !== ingredientId) })
    this.app.render()
  }

  /** Somebody has written a version meanwhile. What is typed here becomes the one after it. */
  continueOverNewest(): void {
    const { catalogs, editor } = this.app.nutrition.nutritionUi
    const recipes = catalogs.get(editor?.canteenId ?? '')?.catalog.recipes
    const recipe = recipes?.find(({ id }) => id === editor?.recipeId)
    const newest = recipe && getLatestNutritionRecipeVersion(recipe)
    if (!editor || !newest) return
    this.keep(rebaseRecipe(editor, newest))
    this.app.nutrition.changeUi({ error: null })
    this.app.render()
  }

  async submitNutritionRecipeEditor(form: HTMLElement): Promise<void> {
    const { nutrition } = this.app
    if (nutrition.nutritionUi.isMutating) return
    const editor = captureNutritionRecipeEditor(form)
    if (!editor) {
      this.refuse('Форма рецептуры повреждена.')
      return
    }
    nutrition.changeUi({ editor })
    const reading = nutritionRecipeEditorToDraft(editor)
    if (!reading.ok) {
      nutrition.changeUi({ message: null })
      this.refuse(reading.error)
      return
    }

    const { canteenId, expectedVersion, mode, recipeId } = editor
    const { draft } = reading
    const isRevision = mode === 'revise'
    if (isRevision && !recipeId) return
    const written = await nutrition.recipeWrites.runNutritionRecipeMutation(
      canteenId,
      JSON.stringify([mode, canteenId, recipeId, expectedVersion, draft]),
      isRevision ? 'Новая версия рецептуры создана.' : 'Черновик рецептуры создан.',
      (api, key) =>
        isRevision && recipeId
          ? api.reviseNutritionRecipe(canteenId, recipeId, expectedVersion, draft, key)
          : api.createNutritionRecipe(canteenId, draft, key),
      editor,
    )
    if (written) this.showRecipe(written.id)
  }

  hasUnsavedRecipe(): boolean {
    const { nutritionUi, unsavedForms } = this.app.nutrition
    return nutritionUi.editor ? this.isEdited : isUnsavedRecipe(unsavedForms.find(RECIPE_FORM))
  }

  private open(editor: NutritionRecipeEditor, selectedVersionId: string | null): void {
    this.isEdited = false
    this.app.nutrition.unsavedForms.delete(RECIPE_FORM)
    this.app.nutrition.changeUi({
      editor,
      error: null,
      message: null,
      mutationIntent: null,
      portionPreview: null,
      selectedRecipeId: editor.recipeId,
      selectedVersionId,
    })
    this.app.render()
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
    this.scrollTo('[data-nutrition-recipe-editor]', isCalm ? 'instant' : 'smooth')
  }

  private keep(editor: NutritionRecipeEditor): void {
    this.isEdited = true
    this.app.nutrition.changeUi({ editor, mutationIntent: null })
    this.store()
  }

  private refuse(error: string): void {
    this.app.nutrition.changeUi({ error })
    this.app.render()
  }

  private mayClose(): boolean {
    const name = this.app.nutrition.nutritionUi.editor?.name || 'Без названия'
    return (
      !this.hasUnsavedRecipe() ||
      confirm(`Рецептура «${name}» не сохранена. Закрыть её и потерять введённое?`)
    )
  }

  private getWritableCatalog(canteenId: string): NutritionRecipeCatalog | null {
    const { nutrition, state } = this.app
    const catalog = nutrition.nutritionUi.catalogs.get(canteenId)?.catalog
    return catalog?.capabilities.canCreateDraft && isOnline(state) ? catalog : null
  }

  /**
   * The editor has closed, and its recipe may stand far below: there the next step waits. At once, since a slow way
   * would lay out the recipes that it passes, and miss its end.
   */
  private showRecipe(recipeId: string): void {
    this.scrollTo(`[data-nutrition-recipe="${CSS.escape(recipeId)}"]`, 'instant')
  }

  private scrollTo(selector: string, behavior: ScrollBehavior): void {
    this.app.root.querySelector(selector)?.scrollIntoView({ behavior, block: 'start' })
  }
}
