/*
 * Checks how the files read from a watch become the payload of one day: which date a file belongs
 * to, where the values of the day come from, which file ids may be acknowledged and which error
 * the athlete sees. The helpers build watch files in memory and wrap them in a reading, which goes
 * through the real payload builder. The date tests also ask the inventory, because both have to
 * assign a file to the same date.
 */
import { beforeAll, describe, expect, it, vi } from 'vitest'
import {
  DAILY_SUMMARY,
  DAY_DETAILS,
  damage,
  FREESTYLE_DETAILS,
  makeReading,
  makeWatchFile,
  NIGHT,
  RUN_DETAILS,
} from '../../../tests/watch-reading'
import { collectDirectWatchInventoryEntryDates } from '../../integrations/direct-watch/inventory'
import { buildDirectWatchDailySyncPayload } from './day-payload'
import { collectDirectWatchActivityFiles } from './named-files'
import type { DirectWatchActivityFile, DirectWatchDecryptedPacket } from './packet-record'
import type { DirectWatchProbeResult } from './result-records'

const DAY = '2025-03-05'
/**
 * Spread after the file constants, so it replaces their timestamp. Noon is far from both ends of
 * the day.
 */
const NOON = { timestamp: `${DAY}T12:00:00Z` }

const buildDay = (...files: DirectWatchDecryptedPacket[]) =>
  buildDirectWatchDailySyncPayload(DAY, makeReading(files))
const makeTotals = (content: DirectWatchDecryptedPacket) =>
  makeWatchFile({ ...DAILY_SUMMARY, ...NOON }, content)
/**
 * The position of a sample is its minute, so two calls produce samples for the same times. The
 * minute has one digit, which limits a call to ten samples.
 */
const makeDaySamples = (...activitySamples: { heartRate?: number; spo2?: number; stress?: number }[]) =>
  makeWatchFile(
    { ...DAY_DETAILS, ...NOON },
    {
      activitySamples: activitySamples.map((sample, minute) => ({
        sampleTime: `${DAY}T12:0${minute}:00+00:00`,
        ...sample,
      })),
    },
  )

describe('entry date of a file', () => {
  beforeAll(() => {
    // Auckland is 12 or 13 hours ahead of UTC. If the local time of the machine were used, 23:30
    // UTC on 4 March would fall on 5 March, and the case without a time zone would fail.
    vi.stubEnv('TZ', 'Pacific/Auckland')
    // Vitest runs the function returned by beforeAll after the tests of this block, so the other
    // tests keep the normal time zone.
    return () => vi.unstubAllEnvs()
  })

  // 12 quarter hours move 23:30 UTC to 02:30 on the next day, and -4 move 00:30 UTC back to 23:30
  // on the day before.
  it.each<[string, DirectWatchActivityFile, string]>([
    // `timezone` is in quarter hours: UTC+3 and UTC-1.
    ['in a time zone east of UTC', { timestamp: '2025-03-04T23:30:00Z', timezone: 12 }, '2025-03-05'],
    ['in a time zone west of UTC', { timestamp: '2025-03-05T00:30:00Z', timezone: -4 }, '2025-03-04'],
    ['in UTC if the file has no time zone', { timestamp: '2025-03-04T23:30:00Z' }, '2025-03-04'],
    [
      'without the next day for a workout whose subtype is also that of sleep',
      { ...FREESTYLE_DETAILS, timestamp: '2025-03-04T12:00:00Z' },
      '2025-03-04',
    ],
  ])('assigns a file to the date on the clock of the watch, %s', (_, file, entryDate) => {
    const reading = makeReading([makeWatchFile({ ...DAILY_SUMMARY, ...file })])
    expect(buildDirectWatchDailySyncPayload(entryDate, reading).summary.entryDate).toBe(entryDate)
    expect(collectDirectWatchInventoryEntryDates([file])).toEqual([entryDate])
  })

  it('assigns a night to the date on which the sleep ended', () => {
    // 22:00 plus 480 minutes is 06:00 on the next day, so start and end have different dates.
    const night = makeWatchFile(
      { ...NIGHT, idHex: 'night', timestamp: '2025-03-04T22:00:00Z' },
      { sleepDurationMinutes: 480, sleepEndTime: '2025-03-05T06:00:00Z' },
    )
    // The daily summary gives 4 March a file of its own, so that its payload can be built and
    // shown to have no sleep.
    const reading = makeReading([
      night,
      makeWatchFile({ ...DAILY_SUMMARY, timestamp: '2025-03-04T20:00:00Z' }),
    ])
    expect(buildDirectWatchDailySyncPayload('2025-03-04', reading).summary.sleep).toBeNull()
    expect(buildDirectWatchDailySyncPayload(DAY, reading).summary.sleep?.durationMinutes).toBe(480)
    expect(collectDirectWatchInventoryEntryDates(collectDirectWatchActivityFiles(reading))).toEqual([
      '2025-03-05',
      '2025-03-04',
    ])
  })
})

