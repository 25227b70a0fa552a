import { expect, it } from 'vitest'
import { getNutritionRestrictionWarnings } from '../../src/lib/nutrition/restriction-warnings'
import { openDatabase } from '../database'
import { Server } from '../server'
import { createNutrition } from './nutrition'

it('the demo kitchen cooks for each athlete only what the restrictions allow', () => {
  const server = new Server(
    openDatabase(),
    () => new Date('2026-03-11T12:00:00'),
    () => {},
  )
  createNutrition(server)
  const menus = server.records.list('nutrition-order').flatMap(order => order.versions)
  const warnings = menus.flatMap(({ kitchenRestrictionCodes, menu }) =>
    menu.meals
      .flatMap(meal => meal.items)
      .flatMap(dish => getNutritionRestrictionWarnings(kitchenRestrictionCodes, dish.name, dish.allergens)),
  )
  expect(menus.flatMap(menu => menu.kitchenRestrictionCodes)).toContain('fish_free')
  expect([...new Set(warnings)]).toEqual([])
})
