/*
 * Throws errors in the window and counts the reports that the server sees, across repeats, screens
 * and a lost connection.
 */
import { expect, it } from 'vitest'
import { startApp, type TestApp } from './harness'

const REPORT = 'POST /client-errors'

it('reports an uncaught error to the server only once for each screen, and ten errors at most', async () => {
  const app = await startApp({ as: 'athlete', phone: 'android' })
  app.server.isConnected = false
  await throwUncaughtError(app, 'a')
  app.server.isConnected = true
  await throwUncaughtError(app, 'a')
  await throwUncaughtError(app, 'a')
  // Three throws, one of them offline, leave a single report.
  expect(app.server.seen(REPORT).map(({ body }) => body)).toEqual([
    {
      context: 'dashboard',
      message: 'a',
      platform: navigator.userAgent.slice(0, 128),
      source: 'window-error',
      stack: expect.stringContaining('Error: a'),
    },
  ])

  await app.press('[data-open-privacy]')
  await throwUncaughtError(app, 'a')
  expect(app.server.seen(REPORT)).toHaveLength(2)

  // Eleven new messages would bring the two reports to 13, but the limit stops them at 10.
  for (const message of 'bcdefghijkl') await throwUncaughtError(app, message)
  expect(app.server.seen(REPORT)).toHaveLength(10)
})

async function throwUncaughtError(app: TestApp, message: string): Promise<void> {
  // Lets the report itself fail, which must not cause further reports.
  app.server.refuse(REPORT, 500)
  window.dispatchEvent(new ErrorEvent('error', { error: new Error(message) }))
  await app.settled()
}
