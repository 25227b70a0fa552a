import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { WebStorage } from '../../tests/app/web-storage'
import { makePlan } from '../../tests/records'
import { addDays, todayValue } from '../lib/dates'
import { getCoverageKey, isDayLoaded } from '../lib/training/day-coverage'
import type { MobileSession } from '../types/session'
import type { PendingSyncAction } from '../types/sync'
import { createEmptySnapshot } from './snapshot'

const TOKEN = 'secret-token'
/**
 * 32 hex digits in lower case, the form that the store returns. Tests pass the same key in capital
 * letters or with separators and expect this text back.
 */
const WATCH_KEY = '0123456789abcdef0123456789abcdef'
const SESSION: MobileSession = {
  apiBaseUrl: 'https://server.test',
  sessionToken: TOKEN,
  user: { id: 'u1', fullName: 'Иван', email: 'i@team.test', role: 'athlete', athleteId: 'a1' },
}

let storage: WebStorage

// The storage must be replaced before startApp imports the modules, and a new one for each test
// keeps records from leaking into the next.
beforeEach(() => {
  storage = new WebStorage()
  vi.stubGlobal('localStorage', storage)
})
// Also removes the Capacitor global that some tests set, so that the next test runs as a web page
// again.
afterEach(() => vi.unstubAllGlobals())

/** Starts the app again: variables of modules are lost, and local storage stays. */
async function startApp() {
  // Without this, the imports below would return the modules already in memory, and a token kept
  // in a variable would seem to have survived the restart.
  vi.resetModules()
  const modules = {
    ...(await import('./local-store')),
    ...(await import('./stored-snapshot')),
    ...(await import('./direct-watch-config')),
    ...(await import('./chart-preferences')),
  }
  // Has to finish before a test uses the modules: it fills the variables from which loadSession
  // and loadDirectWatchConfig take the secrets.
  await modules.initializeProtectedLocalStore()
  return modules
}

/**
 * Joins the values of all records into one text, so that a search for a secret covers every
 * record, whatever its key. The keys themselves are not included.
 */
function readLocalStorage(): string {
  return Array.from({ length: storage.length }, (_, index) =>
    storage.getItem(storage.key(index) ?? ''),
  ).join()
}

