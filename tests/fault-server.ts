import { afterAll, beforeAll, vi } from 'vitest'
import { createServerApp, type ServerApp } from '../server/app'

/** For schedules that last for days: a clock that a test moves on, and one server for all of them. */
export function useFaultServer(now: number): () => ServerApp {
  let server: ServerApp
  beforeAll(() => {
    vi.useFakeTimers({
      now,
      toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
    })
    // The phone tells in the console where it has looked for data.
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
