import type { NutritionMeal, NutritionMenuItem, NutritionOrderVersion } from '../../../types/nutrition'
import { remember } from '../../remember'
import { isNutritionPortion, isNutritionServiceTime } from '../draft-text'
import { hasNutritionRestrictionConflict } from '../safety/restriction-conflicts'
import { containsUnsafeNutritionText } from '../safety/unsafe-text'
import { isNutritionRestrictionList } from '../vocabulary'
import { readNutritionOrderVersion } from './order-version'

/** Whether the kitchen may get a saved version: everything is confirmed, filled in and free of conflicts. */
export const isNutritionVersionReadyToSend = remember((version: NutritionOrderVersion): boolean => {
  const { status, confirmations, menu, kitchenRestrictionCodes: codes } = readNutritionOrderVersion(version)
  return (
    status === 'draft' &&
    Object.values(confirmations).every(Boolean) &&
    menu.meals.length > 0 &&
    isNutritionRestrictionList(codes) &&
    menu.meals.every(meal => isMealReady(meal, codes)) &&
    !containsUnsafeNutritionText([version.menu, version.restrictionNotes])
  )
})

/** Each has boxes of its own, which those of the whole menu do not tick. */
export function countUnconfirmedDishes(version: NutritionOrderVersion): number {
  const dishes = readNutritionOrderVersion(version).menu.meals.flatMap(({ items }) => items)
  return dishes.filter(dish => !isDishConfirmed(dish)).length
}

function isDishConfirmed({ allergensConfirmed, recipeConfirmed }: NutritionMenuItem): boolean {
  return recipeConfirmed && allergensConfirmed
}

function isMealReady({ items, label, serviceTime }: NutritionMeal, codes: readonly string[]): boolean {
  return (
    label.trim() !== '' &&
    isNutritionServiceTime(serviceTime) &&
    !hasNutritionRestrictionConflict(codes, label) &&
    items.length > 0 &&
    items.every(item => isItemReady(item, codes))
  )
}

function isItemReady(item: NutritionMenuItem, codes: readonly string[]): boolean {
  return (
    [item.name, item.recipeReference, item.recipeVersion].every(text => text.trim() !== '') &&
    isNutritionPortion(item.portionGrams) &&
    isDishConfirmed(item) &&
    !hasNutritionRestrictionConflict(codes, item.name, item.allergens)
  )
}
