// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { openPhone } from '../../../tests/simulated-phone'
import * as link from './plugin'

afterEach(() => {
  vi.unstubAllGlobals()
})

const WATCH = 'D4:22:CD:00:5E:01'
const KEY = '0123456789abcdef0123456789abcdef'
const DAY = '2026-03-11'

/** A plugin that answers each method with what stands here, or throws it, and notes what it was asked. */
function openPlugin(answers: Record<string, unknown>) {
  const asked: [method: string, ...args: unknown[]][] = []
  const methods = Object.entries(answers).map(([name, answer]) => [
    name,
    async (...args: unknown[]) => {
      asked.push([name, ...args])
      if (answer instanceof Error) throw answer
      return answer
    },
  ])
  vi.stubGlobal('Capacitor', { Plugins: { DirectWatch: Object.fromEntries(methods) } })
  return asked
}

const nowhere = (what: string) => new Error(`${what} в Android-сборке KALDRIN QEV.`)
const NO_LINK = nowhere('Прямое подключение часов доступно только')
const NOT_CONFIGURED = { configured: false, enabled: false }
const CONFIG = {
  authKeyHex: KEY,
  deviceId: WATCH,
  deviceName: 'Watch',
  enabled: true,
  healthDataConsentGranted: true,
}

type Row = [method: string, call: () => Promise<unknown>, options: object | undefined, missing: unknown]

const ACTIONS: Row[] = [
  ['scanDevices', () => link.scanDirectWatchDevices(), { durationMs: 6000 }, NO_LINK],
  [
    'inspectDevice',
    () => link.inspectDirectWatchDevice(WATCH),
    { deviceId: WATCH },
    nowhere('Проверка сервисов часов доступна только'),
  ],
  [
    'pairDevice',
    () => link.pairDirectWatchDevice(WATCH),
    { deviceId: WATCH },
    nowhere('Системное сопряжение часов доступно только'),
  ],
  [
    'unpairDevice',
    () => link.unpairDirectWatchDevice(WATCH),
    { deviceId: WATCH },
    nowhere('Сброс системного сопряжения часов доступен только'),
  ],
  ['startSession', () => link.startDirectWatchSession(WATCH), { deviceId: WATCH }, NO_LINK],
  [
    'probeClassicSession',
    () => link.probeDirectWatchClassicSession(WATCH),
    { authStep1: false, deviceId: WATCH, includeHistory: true, includeSleep: true, postAuthProbe: false },
    nowhere('Проверка прямого подключения часов доступна только'),
  ],
  [
    'ackActivityFiles',
    () => link.ackDirectWatchActivityFiles(WATCH, KEY, ['b1', ' a1 ', '', 'a1', 'b1 ']),
    { authKeyHex: KEY, deviceId: WATCH, fileIds: ['b1', 'a1'] },
    nowhere('Подтверждение файлов часов доступно только'),
  ],
  [
    'syncService',
    () =>
      link.syncDirectWatchService(WATCH, KEY, null, 0, {
        entryDate: '',
        fetchActivity: false,
        includeSleep: false,
      }),
    { authKeyHex: KEY, deviceId: WATCH, includeSleep: false, timeOffsetMinutes: 0 },
    nowhere('Служебная синхронизация часов доступна только'),
  ],
]

