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

/** The fields whose change requires the coach to check again what the source of the recipe confirms. */
const COMPOSITION_FIELDS =
  '[data-ingredient-field], [data-recipe-field="allergens"], [data-recipe-field="yieldGrams"]'

/**
 * Edits a new recipe or a new version of one. The input is saved in the state at every keystroke, and each
 * render creates the form from it.
 */
export class RecipeEditorActions {
  /** True if the editor contains unsaved input. The user is then asked before it closes. */
  private hasUnsavedInput = false

  constructor(private readonly app: MobileApp) {}

  /**
   * Opens the editor with unsaved input from local storage. Also restores the idempotency key of a save whose
   * response may have been lost.
   */
  reopen(): void {
    const { nutrition } = this.app
    const savedInput = nutrition.nutritionUi.editor ? null : nutrition.unsavedForms.find(RECIPE_FORM)
    if (!isUnsavedRecipe(savedInput)) return
    this.hasUnsavedInput = true
    const { editor, mutationIntent } = savedInput
    nutrition.changeUi({ editor, mutationIntent, selectedCanteenId: editor.canteenId })
  }

  /** Saves the editor's input to local storage. Called at every keystroke and before a request. */
  saveInput(): void {
    const { editor, mutationIntent } = this.app.nutrition.nutritionUi
    if (editor) this.app.nutrition.unsavedForms.save(RECIPE_FORM, { editor, mutationIntent })
  }

  openNewRecipe(canteenId: string): void {
    if (this.getWritableCatalog(canteenId) && this.confirmClosing()) {
      this.open(createEmptyNutritionRecipeEditor(canteenId), null)
    }
  }

  openNewVersion(canteenId: string, recipeId: string, versionId: string): void {
    const recipe = this.getWritableCatalog(canteenId)?.recipes.find(({ id }) => id === recipeId)
    const version = recipe?.versions.find(({ id }) => id === versionId)
    if (recipe && version && this.confirmClosing()) {
      this.open(createNutritionRecipeEditorFromVersion(recipe, version), versionId)
    }
  }

  closeEditor(): void {
    if (!this.confirmClosing()) return
    this.app.nutrition.unsavedForms.delete(RECIPE_FORM)
    this.app.nutrition.changeUi({ editor: null, error: null, mutationIntent: null })
    this.app.render()
  }

  /**
   * Shows the recipes of another canteen. Discards unsaved input of the current one, after asking the user.
   */
  changeCanteen(canteenId: string): void {
    const { nutrition } = this.app
    const isOfCanteen = nutrition.nutritionUi.editor?.canteenId === canteenId
    if (!isOfCanteen && !this.confirmClosing()) {
      // Resets the list to the canteen that is still shown.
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

  /** Saves the input of the form. Called at every keystroke, so it doesn't render. */
  captureInput(form: HTMLElement, changed: Element | null): void {
    if (changed?.matches(COMPOSITION_FIELDS)) uncheckRecipeEvidence(form)
    const editor = captureNutritionRecipeEditor(form)
    if (editor) this.updateEditor(editor)
  }

  addIngredient(form: HTMLElement): void {
    uncheckRecipeEvidence(form)
    const editor = captureNutritionRecipeEditor(form)
    if (!editor || editor.ingredients.length >= MAX_RECIPE_INGREDIENTS) return
    const row = createEmptyNutritionRecipeIngredientEditor()
    this.updateEditor({ ...editor, ingredients: [...editor.ingredients, row] })
    this.app.render()
    const name = `[data-ingredient-id="${row.id}"] [data-ingredient-field="name"]`
    this.app.root.querySelector<HTMLElement>(name)?.focus()
  }

  removeIngredient(form: HTMLElement, ingredientId: string): void {
    uncheckRecipeEvidence(form)
    const editor = captureNutritionRecipeEditor(form)
    if (!editor || editor.ingredients.length < 2) return
    this.updateEditor({ ...editor, ingredients: editor.ingredients.filter(({ id }) => id !== ingredientId) })
    this.app.render()
  }

  /**
   * Keeps the user's changes although there is a newer version. They will be saved as the version after it.
   */
  rebaseOnNewestVersion(): void {
    const { catalogs, editor } = this.app.nutrition.nutritionUi
    const recipes = catalogs.get(editor?.canteenId ?? '')?.catalog.recipes
    const recipe = recipes?.find(({ id }) => id === editor?.recipeId)
    const newest = recipe && getLatestNutritionRecipeVersion(recipe)
    if (!editor || !newest) return
    this.updateEditor(rebaseRecipe(editor, newest))
    this.app.nutrition.changeUi({ error: null })
    this.app.render()
  }

  async submitNutritionRecipeEditor(form: HTMLElement): Promise<void> {
    const { nutrition } = this.app
    if (nutrition.nutritionUi.isMutating) return
    const editor = captureNutritionRecipeEditor(form)
    if (!editor) {
      this.showError('Форма рецептуры повреждена.')
      return
    }
    nutrition.changeUi({ editor })
    const reading = nutritionRecipeEditorToDraft(editor)
    if (!reading.ok) {
      nutrition.changeUi({ message: null })
      this.showError(reading.error)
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
    if (written) this.scrollToRecipe(written.id)
  }

  hasUnsavedRecipe(): boolean {
    const { nutritionUi, unsavedForms } = this.app.nutrition
    return nutritionUi.editor ? this.hasUnsavedInput : isUnsavedRecipe(unsavedForms.find(RECIPE_FORM))
  }

  private open(editor: NutritionRecipeEditor, selectedVersionId: string | null): void {
    this.hasUnsavedInput = false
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

  private updateEditor(editor: NutritionRecipeEditor): void {
    this.hasUnsavedInput = true
    this.app.nutrition.changeUi({ editor, mutationIntent: null })
    this.saveInput()
  }

  private showError(error: string): void {
    this.app.nutrition.changeUi({ error })
    this.app.render()
  }

  private confirmClosing(): boolean {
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
   * Scrolls to the saved recipe, where the next step is. Without animation, because the recipes on the way
   * change their height when they become visible, and the animation would end in the wrong place.
   */
  private scrollToRecipe(recipeId: string): void {
    this.scrollTo(`[data-nutrition-recipe="${CSS.escape(recipeId)}"]`, 'instant')
  }

  private scrollTo(selector: string, behavior: ScrollBehavior): void {
    this.app.root.querySelector(selector)?.scrollIntoView({ behavior, block: 'start' })
  }
}
