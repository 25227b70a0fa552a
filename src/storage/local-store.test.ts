import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { WebStorage } from '../../tests/app/web-storage'
import { makePlan } from '../../tests/records'
import { addDays, todayValue } from '../lib/dates'
import { getDayKey, isDayRead } from '../lib/training/day-coverage'
import type { MobileSession } from '../types/session'
import type { PendingSyncAction } from '../types/sync'
import { createEmptySnapshot } from './snapshot'

const TOKEN = 'secret-token'
const WATCH_KEY = '0123456789abcdef0123456789abcdef'
const SESSION: MobileSession = {
  apiBaseUrl: 'https://server.test',
  sessionToken: TOKEN,
  user: { id: 'u1', fullName: 'Иван', email: 'i@team.test', role: 'athlete', athleteId: 'a1' },
}

let storage: WebStorage

beforeEach(() => {
  storage = new WebStorage()
  vi.stubGlobal('localStorage', storage)
})
afterEach(() => vi.unstubAllGlobals())

/** A start of the application: what modules remember is gone, what is stored stays. */
async function start() {
  vi.resetModules()
  const modules = {
    ...(await import('./local-store')),
    ...(await import('./stored-snapshot')),
    ...(await import('./direct-watch-config')),
    ...(await import('./chart-preferences')),
  }
  await modules.initializeProtectedLocalStore()
  return modules
}

function storedText(): string {
  return Array.from({ length: storage.length }, (_, index) =>
    storage.getItem(storage.key(index) ?? ''),
  ).join()
}

describe('secrets', () => {
  it('stay out of the ordinary records', async () => {
    const store = await start()
    await store.saveSession(SESSION)
    await store.saveDirectWatchConfig({
      ...store.loadDirectWatchConfig(),
      authKeyHex: WATCH_KEY.toUpperCase(),
    })
    expect(store.loadSession('')).toEqual({ ...SESSION, apiBaseUrl: 'https://server.test/api/v1' })
    expect(store.loadDirectWatchConfig().authKeyHex).toBe(WATCH_KEY)
    expect(storedText()).not.toMatch(new RegExp(`${TOKEN}|${WATCH_KEY}`, 'i'))

    const restarted = await start()
    expect(restarted.loadSession('')).toMatchObject({ sessionToken: null, user: { id: 'u1' } })
  })

  it('move out of the records of an older version, unless the phone holds newer ones', async () => {
    const slots = new Map([['direct-watch-auth-key', WATCH_KEY]])
    const SecureStorage = {
      get: async ({ key }: { key: string }) => ({ value: slots.get(key) ?? null }),
      set: async ({ key, value }: { key: string; value: string }) => void slots.set(key, value),
      remove: async ({ key }: { key: string }) => void slots.delete(key),
    }
    vi.stubGlobal('Capacitor', { getPlatform: () => 'android', Plugins: { SecureStorage } })
    storage.setItem('kaldrin.mobile.session', JSON.stringify(SESSION))
    storage.setItem('kaldrin.mobile.directWatchConfig', JSON.stringify({ authKeyHex: 'f'.repeat(32) }))

    const store = await start()
    expect(store.loadSession('').sessionToken).toBe(TOKEN)
    expect(store.loadDirectWatchConfig().authKeyHex).toBe(WATCH_KEY)
    expect(slots.get('session-token')).toBe(TOKEN)
    expect(storedText()).not.toMatch(/secret-token|ffff/)

    await store.clearSession('')
    await store.clearDirectWatchConfig()
    expect(slots.size).toBe(0)
  })

  it('need no room on a full phone', async () => {
    await (await start()).saveSession(SESSION)
    storage.isFull = true
    expect((await start()).loadSession('').user?.id).toBe('u1')
  })

  it('of a former user stay closed although the phone has not let go of them', async () => {
    const SecureStorage = {
      get: async () => ({ value: WATCH_KEY }),
      remove: () => Promise.reject(new Error()),
    }
    vi.stubGlobal('Capacitor', { getPlatform: () => 'android', Plugins: { SecureStorage } })
    storage.setItem('kaldrin.mobile.directWatchConfig', JSON.stringify({ deviceId: 'watch' }))
    const store = await start()
    expect(store.loadDirectWatchConfig().authKeyHex).toBe(WATCH_KEY)
    await store.clearDirectWatchConfig().catch(() => {})
    expect((await start()).loadDirectWatchConfig().authKeyHex).toBeNull()
  })

  it('are never left to a native build without a protected store', async () => {
    vi.stubGlobal('Capacitor', { getPlatform: () => 'ios', Plugins: {} })
    await expect(start()).rejects.toThrow('Защищённое хранилище недоступно в этой сборке приложения.')
  })
})