const QUESTIONS: Row[] = [
  ['stopSession', () => link.stopDirectWatchSession(), undefined, NO_LINK],
  [
    'getSessionStatus',
    () => link.getDirectWatchSessionStatus(),
    undefined,
    { connected: false, packets: [], subscribed: [] },
  ],
  ['getBackgroundSyncResult', () => link.getDirectWatchBackgroundSyncResult(), undefined, null],
  [
    'clearBackgroundSyncResult',
    () => link.clearDirectWatchBackgroundSyncResult(),
    undefined,
    { available: false },
  ],
  ['getSyncServiceStatus', () => link.getDirectWatchSyncServiceStatus(), undefined, { running: false }],
  [
    'stopSyncService',
    () => link.stopDirectWatchSyncService(),
    undefined,
    nowhere('Служебный режим часов доступен только'),
  ],
  [
    'configureSyncCoordinator',
    () => link.configureDirectWatchSyncCoordinator(CONFIG),
    CONFIG,
    NOT_CONFIGURED,
  ],
  ['getSyncCoordinatorStatus', () => link.getDirectWatchSyncCoordinatorStatus(), undefined, NOT_CONFIGURED],
  ['notifyAppVisible', () => link.notifyDirectWatchAppVisible(), undefined, NOT_CONFIGURED],
  [
    'requestCoordinatorSync',
    () => link.requestDirectWatchCoordinatorSync('app-visible', true),
    { force: true, reason: 'app-visible' },
    { blockedReason: 'not-supported', reason: 'app-visible', requested: false },
  ],
  [
    'markSyncRequestHandled',
    () => link.markDirectWatchSyncRequestHandled('request-1'),
    { outcome: 'handled', requestId: 'request-1' },
    NOT_CONFIGURED,
  ],
]

/** What a call ends with, be it an answer or an error. */
const endOf = (call: () => Promise<unknown>) => call().catch(error => error)

describe.each([...ACTIONS, ...QUESTIONS])('%s', (method, call, options, missing) => {
  it('asks the plugin, and says so where there is none', async () => {
    const asked = openPlugin({ [method]: {} })
    await call()
    expect(asked).toEqual([options ? [method, options] : [method]])

    vi.stubGlobal('Capacitor', { Plugins: {} })
    expect(link.isDirectWatchRuntime()).toBe(false)
    expect(await endOf(call)).toEqual(missing)
    openPlugin({})
    expect(await endOf(call)).toEqual(missing)
  })
})

it.each(ACTIONS)('%s waits for the permission, every time', async (method, call) => {
  const refusals: [answer: unknown, text: string | RegExp][] = [
    [{ granted: false, reason: 'Не сегодня.' }, 'Не сегодня.'],
    [{ granted: 'yes' }, /^Нужно разрешить KALDRIN QEV (поиск и )?подключение/],
    [null, /^Нужно разрешить/],
  ]
  for (const [answer, text] of refusals) {
    const asked = openPlugin({ requestAuthorization: answer, [method]: {} })
    await expect(call()).rejects.toThrow(text)
    expect(asked).toEqual([['requestAuthorization']])
  }
  const asked = openPlugin({ requestAuthorization: { granted: true }, [method]: new Error('Broken pipe') })
  await expect(call()).rejects.toThrow('Broken pipe')
  await endOf(call)
  expect(asked).toHaveLength(4)
})

it.each([
  [{ available: true }, 'Включите Bluetooth на телефоне и повторите поиск часов.'],
  [{ available: false, bluetoothEnabled: true }, 'Bluetooth LE недоступен на этом телефоне.'],
  [{ available: false, reason: 'Нет антенны.' }, 'Нет антенны.'],
  ['yes', 'Bluetooth LE недоступен на этом телефоне.'],
])('does not search while Bluetooth says %o', async (isAvailable, text) => {
  const asked = openPlugin({ isAvailable, requestAuthorization: { granted: true }, scanDevices: {} })
  await expect(link.scanDirectWatchDevices()).rejects.toThrow(text)
  expect(asked).toEqual([['isAvailable']])
})

it('confirms no file without asking when there is none to confirm', async () => {
  const nothing = { activityFileAckCount: 0, activityFileAckIds: [], sentActivityFileAck: false }
  expect(await link.ackDirectWatchActivityFiles(WATCH, KEY, ['', '  '])).toEqual(nothing)
})

it('keeps a place for a device that it cannot read', async () => {
  openPlugin({ scanDevices: { devices: [{ id: WATCH, isLikelyWatch: 'yes' }, 7], scannedAt: 5 } })
  const { devices, scannedAt } = await link.scanDirectWatchDevices()
  expect(devices).toMatchObject([{ id: WATCH, isLikelyWatch: false }, { id: '' }])
  expect(scannedAt).toBeNull()
})

