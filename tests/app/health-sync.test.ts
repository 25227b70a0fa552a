/*
 * Checks that a sync of health data ends correctly when something disturbs it, such as a change of
 * user, a revoked consent, a lost response, a closed app or a full storage. To act at an exact
 * moment, a test holds back a plugin call with `holdCall` or a request with `app.server.hold`,
 * does something in the app and then releases the answer. The outcome is read from the requests
 * that the server has seen, from the stored snapshot, queue and sync state, and from the messages.
 * Many tests depend on a manual sync of today also covering the day before, which brings in the
 * workouts of the last evening.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { HealthStore } from '../../phone/health-store'
import { createDefaultHealthSyncReliabilityState } from '../../src/integrations/health-sync-reliability-store'
import { grantHealthDataConsent } from '../../src/privacy/health-data-consent'
import type { DeviceWorkoutsPayload, HealthSyncReliabilityState } from '../../src/types/device-health'
import type { MobileSession } from '../../src/types/session'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import type { PendingSyncAction } from '../../src/types/sync'
import { type StartOptions, startApp, type TestApp } from './harness'

const [FIRST, SECOND] = ['user-artyom', 'user-ruslan']
const SYNC = '[data-device-health-sync]'
const UPLOAD = 'POST /device-health/daily-summaries'

// Hides the log of the health data sync.
beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
})

type Call = (options: object) => Promise<object>

/** Returns the health store, whose day summaries name the user who was signed in when they were requested. */
function getHealthStore(app: TestApp): HealthStore {
  const { phone } = app
  if (!phone) throw new Error('This needs a phone')
  const store = phone.platform === 'ios' ? phone.appleHealth : phone.healthConnect
  replaceCall(store, 'readDailySummary', async read => {
    // The user is looked up before the read is awaited. A summary requested by one athlete
    // therefore keeps their name even if it arrives after somebody else has signed in.
    const { user } = app.stored<MobileSession>('kaldrin.mobile.session') ?? {}
    return { ...(await read()), sourceDevice: `Watch of ${user?.id}` }
  })
  return store
}

/** Holds back the result of the plugin function `name` until `release`. */
function holdCall(store: HealthStore, name: string): { release(): void; isCalled(): boolean } {
  let release = () => {}
  let isCalled = false
  // The promise runs its callback at once, so `release` is already the real function when it is
  // returned below.
  const released = new Promise<void>(resolve => {
    release = resolve
  })
  replaceCall(store, name, async call => {
    isCalled = true
    // The real call starts right away and only its answer is held back. After the release the
    // promise stays resolved, so later calls of the same function are no longer delayed.
    const answer = await call()
    await released
    return answer
  })
  // `isCalled` is returned as a function, because a plain value would stay false forever.
  return { release, isCalled: () => isCalled }
}

/**
 * Puts a wrapper around one plugin function. `answer` decides whether and when the former function
 * runs.
 */
function replaceCall(
  store: HealthStore,
  name: string,
  answer: (call: () => Promise<object>) => Promise<object>,
): void {
  // Takes the function as it is now, so wrappers can be stacked: `holdCall` after `getHealthStore`
  // still gets the summary with the user's name. `bind` keeps `this` for the original function.
  const call: Call = Reflect.get(store, name).bind(store)
  Object.assign(store, { [name]: (options: object) => answer(() => call(options)) })
}