describe('values of a day', () => {
  it('takes the values of a day from the daily summary, and from the samples where the summary has 0', () => {
    const { summary } = buildDay(
      makeTotals({
        activityHeartRateAvg: 0,
        activityHeartRateMax: 180,
        activitySpo2Avg: 0,
        activitySteps: 9000,
      }),
      makeDaySamples(
        { heartRate: 60, spo2: 96, stress: 0 },
        { heartRate: 0, spo2: 0, stress: 40 },
        { heartRate: 80 },
      ),
    )
    // The average is (60 + 80) / 2 = 70, as a heart rate of 0 is not a measurement. The maximum of
    // 180 can only come from the summary, since the highest sample is 80. The resting value is the
    // minimum of 60.
    expect(summary.heartRate).toEqual({
      averageBpm: 70,
      hrvRmssdMs: null,
      maxBpm: 180,
      minBpm: 60,
      restingBpm: 60,
    })
    // Only the first sample counts: the second has an SpO2 of 0 and the third has none.
    expect(summary.oxygenSaturation).toMatchObject({ averagePercent: 96, latestPercent: 96, sampleCount: 1 })
    // Unlike the heart rate, a stress of 0 is a real value: (0 + 40) / 2 = 20, with a minimum of
    // 0.
    expect(summary.rawPayload).toMatchObject({
      restingHeartRateSource: 'estimated-from-min-heart-rate',
      steps: 9000,
      stepsSource: 'daily-summary',
      stressAvg: 20,
      stressMin: 0,
    })
  })

  it('averages the values of the files, weighted by their sample counts, if there are no samples', () => {
    const file = (activityHeartRateAvg: number, activitySampleCount: number) =>
      makeWatchFile({ ...DAY_DETAILS, ...NOON }, { activityHeartRateAvg, activitySampleCount })
    const { summary } = buildDay(file(60, 30), file(90, 10), file(0, 600))
    // (60 * 30 + 90 * 10) / 40 = 67.5. The file with a heart rate of 0 does not count.
    expect(summary.heartRate?.averageBpm).toBe(68)
    // The file with a heart rate of 0 is left out of the average, but its samples are still
    // counted: 30 + 10 + 600 = 640.
    expect(summary.rawPayload).toMatchObject({ minuteSampleCount: 640, stepsSource: null })
  })

  it('includes the heart rate of a freestyle workout in the values of the day', () => {
    // Header, 600 records with a heart rate of 0x78 = 120, checksum.
    const activityFileRawHex = 'ff'.repeat(52) + '78000000'.repeat(600) + 'ee'.repeat(4)
    // The file has no activitySamples, so the heart rate has to be read from the raw bytes. Taking
    // the header or the checksum for records would change the count of 600.
    const { summary } = buildDay(makeWatchFile({ ...FREESTYLE_DETAILS, ...NOON }, { activityFileRawHex }))
    expect(summary).toMatchObject({ heartRate: { averageBpm: 120 }, rawPayload: { minuteSampleCount: 600 } })
  })

  // The time of a sample decides which day its heart rate belongs to, while a workout belongs to
  // the day of its start: here 00:10 on 5 March and 23:30 on 4 March.
  it('includes the heart rate of a workout that began on the day before, but not the workout itself', () => {
    const run = makeWatchFile(
      { ...RUN_DETAILS, timestamp: '2025-03-04T23:30:00Z' },
      { activitySamples: [{ heartRate: 120, sampleTime: `${DAY}T00:10:00Z` }] },
    )
    const { summary, workouts } = buildDay(run)
    expect(summary.heartRate?.averageBpm).toBe(120)
    expect(workouts.workouts).toEqual([])
  })

  it('keeps one sample for each metric and time: the last one that is not an empty measurement', () => {
    // All three files have their sample at 12:00. For the heart rate, 64 replaces 60 and the later
    // 0 is ignored. For stress, 0 is a measurement and replaces 30.
    const { summary } = buildDay(
      makeDaySamples({ heartRate: 60, stress: 30 }),
      makeDaySamples({ heartRate: 64 }),
      makeDaySamples({ heartRate: 0, stress: 0 }),
    )
    // toMatchObject also compares the length of an array, so a duplicate left in the list would
    // fail here.
    expect(summary.samples).toMatchObject([
      { metric: 'heart_rate', sampledAt: `${DAY}T12:00:00.000Z`, value: 64 },
      { metric: 'stress', value: 0 },
    ])
  })
})

