/*
 * Tests what happens to plans, reports and workouts when the phone and the server, or two users,
 * have different dates. A test sets the zone of the process, starts the app at a local time, and
 * then moves the clock, the zone or the signed-in user. The last group simulates a flight: it
 * syncs health data in Moscow, lands in Vladivostok, syncs again and compares the workouts by
 * date. Times without an offset are local, so the zone has to be set before such a time is parsed.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import type { RecordedDay } from '../../phone/health-days'
import { getLocalDayBounds } from '../../src/lib/dates'
import type { DeviceWorkout } from '../../src/types/device-health'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import { fileAsWritten } from '../filing-server'
import { GOOD_MORNING } from '../records'
import { startApp, type TestApp } from './harness'

const MOSCOW = 'Europe/Moscow'
const SYNC = '[data-device-health-sync]'
const HOUR = 3_600_000
const CARD = '[data-execution-session-key]'
const ADAPTATION = '[data-mobile-adapted-plan]'
const YESTERDAY = '[data-coach-day-shift="-1"]'
const RESPONSE_FORM = '[data-coach-inbox-response-form]'
/**
 * A poor morning, for which the tests expect the server to adapt the plan of the day.
 */
const TIRED = { ...GOOD_MORNING, sleepHours: 6, generalFeeling: 3, fatigueLevel: 4 }

// Restores the zone of the process, so that it does not leak into the next test.
afterEach(() => void vi.unstubAllEnvs())

/** Starts the app of an athlete in the given time zone. The server is in Moscow. */
function startIn(zone: string, now: string, adaptsEveryDay = false): Promise<TestApp> {
  // The zone comes first, because `now` has no offset and means a different moment in each zone.
  vi.stubEnv('TZ', zone)
  return startApp({ as: 'athlete', now, serverZone: MOSCOW, adaptsEveryDay })
}

describe('in New York, if it is already tomorrow in Moscow', () => {
  // The first column only completes the title; the second one configures the server.
  it.each([
    ['supports', true],
    ['rejects', false],
  ])(
    'shows today’s adapted plan and saves a report for it if the server %s requests for a date',
    async (_, adaptsEveryDay) => {
      // New York is seven hours behind Moscow on this day, so it is 22:58 in Moscow and both still
      // have March 11.
      const app = await startIn('America/New_York', '2026-03-11T15:58:00', adaptsEveryDay)
      await app.elsewhere('athlete', 'POST /readiness', { ...TIRED, entryDate: '2026-03-11' })
      await app.press('[data-refresh]')
      await app.press('[data-screen=results]')
      expect(app.has(ADAPTATION)).toBe(true)

      // Now it is 17:03 in New York but 00:03 on March 12 in Moscow. The plan of March 11 must
      // remain today's plan for the athlete.
      await app.wait(HOUR + 5 * 60_000)
      await app.press('[data-athlete-history-more]')
      await app.press('[data-refresh]')
      expect(app.has(ADAPTATION)).toBe(true)
      expect(app.text(CARD)).not.toContain('Архив')

      await app.press(`${CARD} > summary`)
      await app.press('[data-diary-completion="completed"]')
      await app.press('[data-execution-save-session]')
      expect(app.text('[data-status-message]')).toBe('Сохранено выполнение тренировки.')
    },
  )
  it('moves a plan to the archive after the coach has removed it', async () => {
    // It is already 00:30 on March 12 in Moscow. The plan must go to the archive because it was
    // removed, not because the date of the server has changed.
    const app = await startIn('America/New_York', '2026-03-11T17:30:00')
    await app.press('[data-screen=results]')
    expect(app.text(CARD)).not.toContain('Архив')
    await app.elsewhere('coach', 'DELETE /plans/assigned/plan-artyom-2026-03-11')
    await app.press('[data-refresh]')
    expect(app.text(CARD)).toContain('Архив')
  })
})

it('shows an injury from New York to the coach in Moscow, and the response to the athlete in local time', async () => {
  const app = await startIn('America/New_York', '2026-03-11T12:00:00')
  // The athlete reports at 19:00 on March 11, which is 02:00 on March 12 in Moscow.
  vi.setSystemTime(new Date('2026-03-11T19:00:00'))
  await app.press('[data-screen=results]')
  await app.press(`${CARD} > summary`)
  await app.press('[data-diary-completion=partial]')
  await app.press('[data-diary-blocker=pain_or_restriction]')
  await app.fill('[data-diary-select=body-area]', 'knee')
  await app.fill('[data-diary-select=change]', 'worsened')
  await app.fill('[data-diary-select=impact]', 'stopped_session')
  await app.press('[data-execution-save-session]')

  await signInAs(app, 'trener', MOSCOW, '2026-03-12T08:00:00')
  // The report counts for the athlete's date, March 11, so the coach finds it under yesterday
  // although it arrived after midnight in Moscow.
  expect(app.text(YESTERDAY)).toBe('Вчера о боли: 1')
  await app.press('[data-screen=inbox]')
  await app.press(YESTERDAY)
  await app.press('[data-coach-inbox-signal]')
  await app.press(`${RESPONSE_FORM} [value=stop_contact_work]`)
  await app.fill(`${RESPONSE_FORM} [name=notes]`, 'Покажись врачу')
  await app.press(`${RESPONSE_FORM} .primary-action`)

  await signInAs(app, 'artyom', 'America/New_York', '2026-03-12T07:00:00')
  // The coach has answered at 08:00 in Moscow, which is 01:00 in New York.
  expect(app.text('main')).toMatch(/Покажись врачу.* 12 мар\., 01:00/)
})

