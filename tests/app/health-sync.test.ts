import { describe, expect, it } from 'vitest'
import { createDefaultHealthSyncReliabilityState } from '../../src/integrations/health-sync-reliability-store'
import { grantHealthDataConsent } from '../../src/privacy/health-data-consent'
import type { HealthSyncReliabilityState } from '../../src/types/device-health'
import type { MobileSession } from '../../src/types/session'
import { type StartOptions, startApp, type TestApp } from './harness'

const [FIRST, SECOND] = ['user-artyom', 'user-ruslan']
const SYNC = '[data-device-health-sync]'

type Call = (options: { entryDate: string }) => Promise<unknown>

/** The phone's health store. Each reading names the user who was signed in when it was asked for. */
function fillAppleHealth(app: TestApp): Record<string, Call> {
  const getUser = () => app.stored<MobileSession>('kaldrin.mobile.session')?.user?.id
  const plugin = {
    requestAuthorization: async () => ({ granted: true }),
    readConnectionStatus: async () => ({ authorizationRequestStatus: 'unnecessary' }),
    readDailySummary: async () => ({ sourceDevice: `Watch of ${getUser()}`, rawPayload: { steps: 5000 } }),
    readDailyWorkouts: async ({ entryDate }: { entryDate: string }) => ({
      workouts: [
        {
          sourceWorkoutId: `Run of ${getUser()}`,
          sourceDevice: `Watch of ${getUser()}`,
          workoutType: 'running',
          startTime: `${entryDate}T06:00:00`,
          endTime: `${entryDate}T07:00:00`,
        },
      ],
    }),
  }
  return Object.assign(app.phone?.appleHealth ?? {}, plugin) as unknown as Record<string, Call>
}

function holdCall(plugin: Record<string, Call>, name: string): { release(): void } {
  const call = plugin[name] as Call
  let release = () => {}
  const released = new Promise<void>(resolve => {
    release = resolve
  })
  plugin[name] = async options => {
    const answer = await call(options)
    await released
    return answer
  }
  return { release }
}

describe('what is read for one athlete', () => {
  it.each([
    'requestAuthorization',
    'readConnectionStatus',
    'readDailySummary',
    'readDailyWorkouts',
    'POST /device-health/daily-summaries',
    'POST /device-health/workouts',
    'GET /auth/me',
  ])('never reaches the next who signs in during %s', async wait => {
    const app = await startApp({
      as: 'artyom@kaldrin.example',
      phone: 'ios',
      healthConsent: 'granted',
      stored: { [`kaldrin.mobile.healthDataConsent.${SECOND}`]: grantHealthDataConsent() },
    })
    const plugin = fillAppleHealth(app)
    await app.press('[data-screen=results]')
    const held = wait.includes(' ') ? app.server.hold(wait) : holdCall(plugin, wait)
    await app.press(SYNC)
    expect(app.find<HTMLButtonElement>(SYNC).disabled).toBe(true)
    await app.press('[data-logout]')
    const asked = app.server.requests.length
    await app.fill('[data-login-form] [name=email]', 'ruslan@kaldrin.example')
    await app.fill('[data-login-form] [name=password]', 'demo')
    await app.press('[data-login-form] [type=submit]')
    held.release()
    await app.wait(3000)

    const sent = app.server.requests.slice(asked).map(({ body }) => JSON.stringify(body))
    expect(sent.filter(body => body.includes(`of ${FIRST}`))).toEqual([])
    expect(app.storage.getItem('kaldrin.mobile.snapshot')).not.toContain(`of ${FIRST}`)
    expect(app.stored('kaldrin.mobile.syncQueue') ?? []).toEqual([])

    await app.press('[data-screen=results]')
    await app.press(SYNC)
    expect(app.text('.status-message')).toContain('Сохранено на сервере')
    expect(app.storage.getItem('kaldrin.mobile.snapshot')).toContain(`of ${SECOND}`)
  })
})