describe('the session token and the key of the watch', () => {
  it('never writes the session token and the key of the watch to local storage', async () => {
    const store = await startApp()
    await store.saveSession(SESSION)
    // Saves the key in capital letters. The store has to return it in lower case, and the search
    // below ignores case so that neither form can slip through.
    await store.saveDirectWatchConfig({
      ...store.loadDirectWatchConfig(),
      authKeyHex: WATCH_KEY.toUpperCase(),
    })
    expect(store.loadSession('')).toEqual({ ...SESSION, apiBaseUrl: 'https://server.test/api/v1' })
    expect(store.loadDirectWatchConfig().authKeyHex).toBe(WATCH_KEY)
    expect(readLocalStorage()).not.toMatch(new RegExp(`${TOKEN}|${WATCH_KEY}`, 'i'))

    // No Capacitor global is set here, so the token lived only in memory and is gone after the
    // restart. The user is still in local storage and has to be returned without a token.
    const restarted = await startApp()
    expect(restarted.loadSession('')).toMatchObject({ sessionToken: null, user: { id: 'u1' } })
  })

  it('moves the token and the watch key to protected storage, but does not replace newer values there', async () => {
    // Protected storage starts with a watch key but no token. So the token has to be taken from
    // local storage, while the key "ffff…" found there must lose against the one already
    // protected.
    const slots = new Map([['direct-watch-auth-key', WATCH_KEY]])
    const SecureStorage = {
      get: async ({ key }: { key: string }) => ({ value: slots.get(key) ?? null }),
      set: async ({ key, value }: { key: string; value: string }) => void slots.set(key, value),
      remove: async ({ key }: { key: string }) => void slots.delete(key),
    }
    vi.stubGlobal('Capacitor', { getPlatform: () => 'android', Plugins: { SecureStorage } })
    storage.setItem('kaldrin.mobile.session', JSON.stringify(SESSION))
    storage.setItem('kaldrin.mobile.directWatchConfig', JSON.stringify({ authKeyHex: 'f'.repeat(32) }))

    const store = await startApp()
    expect(store.loadSession('').sessionToken).toBe(TOKEN)
    expect(store.loadDirectWatchConfig().authKeyHex).toBe(WATCH_KEY)
    expect(slots.get('session-token')).toBe(TOKEN)
    // Both secrets have to leave local storage, including the watch key that was not used.
    expect(readLocalStorage()).not.toMatch(/secret-token|ffff/)

    await store.clearSession('')
    await store.clearDirectWatchConfig()
    // Clearing has to delete the entries. An entry with an empty value would still count here.
    expect(slots.size).toBe(0)
  })

  it('loads the login session if the storage is full', async () => {
    await (await startApp()).saveSession(SESSION)
    // The stored session has no token in it, so the start has no secret to remove and must not
    // attempt a write. A write that throws at this point would keep the app from starting.
    storage.isFull = true
    expect((await startApp()).loadSession('').user?.id).toBe('u1')
  })

  it('does not use a deleted watch key again if protected storage has failed to delete it', async () => {
    // The get method returns the key even after remove has been called, as if the deletion had
    // failed on the phone.
    const SecureStorage = {
      get: async () => ({ value: WATCH_KEY }),
      remove: () => Promise.reject(new Error()),
    }
    vi.stubGlobal('Capacitor', { getPlatform: () => 'android', Plugins: { SecureStorage } })
    // A start reads the protected key only if this record exists. Without it, the first check
    // below would find no key.
    storage.setItem('kaldrin.mobile.directWatchConfig', JSON.stringify({ deviceId: 'watch' }))
    const store = await startApp()
    expect(store.loadDirectWatchConfig().authKeyHex).toBe(WATCH_KEY)
    // The failed deletion may reject this call. What counts is the next start, where the missing
    // watch record keeps the leftover key from being read.
    await store.clearDirectWatchConfig().catch(() => {})
    expect((await startApp()).loadDirectWatchConfig().authKeyHex).toBeNull()
  })

  it('fails to start if a native app has no protected storage', async () => {
    vi.stubGlobal('Capacitor', { getPlatform: () => 'ios', Plugins: {} })
    // The error comes from initializeProtectedLocalStore inside startApp, so the app stops before
    // a session can be loaded or saved.
    await expect(startApp()).rejects.toThrow('Защищённое хранилище недоступно в этой сборке приложения.')
  })
})

