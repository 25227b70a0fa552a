/*
 * Checks who may see the menus written for an athlete who eats at home, in the day view and in the
 * week view. The team already contains the plans of `vera`, so nothing is created here.
 */
import { expect, it } from 'vitest'
import type { PersonalNutritionPlan } from '../../../src/lib/nutrition/day/personal-plan'
import { TeamAtTable } from '../../../tests/team-at-table'

it('shows a personal plan to its athlete and to coaches, but not to other athletes or the canteen', async () => {
  const team = new TeamAtTable()
  const fetchPlanId = async (login: string) => {
    const { nutrition } = (await team.ask(login, 'day?date=2026-03-11')).body
    // Searches the whole JSON text, so the plan ID is found wherever it appears in the orders.
    return JSON.stringify(nutrition.orders).match(/"(athlete-plan:vera-[\d-]+)"/)?.[1] ?? null
  }
  const id = 'athlete-plan:vera-2026-03-11'
  expect(await Promise.all(['vera', 'trener', 'artyom', 'stolovaya'].map(fetchPlanId))).toEqual([
    id,
    id,
    null,
    null,
  ])
})

it('lists the personal plans of a week, and refuses the week to other athletes', async () => {
  const team = new TeamAtTable()
  const path = 'athlete-plan/week?startDate=2026-03-11'
  const { nutritionPlanWeek } = (await team.ask('vera', path)).body
  expect(nutritionPlanWeek).toMatchObject({
    athleteId: 'athlete-vera',
    startDate: '2026-03-11',
    role: 'athlete',
  })
  const mealCounts = nutritionPlanWeek.days.map(({ plan }: { plan: PersonalNutritionPlan | null }) =>
    plan?.archivedAt ? 'withdrawn' : (plan?.published?.menu.meals.length ?? null),
  )
  // One entry for each day from 11 to 17 March. The third plan is archived, and null stands for a
  // day without a published menu.
  expect(mealCounts).toEqual([4, 4, 'withdrawn', null, null, null, null])
  expect((await team.ask('artyom', `${path}&athleteId=athlete-vera`)).status).toBe(403)
})
