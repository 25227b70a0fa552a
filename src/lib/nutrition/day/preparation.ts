import type { NutritionCanteenOrderView, NutritionMenuItem } from '../../../types/nutrition'
import { compareNames } from '../../compare-text'
import { memoize } from '../../memoize'
import { hasUnsupportedNutritionKitchenRestriction } from '../formats'
import { normalizeLocalComparableText } from '../type-guards'

/** A dish that the canteen cooks in one batch, with the total weight of its portions. */
export interface NutritionPreparationLine
  extends Pick<
    NutritionMenuItem,
    'name' | 'recipeReference' | 'recipeVersion' | 'allergens' | 'portionGrams'
  > {
  kitchenRestrictionCodes: string[]
}

/**
 * Returns what the canteen still has to cook: the dishes of accepted menus whose meals have not been issued.
 * Adds up the portions of a dish only if its name, recipe and allergens and the restrictions of the athletes
 * are the same.
 */
export function getNutritionPreparation(
  orders: readonly NutritionCanteenOrderView[],
): NutritionPreparationLine[] {
  const batches = new Map<string, NutritionPreparationLine>()
  for (const { key, line } of orders.flatMap(listDishesToCook)) {
    const portionGrams = (batches.get(key)?.portionGrams ?? 0) + line.portionGrams
    batches.set(key, { ...line, portionGrams })
  }
  return [...batches.values()].sort((left, right) => compareNames(left.name, right.name))
}

/** Returns the dishes of one order, each with the key of its batch. */
const listDishesToCook = memoize((order: NutritionCanteenOrderView) => {
  if (!hasDishesToCook(order)) return []
  const kitchenRestrictionCodes = [...order.kitchenRestrictionCodes].sort()
  const mealsToIssue = order.meals.filter(({ progress }) => progress.issueStatus !== 'issued')
  return mealsToIssue
    .flatMap(({ items }) => items)
    .map(({ name, portionGrams, recipeReference, recipeVersion, ...item }) => {
      const allergens = item.allergens.map(text => text.trim()).sort(compareNames)
      // The key contains the name of the dish, because many dishes have the same recipe reference, for
      // example all imported ones.
      const texts = [name, recipeReference, recipeVersion, ...allergens].map(normalizeLocalComparableText)
      return {
        key: JSON.stringify([order.canteenId, texts, kitchenRestrictionCodes]),
        line: { name, recipeReference, recipeVersion, allergens, kitchenRestrictionCodes, portionGrams },
      }
    })
})

function hasDishesToCook({
  isPublished,
  kitchenRestrictionCodes,
  status,
}: NutritionCanteenOrderView): boolean {
  return (
    isPublished &&
    status === 'accepted' &&
    !hasUnsupportedNutritionKitchenRestriction(kitchenRestrictionCodes)
  )
}