it('keeps a report that needs a response for a coach in New York when it is midnight in Moscow', async () => {
  vi.stubEnv('TZ', 'America/New_York')
  const app = await startApp({ as: 'coach', now: '2026-03-11T16:00:00', serverZone: MOSCOW })
  const painMessage = 'Спортсмен сообщил о боли'
  expect(app.text('main')).toContain(painMessage)

  // Moves from 23:00 in Moscow to 01:00 on the next day, while the coach still has March 11.
  vi.setSystemTime(new Date('2026-03-11T18:00:00'))
  await app.press('[data-refresh]')
  expect(app.text('main')).toContain(painMessage)
  await app.press('[data-screen=inbox]')
  expect(app.text('[data-coach-inbox-signal]')).toContain('Нужен ответ')
})

it.each([
  ['shows', 'supports', true],
  ['does not show', 'rejects', false],
])(
  '%s the adapted plan in Vladivostok, if it is still yesterday in Moscow and the server %s requests for a date',
  async (_, __, adaptsEveryDay) => {
    // Vladivostok is seven hours ahead of Moscow, where it is 23:20 on March 10. A server that
    // rejects requests for a date cannot deliver the adapted plan for March 11 yet.
    const app = await startIn('Asia/Vladivostok', '2026-03-11T06:20:00', adaptsEveryDay)
    await app.elsewhere('athlete', 'POST /readiness', { ...TIRED, entryDate: '2026-03-11' })
    await app.press('[data-refresh]')
    await app.press('[data-screen=results]')

    expect(app.has(ADAPTATION)).toBe(adaptsEveryDay)
    // Even without the adapted plan, the normal plan stays usable and the app does not report
    // incomplete data.
    expect(app.text(CARD)).toContain('Не заполнено')
    expect(app.text('[data-connection-primary]')).not.toContain('Не все')
  },
)