it('returns default values for damaged records', async () => {
  const keys = ['session', 'snapshot', 'syncQueue', 'directWatchConfig']
  const preferences = ['coachReadinessChartMetrics', 'coachReadinessChartPeriod']
  // Covers valid JSON of the wrong type, a list and objects without usable fields, and text that
  // is not JSON at all.
  for (const text of ['null', '5', '[null]', '{}', '"text"', '{"user":{},"assignedPlans":null}', '{broken']) {
    // Names u1 as the owner, so that the empty snapshot expected below can't be explained by a
    // different user.
    storage.setItem('kaldrin.mobile.snapshotOwnerUserId', 'u1')
    for (const key of [...keys, ...preferences]) storage.setItem(`kaldrin.mobile.${key}`, text)
    // Starts again for each text, because initializeProtectedLocalStore itself reads the damaged
    // session and watch records and must not throw.
    const store = await startApp()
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

describe('saveSnapshot', () => {
  const workout = { entryDate: '2026-03-11', startTime: '2026-03-11T07:00:00Z' }
  const snapshot = { ...createEmptySnapshot(), savedAt: '2026-03-11', deviceWorkouts: [workout as never] }

  it('leaves out workouts if there is no room for them', async () => {
    const store = await startApp()
    const setItem = storage.setItem.bind(storage)
    // Refuses only values that contain a workout. The same snapshot without workouts fits, so the
    // store has to try again with less.
    storage.setItem = (key, value) => {
      if (value.includes('startTime')) throw new DOMException('full', 'QuotaExceededError')
      setItem(key, value)
    }
    store.saveSnapshot(snapshot, 'u1')
    expect(store.loadSnapshot('u1')).toEqual({ ...snapshot, deviceWorkouts: [], trainingCoverage: {} })
    // Only the stored copy may lose its workouts. The object in memory is still in use by the
    // caller.
    expect(snapshot.deviceWorkouts).toEqual([workout])
  })

  it('returns false and deletes the old snapshot if the storage is full', async () => {
    const store = await startApp()
    store.saveSnapshot(snapshot, 'u1')
    storage.isFull = true
    expect(store.saveSnapshot({ ...snapshot }, 'u1')).toBe(false)
    // No record may remain. Otherwise the next start would show the older snapshot as if it were
    // the last one saved.
    expect(storage.length).toBe(0)
  })

  it('leaves out old reviews before workouts', async () => {
    const store = await startApp()
    const coachAiReviews = Array.from(
      { length: 40 },
      (_, index) => ({ observation: `day ${index}` }) as never,
    )
    const setItem = storage.setItem.bind(storage)
    // Refuses the full list of 40 reviews, the only one that contains "day 39". Shortened to the
    // first 30, "day 0" to "day 29", it fits, and the workouts don't have to go.
    storage.setItem = (key, value) => {
      if (value.includes('day 39')) throw new DOMException('full', 'QuotaExceededError')
      setItem(key, value)
    }
    store.saveSnapshot({ ...snapshot, coachAiReviews }, 'u1')
    const kept = { coachAiReviews: coachAiReviews.slice(0, 30), deviceWorkouts: [workout] }
    expect(store.loadSnapshot('u1')).toMatchObject(kept)
  })

  it('leaves out the oldest days if half a year is too large, and marks them as not loaded', async () => {
    const store = await startApp()
    // Newest first: index 0 is three days from now and index 179 is 176 days ago. This gives 4
    // upcoming days, today included, and 176 past ones.
    const days = Array.from({ length: 180 }, (_, index) => addDays(todayValue(), 3 - index))
    const [past, upcoming] = [days.filter(day => day < todayValue()), days.filter(day => day >= todayValue())]
    // The long notes make the past days too large: 176 days in two lists with 500 characters each
    // are 176,000 characters, far above the room set below.
    const ofDays = (own: string[]) =>
      own.map(entryDate => ({ id: entryDate, athleteId: 'anna', entryDate, notes: 'x'.repeat(500) }) as never)
    const halfYear = {
      ...createEmptySnapshot(),
      assignedPlans: upcoming.map(day => makePlan(day, day)),
      assignedPlanHistory: past.map(day => makePlan(day, day)),
      coachDiaryEntries: ofDays(past),
      executionResults: past.map(day => ({ id: day, assignedPlanId: day }) as never),
      readinessHistory: ofDays(past),
      historyCoverage: { anna: { complete: true, pages: [] } as never },
      trainingCoverage: Object.fromEntries(
        days.map(day => [getCoverageKey('anna', 'execution', day), `${day}T23:00:00Z`]),
      ),
    }
    storage.room = 20_000
    expect(store.saveSnapshot(halfYear, 'u1')).toBe(true)
    const kept = store.loadSnapshot('u1')
    expect(kept.assignedPlans).toHaveLength(upcoming.length)
    const keptDays = kept.readinessHistory.map(({ entryDate }) => entryDate)
    // The kept days must be the newest ones without a gap, which is the start of the list.
    expect(keptDays).toEqual(past.slice(0, keptDays.length))
    expect(keptDays.length).toBeGreaterThan(0)
    // Results have no date of their own. They must follow the plans they refer to, or results
    // without a plan would remain.
    expect(kept.executionResults.map(({ id }) => id)).toEqual(keptDays)
    // Each removed day also loses its coverage entry. With the entry left in place, the app would
    // take the day for loaded and empty.
    expect(Object.keys(kept.trainingCoverage ?? {})).toHaveLength(upcoming.length + keptDays.length)
    // The history was marked as complete, which is no longer true once days are left out.
    expect(kept.historyCoverage).toEqual({})
  })

  it('keeps only the plans from yesterday to the day after tomorrow if the upcoming ones are too large', async () => {
    const store = await startApp()
    // Starts with yesterday, so index 0 to 3 are yesterday, today, tomorrow and the day after.
    // These four are expected to stay.
    const days = Array.from({ length: 30 }, (_, index) => addDays(todayValue(), index - 1))
    // The list of active plans was loaded, and the plans of some single days.
    const slices = ['active', ...days.slice(0, 1), ...days.slice(9, 11)]
    const trainingCoverage = Object.fromEntries(
      slices.map(slice => [getCoverageKey('anna', 'plans', slice), new Date().toISOString()]),
    )
    const assignedPlans = days.map(day => makePlan(day, day))
    storage.room = 4000
    expect(store.saveSnapshot({ ...createEmptySnapshot(), assignedPlans, trainingCoverage }, 'u1')).toBe(true)
    const data = store.loadSnapshot('u1')
    expect(data.assignedPlans.map(({ id }) => id)).toEqual(days.slice(0, 4))
    // Today and the next two days were covered only by the "active" list and must still count as
    // loaded. That entry can't simply be kept, because it would also cover later days whose plans
    // were left out. The single days 8 and 9 days from now have to lose their mark too.
    expect(days.filter(day => isDayLoaded({ data }, 'anna', day, 'plans'))).toEqual(days.slice(0, 4))
  })

  it('stores the snapshot for one user only', async () => {
    const store = await startApp()
    store.saveSnapshot(snapshot, 'u1')
    expect(store.loadSnapshot('u2')).toEqual(createEmptySnapshot())
    expect(store.loadSnapshot('')).toEqual(createEmptySnapshot())
    // Saving without a user stores nothing and also removes the snapshot of the previous user.
    store.saveSnapshot(snapshot, null)
    expect(storage.length).toBe(0)
  })
})

it('throws if the storage ignores a write of the queue', async () => {
  const store = await startApp()
  // Drops the write without throwing, so the store can't take the absence of an error as success.
  storage.setItem = () => {}
  expect(() => store.saveQueue([{ id: 'x' } as PendingSyncAction])).toThrow(/^Не удалось сохранить очередь/)
})

it('corrects invalid values in the stored settings of the watch', async () => {
  const store = await startApp()
  // The count as text becomes a number, and a negative count becomes null, while a negative
  // latitude is valid and stays. The empty longitude must become null: Number('') is 0, which
  // would be a real place.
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
})

it('accepts the key of a watch with separators and capital letters', async () => {
  const store = await startApp()
  // Turns the key into "01: 23: 45: …" in capital letters. The second check removes one digit, and
  // 31 digits are not accepted.
  expect(store.normalizeAuthKey(WATCH_KEY.match(/../g)?.join(': ').toUpperCase())).toBe(WATCH_KEY)
  expect(store.normalizeAuthKey(WATCH_KEY.slice(1))).toBeNull()
})

it('removes unknown and duplicate settings of the charts', async () => {
  const store = await startApp()
  // After the second "painLevel" and the unknown "steps" are removed, five metrics remain. Only
  // the first four are kept, so "sleepHours" is dropped.
  const many = ['painLevel', 'painLevel', 'steps', 'readiness', 'restingHr', 'bodyWeight', 'sleepHours']
  expect(store.normalizeCoachReadinessChartMetrics(many)).toEqual([
    'painLevel',
    'readiness',
    'restingHr',
    'bodyWeight',
  ])
  // A number written as text is accepted, and 25, which is not one of the offered periods, becomes
  // the default of 30.
  expect(['20', 15, 25].map(store.normalizeCoachReadinessChartPeriod)).toEqual([20, 15, 30])
})