/** An athlete without a watch so far looks at a day's results. */
async function openResults(stored: StartOptions['stored'] = {}) {
  const app = await startApp({ as: 'nikita@kaldrin.example', phone: 'ios', healthConsent: 'granted', stored })
  const plugin = fillAppleHealth(app)
  await app.press('[data-screen=results]')
  const readRecord = () => app.stored<HealthSyncReliabilityState>(RECORD)
  return { app, plugin, readRecord }
}

const RECORD = 'kaldrin.mobile.healthSyncReliability.user-nikita'
const UPLOAD = 'POST /device-health/daily-summaries'
const MORNING = '2026-03-11T08:00:00.000Z'

it('tries again by itself after the very first reading has failed', async () => {
  const { app, plugin, readRecord } = await openResults()
  const read = plugin['readDailySummary'] as Call
  plugin['readDailySummary'] = () => Promise.reject(new Error('Телефон занят.'))
  await app.press(SYNC)
  expect(app.text('.status-error')).toBe('Телефон занят.')
  plugin['readDailySummary'] = read
  await app.wait(125_000)
  expect(readRecord()).toMatchObject({ status: 'ready', lastTrigger: 'retry_timer' })
  expect(app.text('.status-message')).toBe('')
})

it('reads the phone also when it has no room for the record of it', async () => {
  const { app } = await openResults()
  app.storage.isFull = true
  await app.press(SYNC)
  expect(app.server.seen(UPLOAD)).toHaveLength(2)
  expect(app.text('.status-message')).toContain('Сохранено на сервере.')
})

it('leaves the rest of the application free, and answers a second wish', async () => {
  const { app, plugin } = await openResults({
    [RECORD]: { ...createDefaultHealthSyncReliabilityState(), lastSuccessAt: MORNING },
  })
  const silent = holdCall(plugin, 'readDailySummary')
  await app.wait(3000)
  await app.press(SYNC)
  expect(app.text('.status-message')).toBe(
    'Apple Health уже синхронизируется. Данные обновятся автоматически.',
  )

  await app.fill('[data-athlete-execution-date]', '2026-03-09')
  await app.press(SYNC)
  expect(app.find<HTMLButtonElement>(SYNC).disabled).toBe(true)
  expect(app.has('[data-locked-while-busy]:disabled')).toBe(false)
  silent.release()
  await app.settled()
  const days = app.server.seen(UPLOAD).map(({ body }) => (body as { entryDate: string }).entryDate)
  expect(days).toEqual(['2026-03-11', '2026-03-09', '2026-03-08'])
})

it('does not let a look at an old day stop the readings of today', async () => {
  const before = {
    ...createDefaultHealthSyncReliabilityState(),
    status: 'retry_scheduled',
    consecutiveFailures: 2,
  }
  const { app, plugin, readRecord } = await openResults({ [RECORD]: before })
  plugin['readDailySummary'] = () => Promise.reject(new Error('Нет данных.'))
  await app.fill('[data-athlete-execution-date]', '2026-03-09')
  await app.press(SYNC)
  expect(app.text('.status-error')).toBe('Нет данных.')
  const { status, consecutiveFailures, nextAutomaticAttemptAt, lastTrigger } = readRecord() ?? {}
  expect([status, consecutiveFailures, nextAutomaticAttemptAt, lastTrigger]).toEqual([
    'retry_scheduled',
    2,
    null,
    'manual',
  ])
})

it('sends nothing that was read before the consent was taken back, even when it is given again', async () => {
  const { app, plugin } = await openResults()
  const reading = holdCall(plugin, 'readDailySummary')
  await app.press(SYNC)
  await app.press('[data-open-privacy]')
  await app.press('[data-health-consent-revoke]')
  plugin['readDailySummary'] = () => Promise.reject(new Error('Телефон занят.'))
  await app.press('[data-health-consent-grant]')
  reading.release()
  await app.settled()
  expect(app.server.seen(UPLOAD)).toEqual([])
  expect(app.text('.status-error')).toBe('Телефон занят.')
})
