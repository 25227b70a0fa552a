// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { openPhone } from '../../../tests/simulated-phone'
import * as plugin from './plugin'

// Checks that the wrappers hand the native plugin the right options, normalize its answers, and
// fall back to a default or an error text when it is absent. The two tables of rows drive shared
// tests, in which a stubbed `Capacitor` global stands in for the bridge and records calls. The
// wrappers look the plugin up at every call, so a test can swap the stub halfway through. The last
// group uses a simulated phone and watch instead, where calls have lasting effects such as deleted
// files. Globals are restored after each test, so a test that publishes nothing runs without a
// stub.
afterEach(() => {
  vi.unstubAllGlobals()
})

const WATCH = 'D4:22:CD:00:5E:01'
const KEY = '0123456789abcdef0123456789abcdef'
const DAY = '2026-03-11'

/**
 * Publishes a plugin whose methods return these responses, or throw them if they are errors. Returns its
 * calls.
 */
function publishPlugin(answers: Record<string, unknown>) {
  // The methods below keep appending to this array after it is returned, so callers inspect it
  // once their calls are done.
  const calls: [method: string, ...args: unknown[]][] = []
  // The methods are async, so an error answer arrives as a rejected promise and not as a
  // synchronous throw.
  const methods = Object.entries(answers).map(([name, answer]) => [
    name,
    async (...args: unknown[]) => {
      // Recorded before the error is thrown, so failed calls count too. A call without options
      // leaves just `[name]`, because the wrapper then passes no argument at all.
      calls.push([name, ...args])
      if (answer instanceof Error) throw answer
      return answer
    },
  ])
  // Replaces the whole global: methods published earlier are gone. With empty answers the plugin
  // exists but has no methods, which differs from having no plugin.
  vi.stubGlobal('Capacitor', { Plugins: { DirectWatch: Object.fromEntries(methods) } })
  return calls
}

/**
 * The result must match the text in the plugin module to the letter, since errors are compared by
 * message.
 */
const androidOnlyError = (what: string) => new Error(`${what} в Android-сборке KALDRIN QEV.`)
const NO_CONNECTION_ERROR = androidOnlyError('Прямое подключение часов доступно только')
const NOT_CONFIGURED = { configured: false, enabled: false }
/**
 * Serves as both the argument and the expected options, because the wrapper passes its input on
 * unchanged.
 */
const CONFIG = {
  authKeyHex: KEY,
  deviceId: WATCH,
  deviceName: 'Watch',
  enabled: true,
  healthDataConsentGranted: true,
}

/**
 * `options` is what the plugin must receive, with undefined for a call without arguments.
 * `missing` is the expected outcome without the plugin: an error if the wrapper throws, otherwise
 * its default value.
 */
type Row = [method: string, call: () => Promise<unknown>, options: object | undefined, missing: unknown]

/**
 * The options show what the wrappers leave out. The ids 'b1', ' a1 ', '', 'a1', 'b1 ' are trimmed,
 * emptied of blanks and deduplicated in order of first appearance, giving ['b1', 'a1']. For
 * `syncService`, the null weather, zero keep-alive, empty date and false `fetchActivity` are
 * dropped as falsy, but `includeSleep: false` stays, because only undefined omits it.
 */
const METHODS_WITH_PERMISSION: Row[] = [
  ['scanDevices', () => plugin.scanDirectWatchDevices(), { durationMs: 6000 }, NO_CONNECTION_ERROR],
  [
    'inspectDevice',
    () => plugin.inspectDirectWatchDevice(WATCH),
    { deviceId: WATCH },
    androidOnlyError('Проверка сервисов часов доступна только'),
  ],
  [
    'pairDevice',
    () => plugin.pairDirectWatchDevice(WATCH),
    { deviceId: WATCH },
    androidOnlyError('Системное сопряжение часов доступно только'),
  ],
  [
    'unpairDevice',
    () => plugin.unpairDirectWatchDevice(WATCH),
    { deviceId: WATCH },
    androidOnlyError('Сброс системного сопряжения часов доступен только'),
  ],
  ['startSession', () => plugin.startDirectWatchSession(WATCH), { deviceId: WATCH }, NO_CONNECTION_ERROR],
  [
    'probeClassicSession',
    () => plugin.probeDirectWatchClassicSession(WATCH),
    { authStep1: false, deviceId: WATCH, includeHistory: true, includeSleep: true, postAuthProbe: false },
    androidOnlyError('Проверка прямого подключения часов доступна только'),
  ],
  [
    'ackActivityFiles',
    () => plugin.ackDirectWatchActivityFiles(WATCH, KEY, ['b1', ' a1 ', '', 'a1', 'b1 ']),
    { authKeyHex: KEY, deviceId: WATCH, fileIds: ['b1', 'a1'] },
    androidOnlyError('Подтверждение файлов часов доступно только'),
  ],
  [
    'syncService',
    () =>
      plugin.syncDirectWatchService(WATCH, KEY, null, 0, {
        entryDate: '',
        fetchActivity: false,
        includeSleep: false,
      }),
    { authKeyHex: KEY, deviceId: WATCH, includeSleep: false, timeOffsetMinutes: 0 },
    androidOnlyError('Служебная синхронизация часов доступна только'),
  ],
]

