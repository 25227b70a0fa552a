/*
 * Fills the nutrition screen with a coach's draft that is large enough to make rendering slow. The
 * preparation runs once, on the first call of the returned function, and later calls only render.
 * It takes a default draft, repeats its first meal, and puts the result into the state with a day,
 * a facility and a recipe catalog that share the same date and ids.
 */
import { todayValue } from '../../src/lib/dates'
import {
  createDefaultNutritionCoachDraft,
  createEmptyNutritionCoachItem,
} from '../../src/lib/nutrition/order/order-draft'
import type { NutritionCoachDay } from '../../src/types/nutrition'
import { createRecipeCatalog, createRecipeVersion } from '../recipes'
import { createAppRenderer } from './shell'

const MEAL_COUNT = 12
const DISHES_PER_MEAL = 10
const RECIPE_COUNT = 30

/**
 * Returns a function that renders the largest menu that a coach can edit, with 30 recipes of the canteen to
 * select from.
 */
export function createMenuRenderer(): (root: HTMLElement) => void {
  return createAppRenderer('nutrition', app => {
    const date = todayValue()
    const draft = createDefaultNutritionCoachDraft(`new:anna:${date}`, 'anna', 'kitchen', date)
    const [breakfast] = draft.meals
    // Without a first meal there is nothing to copy, and the state stays as the shell created it.
    if (!breakfast) return
    const dish = {
      name: 'Гречка с говядиной',
      portionGrams: '320',
      recipeReference: 'Сборник',
      recipeVersion: '3',
    }
    // Both indexes go into the id of a dish, such as `item-3-7`, so that no two of the 120 dishes
    // share one.
    const meals = Array.from({ length: MEAL_COUNT }, (_, meal) => ({
      ...breakfast,
      id: `meal-${meal}`,
      items: Array.from({ length: DISHES_PER_MEAL }, (_, item) => ({
        ...createEmptyNutritionCoachItem(`item-${meal}-${item}`),
        ...dish,
      })),
    }))
    const nutrition: NutritionCoachDay = {
      role: 'coach',
      date,
      facilities: [{ id: 'kitchen', name: 'Олимп' }],
      dailyTargets: [],
      orders: [],
    }
    const versions = Array.from({ length: RECIPE_COUNT }, (_, id) =>
      createRecipeVersion({ id: `recipe-${id}` }),
    )
    const catalog = createRecipeCatalog(...versions)
    const savedAt = new Date().toISOString()
    // The key `kitchen` must match the facility and the canteen of the draft.
    app.nutrition.changeUi({ catalogs: new Map([['kitchen', { catalog, savedAt, source: 'network' }]]) })
    app.setQuietly({
      data: { ...app.state.data, athletes: [{ athleteId: 'anna', fullName: 'Анна Ким' }], nutrition },
      nutritionDrafts: { [draft.key]: { ...draft, kitchenRestrictionCodes: ['fish_free'], meals } },
      selectedAthleteId: 'anna',
    })
  })
}
