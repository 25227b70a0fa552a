import { afterAll, beforeAll, vi } from 'vitest'
import { createServerApp, type ServerApp } from '../server/app'

/**
 * Starts fake timers at `now` and one server for all tests of the file, so that a test can simulate several
 * days. Returns a function that returns the server.
 */
export function useFaultServer(now: number): () => ServerApp {
  let server: ServerApp
  beforeAll(() => {
    vi.useFakeTimers({
      now,
      toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
    })
    // Hides the log of the health data sync.
    vi.spyOn(console, 'info').mockImplementation(() => {})
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    server = createServerApp({ database: ':memory:' })
  })
  afterAll(() => {
    server.close()
    vi.useRealTimers()
    vi.unstubAllGlobals()
    vi.unstubAllEnvs()
  })
  return () => server
}
