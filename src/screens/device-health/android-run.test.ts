// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { ATHLETE, openSignedInApp, settle } from '../../../tests/signed-in-app'
import { todayValue } from '../../lib/dates'
import type { DirectWatchDayReadResult } from '../../lib/direct-watch/result-records'
import { grantHealthDataConsent } from '../../privacy/health-data-consent'
import { loadDirectWatchConfig, saveDirectWatchConfig } from '../../storage/direct-watch-config'
import type { PhoneOwnership } from '../../types/session'

// Keeps the real exports of the plugin and replaces only the runtime check. With it true, a watch
// that isn't linked is listed as an unavailable source, which the case without a source expects in
// its message.
vi.mock(import('../../integrations/direct-watch/plugin'), async importOriginal => ({
  ...(await importOriginal()),
  isDirectWatchRuntime: () => true,
}))

const READ = {
  isUpToDate: false,
  payload: null,
  payloadError: null,
  serviceBusy: false,
  serviceOk: false,
  serviceResult: null,
}
/**
 * Has no payload while the service is busy. If a health store is also planned, `syncFromWatch`
 * throws `payloadError` and the store gets its turn. If the watch is the only source, the result
 * is `queued` and this error is not shown.
 */
const BUSY: DirectWatchDayReadResult = { ...READ, serviceBusy: true, payloadError: new Error('занято') }
/**
 * The service is not busy here, so `syncFromWatch` throws this error even if there is no other
 * source.
 */
const AWAY: DirectWatchDayReadResult = { ...READ, payloadError: new Error('Часы не найдены рядом.') }

const STORE = {
  isAvailable: async () => ({ available: true }),
  requestAuthorization: async () => ({ granted: true }),
  readDailySummary: async () => ({ rawPayload: { steps: 5000 } }),
  readDailyWorkouts: async () => ({
    workouts: [
      { sourceWorkoutId: 'run', startTime: '2026-03-11T08:00:00Z', endTime: '2026-03-11T09:00:00Z' },
    ],
  }),
}
/**
 * The explicit `undefined` overrides the method copied from `STORE`, so neither the summary nor
 * the workouts give any data.
 */
const EMPTY = { ...STORE, readDailySummary: async () => ({}), readDailyWorkouts: undefined }
const NOT_PERMITTED = { ...STORE, requestAuthorization: async () => ({ granted: false }) }

beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

/**
 * Syncs today on a phone with this health store. If `watch` is set, a watch is linked and returns this
 * result.
 */
async function sync(
  store: object,
  watch: DirectWatchDayReadResult | null,
  refusedPath?: string,
  phone: PhoneOwnership = 'own',
) {
  const healthDataConsent = { ...grantHealthDataConsent(), phone }
  const { app, records, server } = openSignedInApp(ATHLETE, { healthDataConsent })
  Object.assign(records, { '/device-health/daily-summaries': {}, '/device-health/workouts': {} })
  if (refusedPath) server.refuse(`POST ${refusedPath}`, 422)
  const setUp = watch && { deviceId: 'band', authKeyHex: '0'.repeat(32) }
  // `setUp` is spread last, so its key replaces the null before it. If `watch` is null, the spread
  // adds nothing and the key stays null, so no watch counts as linked.
  await saveDirectWatchConfig({ ...loadDirectWatchConfig(), authKeyHex: null, ...setUp })
  vi.stubGlobal('Capacitor', { getPlatform: () => 'android', Plugins: { HealthConnect: store } })
  // Replaces only the reading of the device. The choice of the source and the handling of the
  // result still run for real.
  if (watch) app.directWatch.day.readDirectWatchDailyWithServiceSession = async () => watch

  // Not awaited yet, because `settle` has to run while the sync is pending.
  const end = app.deviceHealth.syncDeviceHealth(todayValue())
  await settle(server)
  // `await end` is evaluated before `app.state`, so the returned state is the one after the sync.
  return { result: await end, state: app.state }
}

const AUTOMATIC = 'Не удалось автоматически синхронизировать часы.'
const NO_PERMISSION = 'Health Connect: Нет разрешения Health Connect на чтение данных.'

// Columns: name, health store, watch result, expected outcome, expected provider, and a part of
// the shown text. If all attempts fail, the provider is that of the first attempt. In the third
// row one error is a missing permission and the other is not, so the outcome is `failed` and not
// `permission_required`.
it.each([
  [
    'a busy watch and a health store',
    STORE,
    BUSY,
    'succeeded',
    'health_connect',
    'Health Connect синхронизирован.',
  ],
  [
    'only a busy watch',
    {},
    BUSY,
    'queued',
    'direct_watch',
    'Часы уже синхронизируются. Данные обновятся автоматически.',
  ],
  [
    'a watch out of reach and a health store without permission',
    NOT_PERMITTED,
    AWAY,
    'failed',
    'direct_watch',
    `${AUTOMATIC} прямые часы: Часы не найдены рядом. · ${NO_PERMISSION}`,
  ],
  [
    'only a health store without permission',
    NOT_PERMITTED,
    null,
    'permission_required',
    'health_connect',
    NO_PERMISSION,
  ],
  [
    'an empty health store',
    EMPTY,
    null,
    'failed',
    'health_connect',
    'не передал сон, пульс, тренировки или шаги',
  ],
  ['no source at all', {}, null, 'failed', 'unknown', 'не выбраны часы'],
])(
  'uses the first source that has data, or explains the failure: %s',
  async (_name, store, watch, outcome, provider, said) => {
    const { result, state } = await sync(store, watch)
    expect(result).toEqual({ outcome, provider })
    // A success or a queued sync sets `message` and a failure sets `error`, so one column covers
    // both.
    expect(state.message ?? state.error).toContain(said)
    expect(state.isReadingDevice).toBe(false)
  },
)

it('shows on another athlete’s phone that its data can’t be read', async () => {
  // This store has data and grants permission, so only the ownership of the phone can cause the
  // error.
  const { state } = await sync(STORE, null, undefined, 'borrowed')
  expect(state.error).toBe('Телефон чужой: читать из него сон, пульс и тренировки не разрешено.')
})

// The summary and the workouts are refused one at a time, because either refusal alone must fail
// the sync.
it.each(['/device-health/daily-summaries', '/device-health/workouts'])(
  'reports a failure if the server refuses %s',
  async path => {
    const { result, state } = await sync(STORE, null, path)
    expect(result?.outcome).toBe('failed')
    expect(state.error).toBe('Не удалось синхронизировать')
  },
)

it('can sync again after an error during the first render', async () => {
  const { app, server } = openSignedInApp(ATHLETE, { healthDataConsent: grantHealthDataConsent() })
  // Only the first render throws, so the second sync runs with the real one.
  vi.spyOn(app, 'render').mockImplementationOnce(() => {
    throw new Error('The page cannot be drawn')
  })
  await expect(app.deviceHealth.syncDeviceHealth(todayValue())).rejects.toThrow()
  // Would return null if the failed run were still registered as the current one, because a
  // running manual sync blocks another manual sync.
  const end = app.deviceHealth.syncDeviceHealth(todayValue())
  await settle(server)
  expect(await end).toEqual({ outcome: 'failed', provider: 'unknown' })
})