it.each([
  [{ available: false, deviceId: WATCH }, null],
  ['nothing', null],
  [{ deviceId: WATCH }, { deviceId: WATCH, packetCount: 0, decryptedPackets: [] }],
])('takes %o for a background result', async (getBackgroundSyncResult, expected) => {
  openPlugin({ getBackgroundSyncResult })
  const result = await link.getDirectWatchBackgroundSyncResult()
  if (expected) expect(result).toMatchObject(expected)
  else expect(result).toBeNull()
})

it('hands on what the watch says by itself, in one form', async () => {
  const handle = { remove: () => {} }
  for (const answer of [handle, Promise.resolve(handle)]) {
    const addListener = vi.fn((_name: string, listener: (event: unknown) => void) => {
      listener('nothing')
      return answer
    })
    vi.stubGlobal('Capacitor', { Plugins: { DirectWatch: { addListener } } })
    const heard = vi.fn()
    expect(await link.addDirectWatchSyncRequestListener(heard)).toBe(handle)
    expect(await link.addDirectWatchPacketListener(heard)).toBe(handle)
    expect(await link.addDirectWatchSessionListener(heard)).toBe(handle)
    expect(addListener.mock.calls.map(([name]) => name)).toEqual([
      'directWatchSyncRequested',
      'directWatchPacket',
      'directWatchSession',
    ])
    expect(heard.mock.calls).toEqual([
      [{ requested: false }],
      [{}],
      [{ connected: false, packets: [], subscribed: [] }],
    ])
  }
  openPlugin({})
  expect(await link.addDirectWatchPacketListener(() => {})).toBeNull()
})

describe('a watch', () => {
  beforeEach(() => {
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
    const read = (withKey = key) => link.probeDirectWatchClassicSession(watch.id, true, withKey, true, DAY)
    return { directWatch, watch, key, read }
  }
  type Reading = Awaited<ReturnType<ReturnType<typeof openWatch>['read']>>
  const idsOf = ({ activityFileProbeRequests = [] }: Reading) =>
    activityFileProbeRequests.map(({ idHex }) => idHex ?? '')

  it('forgets what it is told to, and nothing else', async () => {
    const { watch, key, read } = openWatch()
    const before = watch.files.length
    const [first = '', second = '', ...others] = idsOf(await read())
    const { activityFileAckIds } = await link.ackDirectWatchActivityFiles(watch.id, key, [
      first,
      second,
      'ff',
    ])
    expect(activityFileAckIds).toEqual([first, second])
    expect(idsOf(await read())).toEqual(others)
    expect(watch.files).toHaveLength(before - 2)

    const wrong = await link.ackDirectWatchActivityFiles(watch.id, KEY, others)
    expect(wrong).toMatchObject({ authKeyStatus: 'invalid' })
    expect(openPhone('android').directWatch.watch.files).toHaveLength(before - 2)
    expect(JSON.stringify({ ...localStorage })).not.toContain(key)
  })

  it('reads by itself, and tells the application', async () => {
    const { directWatch, watch, key } = openWatch()
    const { bluetooth, coordinator } = directWatch
    coordinator.readingMs = 0
    bluetooth.permission = 'granted'
    const heard = new Promise(resolve => link.addDirectWatchSyncRequestListener(resolve))
    await link.configureDirectWatchSyncCoordinator({ ...CONFIG, authKeyHex: key })
    await link.notifyDirectWatchAppVisible()
    expect(await heard).toMatchObject({ deviceId: watch.id, requested: true })
    const result = await link.getDirectWatchBackgroundSyncResult()
    expect(result).toMatchObject({ authKeyStatus: 'valid', backgroundDeviceId: watch.id, sentTime: true })
    expect((await link.notifyDirectWatchAppVisible()).lastBlockedReason).toBe('interval')
    await link.configureDirectWatchSyncCoordinator({ ...CONFIG, enabled: false })
  })
})
