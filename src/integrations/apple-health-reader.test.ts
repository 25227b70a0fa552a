// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { openPhone } from '../../tests/simulated-phone'
import { readAppleHealthDailySummary, readAppleHealthDay } from './apple-health-reader'
import { PluginTimeout } from './plugin-call'

const DAY = '2026-03-11'
/**
 * With this option a read throws unless the connection status says that all permission requests
 * are answered.
 */
const WITHOUT_REQUEST = { requestAuthorization: false }

/** 21:00 is after the last workout of the simulated day. */
beforeEach(() => {
  // Only the date and intervals are faked, so `setTimeout` still runs in real time. The clock
  // stands still unless a test advances it.
  vi.useFakeTimers({ now: new Date(`${DAY}T21:00:00`), toFake: ['Date', 'setInterval', 'clearInterval'] })
  localStorage.clear()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Publishes a plugin that has only these methods. They return the given responses, or throw them if they are
 * errors.
 */
function publishPlugin(answers: Record<string, unknown>) {
  // A method that is not listed does not exist on the plugin, which differs from one that fails:
  // the reader checks for the method before calling it.
  const members = Object.entries(answers).map(([name, answer]) => [
    name,
    async () => {
      if (answer instanceof Error) throw answer
      return answer
    },
  ])
  // Replaces the plugin published before, so one test can compare several plugins.
  vi.stubGlobal('Capacitor', { Plugins: { AppleHealth: Object.fromEntries(members) } })
}

it('does not open the permission screen for a read that the user did not start', async () => {
  const phone = openPhone('ios').appleHealth
  await expect(readAppleHealthDay(DAY, WITHOUT_REQUEST)).rejects.toThrow(
    'Apple Health требует ручной проверки разрешений. Откройте синхронизацию в приложении.',
  )
  expect(phone.permission).toBe('not asked')

  // This read may ask for permission. After it, the read without a request succeeds and returns
  // the same sleep.
  const { summary } = await readAppleHealthDay(DAY)
  expect(summary).toMatchObject({ entryDate: DAY, provider: 'apple-health', sourceDevice: 'Apple Watch' })
  expect((await readAppleHealthDay(DAY, WITHOUT_REQUEST)).summary.sleep).toEqual(summary.sleep)
})

it('counts a workout only once if three apps have stored it', async () => {
  const phone = openPhone('ios').appleHealth
  phone.hasCopiedWorkouts = true
  const { summary, workouts } = await readAppleHealthDay(DAY)
  expect(workouts?.workouts.map(workout => workout.workoutType)).toEqual(['strength', 'wrestling'])
  expect(summary.workout).toMatchObject({ count: 2, totalDurationMinutes: 170 })
  // Each of the two workouts is stored three times: 6 raw records, of which 4 are copies.
  expect(summary.rawPayload).toMatchObject({
    appleHealthRawWorkoutCount: 6,
    appleHealthDuplicateWorkoutCount: 4,
    workoutSelectedSource: 'com.apple.health.watch',
  })
})

it('removes the workout totals if the workouts can’t be read', async () => {
  // The 900 steps keep the day meaningful after its workout totals are removed. Without them the
  // read would throw, as in the next test.
  const day = { workout: { count: 3 }, rawPayload: { steps: 900 } }
  const answers = { requestAuthorization: { granted: true }, readDailySummary: day }
  publishPlugin({ ...answers, readDailyWorkouts: new Error('Query failed') })
  expect((await readAppleHealthDay(DAY)).summary.workout).toBeNull()

  // Here the plugin has no method for workouts at all. The reader then returns the summary
  // unchanged, with the count of 3.
  publishPlugin(answers)
  expect((await readAppleHealthDay(DAY)).summary.workout?.count).toBe(3)
})

it('throws if the day contains only workouts and they can’t be read', async () => {
  // Without the workout totals nothing is left of this day, so the error of the workout query is
  // passed on instead of an empty summary.
  publishPlugin({
    requestAuthorization: { granted: true },
    readDailySummary: { workout: { count: 3 } },
    readDailyWorkouts: new Error('Query failed'),
  })
  await expect(readAppleHealthDay(DAY)).rejects.toThrow('Query failed')
})

it('ignores a heart rate of 0 in the workout totals', async () => {
  const [startTime, endTime] = ['2026-03-11T10:00:00Z', '2026-03-11T11:00:00Z']
  // Both runs have the same times but differ in device and type, and both are expected in the
  // count.
  const run = (averageHeartRateBpm: number, sourceDevice: string) => ({
    averageHeartRateBpm,
    sourceDevice,
    startTime,
    endTime,
    workoutType: sourceDevice,
    samples: [{ sampleTime: startTime, heartRateBpm: averageHeartRateBpm }],
  })
  publishPlugin({
    requestAuthorization: { granted: true },
    readDailySummary: { rawPayload: { steps: 900 } },
    readDailyWorkouts: { workouts: [run(140, 'Watch'), run(0, 'Phone')] },
  })
  const { summary } = await readAppleHealthDay(DAY)
  // The average stays 140. If the 0 were included, it would be 70. The sample of 0 is not counted
  // either.
  expect(summary.workout).toMatchObject({ averageHeartRateBpm: 140, count: 2 })
  expect(summary.rawPayload).toMatchObject({ appleHealthWorkoutHeartRateSampleCount: 1 })
})

it('replaces invalid values in the response of the plugin by null or a default', async () => {
  // The status lacks `authorizationRequestStatus` and becomes "unknown", which is accepted here
  // because permission was requested directly. The 365 days are limited to 90, and this value
  // replaces "mine" in the raw payload, because the connection fields are merged last. The Huawei
  // flag alone also sets the flag for a watch bridge.
  publishPlugin({
    requestAuthorization: { granted: true },
    readConnectionStatus: {
      lookbackDays: 365,
      recentHasHuaweiOrigin: true,
      recentRecordTypes: [' a ', 4, ''],
    },
    readDailySummary: {
      sourceDevice: '  ',
      sleep: { durationMinutes: '420.5', endTime: '2026-03-11T06:00:00+03:00', startTime: 'вчера' },
      heartRate: [60],
      oxygenSaturation: { sampleCount: 3.7, averagePercent: '' },
      rawPayload: { appleHealthSourceLookbackDays: 'mine', steps: 5 },
    },
  })
  // Numbers in text are parsed, 06:00 at +03:00 becomes 03:00 UTC, and a sample count of 3.7 is
  // cut to 3. `syncedAt` can be compared exactly because the clock stands still.
  expect(await readAppleHealthDailySummary(DAY)).toEqual({
    entryDate: DAY,
    provider: 'apple-health',
    sourceDevice: 'Apple Health',
    sleep: {
      awakeMinutes: null,
      deepMinutes: null,
      durationMinutes: 420.5,
      endTime: '2026-03-11T03:00:00.000Z',
      lightMinutes: null,
      remMinutes: null,
      score: null,
      startTime: null,
    },
    heartRate: null,
    oxygenSaturation: {
      averagePercent: null,
      latestPercent: null,
      maxPercent: null,
      minPercent: null,
      sampleCount: 3,
    },
    workout: null,
    rawPayload: expect.objectContaining({
      steps: 5,
      appleHealthAuthorizationRequestStatus: 'unknown',
      appleHealthSourceLookbackDays: 90,
      appleHealthRecentHasWatchBridgeOrigin: true,
      appleHealthRecentRecordTypes: ['a'],
    }),
    syncedAt: new Date().toISOString(),
  })
})

describe('a day that can’t be read', () => {
  const granted = { requestAuthorization: { granted: true } }
  // Zeros count as no data, so this day is empty even with a `stepCount` of 9. The cases below add
  // one answer each to select a message.
  const empty = {
    ...granted,
    readDailySummary: { heartRate: { maxBpm: 0 }, rawPayload: { steps: 0, stepCount: 9 } },
  }
  // If both watch origins are set, the text names Health Sync. A connection status that fails is
  // ignored after a permission request, so that case ends with the general text for an empty day.
  it.each<[string, Record<string, unknown>, string]>([
    ['the plugin is missing', {}, 'Apple Health ещё не подключён в iOS-сборке KALDRIN QEV.'],
    [
      'Apple Health is not available',
      { ...empty, isAvailable: null },
      'Apple Health недоступен на этом iPhone.',
    ],
    [
      '`granted` is not exactly true',
      { ...empty, requestAuthorization: { granted: 'true' } },
      'Нет разрешения Apple Health на чтение данных.',
    ],
    [
      'the permission was never requested',
      { ...empty, readConnectionStatus: { authorizationRequestStatus: 'should_request' } },
      'KALDRIN QEV ожидает разрешение Apple Health.',
    ],
    [
      'the watch app has not delivered data yet',
      { ...empty, readConnectionStatus: { recentHasHealthSyncOrigin: true, recentHasHuaweiOrigin: true } },
      'Health Sync связан с Apple Health, но за выбранный день ещё не передал данные часов.',
    ],
    [
      'there is no data and the connection status is unknown',
      { ...empty, readConnectionStatus: new Error('Query failed') },
      'Apple Health подключён, но за выбранный день не отдал',
    ],
    [
      'the response is not a record',
      { ...granted, readDailySummary: null },
      'Apple Health прислал ответ, который не удалось прочитать.',
    ],
  ])('throws an explanation if %s', async (_, answers, message) => {
    publishPlugin(answers)
    // `toThrow` with a string looks for a part of the message, so the beginning of a long text is
    // enough.
    await expect(readAppleHealthDailySummary(DAY)).rejects.toThrow(message)
  })

  // Without a permission request the status is required. Its own error must reach the user, since
  // the advice to check permissions would be misleading.
  it.each([
    [new Error('Database is locked'), 'Database is locked'],
    [null, 'Apple Health прислал ответ, который не удалось прочитать.'],
  ])('does not report a missing permission if the connection status is %s', async (answer, message) => {
    publishPlugin({ ...empty, readConnectionStatus: answer })
    await expect(readAppleHealthDailySummary(DAY, WITHOUT_REQUEST)).rejects.toThrow(message)
  })
})

it('throws if the plugin does not respond while the app was visible for 20 seconds', async () => {
  const phone = openPhone('ios').appleHealth
  phone.permission = 'granted'
  // The plugin never answers, so only the time limit can end the read.
  phone.delayMs = Number.POSITIVE_INFINITY
  const ended = vi.fn()
  // Not awaited, because the read can't end before the clock is advanced below. The `catch`
  // records when it fails.
  readAppleHealthDailySummary(DAY, WITHOUT_REQUEST).catch(ended)

  // The minute in the background must not use up the limit: 60 hidden and 19 visible seconds are
  // not enough, and the 20th visible second ends the read.
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  await vi.advanceTimersByTimeAsync(60_000)
  hidden.mockReturnValue(false)
  await vi.advanceTimersByTimeAsync(19_000)
  expect(ended).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(ended).toHaveBeenCalledWith(expect.any(PluginTimeout))
})