// Combines both platforms with both ways in which a server may file a workout that is sent again
// under another date. The expected dates are the same in all four cases.
describe.each([
  ['ios', 'the server keeps a workout on its first date'],
  ['ios', 'the server moves a workout to its latest date'],
  ['android', 'the server keeps a workout on its first date'],
  ['android', 'the server moves a workout to its latest date'],
] as const)('after a flight from Moscow to Vladivostok on %s, if %s', (platform, server) => {
  /** Syncs the health data of an athlete in Moscow in the evening, after the last session of the day. */
  async function startInMoscow(isOffline = false): Promise<TestApp> {
    vi.spyOn(console, 'info').mockReturnValue()
    vi.stubEnv('TZ', MOSCOW)
    const app = await startApp({
      as: 'nikita@kaldrin.example',
      phone: platform,
      healthConsent: 'granted',
      now: '2026-03-11T21:00:00',
    })
    // Has to run before the first sync, so that both syncs get their workouts by the dates of the
    // phone.
    useDatesOfPhone(app)
    if (server === 'the server moves a workout to its latest date') {
      Object.assign(app.server, { server: fileAsWritten(Reflect.get(app.server, 'server')) })
    }
    await app.press('[data-screen=results]')
    // Goes offline before the sync is started, so that it has to wait in the queue.
    if (isOffline) await app.goOffline()
    await app.press(SYNC)
    return app
  }

  async function land(app: TestApp): Promise<void> {
    // In Vladivostok 15:00 is 08:00 in Moscow, eleven hours after the first sync. The app keeps
    // running, so it has to notice the new zone by itself.
    vi.stubEnv('TZ', 'Asia/Vladivostok')
    vi.setSystemTime(new Date('2026-03-12T15:00:00'))
    await app.wait(90_000)
    await app.press('[data-screen=results]')
    await app.press(SYNC)
  }

  /** Returns for each date how many workouts its summary counts, and how many are stored. */
  const countWorkouts = (app: TestApp) => {
    // Compares two sources that could drift apart: the count within a summary and the stored
    // workouts with the same date.
    const data = app.stored<MobileDataSnapshot>('kaldrin.mobile.snapshot')
    return data?.deviceHealthSummaries.map(({ entryDate, workout }) => [
      entryDate,
      workout?.count ?? 0,
      data.deviceWorkouts.filter(training => training.entryDate === entryDate).length,
    ])
  }
  // The evening workout starts at 17:30 on March 11 in Moscow, which is 00:30 on March 12 in
  // Vladivostok. It must stay on March 11 and must not be counted twice.
  const WORKOUTS_BY_DATE = [
    ['2026-03-12', 0, 0],
    ['2026-03-11', 2, 2],
    ['2026-03-10', 1, 1],
  ]

  it('keeps the workout of the last evening on its date, and the blocks that it has completed', async () => {
    const app = await startInMoscow()
    // The selector matches a card that follows another one, which leads to the second session of
    // the day.
    await app.press(`${CARD} ~ ${CARD} > summary`)
    await app.fill(
      '[data-device-workout-link][aria-label*="Вся тренировка"]',
      await fetchEveningWorkoutId(app),
    )
    expect(app.text('main')).toContain('4/9 отмечено')

    await land(app)
    // The screen now shows March 12, which has no workouts, so the test selects March 11 to see
    // the link again.
    expect(app.text('main')).toContain('тренировки с часов ещё не загружены')
    await app.fill('[data-athlete-execution-date]', '2026-03-11')
    expect(app.text('main')).toContain('4/9 отмечено')
    // The app was not restarted since Moscow, but shows the time zone of Vladivostok: 00:30 instead of 17:30.
    expect(app.text('main')).toMatch(/00:30-01:55/)
    expect(app.text('main')).not.toMatch(/17:30/)
    expect(countWorkouts(app)).toEqual(WORKOUTS_BY_DATE)
  })

  it('keeps all workouts on their dates if both syncs were queued', async () => {
    const app = await startInMoscow(true)
    await land(app)
    // Both syncs are sent only now, after the zone has changed, so the first one must still carry
    // its dates from Moscow.
    await app.goOnline()
    await app.press('[data-refresh]')
    expect(countWorkouts(app)).toEqual(WORKOUTS_BY_DATE)
  })
})

/**
 * Makes the simulated health store assign its workouts to the dates of the phone's current time zone, like a
 * real one.
 */
function useDatesOfPhone({ phone }: TestApp): void {
  const store = phone?.platform === 'ios' ? phone.appleHealth : phone?.healthConnect
  if (!store) throw new Error('This needs a phone')
  // Keeps the original method, bound to its store, before it is replaced below. The replacement
  // calls it for everything except the workouts.
  const deliver: (date: string) => RecordedDay = Reflect.get(store, 'deliverDay').bind(store)
  // Collects the workouts of both days once, so that a workout can move to another date without
  // being lost.
  const workouts = ['2026-03-10', '2026-03-11'].flatMap(date => deliver(date).workouts)
  const deliverDay = (date: string): RecordedDay => {
    // The bounds are computed at each call and so follow the current zone. Without bounds, both
    // ends are 0 and no workout matches.
    const { start = 0, end = 0 } = getLocalDayBounds(date) ?? {}
    // The end is excluded, so a workout that starts exactly at midnight belongs to one day only.
    const isOfDay = (moment: number) => start <= moment && moment < end
    return { ...deliver(date), workouts: workouts.filter(({ startTime }) => isOfDay(Date.parse(startTime))) }
  }
  Object.assign(store, { deliverDay })
}

async function listWorkouts(app: TestApp): Promise<DeviceWorkout[]> {
  const answer = await app.elsewhere('nikita@kaldrin.example', 'GET /device-health/workouts')
  return (answer as { workouts: DeviceWorkout[] }).workouts
}

async function fetchEveningWorkoutId(app: TestApp): Promise<string> {
  // The start times are in UTC: 17:30 in Moscow is 14:30 there, hence the hour 14.
  const evening = (await listWorkouts(app)).find(({ startTime }) => startTime.startsWith('2026-03-11T14'))
  return evening?.id ?? ''
}

/** Signs in another user on this phone, in another time zone and at another time. */
async function signInAs(app: TestApp, login: string, zone: string, now: string): Promise<void> {
  // The first user signs out and the app closes before the zone and the clock change, so nothing
  // runs for the old user at the new time.
  await app.press('[data-logout]')
  await app.close()
  vi.stubEnv('TZ', zone)
  vi.setSystemTime(new Date(now))
  await app.open()
  await app.fill('[data-login-form] [name=email]', `${login}@kaldrin.example`)
  await app.fill('[data-login-form] [name=password]', 'demo')
  await app.press('[data-login-form] [type=submit]')
  await app.wait(10_000)
}