it('reads a stored record of any shape', async () => {
  const keys = ['session', 'snapshot', 'syncQueue', 'directWatchConfig']
  const preferences = ['coachReadinessChartMetrics', 'coachReadinessChartPeriod']
  for (const text of ['null', '5', '[null]', '{}', '"text"', '{"user":{},"assignedPlans":null}', '{broken']) {
    storage.setItem('kaldrin.mobile.snapshotOwnerUserId', 'u1')
    for (const key of [...keys, ...preferences]) storage.setItem(`kaldrin.mobile.${key}`, text)
    const store = await start()
    expect(store.loadSession('https://server.test'), text).toEqual({
      apiBaseUrl: 'https://server.test/api/v1',
      sessionToken: null,
      user: null,
    })
    expect(store.loadSnapshot('u1'), text).toMatchObject(createEmptySnapshot())
    expect(store.loadQueue(), text).toEqual([])
    expect(
      Object.values(store.loadDirectWatchConfig()).every(value => value === null),
      text,
    ).toBe(true)
    expect(store.loadCoachReadinessChartMetrics()).toEqual(['readiness', 'restingHr', 'bodyWeight'])
    expect(store.loadCoachReadinessChartPeriod()).toBe(30)
  }
})

describe('the snapshot', () => {
  const workout = { entryDate: '2026-03-11', startTime: '2026-03-11T07:00:00Z' }
  const snapshot = { ...createEmptySnapshot(), savedAt: '2026-03-11', deviceWorkouts: [workout as never] }

  it('goes without its workouts when the phone has no room for them', async () => {
    const store = await start()
    const setItem = storage.setItem.bind(storage)
    storage.setItem = (key, value) => {
      if (value.includes('startTime')) throw new DOMException('full', 'QuotaExceededError')
      setItem(key, value)
    }
    store.saveSnapshot(snapshot, 'u1')
    expect(store.loadSnapshot('u1')).toEqual({ ...snapshot, deviceWorkouts: [], trainingCoverage: {} })
    expect(snapshot.deviceWorkouts).toEqual([workout])

    storage.isFull = true
    storage.setItem = setItem
    expect(store.saveSnapshot({ ...snapshot }, 'u1')).toBe(false)
    expect(storage.length).toBe(0)
  })

  it('goes without its old reviews before that', async () => {
    const store = await start()
    const coachAiReviews = Array.from(
      { length: 40 },
      (_, index) => ({ observation: `day ${index}` }) as never,
    )
    const setItem = storage.setItem.bind(storage)
    storage.setItem = (key, value) => {
      if (value.includes('day 39')) throw new DOMException('full', 'QuotaExceededError')
      setItem(key, value)
    }
    store.saveSnapshot({ ...snapshot, coachAiReviews }, 'u1')
    const kept = { coachAiReviews: coachAiReviews.slice(0, 30), deviceWorkouts: [workout] }
    expect(store.loadSnapshot('u1')).toMatchObject(kept)
  })

  it('keeps the plans ahead and the last days when half a year no longer fits, and knows what it has lost', async () => {
    const store = await start()
    const days = Array.from({ length: 180 }, (_, index) => addDays(todayValue(), 3 - index))
    const [past, ahead] = [days.filter(day => day < todayValue()), days.filter(day => day >= todayValue())]
    const ofDays = (own: string[]) =>
      own.map(entryDate => ({ id: entryDate, athleteId: 'anna', entryDate, notes: 'x'.repeat(500) }) as never)
    const half = {
      ...createEmptySnapshot(),
      assignedPlans: ahead.map(day => makePlan(day, day)),
      assignedPlanHistory: past.map(day => makePlan(day, day)),
      coachDiaryEntries: ofDays(past),
      executionResults: past.map(day => ({ id: day, assignedPlanId: day }) as never),
      readinessHistory: ofDays(past),
      historyCoverage: { anna: { complete: true, pages: [] } as never },
      trainingCoverage: Object.fromEntries(
        days.map(day => [getDayKey('anna', 'execution', day), `${day}T23:00:00Z`]),
      ),
    }
    storage.room = 20_000
    expect(store.saveSnapshot(half, 'u1')).toBe(true)
    const kept = store.loadSnapshot('u1')
    expect(kept.assignedPlans).toHaveLength(ahead.length)
    const keptDays = kept.readinessHistory.map(({ entryDate }) => entryDate)
    expect(keptDays).toEqual(past.slice(0, keptDays.length))
    expect(keptDays.length).toBeGreaterThan(0)
    expect(kept.executionResults.map(({ id }) => id)).toEqual(keptDays)
    expect(Object.keys(kept.trainingCoverage ?? {})).toHaveLength(ahead.length + keptDays.length)
    expect(kept.historyCoverage).toEqual({})
  })

  it('keeps yesterday and the plans of the next three days when those ahead alone are too many', async () => {
    const store = await start()
    const days = Array.from({ length: 30 }, (_, index) => addDays(todayValue(), index - 1))
    // A coach has looked at some of the days, too.
    const slices = ['active', ...days.slice(0, 1), ...days.slice(9, 11)]
    const trainingCoverage = Object.fromEntries(
      slices.map(slice => [getDayKey('anna', 'plans', slice), new Date().toISOString()]),
    )
    const assignedPlans = days.map(day => makePlan(day, day))
    storage.room = 4000
    expect(store.saveSnapshot({ ...createEmptySnapshot(), assignedPlans, trainingCoverage }, 'u1')).toBe(true)
    const data = store.loadSnapshot('u1')
    expect(data.assignedPlans.map(({ id }) => id)).toEqual(days.slice(0, 4))
    expect(days.filter(day => isDayRead({ data }, 'anna', day, 'plans'))).toEqual(days.slice(0, 4))
  })

  it('belongs to one user', async () => {
    const store = await start()
    store.saveSnapshot(snapshot, 'u1')
    expect(store.loadSnapshot('u2')).toEqual(createEmptySnapshot())
    expect(store.loadSnapshot('')).toEqual(createEmptySnapshot())
    store.saveSnapshot(snapshot, null)
    expect(storage.length).toBe(0)
  })
})

