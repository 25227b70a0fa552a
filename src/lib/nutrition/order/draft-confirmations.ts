import type { NutritionCoachDraft, NutritionCoachDraftItem } from '../../../types/nutrition-draft'

/**
 * The checkboxes with which a coach confirms that a whole menu was checked. Each dish has two more, for its
 * recipe and its allergens.
 */
type Confirmation = 'allergens' | 'recipes' | 'restrictions'

/** The confirmations that become invalid if a field of a dish changes. */
const CONFIRMATIONS_BY_ITEM_FIELD = new Map<string, Confirmation[]>([
  ['name', ['recipes', 'allergens']],
  ['portionGrams', ['recipes']],
  ['recipeReference', ['recipes', 'allergens']],
  ['recipeVersion', ['recipes', 'allergens']],
  ['note', ['recipes', 'allergens']],
  ['allergens', ['allergens']],
])

/**
 * Invalidates the confirmations that depend on the changed control, so that the coach checks this part of the
 * menu again. Also unchecks their checkboxes in the form immediately, because a render would interrupt the
 * typing.
 */
export function invalidateNutritionDraftConfirmations(
  draft: NutritionCoachDraft,
  changedTarget: Element,
): NutritionCoachDraft {
  const changed = invalidateByControl(draft, changedTarget)
  const form = changedTarget.closest<HTMLElement>('[data-nutrition-draft-form]')
  if (form && changed !== draft) updateConfirmationCheckboxes(form, changed)
  return changed
}

/**
 * Invalidates all confirmations and removes the selected catalog recipes. Call this after a change of the
 * canteen, because the new one has other recipes.
 */
export function removeRecipesAndConfirmations(draft: NutritionCoachDraft): NutritionCoachDraft {
  const noChoice = { catalogRecipeSnapshot: null, catalogRecipeVersionId: null }
  return mapItems(invalidateAllConfirmations(draft), item => ({ ...item, ...noChoice }))
}

/** Invalidates the confirmations of the menu and of all dishes. Selected catalog recipes stay selected. */
export function invalidateAllConfirmations(draft: NutritionCoachDraft): NutritionCoachDraft {
  const menuConfirmations = invalidateMenuConfirmations(draft, ['allergens', 'recipes', 'restrictions'])
  return mapItems(menuConfirmations, item => ({ ...item, allergensConfirmed: false, recipeConfirmed: false }))
}

/** Returns the draft with `change` applied to each dish. */
export function mapItems(
  draft: NutritionCoachDraft,
  change: (item: NutritionCoachDraftItem) => NutritionCoachDraftItem,
): NutritionCoachDraft {
  return { ...draft, meals: draft.meals.map(meal => ({ ...meal, items: meal.items.map(change) })) }
}

/** Invalidates confirmations of the whole menu. Those of the dishes stay valid. */
export function invalidateMenuConfirmations(
  draft: NutritionCoachDraft,
  confirmations: readonly Confirmation[],
): NutritionCoachDraft {
  const staysValid = (name: Confirmation): boolean => !confirmations.includes(name)
  return {
    ...draft,
    allergensConfirmed: draft.allergensConfirmed && staysValid('allergens'),
    recipesConfirmed: draft.recipesConfirmed && staysValid('recipes'),
    restrictionsConfirmed: draft.restrictionsConfirmed && staysValid('restrictions'),
  }
}

function invalidateByControl(draft: NutritionCoachDraft, target: Element): NutritionCoachDraft {
  if (target.matches('[data-nutrition-canteen-select]')) return removeRecipesAndConfirmations(draft)
  if (target.matches('[data-nutrition-kitchen-restriction]')) return invalidateAllConfirmations(draft)
  if (target.matches('[data-nutrition-restrictions]'))
    return invalidateMenuConfirmations(draft, ['restrictions'])
  if (target.matches('[data-nutrition-meal-field]')) return invalidateMenuConfirmations(draft, ['recipes'])

  const invalidated = CONFIRMATIONS_BY_ITEM_FIELD.get(target.getAttribute('data-nutrition-item-field') ?? '')
  if (!invalidated) return draft
  const itemId = target.closest('[data-nutrition-item-id]')?.getAttribute('data-nutrition-item-id')
  return mapItems(invalidateMenuConfirmations(draft, invalidated), item =>
    item.id === itemId ? invalidateItemConfirmations(item, invalidated) : item,
  )
}

/**
 * Invalidates confirmations of one dish. A dish from the catalog stays confirmed, because its recipe has been
 * verified.
 */
function invalidateItemConfirmations(
  item: NutritionCoachDraftItem,
  invalidated: readonly Confirmation[],
): NutritionCoachDraftItem {
  if (item.catalogRecipeVersionId) return item
  return {
    ...item,
    allergensConfirmed: item.allergensConfirmed && !invalidated.includes('allergens'),
    recipeConfirmed: item.recipeConfirmed && !invalidated.includes('recipes'),
  }
}

/** Sets the confirmation checkboxes in the form to the values of the draft, without a render. */
export function updateConfirmationCheckboxes(form: HTMLElement, draft: NutritionCoachDraft): void {
  const menuConfirmations: Record<string, boolean> = {
    allergens: draft.allergensConfirmed,
    recipes: draft.recipesConfirmed,
    restrictions: draft.restrictionsConfirmed,
  }
  for (const checkbox of form.querySelectorAll<HTMLInputElement>('[data-nutrition-confirmation]')) {
    checkbox.checked = menuConfirmations[checkbox.dataset.nutritionConfirmation ?? ''] ?? false
  }
  const items = new Map(draft.meals.flatMap(meal => meal.items).map(item => [item.id, item]))
  for (const checkbox of form.querySelectorAll<HTMLInputElement>(
    '[data-nutrition-item-field$="Confirmed"]',
  )) {
    const item = items.get(
      checkbox.closest<HTMLElement>('[data-nutrition-item-id]')?.dataset.nutritionItemId ?? '',
    )
    const isRecipeConfirmation = checkbox.dataset.nutritionItemField === 'recipeConfirmed'
    if (!item) continue
    checkbox.checked = isRecipeConfirmation ? item.recipeConfirmed : item.allergensConfirmed
    // Enables unchecked checkboxes. Only the checked ones of a dish from the catalog are disabled.
    if (!checkbox.checked) checkbox.disabled = false
  }
}
