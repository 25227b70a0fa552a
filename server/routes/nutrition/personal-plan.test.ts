import { expect, it } from 'vitest'
import type { PersonalNutritionPlan } from '../../../src/lib/nutrition/day/personal-plan'
import { TeamAtTable } from '../../../tests/team-at-table'

it('shows a personal plan to its athlete and the coaches among the orders, and never to a kitchen', async () => {
  const team = new TeamAtTable()
  const readPlans = async (login: string) => {
    const { nutrition } = (await team.ask(login, 'day?date=2026-03-11')).body
    return JSON.stringify(nutrition.orders).match(/"athlete-plan:vera-[\d-]+"/g)?.[0] ?? null
  }
  const id = '"athlete-plan:vera-2026-03-11"'
  expect(await Promise.all(['vera', 'trener', 'artyom', 'stolovaya'].map(readPlans))).toEqual([
    id,
    id,
    null,
    null,
  ])

  const week = 'athlete-plan/week?startDate=2026-03-11'
  const { nutritionPlanWeek } = (await team.ask('vera', week)).body
  expect(nutritionPlanWeek).toMatchObject({
    athleteId: 'athlete-vera',
    startDate: '2026-03-11',
    role: 'athlete',
  })
  const states = nutritionPlanWeek.days.map(({ plan }: { plan: PersonalNutritionPlan | null }) =>
    plan?.archivedAt ? 'withdrawn' : (plan?.published?.menu.meals.length ?? null),
  )
  expect(states).toEqual([4, 4, 'withdrawn', null, null, null, null])
  expect((await team.ask('artyom', `${week}&athleteId=athlete-vera`)).status).toBe(403)
})
