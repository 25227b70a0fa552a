import { afterAll, beforeAll, beforeEach, vi } from 'vitest'
import type { WristWatch } from '../../phone/wrist-watch'
import { createServerApp, type ServerApp } from '../../server/app'
import type { MobileUser } from '../../src/types/session'
import { FaultyConnection } from '../queue-faults/connection'
import { WatchPhone } from './phone'

export const [YESTERDAY, TODAY, TOMORROW] = ['2026-03-10', '2026-03-11', '2026-03-12'] as const
const EVENING = `${TODAY}T21:10:00`

export let server: ServerApp
export let connection: FaultyConnection
export let phone: WatchPhone
export let watch: WristWatch
let athletes: MobileUser[]

/**
 * Starts every test at 21:10 with a signed-in athlete. The athlete has linked a watch with data of three
 * days, which the app has not read yet.
 */
export function setUpEveningTests(): void {
  beforeAll(() => {
    vi.useFakeTimers({
      now: new Date(EVENING),
      toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
    })
    // Hides the log messages about the sources of health data that the app has checked.
    vi.spyOn(console, 'info').mockImplementation(() => {})
    server = createServerApp({ database: ':memory:' })
    athletes = server.signIns.map(({ user }) => user).filter(({ role }) => role === 'athlete')
  })
  afterAll(() => {
    server.close()
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })
  beforeEach(async () => {
    vi.clearAllTimers()
    vi.setSystemTime(new Date(EVENING))
    connection = new FaultyConnection(server.fetch)
    phone = new WatchPhone(connection)
    watch = phone.phone.directWatch.bluetooth.addWatch(3)
    await phone.start(false)
    await signIn()
    await phone.link(watch)
    // The first test needs this long timeout, because it imports the whole app.
  }, 60_000)
}

/**
 * Signs in another athlete than in the last tests, so that the server has no watch data of this athlete yet.
 */
export async function signIn(): Promise<MobileUser> {
  const user = athletes.pop()
  if (!user) throw new Error('The demo team has no more athletes')
  athletes.unshift(user)
  phone.grantConsent(user)
  await phone.signIn(user, server.openSession(user))
  return user
}

export const readDay = (date: string = TODAY) => phone.finish(phone.app.directWatch.day.syncDirectWatch(date))
export const readHistory = () => phone.finish(phone.app.directWatch.history.syncDirectWatchHistory())
export const readConfig = () => phone.modules.loadDirectWatchConfig()
export const getLastStatusText = () => phone.statusTexts.at(-1)
