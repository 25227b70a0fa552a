import type { NutritionCanteenOrderView, NutritionMenuItem } from '../../../types/nutrition'
import { compareNames } from '../../compare-text'
import { remember } from '../../remember'
import { hasUnsupportedNutritionKitchenRestriction } from '../formats'
import { normalizeLocalComparableText } from '../shapes'

/** What a kitchen cooks in one batch. */
export interface NutritionPreparationLine
  extends Pick<
    NutritionMenuItem,
    'name' | 'recipeReference' | 'recipeVersion' | 'allergens' | 'portionGrams'
  > {
  kitchenRestrictionCodes: string[]
}

/**
 * Adds up the dishes that are still to be served from the menus in force. Only the same dish by the same recipe for the
 * same restrictions makes one batch: many dishes share the name of their source.
 */
export function getNutritionPreparation(
  orders: readonly NutritionCanteenOrderView[],
): NutritionPreparationLine[] {
  const batches = new Map<string, NutritionPreparationLine>()
  for (const { key, line } of orders.flatMap(getBatches)) {
    const portionGrams = (batches.get(key)?.portionGrams ?? 0) + line.portionGrams
    batches.set(key, { ...line, portionGrams })
  }
  return [...batches.values()].sort((left, right) => compareNames(left.name, right.name))
}

/** The dishes of one order, each with the name of its batch. */
const getBatches = remember((order: NutritionCanteenOrderView) => {
  if (!isCooked(order)) return []
  const kitchenRestrictionCodes = [...order.kitchenRestrictionCodes].sort()
  const waiting = order.meals.filter(({ progress }) => progress.issueStatus !== 'issued')
  return waiting
    .flatMap(({ items }) => items)
    .map(({ name, portionGrams, recipeReference, recipeVersion, ...item }) => {
      const allergens = item.allergens.map(text => text.trim()).sort(compareNames)
      const texts = [name, recipeReference, recipeVersion, ...allergens].map(normalizeLocalComparableText)
      return {
        key: JSON.stringify([order.canteenId, texts, kitchenRestrictionCodes]),
        line: { name, recipeReference, recipeVersion, allergens, kitchenRestrictionCodes, portionGrams },
      }
    })
})

function isCooked({ isPublished, kitchenRestrictionCodes, status }: NutritionCanteenOrderView): boolean {
  return (
    isPublished &&
    status === 'accepted' &&
    !hasUnsupportedNutritionKitchenRestriction(kitchenRestrictionCodes)
  )
}
