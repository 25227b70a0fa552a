/*
 * Starts two separate servers with fixed clocks and compares how many plans a signed-in coach
 * receives from each.
 */
import { expect, it } from 'vitest'
import { createServerApp } from '../app'

it('creates the same number of future plans for each new demo team, whatever the date is', async () => {
  const countFuturePlans = async (now: string) => {
    const other = createServerApp({ now: () => new Date(now) })
    const user = other.signIns.find(({ role }) => role === 'coach')?.user
    // Without a coach, the token would be undefined.
    const headers = { Authorization: `Bearer ${user && other.openSession(user)}` }
    const url = 'http://localhost:8787/api/v1/plans/assigned'
    const { assignedPlans } = await (await other.fetch(new Request(url, { headers }))).json()
    return assignedPlans.length
  }
  const inMay = await countFuturePlans('2026-05-01T09:00:00')
  // Equal counts alone would also pass if both teams had no plans.
  expect(inMay).toBeGreaterThan(100)
  expect(await countFuturePlans('2026-03-11T09:00:00')).toBe(inMay)
})