describe('health data of one athlete', () => {
  const reads = ['requestAuthorization', 'readDailySummary', 'readDailyWorkouts']
  const requests = [UPLOAD, 'POST /device-health/workouts', 'GET /auth/me']
  // The two kinds of phone differ in how the app checks the connection before it reads.
  const steps = {
    ios: ['readConnectionStatus', ...reads, ...requests],
    android: ['isAvailable', 'getDataOrigins', ...reads, ...requests],
  }
  // Makes one test for each step: 1 + 3 + 3 = 7 for iOS and 2 + 3 + 3 = 8 for Android, 15 in all.
  const cases = (['ios', 'android'] as const).flatMap(phone =>
    steps[phone].map(step => [phone, step] as const),
  )

  it.each(cases)('on %s are not saved for the next user, who signs in during %s', async (phone, step) => {
    const app = await startApp({
      as: 'artyom@kaldrin.example',
      phone,
      healthConsent: 'granted',
      now: '2026-03-11T21:00:00',
      // The second athlete has said that the phone is theirs, too.
      stored: {
        [`kaldrin.mobile.healthDataConsent.${SECOND}`]: { ...grantHealthDataConsent(), phone: 'own' },
      },
    })
    const store = getHealthStore(app)
    await app.press('[data-screen=results]')
    // Requests look like "GET /auth/me" and plugin functions have no space in their names, so the
    // space tells which of the two to hold.
    const heldStep = step.includes(' ') ? app.server.hold(step) : holdCall(store, step)
    await app.press(SYNC)
    // Makes sure that the sync is still running when the first athlete logs out.
    expect(app.find<HTMLButtonElement>(SYNC).disabled).toBe(true)

    await app.press('[data-logout]')
    // Requests up to here were rightly sent for the first athlete. Only the later ones must not
    // contain their data.
    const oldRequestCount = app.server.requests.length
    await app.fill('[data-login-form] [name=email]', 'ruslan@kaldrin.example')
    await app.fill('[data-login-form] [name=password]', 'demo')
    await app.press('[data-login-form] [type=submit]')
    // Released only after the next user has submitted the login form, so that the late answer
    // meets the wrong session.
    heldStep.release()
    await app.wait(3000)

    const sent = app.server.requests.slice(oldRequestCount).map(({ body }) => JSON.stringify(body))
    expect(sent.filter(body => body.includes(`of ${FIRST}`))).toEqual([])
    expect(app.storage.getItem('kaldrin.mobile.snapshot')).not.toContain(`of ${FIRST}`)
    // The queue may be missing or empty, but must not hold a leftover of the interrupted sync.
    expect(app.stored('kaldrin.mobile.syncQueue') ?? []).toEqual([])

    // The abandoned sync must not block the next user, whose own sync has to work and be saved
    // under their name.
    await app.press('[data-screen=results]')
    await app.press(SYNC)
    expect(app.text('.status-message')).toMatch(/Сохранено на сервере|Health Connect синхронизирован/)
    expect(app.storage.getItem('kaldrin.mobile.snapshot')).toContain(`of ${SECOND}`)
  })
})

/** Opens today's results for an athlete who has no health data yet. */
async function openResults(stored: StartOptions['stored'] = {}) {
  const app = await startApp({ as: 'nikita@kaldrin.example', phone: 'ios', healthConsent: 'granted', stored })
  const store = getHealthStore(app)
  await app.press('[data-screen=results]')
  // Reads the storage anew at each call, so a test can compare the state before and after a retry.
  // `SYNC_STATE` is declared further down, which works because this runs only once the module has
  // been loaded.
  const getSyncState = () => app.stored<HealthSyncReliabilityState>(SYNC_STATE)
  return { app, store, getSyncState }
}

const SYNC_STATE = 'kaldrin.mobile.healthSyncReliability.user-nikita'
const MORNING = '2026-03-11T08:00:00.000Z'

it('repeats the very first sync by itself after it has failed', async () => {
  const { app, store, getSyncState } = await openResults()
  store.failure = 'Телефон занят.'
  await app.press(SYNC)
  expect(app.text('.status-error')).toBe('Телефон занят.')

  store.failure = null
  // Slightly more than two minutes, within which the retry has to start without any press.
  await app.wait(125_000)
  // The trigger proves that the timer has started this sync and not something else.
  expect(getSyncState()).toMatchObject({ status: 'ready', lastTrigger: 'retry_timer' })
  // The athlete didn't ask for the retry, so its success isn't announced.
  expect(app.text('.status-message')).toBe('')
})