/**
 * Only the two stop methods throw when unsupported. The others resolve to a default, so the app
 * can call them on any platform without catching errors.
 */
const METHODS_WITHOUT_PERMISSION: Row[] = [
  ['stopSession', () => plugin.stopDirectWatchSession(), undefined, NO_CONNECTION_ERROR],
  [
    'getSessionStatus',
    () => plugin.getDirectWatchSessionStatus(),
    undefined,
    { connected: false, packets: [], subscribed: [] },
  ],
  ['getBackgroundSyncResult', () => plugin.getDirectWatchBackgroundSyncResult(), undefined, null],
  [
    'clearBackgroundSyncResult',
    () => plugin.clearDirectWatchBackgroundSyncResult(),
    undefined,
    { available: false },
  ],
  ['getSyncServiceStatus', () => plugin.getDirectWatchSyncServiceStatus(), undefined, { running: false }],
  [
    'stopSyncService',
    () => plugin.stopDirectWatchSyncService(),
    undefined,
    androidOnlyError('Служебный режим часов доступен только'),
  ],
  [
    'configureSyncCoordinator',
    () => plugin.configureDirectWatchSyncCoordinator(CONFIG),
    CONFIG,
    NOT_CONFIGURED,
  ],
  ['getSyncCoordinatorStatus', () => plugin.getDirectWatchSyncCoordinatorStatus(), undefined, NOT_CONFIGURED],
  ['notifyAppVisible', () => plugin.notifyDirectWatchAppVisible(), undefined, NOT_CONFIGURED],
  [
    'requestCoordinatorSync',
    () => plugin.requestDirectWatchCoordinatorSync('app-visible', true),
    { force: true, reason: 'app-visible' },
    { blockedReason: 'not-supported', reason: 'app-visible', requested: false },
  ],
  [
    'markSyncRequestHandled',
    () => plugin.markDirectWatchSyncRequestHandled('request-1'),
    { outcome: 'handled', requestId: 'request-1' },
    NOT_CONFIGURED,
  ],
]

/** Returns the result of the call, or the error that it threw. */
const getResultOrError = (call: () => Promise<unknown>) => call().catch(error => error)

describe.each([...METHODS_WITH_PERMISSION, ...METHODS_WITHOUT_PERMISSION])(
  '%s',
  (method, call, options, missing) => {
    it('calls the plugin, and returns a default or an error if the plugin or the method is missing', async () => {
      const calls = publishPlugin({ [method]: {} })
      await call()
      // The exact list also proves that nothing else was called. No `requestAuthorization` is
      // published here, so the wrappers skip the permission step.
      expect(calls).toEqual([options ? [method, options] : [method]])

      // Absence has two forms, no plugin at all and a plugin without this method, and both must
      // end the same way.
      vi.stubGlobal('Capacitor', { Plugins: {} })
      expect(plugin.isDirectWatchRuntime()).toBe(false)
      expect(await getResultOrError(call)).toEqual(missing)
      publishPlugin({})
      expect(await getResultOrError(call)).toEqual(missing)
    })
  },
)

