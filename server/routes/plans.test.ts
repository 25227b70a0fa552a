/*
 * Checks through the demo API how assigned plans are listed and removed. Both tests share one API
 * instance; the first only reads, while the second edits and removes plans. Expected results
 * depend on the demo data and on which side of `TODAY` a plan falls.
 */
import { expect, it } from 'vitest'
import type { AssignedSession } from '../../src/types/training'
import { createDemoApi } from '../../tests/demo-api'

const TODAY = '2026-03-11'
const ARTYOM = 'athlete-artyom'
const { request } = createDemoApi()

it('lists the plan of today as active, and past plans as completed', async () => {
  const { body } = await request(`GET /plans/assigned?scope=active&athleteId=${ARTYOM}`, { as: 'artyom' })
  const days = body.assignedPlans.map((plan: { day: { dayDate: string } }) => plan.day.dayDate).sort()
  expect(days[0]).toBe(TODAY)

  // Two pages of 40 are joined. If the number of different ids equals `totalCount`, no plan was
  // repeated or skipped between the pages.
  const pages = await Promise.all(
    [0, 40].map(offset =>
      request(`GET /plans/assigned?scope=history&limit=40&offset=${offset}`, { as: 'artyom' }),
    ),
  )
  const { totalCount } = pages[0]?.body.pageInfo ?? {}
  const plans = pages.flatMap(page => page.body.assignedPlans)
  expect(new Set(plans.map(plan => plan.id)).size).toBe(totalCount)
  expect(plans.every(plan => plan.status === 'completed' && plan.day.dayDate < TODAY)).toBe(true)
})

it('deletes a future plan with its changes, and archives a plan of today', async () => {
  const remove = (day: string) => request(`DELETE /plans/assigned/plan-kirill-${day}`, { as: 'trener' })
  const fetchChanges = async () =>
    (await request('GET /plans/assigned-changes', { as: 'kirill' })).body.changes
  const [futurePlan] = (await request('GET /plans/assigned?scope=all&entryDate=2026-03-12', { as: 'kirill' }))
    .body.assignedPlans
  const [exercise] = futurePlan.day.sessions.flatMap((session: AssignedSession) =>
    session.blocks.flatMap(block => block.exercises ?? []),
  )
  const path = `PATCH /plans/assigned/${futurePlan.id}/exercises/${exercise.id}`
  // The list is compared with this starting state, so the test doesn't depend on how many changes
  // the demo data holds.
  const before = await fetchChanges()
  await request(path, { as: 'trener', body: { ...exercise, targetSets: 9 } })
  expect(await fetchChanges()).toHaveLength(before.length + 1)

  expect((await remove('2026-03-12')).body).toEqual({ historyPreserved: false })
  // Deleting the plan also removed the change made above, which the athlete hadn't acknowledged.
  expect(await fetchChanges()).toEqual(before)
  // A deleted plan is gone and gives a 404, while an archived one is still found and gives the 409
  // below.
  expect((await remove('2026-03-12')).status).toBe(404)
  expect((await remove(TODAY)).body).toEqual({ historyPreserved: true })
  expect(await remove(TODAY)).toMatchObject({
    status: 409,
    body: { message: 'План уже убран из расписания. Обновите данные.' },
  })
})
