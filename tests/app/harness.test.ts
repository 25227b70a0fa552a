import { expect, test } from 'vitest'
import { startApp } from './harness'

test.for(['coach', 'athlete', 'canteen'] as const)('opens for a signed-in %s', async role => {
  const app = await startApp({ as: role, phone: 'android' })

  expect(app.has('.bottom-nav')).toBe(true)
  expect(app.server.seen('GET /auth/me')[0]?.headers.get('Authorization')).toMatch(/^Bearer ./)
  expect(app.text()).toContain(app.user?.fullName)
})
