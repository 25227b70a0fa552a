/*
 * Builds a complete order version from fixed values, so that a caller names only the fields that
 * matter to it.
 */
import type { NutritionOrderVersion } from '../src/types/nutrition'

/** Creates an order version with one dish. The coach has confirmed everything. */
export function createOrderVersion(change: Partial<NutritionOrderVersion> = {}): NutritionOrderVersion {
  const dish = {
    id: 'dish',
    name: 'Гречка',
    portionGrams: 150.5,
    allergens: ['орехи', 'мёд'],
    allergensConfirmed: true,
    recipeConfirmed: true,
    recipeReference: 'Сборник',
    recipeVersion: '2',
    note: null,
  }
  // `change` is spread last and replaces whole top-level fields: `{ version: 3 }` keeps the rest,
  // but a new `confirmations` object must be complete, because nothing nested is merged.
  return {
    id: 'version',
    version: 2,
    status: 'draft',
    confirmations: {
      restrictionsConfirmed: true,
      recipesConfirmed: true,
      allergensConfirmed: true,
      confirmedByCoachUserId: 'coach',
      confirmedAt: '2026-03-11T08:00:00.000Z',
    },
    menu: {
      meals: [{ id: 'meal', kind: 'lunch', label: 'Обед', serviceTime: '13:00', note: null, items: [dish] }],
    },
    kitchenRestrictionCodes: ['gluten_free'],
    restrictionNotes: ['Соус отдельно', 'Без спешки'],
    ...change,
  }
}
