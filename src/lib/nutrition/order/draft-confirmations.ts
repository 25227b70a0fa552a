import type { NutritionCoachDraft, NutritionCoachDraftItem } from '../../../types/nutrition-draft'

/** What a coach confirms of a whole menu. Recipes and allergens are confirmed of each dish besides. */
type Confirmation = 'allergens' | 'recipes' | 'restrictions'

const WITHDRAWN_BY_ITEM_FIELD = new Map<string, Confirmation[]>([
  ['name', ['recipes', 'allergens']],
  ['portionGrams', ['recipes']],
  ['recipeReference', ['recipes', 'allergens']],
  ['recipeVersion', ['recipes', 'allergens']],
  ['note', ['recipes', 'allergens']],
  ['allergens', ['allergens']],
])

/**
 * Whoever changes a menu has to look at it again: takes back what the coach had confirmed of the part that the
 * changed control belongs to. The boxes on the page follow at once, without a render, so that typing can go on.
 */
export function invalidateNutritionDraftConfirmations(
  draft: NutritionCoachDraft,
  changedTarget: Element,
): NutritionCoachDraft {
  const changed = withdraw(draft, changedTarget)
  const form = changedTarget.closest<HTMLElement>('[data-nutrition-draft-form]')
  if (form && changed !== draft) showNutritionConfirmations(form, changed)
  return changed
}

/** For another kitchen: no dish can stay as confirmed, nor as chosen from the catalog. */
export function withdrawAllNutritionConfirmations(draft: NutritionCoachDraft): NutritionCoachDraft {
  const noChoice = { catalogRecipeSnapshot: null, catalogRecipeVersionId: null }
  return changeItems(withdrawNutritionConfirmations(draft), item => ({ ...item, ...noChoice }))
}

/** Of the menu and of each dish. What the coach has chosen stays, to be looked at again. */
export function withdrawNutritionConfirmations(draft: NutritionCoachDraft): NutritionCoachDraft {
  const ofMenu = withdrawOfMenu(draft, ['allergens', 'recipes', 'restrictions'])
  return changeItems(ofMenu, item => ({ ...item, allergensConfirmed: false, recipeConfirmed: false }))
}

export function changeItems(
  draft: NutritionCoachDraft,
  change: (item: NutritionCoachDraftItem) => NutritionCoachDraftItem,
): NutritionCoachDraft {
  return { ...draft, meals: draft.meals.map(meal => ({ ...meal, items: meal.items.map(change) })) }
}

export function withdrawOfMenu(
  draft: NutritionCoachDraft,
  confirmations: readonly Confirmation[],
): NutritionCoachDraft {
  const isKept = (name: Confirmation): boolean => !confirmations.includes(name)
  return {
    ...draft,
    allergensConfirmed: draft.allergensConfirmed && isKept('allergens'),
    recipesConfirmed: draft.recipesConfirmed && isKept('recipes'),
    restrictionsConfirmed: draft.restrictionsConfirmed && isKept('restrictions'),
  }
}

function withdraw(draft: NutritionCoachDraft, target: Element): NutritionCoachDraft {
  if (target.matches('[data-nutrition-canteen-select]')) return withdrawAllNutritionConfirmations(draft)
  if (target.matches('[data-nutrition-kitchen-restriction]')) return withdrawNutritionConfirmations(draft)
  if (target.matches('[data-nutrition-restrictions]')) return withdrawOfMenu(draft, ['restrictions'])
  if (target.matches('[data-nutrition-meal-field]')) return withdrawOfMenu(draft, ['recipes'])

  const withdrawn = WITHDRAWN_BY_ITEM_FIELD.get(target.getAttribute('data-nutrition-item-field') ?? '')
  if (!withdrawn) return draft
  const itemId = target.closest('[data-nutrition-item-id]')?.getAttribute('data-nutrition-item-id')
  return changeItems(withdrawOfMenu(draft, withdrawn), item =>
    item.id === itemId ? withdrawOfItem(item, withdrawn) : item,
  )
}

/** A dish of the catalog was confirmed by whoever verified its recipe. */
function withdrawOfItem(
  item: NutritionCoachDraftItem,
  withdrawn: readonly Confirmation[],
): NutritionCoachDraftItem {
  if (item.catalogRecipeVersionId) return item
  return {
    ...item,
    allergensConfirmed: item.allergensConfirmed && !withdrawn.includes('allergens'),
    recipeConfirmed: item.recipeConfirmed && !withdrawn.includes('recipes'),
  }
}

/** What was not withdrawn stands there already. One look at all boxes: a large menu has hundreds. */
export function showNutritionConfirmations(form: HTMLElement, draft: NutritionCoachDraft): void {
  const ofMenu: Record<string, boolean> = {
    allergens: draft.allergensConfirmed,
    recipes: draft.recipesConfirmed,
    restrictions: draft.restrictionsConfirmed,
  }
  for (const box of form.querySelectorAll<HTMLInputElement>('[data-nutrition-confirmation]')) {
    box.checked = ofMenu[box.dataset.nutritionConfirmation ?? ''] ?? false
  }
  const items = new Map(draft.meals.flatMap(meal => meal.items).map(item => [item.id, item]))
  for (const box of form.querySelectorAll<HTMLInputElement>('[data-nutrition-item-field$="Confirmed"]')) {
    const item = items.get(
      box.closest<HTMLElement>('[data-nutrition-item-id]')?.dataset.nutritionItemId ?? '',
    )
    const isRecipe = box.dataset.nutritionItemField === 'recipeConfirmed'
    if (!item) continue
    box.checked = isRecipe ? item.recipeConfirmed : item.allergensConfirmed
    // That of a dish from the catalog is locked for as long as it is ticked.
    if (!box.checked) box.disabled = false
  }
}
