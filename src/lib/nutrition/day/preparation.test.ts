/*
 * Checks which dishes are added up into one batch and which are left out. Each case prepares an
 * unchanged order of rice together with one variant, then compares the resulting lines as name and
 * total weight. Two lines of 200 mean separate batches, while a single one means that the variant
 * was left out.
 */
import { expect, it } from 'vitest'
import type { NutritionCanteenOrderView, NutritionMenuItem } from '../../../types/nutrition'
import { getNutritionPreparation } from './preparation'

const RICE: NutritionMenuItem = {
  id: 'rice',
  name: 'Рис',
  portionGrams: 200,
  allergens: ['Соя', 'молоко'],
  allergensConfirmed: true,
  recipeConfirmed: true,
  recipeReference: 'Импорт таблицы — требуется сверка',
  recipeVersion: 'preliminary',
  note: null,
}

/**
 * `dish` changes the only menu item, while `changes` replaces whole fields of the order. Each call
 * builds a new order object, so a result memoized for one order isn't reused for another.
 */
function orderOf(dish: Partial<NutritionMenuItem>, changes: object = {}, issueStatus = 'pending') {
  const meal = { id: 'lunch', kind: 'lunch', label: '', serviceTime: '13:00', note: null } as const
  const order: NutritionCanteenOrderView = {
    orderId: 'o',
    versionId: 'v',
    version: 1,
    status: 'accepted',
    canteenId: 'kitchen',
    serviceDate: '2026-03-11',
    isPublished: true,
    pendingUpdateVersion: null,
    athleteServiceCode: 'К-17',
    kitchenRestrictionCodes: ['soy_free', 'egg_free'],
    meals: [{ ...meal, items: [{ ...RICE, ...dish }], progress: { issueStatus } }],
  }
  return { ...order, ...changes }
}

/**
 * The unchanged order comes first. When a variant joins its batch, the line keeps the spelling of
 * the later order, and the portions add up: 200 + 150.5 gives " РИС 350.5".
 */
const prepare = (...orders: NutritionCanteenOrderView[]) =>
  getNutritionPreparation([orderOf({}), ...orders]).map(line => `${line.name} ${line.portionGrams}`)

// Expected lines are sorted by name, so "Компот" comes before "Рис" although its order is second.
it.each<[string, NutritionCanteenOrderView, string[]]>([
  [
    'cooks rice in one batch if only the spelling is different',
    orderOf(
      { name: ' РИС', allergens: ['Молоко ', 'соя'], recipeVersion: 'Preliminary ', portionGrams: 150.5 },
      { kitchenRestrictionCodes: ['egg_free', 'soy_free'] },
    ),
    [' РИС 350.5'],
  ],
  [
    'cooks another dish separately, although it has the same recipe reference',
    orderOf({ name: 'Компот', portionGrams: 250 }),
    ['Компот 250', 'Рис 200'],
  ],
  ['cooks rice with other allergens separately', orderOf({ allergens: ['молоко'] }), ['Рис 200', 'Рис 200']],
  [
    'cooks rice separately for an athlete with other restrictions',
    orderOf({}, { kitchenRestrictionCodes: [] }),
    ['Рис 200', 'Рис 200'],
  ],
  ['cooks rice separately for another canteen', orderOf({}, { canteenId: 'other' }), ['Рис 200', 'Рис 200']],
  ['leaves out rice that was issued', orderOf({}, {}, 'issued'), ['Рис 200']],
  [
    'leaves out rice from a menu that the canteen has not accepted',
    orderOf({}, { isPublished: false, status: 'sent' }),
    ['Рис 200'],
  ],
  [
    'leaves out rice from an order with an unknown restriction',
    orderOf({}, { kitchenRestrictionCodes: ['keto'] }),
    ['Рис 200'],
  ],
])('%s', (_case, order, lines) => {
  expect(prepare(order)).toEqual(lines)
})
