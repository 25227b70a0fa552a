import type { NutritionCanteenOrderView, NutritionMenuItem } from '../../types/nutrition'
import { hasUnsupportedNutritionKitchenRestriction } from './formats'
import { normalizeLocalComparableText } from './shapes'

/** What a kitchen cooks in one batch. */
export interface NutritionPreparationLine
  extends Pick<
    NutritionMenuItem,
    'name' | 'recipeReference' | 'recipeVersion' | 'allergens' | 'portionGrams'
  > {
  kitchenRestrictionCodes: string[]
}

const russianOrder = new Intl.Collator('ru')

/**
 * Adds up the dishes that are still to be served from the menus in force. Only the same dish by the same recipe for the
 * same restrictions makes one batch: many dishes share the name of their source.
 */
export function getNutritionPreparation(
  orders: readonly NutritionCanteenOrderView[],
): NutritionPreparationLine[] {
  const lines = new Map<string, NutritionPreparationLine>()
  for (const order of orders.filter(isCooked)) {
    const kitchenRestrictionCodes = [...order.kitchenRestrictionCodes].sort()
    const waiting = order.meals.filter(({ progress }) => progress.issueStatus !== 'issued')
    for (const item of waiting.flatMap(({ items }) => items)) {
      const { name, portionGrams, recipeReference, recipeVersion } = item
      const allergens = item.allergens.map(text => text.trim()).sort(russianOrder.compare)
      const texts = [name, recipeReference, recipeVersion].map(normalizeLocalComparableText)
      const key = JSON.stringify([
        order.canteenId,
        texts,
        allergens.map(normalizeLocalComparableText),
        kitchenRestrictionCodes,
      ])
      const grams = (lines.get(key)?.portionGrams ?? 0) + portionGrams
      lines.set(key, {
        name,
        recipeReference,
        recipeVersion,
        allergens,
        kitchenRestrictionCodes,
        portionGrams: grams,
      })
    }
  }
  return [...lines.values()].sort((left, right) => russianOrder.compare(left.name, right.name))
}

function isCooked({ isPublished, kitchenRestrictionCodes, status }: NutritionCanteenOrderView): boolean {
  return (
    isPublished &&
    status === 'accepted' &&
    !hasUnsupportedNutritionKitchenRestriction(kitchenRestrictionCodes)
  )
}
