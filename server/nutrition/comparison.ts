/*
 * Adds up the nutrients of menus so that they can be set against a daily target. Each planned dish
 * becomes one source, with either the nutrients of its portion or nulls. A second list of sources
 * follows what was eaten, and `sumNutrients` reduces both lists to totals that say how much is
 * unknown.
 */
import { calculateNutritionPortion, NUTRITION_RECIPE_NUTRIENT_KEYS } from '../../src/lib/nutrition/nutrients'
import type {
  NutritionAggregate,
  NutritionDailyComparison,
  NutritionDailyTargetVersion,
  NutritionMenuItem,
} from '../../src/types/nutrition'
import type { NutritionRecipeNutrients } from '../../src/types/nutrition-recipe'
import type { Records, ServerOrder } from '../records'
import { findMealProgress, findVersion } from './order'

/**
 * Null means unknown, not zero. Such a dish still counts as a source, so it keeps a total from
 * looking exact.
 */
const UNKNOWN_NUTRIENTS: NutritionRecipeNutrients = {
  energyKcal: null,
  proteinG: null,
  carbohydrateG: null,
  fatG: null,
  fiberG: null,
  sodiumMg: null,
}
const ZERO_NUTRIENTS: NutritionRecipeNutrients = {
  energyKcal: 0,
  proteinG: 0,
  carbohydrateG: 0,
  fatG: 0,
  fiberG: 0,
  sodiumMg: 0,
}

/**
 * Compares the target with the nutrients of the menus that were written for it, as planned and as eaten. Uses
 * active menus only, and returns null if there are none. Nutrients are unknown for a dish without a catalog
 * recipe and for a meal that was eaten in part.
 */
export function compareWithTarget(
  records: Records,
  orders: readonly ServerOrder[],
  target: NutritionDailyTargetVersion,
): NutritionDailyComparison | null {
  // A menu refers to one version of a target. Menus written for another version don't count here.
  const menus = orders.flatMap(order => {
    const version = findVersion(order, order.publishedVersion)
    return version?.dailyTargetVersionId === target.id ? [{ order, meals: version.menu.meals }] : []
  })
  if (menus.length === 0) return null

  const planned: NutritionRecipeNutrients[] = []
  const actual: NutritionRecipeNutrients[] = []
  for (const { order, meals } of menus) {
    for (const meal of meals) {
      const dishes = meal.items.map(dish => getNutrients(records, dish))
      // A meal without a recorded intake is left out of `actual` but stays in `planned`. A meal
      // with the intake `none` adds zeros, which are known values.
      const intake = findMealProgress(records, order, meal.id)?.intakeStatus
      planned.push(...dishes)
      if (intake === 'full') actual.push(...dishes)
      else if (intake)
        actual.push(...dishes.map(() => (intake === 'none' ? ZERO_NUTRIENTS : UNKNOWN_NUTRIENTS)))
    }
  }
  return { target: target.values, planned: sumNutrients(planned), actual: sumNutrients(actual) }
}

function getNutrients(
  records: Records,
  { catalogRecipeVersionId: id, portionGrams }: NutritionMenuItem,
): NutritionRecipeNutrients {
  const recipe = id ? records.find('nutrition-recipe-version', id) : null
  return recipe
    ? calculateNutritionPortion(recipe.nutrientsPer100g, portionGrams).nutrients
    : UNKNOWN_NUTRIENTS
}

function sumNutrients(sources: readonly NutritionRecipeNutrients[]): NutritionAggregate {
  const nutrients: NutritionAggregate['nutrients'] = {}
  let knownValueCount = 0
  for (const key of NUTRITION_RECIPE_NUTRIENT_KEYS) {
    const values = sources.map(source => source[key]).filter(value => value !== null)
    // Adds whole thousandths to avoid floating-point residue: 0.1 and 0.2 become 100 + 200, and
    // the result is 0.3.
    const sum = values.reduce((total, value) => total + Math.round(value * 1000), 0) / 1000
    const unknownSourceCount = sources.length - values.length
    // For the values 100 and null, `exactValue` is null, `knownSubtotal` is 100 and
    // `unknownSourceCount` is 1.
    nutrients[key] = {
      exactValue: unknownSourceCount === 0 ? sum : null,
      knownSubtotal: sum,
      unknownSourceCount,
    }
    knownValueCount += values.length
  }
  const isComplete = knownValueCount === sources.length * NUTRITION_RECIPE_NUTRIENT_KEYS.length
  // Zero known values must be tested first: without sources, `isComplete` is true because both
  // counts are 0.
  const completeness = knownValueCount === 0 ? 'unavailable' : isComplete ? 'complete' : 'partial'
  return { sourceCount: sources.length, completeness, nutrients }
}