it.each(['at the next start', 'after a start without a network'])(
  'repeats the very first sync by itself %s if the app was closed during it',
  async start => {
    const { app, store } = await openResults()
    // Stops the sync in the middle, while the workouts are being read, so that the app is closed
    // before anything is sent.
    const reading = holdCall(store, 'readDailyWorkouts')
    await app.press(SYNC)
    await app.close()
    // The answer reaches an app that is already closed. It must not lead to an upload for 11 March
    // any more.
    reading.release()
    if (start === 'after a start without a network') {
      // This start can't succeed. It must not use up the attempt, so the start an hour later still
      // has to sync.
      app.server.isConnected = false
      await reopenAt(app, '2026-03-12T20:00:00')
      app.server.isConnected = true
    }
    await reopenAt(app, '2026-03-12T21:00:00')

    // Exactly one upload, for the day of the restart.
    expect(readUploadedDays(app)).toEqual(['2026-03-12'])
  },
)

it('queues health data whose response was lost, and sends them again by itself', async () => {
  const { app, getSyncState } = await openResults()
  app.server.lose(UPLOAD)
  await app.press(SYNC)
  expect(app.text('.status-message')).toBe(
    'Данные Apple Health сохранены локально. Отправим при появлении интернета.',
  )
  expect(getSyncState()).toMatchObject({ status: 'queued', queuedActionCount: 1 })

  await app.wait(125_000)
  expect(getSyncState()).toMatchObject({ status: 'ready', queuedActionCount: 0 })
  // A repeated request must carry the same key as the first one, since that is how a server can
  // tell a repetition from new data.
  const keys = app.server.seen(UPLOAD).map(({ headers }) => headers.get('Idempotency-Key'))
  // The first key appears twice: once for the request whose response was lost and once for the
  // repetition.
  expect(keys.filter(key => key === keys[0])).toHaveLength(2)
})

it('sends the health data even if the storage is full', async () => {
  const { app } = await openResults()
  app.storage.isFull = true
  await app.press(SYNC)
  // One upload for today and one for the day before. Neither may depend on saving to the phone
  // first.
  expect(app.server.seen(UPLOAD)).toHaveLength(2)
  expect(app.text('.status-message')).toContain('Сохранено на сервере.')
})

it('shows an error if the health data can be neither sent nor stored', async () => {
  const { app } = await openResults()
  await app.goOffline()
  // Without a network and without storage the data have nowhere to go, so the app must not claim
  // to have saved them.
  app.storage.isFull = true
  await app.press(SYNC)
  expect(app.text('.status-error')).toContain('Очередь не сохранена на телефоне.')
})

it('shows the sync as successful even if the refresh after it fails', async () => {
  const { app } = await openResults()
  // The health data have already arrived when this request fails, so the failure must not look
  // like a failed sync.
  app.server.refuse('GET /auth/me', 500)
  await app.press(SYNC)
  expect(app.text('.status-message')).toContain('Сохранено на сервере.')
  expect(app.text('.status-error')).toBe('')
})

it('enables the sync button again after the sync, even if a field has the focus', async () => {
  const { app, store } = await openResults()
  const label = app.text(SYNC)
  const reading = holdCall(store, 'readDailySummary')
  await app.press(SYNC)
  expect(app.text(SYNC)).toBe('Синхронизация...')

  // The field gets the focus after the sync has started and before it ends, so that the last
  // update of the screen happens while the field is focused.
  app.find('[data-athlete-execution-date]').focus()
  reading.release()
  await app.settled()
  expect(app.text(SYNC)).toBe(label)
})

it('does not show the success message if the athlete has opened another screen during the sync', async () => {
  const { app, store } = await openResults()
  const reading = holdCall(store, 'readDailySummary')
  await app.press(SYNC)
  await app.press('[data-screen=dashboard]')
  reading.release()
  await app.settled()

  expect(app.text('.status-message')).toBe('')
})

/**
 * One entry for each request, in the order of arrival. A day that was sent twice is listed twice.
 */