it.each(METHODS_WITH_PERMISSION)(
  '%s requests the permission before every call, and throws without it',
  async (method, call) => {
    // A reason from the plugin wins over the built-in text. Only a literal true grants permission,
    // so 'yes' and a null response count as refusals. The optional group in the pattern covers the
    // longer text used for scanning.
    const refusals: [answer: unknown, text: string | RegExp][] = [
      [{ granted: false, reason: 'Не сегодня.' }, 'Не сегодня.'],
      [{ granted: 'yes' }, /^Нужно разрешить KALDRIN QEV (поиск и )?подключение/],
      [null, /^Нужно разрешить/],
    ]
    for (const [answer, text] of refusals) {
      const calls = publishPlugin({ requestAuthorization: answer, [method]: {} })
      await expect(call()).rejects.toThrow(text)
      // The method itself must not be reached after a refusal.
      expect(calls).toEqual([['requestAuthorization']])
    }
    const calls = publishPlugin({
      requestAuthorization: { granted: true },
      [method]: new Error('Broken pipe'),
    })
    await expect(call()).rejects.toThrow('Broken pipe')
    // The second attempt must ask for permission again, although the first one was granted.
    await getResultOrError(call)
    // Two permission requests and two calls of the method.
    expect(calls).toHaveLength(4)
  },
)

// Availability is checked before the Bluetooth switch, so the second case reports missing support
// even though Bluetooth is on. In the first case `bluetoothEnabled` is absent, which counts as
// off.
it.each([
  [{ available: true }, 'Включите Bluetooth на телефоне и повторите поиск часов.'],
  [{ available: false, bluetoothEnabled: true }, 'Bluetooth LE недоступен на этом телефоне.'],
  [{ available: false, reason: 'Нет антенны.' }, 'Нет антенны.'],
  ['yes', 'Bluetooth LE недоступен на этом телефоне.'],
])('does not scan for devices if the Bluetooth status is %o', async (isAvailable, text) => {
  // Permission and scanning would both succeed, so only the status can stop the scan. The single
  // recorded call shows that the user is not asked for permission first.
  const calls = publishPlugin({ isAvailable, requestAuthorization: { granted: true }, scanDevices: {} })
  await expect(plugin.scanDirectWatchDevices()).rejects.toThrow(text)
  expect(calls).toEqual([['isAvailable']])
})

// No plugin is published, so the wrapper has to return before it looks for one, or it would throw.
// Both ids are blank after trimming.
it('does not call the plugin to acknowledge an empty list of files', async () => {
  const nothing = { activityFileAckCount: 0, activityFileAckIds: [], sentActivityFileAck: false }
  expect(await plugin.ackDirectWatchActivityFiles(WATCH, KEY, ['', '  '])).toEqual(nothing)
})

it('keeps invalid devices in the scan result as empty records', async () => {
  // Values of the wrong type are replaced, not converted: 'yes' becomes false and the number 5
  // becomes null. The entry 7 keeps its place in the list as a record with an empty id.
  publishPlugin({ scanDevices: { devices: [{ id: WATCH, isLikelyWatch: 'yes' }, 7], scannedAt: 5 } })
  const { devices, scannedAt } = await plugin.scanDirectWatchDevices()
  expect(devices).toMatchObject([{ id: WATCH, isLikelyWatch: false }, { id: '' }])
  expect(scannedAt).toBeNull()
})

// Only an explicit `available: false` or a response that is not a record means there is no result.
// A record without that field is accepted, and its gaps are filled with defaults.
it.each([
  [{ available: false, deviceId: WATCH }, null],
  ['nothing', null],
  [{ deviceId: WATCH }, { deviceId: WATCH, packetCount: 0, decryptedPackets: [] }],
])('converts the background result %o to %o', async (getBackgroundSyncResult, expected) => {
  publishPlugin({ getBackgroundSyncResult })
  const result = await plugin.getDirectWatchBackgroundSyncResult()
  if (expected) expect(result).toMatchObject(expected)
  else expect(result).toBeNull()
})

it('passes normalized events of the plugin to the listeners', async () => {
  const handle = { remove: () => {} }
  // The bridge may return the handle directly or in a promise, and the wrapper must yield the same
  // handle either way.
  for (const answer of [handle, Promise.resolve(handle)]) {
    const addListener = vi.fn((_name: string, listener: (event: unknown) => void) => {
      // Fires during the subscription with something that is not a record, so each listener
      // receives the empty form made by its own normalizer.
      listener('nothing')
      return answer
    })
    vi.stubGlobal('Capacitor', { Plugins: { DirectWatch: { addListener } } })
    const listener = vi.fn()
    expect(await plugin.addDirectWatchSyncRequestListener(listener)).toBe(handle)
    expect(await plugin.addDirectWatchPacketListener(listener)).toBe(handle)
    expect(await plugin.addDirectWatchSessionListener(listener)).toBe(handle)
    expect(addListener.mock.calls.map(([name]) => name)).toEqual([
      'directWatchSyncRequested',
      'directWatchPacket',
      'directWatchSession',
    ])
    expect(listener.mock.calls).toEqual([
      [{ requested: false }],
      [{}],
      [{ connected: false, packets: [], subscribed: [] }],
    ])
  }
  // A plugin without `addListener` gives null and does not throw.
  publishPlugin({})
  expect(await plugin.addDirectWatchPacketListener(() => {})).toBeNull()
})