it('uses the most complete copy of a file, and the later one of equally complete copies', () => {
  const copy = (idHex: string, activityHeartRateAvg: number, activitySampleCount: number) =>
    makeWatchFile({ ...DAILY_SUMMARY, ...NOON, idHex }, { activityHeartRateAvg, activitySampleCount })
  // The ids differ only in case and mean the same file. The last copy has 1 sample and loses to
  // those with 9, of which the later one provides 70.
  const { summary } = buildDay(copy('ab', 60, 9), copy('AB', 70, 9), copy('Ab', 80, 1))
  expect(summary.heartRate?.averageBpm).toBe(70)
  expect(summary.rawPayload?.['fileCount']).toBe(1)
})

it('returns only complete files of the day for acknowledgement', () => {
  const file = (idHex: string, timestamp: string) => makeWatchFile({ ...DAILY_SUMMARY, idHex, timestamp })
  // Each of the last three files breaks one condition: intact data, a parsed file, the right day.
  // The id of the first is returned without its spaces.
  const { ackFileIds } = buildDay(
    file(' whole ', NOON.timestamp),
    damage(file('damaged', NOON.timestamp)),
    { ...file('not parsed', NOON.timestamp), activityFileParsed: false },
    file('of another day', '2025-03-01T12:00:00Z'),
  )
  expect(ackFileIds).toEqual(['whole'])
})

// A refused key shows authKeyError, while a missing response shows the general error; the "x"
// marks the text that must not appear. The last three cases got past the authorization and differ
// in how far the reading came: no files, no usable file, or no usable value.
it.each<[string, DirectWatchProbeResult, string]>([
  [
    'the watch refused the key',
    { authKeyStatus: 'wrong', authKeyError: 'Неверный ключ', error: 'x' },
    'Неверный ключ',
  ],
  [
    'the watch did not respond',
    { authKeyStatus: 'no-watch-nonce', authKeyError: 'x', error: 'Часы не ответили' },
    'Часы не ответили',
  ],
  ['the probe is empty', {}, 'Не удалось авторизоваться на часах.'],
  [
    'no files were requested',
    { authKeyStatus: 'valid' },
    'За выбранный день часы не отдали отдельные файлы активности.',
  ],
  [
    'all files are damaged',
    makeReading([damage(makeTotals({}))]),
    'Часы подключились, но за выбранный день не отдали файлы активности.',
  ],
  [
    'the files contain no measurement',
    makeReading([makeDaySamples({ heartRate: 0 })]),
    'Часы ответили, но за этот день пока не найден сон, пульс, SpO2 или итоговые показатели.',
  ],
])('throws a text for the athlete if %s', (_, probe, message) => {
  // With a string, toThrow only requires that the error message contains it.
  expect(() => buildDirectWatchDailySyncPayload(DAY, probe)).toThrow(message)
})
