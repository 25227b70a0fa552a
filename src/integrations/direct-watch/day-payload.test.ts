/*
 * Checks the payload built for one day from made-up watch files: which day a file belongs to,
 * which source wins for each figure, how copies and overlapping samples are resolved, which files
 * may be acknowledged, and which message a failure carries. Most cases wrap packets into a reading
 * through the small builders at the top and inspect the summary that comes back. The fixtures are
 * fixed to one date in March 2025, so the outcome does not depend on today's date.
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
import { buildDirectWatchDailySyncPayload } from './day-payload'
import { collectDirectWatchInventoryEntryDates } from './inventory'
import { collectDirectWatchActivityFiles } from './named-files'
import type { DirectWatchActivityFile, DirectWatchDecryptedPacket } from './packet-record'
import type { DirectWatchProbeResult } from './result-records'

const DAY = '2025-03-05'
/**
 * Noon in UTC, far from midnight, so that cases not concerned with time zones land clearly on DAY.
 */
const NOON = { timestamp: `${DAY}T12:00:00Z` }

const build = (...files: DirectWatchDecryptedPacket[]) =>
  buildDirectWatchDailySyncPayload(DAY, makeReading(files))
const totals = (content: DirectWatchDecryptedPacket) => makeWatchFile({ ...DAILY_SUMMARY, ...NOON }, content)
/**
 * The position in the list becomes the minute, so the first sample of each such file is at 12:00.
 * Two files built this way therefore overlap, which the test of one sample for a moment needs. The
 * single digit allows for ten samples at most.
 */
const minutes = (...activitySamples: { heartRate?: number; spo2?: number; stress?: number }[]) =>
  makeWatchFile(
    { ...DAY_DETAILS, ...NOON },
    {
      activitySamples: activitySamples.map((sample, minute) => ({
        sampleTime: `${DAY}T12:0${minute}:00+00:00`,
        ...sample,
      })),
    },
  )