it('says so when the phone drops a write of the queue', async () => {
  const store = await start()
  storage.setItem = () => {}
  expect(() => store.saveQueue([{ id: 'x' } as PendingSyncAction])).toThrow(/^Не удалось сохранить очередь/)
})

it('reads the settings of a watch and of the charts by their rules', async () => {
  const store = await start()
  const config = {
    deviceName: '  Band ',
    lastHistorySyncFileCount: '12',
    lastHistorySyncTotalDays: -1,
    lastServiceStatus: 'unknown',
    weatherLatitude: -33.9,
    weatherLongitude: '',
  }
  storage.setItem('kaldrin.mobile.directWatchConfig', JSON.stringify(config))
  expect(store.loadDirectWatchConfig()).toMatchObject({
    deviceName: 'Band',
    lastHistorySyncFileCount: 12,
    lastHistorySyncTotalDays: null,
    lastServiceStatus: null,
    weatherLatitude: -33.9,
    weatherLongitude: null,
  })
  expect(store.normalizeAuthKey(WATCH_KEY.match(/../g)?.join(': ').toUpperCase())).toBe(WATCH_KEY)
  expect(store.normalizeAuthKey(WATCH_KEY.slice(1))).toBeNull()

  const many = ['painLevel', 'painLevel', 'steps', 'readiness', 'restingHr', 'bodyWeight', 'sleepHours']
  expect(store.normalizeCoachReadinessChartMetrics(many)).toEqual([
    'painLevel',
    'readiness',
    'restingHr',
    'bodyWeight',
  ])
  expect(['20', 15, 25].map(store.normalizeCoachReadinessChartPeriod)).toEqual([20, 15, 30])
})