const readUploadedDays = (app: TestApp) =>
  app.server.seen(UPLOAD).map(({ body }) => (body as { entryDate: string }).entryDate)

// With the permission, the automatic sync sends 11 March, and the manual one then sends 11 and 10
// March, which makes three uploads. Without it, the automatic sync sends nothing and only the two
// manual uploads remain.
it.each([
  ['that has sent the day', 'granted', ['2026-03-11', '2026-03-11', '2026-03-10']],
  ['that had no permission', 'not asked', ['2026-03-11', '2026-03-10']],
] as const)(
  'runs a manual sync that was requested during an automatic sync %s',
  async (_, permission, days) => {
    const { app, store } = await openResults({
      [SYNC_STATE]: { ...createDefaultHealthSyncReliabilityState(), lastSuccessAt: MORNING },
    })
    store.permission = permission
    const automaticSync = holdCall(store, 'readConnectionStatus')
    // Leaves time for the automatic sync to begin and to get stuck in the held call before the
    // button is pressed.
    await app.wait(3000)
    await app.press(SYNC)
    expect(app.find<HTMLButtonElement>(SYNC).disabled).toBe(true)
    // The waiting sync locks its own button, but not the other controls that are locked during
    // longer work.
    expect(app.has('[data-locked-while-busy]:disabled')).toBe(false)

    automaticSync.release()
    await app.settled()
    expect(readUploadedDays(app)).toEqual(days)
    expect(app.text('.status-message')).toContain('Сохранено на сервере.')
  },
)

it('starts to read the health store at once, even if a queued write is still being sent', async () => {
  const { app, store } = await openResults()
  await app.goOffline()
  await app.press(SYNC)
  // Set up before the network returns, so that the queued write is caught as soon as it is sent.
  const pendingWrite = app.server.hold(UPLOAD)
  await app.goOnline()
  const reading = holdCall(store, 'readDailyWorkouts')
  await app.press(SYNC)
  // Checked while the write is still held. If the sync waited for the queue first, the workouts
  // would not have been requested yet.
  expect(reading.isCalled()).toBe(true)

  reading.release()
  pendingWrite.release()
  await app.settled()
  expect(app.text('.status-message')).toContain('Сохранено на сервере.')
})

/** True if the wrestling workout of 10 March is in the local data. */
function hasEveningWorkout(app: TestApp): boolean {
  // A phone without a snapshot counts as one without the workout.
  const { deviceWorkouts = [] } = app.stored<MobileDataSnapshot>('kaldrin.mobile.snapshot') ?? {}
  return deviceWorkouts.some(
    ({ entryDate, workoutType }) => entryDate === '2026-03-10' && workoutType === 'wrestling',
  )
}

/**
 * The clock moves only while the app is closed. The three seconds afterwards give the automatic
 * sync time to run.
 */
async function reopenAt(app: TestApp, time: string): Promise<void> {
  await app.close()
  vi.setSystemTime(new Date(time))
  await app.open()
  await app.wait(3000)
}

