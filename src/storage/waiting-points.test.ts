/*
 * Sends writes through the queue into a fake localStorage and reads them back unpacked, to check
 * which workout points survive. enqueueActions stores them, readWaiting loads and unpacks them,
 * and `room` limits what the storage takes. The tests share one storage, which is emptied and
 * given unlimited room before each.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { WebStorage } from '../../tests/app/web-storage'
import { makeWorkout, makeWorkoutSamples } from '../../tests/records'
import { createPendingAction } from '../sync/pending-action'
import { enqueueActions } from '../sync/queue-changes'
import type { DeviceWorkout } from '../types/device-health'
import { loadQueue } from './local-store'
import { areWorkoutPointsLeftOut, unpackQueuedPoints } from './waiting-points'

const SECONDS = 7200
/**
 * Second 7 has no heart rate and second 75 has 105, so this column needs a value for each point.
 * The raw payload is a new but equal object each time: toColumn stores it once only because it
 * compares records as JSON.
 */
const EACH = makeWorkoutSamples(SECONDS).map((sample, second) => ({
  ...sample,
  heartRateBpm: second % 60 === 7 ? null : 100 + (second % 70),
  rawPayload: { sourceBundleIdentifier: 'watch.app' },
}))
const training = makeWorkout({ provider: 'apple-health', activeCalories: 680, samples: EACH })

const storage = new WebStorage()
const wait = (workouts: DeviceWorkout[], provider = 'apple-health') => {
  const body = { entryDate: workouts[0]?.entryDate, provider, workouts }
  return createPendingAction('device-workouts', body, 'anna', 'athlete')
}
const report = createPendingAction('execution', { notes: 'x'.repeat(60_000) }, 'anna', 'athlete')
/**
 * A report has no workouts; without the empty list, flatMap would add undefined for it.
 */
const readWaiting = () =>
  loadQueue().flatMap(action => (unpackQueuedPoints(action).body['workouts'] as DeviceWorkout[]) ?? [])

beforeEach(() => {
  storage.clear()
  storage.room = Number.POSITIVE_INFINITY
  vi.stubGlobal('localStorage', storage)
})

it('keeps a value a second of two hours in little room, and sends it as it was', () => {
  enqueueActions([wait([training])])
  expect(storage.getItem('kaldrin.mobile.syncQueue')?.length).toBeLessThan(SECONDS * 5)
  expect(readWaiting()).toEqual([training])
})

// The report takes over 60,000 of the 70,000, and the heart rates alone need about 28,800
// characters (7,200 × 4), so both do not fit.
it('lets the points go before a report, and says so to whoever reads the day again', () => {
  enqueueActions([wait([training])])
  storage.room = 70_000
  enqueueActions([report])
  expect(loadQueue().map(({ kind }) => kind)).toEqual(['device-workouts', 'execution'])
  const [left] = readWaiting()
  expect(left).toMatchObject({ activeCalories: 680, samples: [] })
  expect(left && areWorkoutPointsLeftOut(left)).toBe(true)
})

it('leaves out the places that an earlier version has kept of a run', () => {
  const rawPayload = { gps: { latitude: 43.238, longitude: 76.945 } }
  enqueueActions([
    wait([{ ...training, samples: makeWorkoutSamples(2).map(point => ({ ...point, rawPayload })) }]),
  ])
  expect(JSON.stringify(readWaiting())).not.toMatch(/43\.238|76\.945/)
})

it('sends a forgotten recording of an earlier version, which no server takes whole, with a point a minute', () => {
  enqueueActions([wait([makeWorkout({ samples: makeWorkoutSamples(13 * 3600) })])])
  expect(readWaiting()[0]?.samples).toHaveLength(13 * 60)
})

// '17:30' parses to NaN and an empty list has no start, so packPoints returns both lists
// unchanged.
it('sends points of another form as they are', () => {
  const odd = makeWorkout({
    samples: makeWorkoutSamples(2).map(point => ({ ...point, sampleTime: '17:30' })),
  })
  enqueueActions([wait([odd, makeWorkout({ samples: [] })])])
  expect(readWaiting()).toEqual([odd, makeWorkout({ samples: [] })])
})