describe('with the simulated watch', () => {
  beforeEach(() => {
    // Only `Date` is faked, so real timers still run the timeouts and delays behind the awaited
    // calls. The time has no zone suffix and is therefore local, which keeps it on `DAY` in any
    // time zone.
    vi.useFakeTimers({ now: new Date(`${DAY}T21:00:00`), toFake: ['Date'] })
    localStorage.clear()
  })
  afterEach(() => {
    vi.useRealTimers()
  })

  function openWatch() {
    const phone = openPhone('android')
    const { directWatch } = phone
    const { watch } = directWatch
    const key = watch.showNewKey()
    // Both flags and the date are needed to download the activity files of that day, not merely to
    // connect.
    const read = (withKey = key) => plugin.probeDirectWatchClassicSession(watch.id, true, withKey, true, DAY)
    return { directWatch, watch, key, read }
  }
  type Probe = Awaited<ReturnType<ReturnType<typeof openWatch>['read']>>
  // A probe without requests gives an empty list. A missing id becomes an empty string, so the
  // list keeps its length.
  const getFileIds = ({ activityFileProbeRequests = [] }: Probe) =>
    activityFileProbeRequests.map(({ idHex }) => idHex ?? '')

  it('deletes only the acknowledged files, and none with a wrong key', async () => {
    const { watch, key, read } = openWatch()
    const before = watch.files.length
    const [first = '', second = '', ...others] = getFileIds(await read())
    // The watch confirms only ids that it deleted, so 'ff' must be absent from the answer.
    const { activityFileAckIds } = await plugin.ackDirectWatchActivityFiles(watch.id, key, [
      first,
      second,
      'ff',
    ])
    expect(activityFileAckIds).toEqual([first, second])
    expect(getFileIds(await read())).toEqual(others)
    expect(watch.files).toHaveLength(before - 2)

    // A wrong key is reported in the result and does not reject the call, so callers have to check
    // `authKeyStatus`.
    const wrong = await plugin.ackDirectWatchActivityFiles(watch.id, KEY, others)
    expect(wrong).toMatchObject({ authKeyStatus: 'invalid' })
    // Opens the phone anew, so the count comes from what was kept and not from the object used
    // above.
    expect(openPhone('android').directWatch.watch.files).toHaveLength(before - 2)
    expect(JSON.stringify({ ...localStorage })).not.toContain(key)
  })

  it('notifies the app after a background read, and delays the next one', async () => {
    const { directWatch, watch, key } = openWatch()
    const { bluetooth, coordinator } = directWatch
    coordinator.readingMs = 0
    // Granted in advance, because the coordinator wrappers never request the permission
    // themselves.
    bluetooth.permission = 'granted'
    // Subscribes before the coordinator is configured, or the event could fire with nobody
    // listening. The promise settles on the first event and ignores later ones.
    const syncRequest = new Promise(resolve => plugin.addDirectWatchSyncRequestListener(resolve))
    await plugin.configureDirectWatchSyncCoordinator({ ...CONFIG, authKeyHex: key })
    await plugin.notifyDirectWatchAppVisible()
    expect(await syncRequest).toMatchObject({ deviceId: watch.id, requested: true })
    const result = await plugin.getDirectWatchBackgroundSyncResult()
    expect(result).toMatchObject({ authKeyStatus: 'valid', backgroundDeviceId: watch.id, sentTime: true })
    // The faked clock stands still, so no time has passed since the first read and the next one is
    // not yet due.
    expect((await plugin.notifyDirectWatchAppVisible()).lastBlockedReason).toBe('interval')
    // Switches the coordinator off before the real clock returns.
    await plugin.configureDirectWatchSyncCoordinator({ ...CONFIG, enabled: false })
  })
})