describe.each(['ios', 'android'] as const)('the workouts of the last evening on %s', phone => {
  const start = async (now: string) => {
    const app = await startApp({ as: 'nikita@kaldrin.example', phone, healthConsent: 'granted', now })
    const store = getHealthStore(app)
    await app.press('[data-screen=results]')
    return { app, store }
  }

  it('reads the workouts of the last evening every hour in the morning until the watch has delivered them', async () => {
    // At 15:00 the evening workout hasn't taken place yet, so this first sync can't contain it.
    const { app, store } = await start('2026-03-10T15:00:00')
    await app.press(SYNC)
    expect(readUploadedDays(app)).toEqual(['2026-03-10', '2026-03-09'])

    // With this delay, the start at 07:30 reads the last evening but doesn't get the workout.
    store.bridgeHoursLate = 15
    await reopenAt(app, '2026-03-11T07:30:00')
    store.bridgeHoursLate = null
    // The watch has delivered by now, but only 45 minutes have passed since the read at 07:30, so
    // the app doesn't read again. The two uploads of 10 March are those from 15:00 and 07:30.
    await reopenAt(app, '2026-03-11T08:15:00')
    expect(readUploadedDays(app).filter(day => day === '2026-03-10')).toHaveLength(2)
    expect(hasEveningWorkout(app)).toBe(false)

    // 90 minutes after the last read, the hour is over and the workout is fetched.
    await reopenAt(app, '2026-03-11T09:00:00')
    expect(hasEveningWorkout(app)).toBe(true)
  })

  it('reads the workouts of the last evening again later if a manual sync could not read them', async () => {
    const { app, store } = await start('2026-03-11T13:00:00')
    // The sync reads workouts for today and for the day before, so two refusals make both reads
    // fail. The counter goes 2, 1, 0, and the third read succeeds.
    let refusals = 2
    replaceCall(store, 'readDailyWorkouts', async read => {
      if (refusals-- > 0) throw new Error('Телефон занят.')
      return read()
    })
    await app.press(SYNC)
    // Missing workouts don't make the sync fail. The summaries are sent, and the message adds that
    // the phone hasn't provided the workouts yet.
    expect(app.text('.status-message')).toMatch(
      /^(Сохранено на сервере|Health Connect синхронизирован)\. Тренировки за этот день телефон пока не отдал\.$/,
    )
    expect(readUploadedDays(app)).toEqual(['2026-03-11', '2026-03-10'])

    // The failed read must not count as done, so a start 90 minutes later has to try again.
    await reopenAt(app, '2026-03-11T14:30:00')
    expect(hasEveningWorkout(app)).toBe(true)
  })

  it('queues the workouts of the last evening together with those of today if there is no network', async () => {
    const { app } = await start('2026-03-11T13:00:00')
    await app.goOffline()
    await app.press(SYNC)
    expect(app.text('.status-message')).toMatch(
      /^Данные (Apple Health|Health Connect) сохранены локально\. Отправим при появлении интернета\.$/,
    )

    await app.goOnline()
    await app.wait(5000)
    // Sorted, because the test only requires both days to arrive, once each and in any order.
    expect(readUploadedDays(app).sort()).toEqual(['2026-03-10', '2026-03-11'])
  })
})

it.each([
  'the health store returns an error at first',
  'the app is closed while they are being sent',
] as const)('saves the workouts of the last evening even if %s', async problem => {
  const app = await startApp({
    as: 'nikita@kaldrin.example',
    phone: 'android',
    healthConsent: 'granted',
    now: '2026-03-10T15:00:00',
  })
  const store = getHealthStore(app)
  await app.press('[data-screen=results]')
  // This sync is too early for the evening workout, so only the next morning can bring it in.
  await app.press(SYNC)

  await app.close()
  vi.setSystemTime(new Date('2026-03-11T08:00:00'))
  await app.open()
  if (problem === 'the app is closed while they are being sent') {
    // The first request is for today, the second one for the day before.
    app.server.hold(UPLOAD).release()
    // This hold is never released. The upload for the day before hangs until the app is closed, so
    // the app can't know whether it has arrived.
    app.server.hold(UPLOAD)
    await app.wait(3000)
    await app.close()
    vi.setSystemTime(new Date('2026-03-11T09:00:00'))
    await app.open()
  } else {
    let refusals = 2
    // Replaced right after the start, before time passes, so that the first two reads of the
    // morning fail.
    replaceCall(store, 'readDailyWorkouts', async read => {
      if (refusals-- > 0) throw new Error('Телефон занят.')
      return read()
    })
  }
  // Time for the retries. The start at 10:30 is the last chance to get the workout.
  await app.wait(20 * 60_000)
  await reopenAt(app, '2026-03-11T10:30:00')
  expect(hasEveningWorkout(app)).toBe(true)
})