describe('the day of a file', () => {
  beforeAll(() => {
    // Auckland is 13 hours ahead of UTC in March, so code that used the machine's own zone would
    // put 23:30 UTC on 4 March on the 5th and fail the case without a zone.
    vi.stubEnv('TZ', 'Pacific/Auckland')
    // Vitest runs a function returned from beforeAll after the suite, which restores the zone for
    // the later tests.
    return () => vi.unstubAllEnvs()
  })

  // The zone counts in quarters of an hour: 12 is three hours, so 23:30 becomes 02:30 on the next
  // day, and -4 is one hour back, so 00:30 becomes 23:30 on the day before.
  it.each<[string, DirectWatchActivityFile, string]>([
    ['is that of the watch, east', { timestamp: '2025-03-04T23:30:00Z', timezone: 12 }, '2025-03-05'],
    ['and west of Greenwich', { timestamp: '2025-03-05T00:30:00Z', timezone: -4 }, '2025-03-04'],
    ['and that of Greenwich when it tells no zone', { timestamp: '2025-03-04T23:30:00Z' }, '2025-03-04'],
    [
      'and no night follows a workout whose sport has the number of sleep',
      { ...FREESTYLE_DETAILS, timestamp: '2025-03-04T12:00:00Z' },
      '2025-03-04',
    ],
  ])('%s', (_, file, entryDate) => {
    const reading = makeReading([makeWatchFile({ ...DAILY_SUMMARY, ...file })])
    // The build throws if the file is not of entryDate, so reaching the comparison already proves
    // the day. The inventory must agree with it.
    expect(buildDirectWatchDailySyncPayload(entryDate, reading).summary.entryDate).toBe(entryDate)
    expect(collectDirectWatchInventoryEntryDates([file])).toEqual([entryDate])
  })

  it('is the one on which a night ends', () => {
    const night = makeWatchFile(
      { ...NIGHT, idHex: 'night', timestamp: '2025-03-04T22:00:00Z' },
      { sleepDurationMinutes: 480, sleepEndTime: '2025-03-05T06:00:00Z' },
    )
    // The totals file gives 4 March something of its own; without it, building that day would
    // throw instead of returning a summary with no sleep.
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

describe('the figures of a day', () => {
  it('are those of the watch before those of its minutes, but a pulse of 0 is none', () => {
    // The totals' average of 0 is passed over for (60 + 80) / 2 = 70, while their maximum of 180
    // wins over 80. Minimum and resting pulse are missing there, so both become 60, the lowest
    // minute.
    const { summary } = build(
      totals({ activityHeartRateAvg: 0, activityHeartRateMax: 180, activitySpo2Avg: 0, activitySteps: 9000 }),
      minutes(
        { heartRate: 60, spo2: 96, stress: 0 },
        { heartRate: 0, spo2: 0, stress: 40 },
        { heartRate: 80 },
      ),
    )
    expect(summary.heartRate).toEqual({
      averageBpm: 70,
      hrvRmssdMs: null,
      maxBpm: 180,
      minBpm: 60,
      restingBpm: 60,
    })
    // The 0 in the totals and the 0 in the second minute are both dropped, which leaves 96 as the
    // single sample.
    expect(summary.oxygenSaturation).toMatchObject({ averagePercent: 96, latestPercent: 96, sampleCount: 1 })
    expect(summary.rawPayload).toMatchObject({
      restingHeartRateSource: 'estimated-from-min-heart-rate',
      steps: 9000,
      stepsSource: 'daily-summary',
      stressAvg: 20,
      stressMin: 0,
    })
  })

  it('come from what the files say for themselves when there are no minutes', () => {
    const file = (activityHeartRateAvg: number, activitySampleCount: number) =>
      makeWatchFile({ ...DAY_DETAILS, ...NOON }, { activityHeartRateAvg, activitySampleCount })
    // 60 × 30 + 90 × 10 = 2700 over 40 samples is 67.5, rounded to 68. The file with a pulse of 0
    // stays out of the average, yet its 600 samples are in the total of 640.
    const { summary } = build(file(60, 30), file(90, 10), file(0, 600))
    expect(summary.heartRate?.averageBpm).toBe(68)
    expect(summary.rawPayload).toMatchObject({ minuteSampleCount: 640, stepsSource: null })
  })

  it('have the pulse of a freestyle workout in them', () => {
    // No activitySamples are given, so the pulse must come from the raw bytes: 600 groups of four,
    // each beginning with hex 78, which is 120.
    const activityFileRawHex = 'ff'.repeat(52) + '78000000'.repeat(600) + 'ee'.repeat(4)
    const { summary } = build(makeWatchFile({ ...FREESTYLE_DETAILS, ...NOON }, { activityFileRawHex }))
    expect(summary).toMatchObject({ heartRate: { averageBpm: 120 }, rawPayload: { minuteSampleCount: 600 } })
  })

  it('have the pulse of a workout in them that began the day before', () => {
    const run = makeWatchFile(
      { ...RUN_DETAILS, timestamp: '2025-03-04T23:30:00Z' },
      { activitySamples: [{ heartRate: 120, sampleTime: `${DAY}T00:10:00Z` }] },
    )
    // The sample falls on DAY although the file began on the 4th, so its pulse counts here while
    // the workout itself is not listed again.
    const { summary, workouts } = build(run)
    expect(summary.heartRate?.averageBpm).toBe(120)
    expect(workouts.workouts).toEqual([])
  })

  it('have one sample for a moment: the last that measured something', () => {
    // All three files have a sample at 12:00. The pulse goes from 60 to 64 and ignores the later
    // 0, but the stress of 30 does give way to 0, which is a valid level.
    const { summary } = build(
      minutes({ heartRate: 60, stress: 30 }),
      minutes({ heartRate: 64 }),
      minutes({ heartRate: 0, stress: 0 }),
    )
    expect(summary.samples).toMatchObject([
      { metric: 'heart_rate', sampledAt: `${DAY}T12:00:00.000Z`, value: 64 },
      { metric: 'stress', value: 0 },
    ])
  })
})

it('takes the fullest copy of a file, the later of equals, whatever the case of its id', () => {
  const copy = (idHex: string, activityHeartRateAvg: number, activitySampleCount: number) =>
    makeWatchFile({ ...DAILY_SUMMARY, ...NOON, idHex }, { activityHeartRateAvg, activitySampleCount })
  // The third copy is the latest but has 1 sample against 9, so it loses; of the two equal ones
  // the second wins with 70.
  const { summary } = build(copy('ab', 60, 9), copy('AB', 70, 9), copy('Ab', 80, 1))
  expect(summary.heartRate?.averageBpm).toBe(70)
  expect(summary.rawPayload?.['fileCount']).toBe(1)
})

it('names whole files of the day alone for the watch to forget', () => {
  const file = (idHex: string, timestamp: string) => makeWatchFile({ ...DAILY_SUMMARY, idHex, timestamp })
  // One whole file is enough for the build to succeed. Its id comes back without the surrounding
  // spaces.
  const { ackFileIds } = build(
    file(' whole ', NOON.timestamp),
    damage(file('damaged', NOON.timestamp)),
    { ...file('not understood', NOON.timestamp), activityFileParsed: false },
    file('of another day', '2025-03-01T12:00:00Z'),
  )
  expect(ackFileIds).toEqual(['whole'])
})

// The cases follow the order of the checks in the builder, each getting one step further than the
// last. The final one uses minutes and no totals file, because a totals file alone would prevent
// the error.
it.each<[string, DirectWatchProbeResult, string]>([
  ['a refused key', { authKeyStatus: 'wrong', authKeyError: 'Неверный ключ', error: 'x' }, 'Неверный ключ'],
  [
    'a silent watch',
    { authKeyStatus: 'no-watch-nonce', authKeyError: 'x', error: 'Часы не ответили' },
    'Часы не ответили',
  ],
  ['no answer', {}, 'Не удалось авторизоваться на часах.'],
  [
    'files never asked for',
    { authKeyStatus: 'valid' },
    'За выбранный день часы не отдали отдельные файлы активности.',
  ],
  [
    'damaged files',
    makeReading([damage(totals({}))]),
    'Часы подключились, но за выбранный день не отдали файлы активности.',
  ],
  [
    'empty files',
    makeReading([minutes({ heartRate: 0 })]),
    'Часы ответили, но за этот день пока не найден сон, пульс, SpO2 или итоговые показатели.',
  ],
])('tells the athlete of %s', (_, probe, message) => {
  expect(() => buildDirectWatchDailySyncPayload(DAY, probe)).toThrow(message)
})
