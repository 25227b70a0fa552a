/*
 * Tests the path from watch files to finished workouts, and the reading of heart rates from the
 * raw bytes of freestyle files. Most cases build files with the shared fixtures, pass them through
 * `buildWorkouts` and compare only the relevant fields. Times are given as minutes after a common
 * start, so the expected durations and ends can be read directly from the numbers.
 */
import { describe, expect, it } from 'vitest'
import {
  DAY_DETAILS,
  FREESTYLE_DETAILS,
  makeReading,
  makeWatchFile,
  RUN_DETAILS,
  RUN_SUMMARY,
} from '../../../tests/watch-reading'
import { getDirectWatchWorkoutActivitySamples } from './freestyle-samples'
import type { DirectWatchDecryptedPacket } from './packet-record'
import { buildDirectWatchDeviceWorkouts } from './workouts'

const DAY = '2025-03-04'
const START = { timestamp: `${DAY}T10:00:00Z` }
/**
 * Negative minutes are allowed and give a time before the start, for example -1 for 09:59.
 */
const at = (minute: number) => new Date(Date.parse(START.timestamp) + minute * 60_000).toISOString()
const makeSample = (heartRate: number, minute: number) => ({ heartRate, sampleTime: at(minute) })

/**
 * The same files serve as probe and as activity packets, so a day file in the list can also supply
 * samples to a workout.
 */
const buildWorkouts = (...files: DirectWatchDecryptedPacket[]) =>
  buildDirectWatchDeviceWorkouts(DAY, makeReading(files), files).workouts

it('builds one workout from files whose ids start with the same ten characters, ignoring their case', () => {
  // The maximum of 255 is outside the valid range. The workout therefore takes 170 from the
  // samples, and `summaryHeartRateSamples` contains only the average.
  const summary = makeWatchFile(
    { ...RUN_SUMMARY, ...START, idHex: 'aabbccdd01-1' },
    {
      activityCalories: 400,
      activityHeartRateAvg: 150,
      activityHeartRateMax: 255,
      activityWorkoutDistanceMeters: 5000,
      activityWorkoutDurationMinutes: 25,
      activityWorkoutSteps: 4000,
    },
  )
  // This file has no summary values and is passed first, so the test also shows that the summary
  // is found at a later position.
  const details = makeWatchFile(
    { ...RUN_DETAILS, ...START, idHex: 'AABBCCDD01-0' },
    { activitySamples: [makeSample(140, 0), makeSample(170, 20)] },
  )
  const [workout, ...others] = buildWorkouts(details, summary)
  expect(others).toEqual([])
  // The summary has no end time, so the end is the last sample at minute 20, although the stated
  // duration is 25 minutes. Pace and speed are derived from that duration: 1500 s / 5 km = 300,
  // and 5 km in 25 minutes = 12 km/h.
  expect(workout).toMatchObject({
    averageHeartRateBpm: 150,
    endTime: at(20),
    maxHeartRateBpm: 170,
    sourceWorkoutId: 'direct-watch:workout-file:1:1:AABBCCDD01',
    startTime: at(0),
    workoutType: 'outdoor-run',
    rawPayload: {
      activityFileProbeRequests: [{ idHex: 'AABBCCDD01-0' }, { idHex: 'aabbccdd01-1' }],
      dataCompleteness: 'complete',
      packetCount: 2,
      summaryHeartRateSamples: [150],
      workoutSummary: { paceAvgSecondsPerKm: 300, speedAvgKmh: 12 },
    },
  })
})

// Each row holds the title, the file content, the expected duration and the expected end in
// minutes after the start. A null duration still gives an end, because a workout lasts at least
// one minute. The 525,600 minutes are 365 days.
it.each<[string, DirectWatchDecryptedPacket, number | null, number]>([
  ['the times of its samples', { activitySamples: [makeSample(90, 0), makeSample(90, 45)] }, 45, 45],
  ['the number of its samples', { activitySampleCount: 30 }, 30, 30],
  ['one minute if there is only one sample', { activitySampleCount: 1 }, null, 1],
  ['one minute if the end is before the start', { activityWorkoutEndTime: '2024-03-04T10:30:00Z' }, null, 1],
  [
    'one minute if the last sample is a year later',
    { activitySamples: [makeSample(90, 0), makeSample(90, 525_600)] },
    null,
    1,
  ],
])('calculates the end of a workout without a summary from %s', (_, content, durationMinutes, end) => {
  const [workout] = buildWorkouts(makeWatchFile({ ...RUN_DETAILS, ...START }, content))
  expect(workout).toMatchObject({ durationMinutes, startTime: at(0), endTime: at(end) })
})

it('calculates the duration of a freestyle workout from one sample per second', () => {
  // 3660 samples at one per second are 61 minutes. In a file that isn't freestyle, the same count
  // would mean 3660 minutes and be rejected.
  const details = makeWatchFile({ ...FREESTYLE_DETAILS, ...START }, { activitySampleCount: 3660 })
  expect(buildWorkouts(details)).toMatchObject([{ durationMinutes: 61, endTime: at(61) }])
})

