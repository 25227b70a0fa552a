/*
 * Checks the test harness itself: the session it restores for a role, and its clock across a
 * restart.
 */
import { expect, test } from 'vitest'
import { startApp } from './harness'

test.for(['coach', 'athlete', 'canteen'] as const)(
  'shows the name and the tabs of a signed-in %s',
  async role => {
    const app = await startApp({ as: role, phone: 'android' })

    expect(app.has('.bottom-nav')).toBe(true)
    expect(app.server.seen('GET /auth/me')[0]?.headers.get('Authorization')).toMatch(/^Bearer ./)
    expect(app.text()).toContain(app.user?.fullName)
  },
)

test('does not set the clock back when the application is closed and opened again', async () => {
  const app = await startApp({ as: 'athlete' })
  await app.wait(60_000)
  const before = Date.now()
  await app.close()
  await app.open()
  // Opening moves the clock on a little, so the time may be later, but never earlier.
  expect(Date.now()).toBeGreaterThanOrEqual(before)
})
