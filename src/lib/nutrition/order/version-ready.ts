import type { NutritionMeal, NutritionMenuItem, NutritionOrderVersion } from '../../../types/nutrition'
import { memoize } from '../../memoize'
import { isNutritionServiceTime, isValidPortionGrams } from '../draft-text'
import { hasNutritionRestrictionConflict } from '../safety/restriction-conflicts'
import { containsUnsafeNutritionText } from '../safety/unsafe-text'
import { isNutritionRestrictionList } from '../vocabulary'
import { readNutritionOrderVersion } from './order-version'

/**
 * True if a saved version can be sent to the canteen: it is complete and confirmed, and contains no forbidden
 * ingredient or unsafe text.
 */
export const isNutritionVersionReadyToSend = memoize((version: NutritionOrderVersion): boolean => {
  const { status, confirmations, menu, kitchenRestrictionCodes: codes } = readNutritionOrderVersion(version)
  return (
    status === 'draft' &&
    Object.values(confirmations).every(Boolean) &&
    menu.meals.length > 0 &&
    isNutritionRestrictionList(codes) &&
    menu.meals.every(meal => isMealComplete(meal, codes)) &&
    !containsUnsafeNutritionText([version.menu, version.restrictionNotes])
  )
})

/**
 * Counts the dishes that the coach has not confirmed. The confirmations of the whole menu don't include them.
 */
export function countUnconfirmedDishes(version: NutritionOrderVersion): number {
  const dishes = readNutritionOrderVersion(version).menu.meals.flatMap(({ items }) => items)
  return dishes.filter(dish => !isDishConfirmed(dish)).length
}

function isDishConfirmed({ allergensConfirmed, recipeConfirmed }: NutritionMenuItem): boolean {
  return recipeConfirmed && allergensConfirmed
}

function isMealComplete({ items, label, serviceTime }: NutritionMeal, codes: readonly string[]): boolean {
  return (
    label.trim() !== '' &&
    isNutritionServiceTime(serviceTime) &&
    !hasNutritionRestrictionConflict(codes, label) &&
    items.length > 0 &&
    items.every(item => isItemComplete(item, codes))
  )
}

function isItemComplete(item: NutritionMenuItem, codes: readonly string[]): boolean {
  return (
    [item.name, item.recipeReference, item.recipeVersion].every(text => text.trim() !== '') &&
    isValidPortionGrams(item.portionGrams) &&
    isDishConfirmed(item) &&
    !hasNutritionRestrictionConflict(codes, item.name, item.allergens)
  )
}