it('keeps the scheduled retry of today’s sync if a manual sync of an old day fails', async () => {
  const before = {
    ...createDefaultHealthSyncReliabilityState(),
    status: 'retry_scheduled',
    consecutiveFailures: 2,
  }
  const { app, store, getSyncState } = await openResults({ [SYNC_STATE]: before })
  store.failure = 'Нет данных.'
  // Selects a day in the past. Its failure says nothing about today's sync.
  await app.fill('[data-athlete-execution-date]', '2026-03-09')
  await app.press(SYNC)
  expect(app.text('.status-error')).toBe('Нет данных.')
  const { status, consecutiveFailures, nextAutomaticAttemptAt, lastTrigger } = getSyncState() ?? {}
  // Only the trigger changes to "manual". The count stays at 2 instead of rising to 3, and the
  // state remains "retry_scheduled".
  expect([status, consecutiveFailures, nextAutomaticAttemptAt, lastTrigger]).toEqual([
    'retry_scheduled',
    2,
    null,
    'manual',
  ])
})

it('does not send health data from before the consent was revoked, even if it is granted again', async () => {
  const { app, store } = await openResults()
  // This read begins under the old consent and ends under the new one.
  const reading = holdCall(store, 'readDailySummary')
  await app.press(SYNC)
  await app.press('[data-open-privacy]')
  await app.press('[data-health-consent-revoke]')
  // Set before the new consent, which starts a sync of its own. That sync fails and sends nothing,
  // so an upload could only come from the old read.
  store.failure = 'Телефон занят.'
  await app.press('[data-health-consent-grant]')
  reading.release()
  await app.settled()

  expect(app.server.seen(UPLOAD)).toEqual([])
  // The message belongs to the sync after the new consent. The end of the old one must not replace
  // it.
  expect(app.text('.status-error')).toBe('Телефон занят.')
})

/** Creates a workout with a heart rate sample for every second. */
function createLongWorkout(date: string, startsAt: string, hours = 2) {
  // The start is given in local time, while `toTime` returns UTC.
  const start = Date.parse(`${date}T${startsAt}:00`)
  const toTime = (second: number) => new Date(start + second * 1000).toISOString()
  // Two hours give 7200 samples, for the seconds 0 to 7199. The workout ends at second 7200, just
  // after the last sample. The heart rate runs from 100 to 169 and then starts over.
  const samples = Array.from({ length: hours * 3600 }, (_, second) => ({
    sampleTime: toTime(second),
    heartRateBpm: 100 + (second % 70),
  }))
  return { workoutType: 'wrestling', startTime: toTime(0), endTime: toTime(hours * 3600), samples }
}

it('sends all samples of a 2-hour workout, but only one a minute if the watch ran for 14 hours', async () => {
  const { app, store } = await openResults()
  // The first workout lasts from 06:00 to 08:00 and the second from 09:00 to 23:00, so they don't
  // overlap and both stay within the same day.
  const workouts = [createLongWorkout('2026-03-10', '06:00'), createLongWorkout('2026-03-10', '09:00', 14)]
  Object.assign(store, {
    readDailyWorkouts: async ({ entryDate }: { entryDate: string }) => ({
      workouts: entryDate === '2026-03-10' ? workouts : [],
    }),
  })
  await app.press(SYNC)

  const answer = await app.elsewhere('nikita@kaldrin.example', 'GET /device-health/workouts')
  const sampleCounts = (answer as DeviceWorkoutsPayload).workouts.map(({ samples }) => samples.length)
  // One sample a minute over 14 hours makes 840. Sets are compared because the order of the
  // workouts doesn't matter.
  expect(new Set(sampleCounts)).toEqual(new Set([7200, 14 * 60]))
})

