/*
 * Renders seven consecutive days of draft orders, each with four meals of three dishes. The state
 * is filled on the first render: first the athlete and the selection, then the section, then the
 * response for the week and its workspace. The response and the workspace both take their athlete,
 * canteen and start date from one constant, so that they describe the same week.
 */
import { addDays, todayValue } from '../../src/lib/dates'
import { createNutritionWeekWorkspace } from '../../src/lib/nutrition/week/week-workspace'
import type { NutritionMeal, NutritionOrder } from '../../src/types/nutrition'
import { createAppRenderer } from './shell'

const TODAY = todayValue()
const IDENTITY = { athleteId: 'anna', canteenId: 'kitchen', startDate: TODAY }

/** Renders a coach's week of menus. Each day has a menu with twelve dishes. */
export const renderNutritionWeek = createAppRenderer('nutrition', app => {
  // The offsets run from 0 to 6, so the first day is today, which is also the `startDate` of the
  // week.
  const days = Array.from({ length: 7 }, (_, offset) => addDays(TODAY, offset))
  app.setQuietly({
    data: { ...app.state.data, athletes: [{ athleteId: 'anna', fullName: 'Анна Ким' }] },
    selectedAthleteId: 'anna',
  })
  app.nutrition.changeUi({ section: 'week' })
  app.nutrition.week.changeWeek({
    response: {
      ...IDENTITY,
      facilities: [{ id: 'kitchen', name: 'Столовая базы «Олимп»' }],
      days: days.map(date => ({ date, order: { order: createOrder(date) } })),
    },
    workspace: createNutritionWeekWorkspace(IDENTITY),
  })
})

function createOrder(serviceDate: string): NutritionOrder {
  const confirmations = {
    restrictionsConfirmed: true,
    recipesConfirmed: true,
    allergensConfirmed: true,
    confirmedByCoachUserId: 'coach',
    confirmedAt: '2026-03-11T08:00:00Z',
  }
  // The order has one version, a draft: `currentVersion` refers to it, and `publishedVersion` is
  // null.
  return {
    id: `order-${serviceDate}`,
    athleteId: 'anna',
    canteenId: 'kitchen',
    serviceDate,
    currentVersion: 1,
    publishedVersion: null,
    versions: [
      {
        id: `order-${serviceDate}-v1`,
        version: 1,
        status: 'draft',
        confirmations,
        menu: { meals: ['08:30', '13:30', '16:00', '19:00'].map(createMeal) },
        kitchenRestrictionCodes: ['lactose_free'],
        restrictionNotes: ['Соус подавать отдельно'],
      },
    ],
  }
}

function createMeal(serviceTime: string): NutritionMeal {
  // The ids are built from the time and the position: `dish-08:30-0` becomes `dish-08-30-0`.
  // Replacing the first colon is enough, because a time has only one. The same ids occur again on
  // each day.
  const items = ['Гречка с говядиной', 'Салат из огурцов', 'Компот из сухофруктов'].map((name, index) => ({
    id: `dish-${serviceTime}-${index}`.replace(':', '-'),
    name,
    portionGrams: 250,
    allergens: ['глютен'],
    allergensConfirmed: true,
    recipeConfirmed: true,
    recipeReference: 'Сборник рецептур базы',
    recipeVersion: '2',
    note: null,
  }))
  const id = `meal-${serviceTime}`.replace(':', '-')
  return { id, kind: 'custom', label: 'Приём пищи', serviceTime, note: null, items }
}
