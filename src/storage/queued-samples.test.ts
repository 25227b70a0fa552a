/*
 * Sends queued device workouts on a round trip: `enqueueActions` stores them, `loadQueue` reads
 * them, and `unpackQueuedSamples` returns what would be sent. The tests share one `WebStorage` in
 * place of `localStorage`, so each must start with an empty queue and unlimited room.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { WebStorage } from '../../tests/app/web-storage'
import { makeWorkout, makeWorkoutSamples } from '../../tests/records'
import { createPendingAction } from '../sync/pending-action'
import { enqueueActions } from '../sync/queue-changes'
import type { DeviceWorkout } from '../types/device-health'
import { loadQueue } from './local-store'
import { areWorkoutSamplesMissing, unpackQueuedSamples } from './queued-samples'

const SECONDS = 7200
/**
 * The heart rate changes between samples and needs a value for each, with one gap per minute. The
 * `rawPayload` objects are separate but equal, so they pack into a single value only because
 * `toColumn` compares objects by their JSON text.
 */
const SAMPLES = makeWorkoutSamples(SECONDS).map((sample, second) => ({
  ...sample,
  heartRateBpm: second % 60 === 7 ? null : 100 + (second % 70),
  rawPayload: { sourceBundleIdentifier: 'watch.app' },
}))
const workout = makeWorkout({ provider: 'apple-health', activeCalories: 680, samples: SAMPLES })

const storage = new WebStorage()
const createWrite = (workouts: DeviceWorkout[], provider = 'apple-health') => {
  const body = { entryDate: workouts[0]?.entryDate, provider, workouts }
  return createPendingAction('device-workouts', body, 'anna', 'athlete')
}
const report = createPendingAction('execution', { notes: 'x'.repeat(60_000) }, 'anna', 'athlete')
const loadQueuedWorkouts = () =>
  loadQueue().flatMap(action => (unpackQueuedSamples(action).body['workouts'] as DeviceWorkout[]) ?? [])

beforeEach(() => {
  storage.clear()
  storage.room = Number.POSITIVE_INFINITY
  vi.stubGlobal('localStorage', storage)
})

it('stores each sample in fewer than five characters and sends it unchanged', () => {
  enqueueActions([createWrite([workout])])
  // Heart rates of 100 to 169 take four characters with the comma, and the 120 gaps (`null,`) take
  // five: 28,920 of the 36,000 allowed. A second field with a value for each sample would not fit.
  expect(storage.getItem('kaldrin.mobile.syncQueue')?.length).toBeLessThan(SECONDS * 5)
  expect(loadQueuedWorkouts()).toEqual([workout])
})

it('removes samples to make room for a report, and marks the workout', () => {
  enqueueActions([createWrite([workout])])
  // The report has 60,000 characters and the packed workout more than 28,000, so both fit into
  // 70,000 only without the samples.
  storage.room = 70_000
  enqueueActions([report])
  expect(loadQueue().map(({ kind }) => kind)).toEqual(['device-workouts', 'execution'])
  const [stored] = loadQueuedWorkouts()
  expect(stored).toMatchObject({ activeCalories: 680, samples: [] })
  expect(stored && areWorkoutSamplesMissing(stored)).toBe(true)
})

it('removes GPS positions that older app versions have stored', () => {
  const rawPayload = { gps: { latitude: 43.238, longitude: 76.945 } }
  enqueueActions([
    createWrite([{ ...workout, samples: makeWorkoutSamples(2).map(sample => ({ ...sample, rawPayload })) }]),
  ])
  expect(JSON.stringify(loadQueuedWorkouts())).not.toMatch(/43\.238|76\.945/)
})

it('sends only one sample per minute of a workout that is too long for the server', () => {
  enqueueActions([createWrite([makeWorkout({ samples: makeWorkoutSamples(13 * 3600) })])])
  expect(loadQueuedWorkouts()[0]?.samples).toHaveLength(13 * 60)
})

it('sends samples with an unexpected time format unchanged', () => {
  // `Date.parse` can't read `17:30`, so `packSamples` returns this list as it is. An empty list
  // has no first time and is returned the same way.
  const unusual = makeWorkout({
    samples: makeWorkoutSamples(2).map(sample => ({ ...sample, sampleTime: '17:30' })),
  })
  enqueueActions([createWrite([unusual, makeWorkout({ samples: [] })])])
  expect(loadQueuedWorkouts()).toEqual([unusual, makeWorkout({ samples: [] })])
})
