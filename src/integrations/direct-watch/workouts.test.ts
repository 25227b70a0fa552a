/*
 * Feeds made-up watch files to the workout builder and compares the workouts that come out: which
 * files belong together, how the length and the end are found, and which samples a workout gets.
 * Times are minutes counted from one start, 10:00 UTC on one day, so an expected end can be read
 * as a length. The freestyle cases also call the sample reader directly, because the builder's
 * result doesn't show what that reader found in the raw bytes.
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
 * Gives the time that many minutes after the start: `at(20)` is 10:20 UTC. A negative minute lies
 * before the start, so `at(-1)` is 09:59.
 */
const at = (minute: number) => new Date(Date.parse(START.timestamp) + minute * 60_000).toISOString()
const pulse = (heartRate: number, minute: number) => ({ heartRate, sampleTime: at(minute) })

/**
 * Passes the same files twice, inside the reading and as the list of files to build from, so that
 * nothing in one is absent from the other.
 */
const build = (...files: DirectWatchDecryptedPacket[]) =>
  buildDirectWatchDeviceWorkouts(DAY, makeReading(files), files).workouts

it('makes one workout of files whose ids begin alike, in either letter case', () => {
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
  // The id differs from that of the summary in its letter case and in the part after the hyphen.
  // Only the part before the hyphen has to agree.
  const details = makeWatchFile(
    { ...RUN_DETAILS, ...START, idHex: 'AABBCCDD01-0' },
    { activitySamples: [pulse(140, 0), pulse(170, 20)] },
  )
  const [workout, ...others] = build(details, summary)
  expect(others).toEqual([])
  // 5000 m in 25 minutes are 1500 s for 5 km, so 300 s per km or 12 km/h. The maximum of 255 in
  // the summary gives way to 170 from the samples, and the end is the last sample at minute 20,
  // not minute 25.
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

// Each row holds a name, the content of the file, the expected length in minutes and the expected
// end in minutes after the start. If no length can be found it is null, and the workout still ends
// one minute after it starts. The last row has a sample 525,600 minutes later, which is 365 days.
it.each<[string, DirectWatchDecryptedPacket, number | null, number]>([
  ['from its samples', { activitySamples: [pulse(90, 0), pulse(90, 45)] }, 45, 45],
  ['from their number', { activitySampleCount: 30 }, 30, 30],
  ['from nothing', { activitySampleCount: 1 }, null, 1],
  ['from no end before its start', { activityWorkoutEndTime: '2024-03-04T10:30:00Z' }, null, 1],
  ['from no sample of another year', { activitySamples: [pulse(90, 0), pulse(90, 525_600)] }, null, 1],
])('takes the length of a workout without a summary %s', (_, content, durationMinutes, end) => {
  const [workout] = build(makeWatchFile({ ...RUN_DETAILS, ...START }, content))
  expect(workout).toMatchObject({ durationMinutes, startTime: at(0), endTime: at(end) })
})

it('counts a freestyle file in seconds, and takes no workout for longer than a day', () => {
  // 3660 samples are 3660 seconds here, so 61 minutes. In the summary below the same number means
  // minutes, which are 61 hours and thus more than a day.
  const details = makeWatchFile({ ...FREESTYLE_DETAILS, ...START }, { activitySampleCount: 3660 })
  expect(build(details)).toMatchObject([{ durationMinutes: 61, endTime: at(61) }])
  const summary = makeWatchFile({ ...RUN_SUMMARY, ...START }, { activityWorkoutDurationMinutes: 3660 })
  expect(build(summary)).toMatchObject([{ durationMinutes: null, endTime: at(1) }])
})

it('belongs to the day of its file alone', () => {
  // The file starts at 23:30 on the day before. Its only sample falls on the requested day, but
  // that doesn't move the workout there.
  const file = makeWatchFile(
    { ...RUN_DETAILS, timestamp: '2025-03-03T23:30:00Z' },
    { activitySamples: [{ heartRate: 120, sampleTime: `${DAY}T00:10:00Z` }] },
  )
  expect(build(file)).toEqual([])
})

describe('the samples of a workout', () => {
  it('join the way and the pulse of a second, within what a person can do', () => {
    const [workout] = build(
      makeWatchFile(
        { ...RUN_DETAILS, ...START },
        {
          activityWorkoutGpsSamples: [
            { sampleTime: at(0), speedMetersPerSecond: 4, distanceMeters: 10, latitude: 43 },
            { sampleTime: at(1), speedMetersPerSecond: 25, distanceMeters: 500_001 },
          ],
          activitySamples: [pulse(120, 0), pulse(0, 2), { ...pulse(255, 3), spo2: 97 }],
        },
      ),
    )
    // `toMatchObject` also compares the length of an array, so the pulse of 0 at minute 2 must
    // leave no sample. The pulse of 255 becomes null, but its sample stays for the oxygen value.
    // At 4 m/s a kilometre takes 1000 / 4 = 250 s.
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

  it('are completed from the minutes of the day, the first and last included', () => {
    const run = makeWatchFile(
      { ...RUN_DETAILS, ...START },
      {
        activitySamples: [pulse(120, 1)],
        activityWorkoutDurationMinutes: 3,
        activityWorkoutStartTime: at(0),
      },
    )
    const minutes = makeWatchFile(
      { ...DAY_DETAILS, ...START },
      { activitySamples: [-1, 0, 1, 2].map(minute => pulse(80, minute)) },
    )
    const [workout] = build(run, minutes)
    // Only minute 0 comes from the day file. Minute 1 keeps the workout's own pulse of 120, and
    // minutes -1 and 2 add nothing.
    expect(workout?.samples.map(({ heartRateBpm }) => heartRateBpm)).toEqual([80, 120])
    expect(workout?.samples[0]?.rawPayload?.['source']).toBe('direct-watch-day-file-workout-window')
  })
})

describe('a freestyle file', () => {
  // Two hex digits are one byte, so `headerBytes` counts bytes. A record takes four bytes, and the
  // four bytes at the end stand where the checksum belongs.
  const makeFile = (headerBytes: number, records: number) =>
    makeWatchFile(
      { ...FREESTYLE_DETAILS, ...START },
      { activityFileRawHex: `${'ff'.repeat(headerBytes)}${'78010000'.repeat(records)}${'5a010000'}` },
    )

  it.each([52, 57, 64])('has a pulse for every second after a header of %i bytes', headerBytes => {
    const samples = getDirectWatchWorkoutActivitySamples(makeFile(headerBytes, 600))
    expect(samples).toHaveLength(600)
    const [first, second] = samples.map(({ sampleTime }) => Date.parse(sampleTime ?? ''))
    expect(second).toBe((first ?? 0) + 1000)
    // The reader finds 600 samples, yet the built workout lists none of them.
    expect(build(makeFile(headerBytes, 600))[0]?.samples).toEqual([])
  })

  it('ends with a checksum unless that was wrong', () => {
    // With the checksum marked as wrong, the last four bytes are read as one more record: 600 + 1.
    const file = { ...makeFile(52, 600), activityFileCrcValid: false }
    expect(getDirectWatchWorkoutActivitySamples(file)).toHaveLength(601)
  })

  it.each([
    ['too short', makeFile(52, 9)],
    [
      'of another layout',
      makeWatchFile({ ...FREESTYLE_DETAILS, ...START }, { activityFileRawHex: '00'.repeat(900) }),
    ],
    ['with half a byte', makeWatchFile({ ...FREESTYLE_DETAILS, ...START }, { activityFileRawHex: 'abc' })],
  ])('%s has none', (_, file) => {
    expect(getDirectWatchWorkoutActivitySamples(file)).toEqual([])
  })
})