it('keeps all reports and workouts of four days without a network, even in the smallest local storage', async () => {
  const days = ['2026-03-11', '2026-03-12', '2026-03-13', '2026-03-14']
  const { app, store } = await openResults()
  await app.goOffline()
  // Some phones give an app only this much local storage, in characters.
  app.storage.room = 2_500_000
  // One sample takes about 60 characters as plain JSON, so a workout of 7200 samples needs about
  // 440,000 and the eight workouts about 3.5 million. That is more than the room above, so they
  // fit only in a shorter form.
  Object.assign(store, {
    readDailyWorkouts: async ({ entryDate }: { entryDate: string }) => ({
      workouts: days.includes(entryDate)
        ? ['10:00', '17:30'].map(time => createLongWorkout(entryDate, time))
        : [],
    }),
  })
  for (const day of days) {
    await app.close()
    vi.setSystemTime(new Date(`${day}T21:00:00`))
    await app.open()
    await app.press('[data-screen=results]')
    await app.press(SYNC)
    expect(app.text('.status-error')).toBe('')
    // The ids are collected before the first press, because saving a report can render the cards
    // anew. Each step below therefore finds its card by the id again.
    const sessions = [...document.querySelectorAll<HTMLElement>('details[data-execution-session-id]')]
    for (const id of sessions.map(({ dataset }) => dataset['executionSessionId'])) {
      const card = `[data-execution-session-id="${id}"]`
      await app.press(`${card} > summary`)
      await app.press(`${card} [data-diary-completion="completed"]`)
      await app.fill(`${card} [data-execution-session-notes]`, `Тренировка ${id}`)
      await app.press(`${card} [data-execution-save-session]`)
      expect(app.text('.status-error')).toBe('')
    }
  }
  const queue = app.stored<PendingSyncAction[]>('kaldrin.mobile.syncQueue') ?? []
  const reports = queue.filter(({ kind }) => kind === 'execution').length
  // Makes sure that the loop has really saved reports, more than two a day on average. With no
  // sessions found, the comparison after the reconnection would pass with zero.
  expect(reports).toBeGreaterThan(8)

  await app.goOnline()
  await app.wait(5000)
  // Each queued report arrives exactly once.
  expect(app.server.seen('POST /execution')).toHaveLength(reports)
  const workouts = app.server
    .seen('POST /device-health/workouts')
    .flatMap(({ body }) => (body as DeviceWorkoutsPayload).workouts)
  // A day can be sent more than once, because a sync also covers the day before. Counting
  // different start times ignores the repetitions, and the length shows that no samples were lost.
  const starts = workouts.filter(({ samples }) => samples.length === 7200).map(({ startTime }) => startTime)
  // There were two workouts on each of the four days.
  expect(new Set(starts).size).toBe(8)
})

it('reads the heart rate of a workout again if the storage was too full to keep it', async () => {
  const app = await startApp({
    as: 'nikita@kaldrin.example',
    phone: 'android',
    healthConsent: 'granted',
    now: '2026-03-11T21:00:00',
  })
  const store = getHealthStore(app)
  const workouts = [createLongWorkout('2026-03-11', '17:30')]
  Object.assign(store, {
    readDailyWorkouts: async ({ entryDate }: { entryDate: string }) => ({
      workouts: entryDate === '2026-03-11' ? workouts : [],
    }),
  })
  await app.press('[data-screen=results]')
  await app.goOffline()
  // Leaves room for the summary and the bare workout, but not for its 7200 samples, which take
  // about 440,000 characters as plain JSON.
  app.storage.room = app.storage.size + 20_000
  await app.press(SYNC)
  expect(app.text('.status-error')).toBe('')

  await app.close()
  // Storage and network both recover while the app is closed, so the next start can send the queue
  // and read the workout again.
  app.storage.room = Number.POSITIVE_INFINITY
  vi.setSystemTime(new Date('2026-03-12T09:00:00'))
  app.server.isConnected = true
  await app.open()
  await app.wait(40 * 60_000)
  const sent = app.server
    .seen('POST /device-health/workouts')
    .map(({ body }) => body as DeviceWorkoutsPayload)
  const ofEvening = sent.filter(({ entryDate }) => entryDate === '2026-03-11')
  // The queued workout arrives first, without samples. The second upload comes from reading the
  // health store again and contains all of them.
  expect(ofEvening.map(({ workouts }) => workouts[0]?.samples.length)).toEqual([0, 7200])
})