it('ignores a duration of more than a day', () => {
  // 3660 minutes are 61 hours. The duration is dropped, no other source is available, and the end
  // falls back to one minute after the start.
  const summary = makeWatchFile({ ...RUN_SUMMARY, ...START }, { activityWorkoutDurationMinutes: 3660 })
  expect(buildWorkouts(summary)).toMatchObject([{ durationMinutes: null, endTime: at(1) }])
})

it('does not add a workout to the next day if it lasts past midnight', () => {
  // The file starts on the evening before `DAY`, and its only sample is on `DAY`. The date of the
  // file decides, so the result is empty.
  const file = makeWatchFile(
    { ...RUN_DETAILS, timestamp: '2025-03-03T23:30:00Z' },
    { activitySamples: [{ heartRate: 120, sampleTime: `${DAY}T00:10:00Z` }] },
  )
  expect(buildWorkouts(file)).toEqual([])
})

describe('samples of a workout', () => {
  it('combines GPS data and heart rate of the same time in one sample, with null for impossible values', () => {
    // The position at minute 1 exceeds the limits for speed and distance but still yields a sample
    // with null values. The activity sample at minute 2 has neither a valid heart rate nor oxygen
    // and disappears, so three samples remain. The pace at minute 0 is 1000 / 4 = 250.
    const [workout] = buildWorkouts(
      makeWatchFile(
        { ...RUN_DETAILS, ...START },
        {
          activityWorkoutGpsSamples: [
            { sampleTime: at(0), speedMetersPerSecond: 4, distanceMeters: 10, latitude: 43 },
            { sampleTime: at(1), speedMetersPerSecond: 25, distanceMeters: 500_001 },
          ],
          activitySamples: [makeSample(120, 0), makeSample(0, 2), { ...makeSample(255, 3), spo2: 97 }],
        },
      ),
    )
    expect(workout?.samples).toMatchObject([
      {
        distanceMeters: 10,
        heartRateBpm: 120,
        paceSecondsPerKm: 250,
        rawPayload: { gps: { latitude: 43 }, source: 'direct-watch-workout-file' },
      },
      { distanceMeters: null, speedMetersPerSecond: null, paceSecondsPerKm: null },
      { heartRateBpm: null, oxygenSaturationPercent: 97 },
    ])
  })

  it('adds day samples to a workout for the times at which the workout has no samples of its own', () => {
    // The workout ends at its last own sample at minute 1, in spite of the duration of 3 minutes.
    // Of the day samples, -1 and 2 are therefore outside the window, 1 is already taken, and only
    // 0 is added.
    const run = makeWatchFile(
      { ...RUN_DETAILS, ...START },
      {
        activitySamples: [makeSample(120, 1)],
        activityWorkoutDurationMinutes: 3,
        activityWorkoutStartTime: at(0),
      },
    )
    const minutes = makeWatchFile(
      { ...DAY_DETAILS, ...START },
      { activitySamples: [-1, 0, 1, 2].map(minute => makeSample(80, minute)) },
    )
    const [workout] = buildWorkouts(run, minutes)
    expect(workout?.samples.map(({ heartRateBpm }) => heartRateBpm)).toEqual([80, 120])
    expect(workout?.samples[0]?.rawPayload?.['source']).toBe('direct-watch-day-file-workout-window')
  })
})

describe('samples of a freestyle file', () => {
  // Builds a header of variable length, the given number of four-byte records, and four final
  // bytes that differ from the records.
  const makeFreestyleFile = (headerBytes: number, records: number) =>
    makeWatchFile(
      { ...FREESTYLE_DETAILS, ...START },
      { activityFileRawHex: `${'ff'.repeat(headerBytes)}${'78010000'.repeat(records)}${'5a010000'}` },
    )

  it.each([52, 57, 64])(
    'reads a heart rate for every second of a freestyle file after a header of %i bytes',
    headerBytes => {
      // The final four bytes must not count as a sample, so 600 records give exactly 600 samples.
      const samples = getDirectWatchWorkoutActivitySamples(makeFreestyleFile(headerBytes, 600))
      expect(samples).toHaveLength(600)
      const [first, second] = samples.map(({ sampleTime }) => Date.parse(sampleTime ?? ''))
      expect(second).toBe((first ?? 0) + 1000)
      // These samples are not part of the workout itself, which takes its own samples from
      // `activitySamples` and not from the raw bytes.
      expect(buildWorkouts(makeFreestyleFile(headerBytes, 600))[0]?.samples).toEqual([])
    },
  )

  it('reads the last four bytes of a freestyle file as a sample only if the checksum was invalid', () => {
    // Same file as above with 600 records, so the additional sample can only come from the final
    // four bytes.
    const file = { ...makeFreestyleFile(52, 600), activityFileCrcValid: false }
    expect(getDirectWatchWorkoutActivitySamples(file)).toHaveLength(601)
  })

  it.each([
    ['the file has fewer than ten records', makeFreestyleFile(52, 9)],
    [
      'the file has another layout',
      makeWatchFile({ ...FREESTYLE_DETAILS, ...START }, { activityFileRawHex: '00'.repeat(900) }),
    ],
    [
      'the hex text has an odd length',
      makeWatchFile({ ...FREESTYLE_DETAILS, ...START }, { activityFileRawHex: 'abc' }),
    ],
  ])('reads no samples from a freestyle file if %s', (_, file) => {
    expect(getDirectWatchWorkoutActivitySamples(file)).toEqual([])
  })
})
