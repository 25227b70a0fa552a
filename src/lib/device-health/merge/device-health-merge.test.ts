/*
 * Checks how a new read of a day is merged into the stored one, and how long a sleep is taken to
 * have lasted. The first argument of a merge is the stored record and the second the incoming one,
 * so swapping them changes what a case proves. The cases cover sleep, heart rate and the raw
 * payload, where a stored value may outlive a newer one, and readings that arrive out of order.
 * The helpers build records in which everything not named is null.
 */
import { describe, expect, it } from 'vitest'
import { makeSummary } from '../../../../tests/records'
import type {
  DeviceHealthDailySummary,
  HeartRateSummary,
  RawHealthPayload,
  SleepSummary,
} from '../../../types/device-health'
import { isDefined } from '../../guards'
import { chooseDeviceHealthSleepDuration } from '../day/device-health-sleep'
import { mergeDeviceHealthSummaryForStorage } from './device-health-merge'
import { mergeDeviceHealthRawPayloadForStorage } from './device-health-raw-merge'

/**
 * Without fields this is a sleep record that holds no data, which is not the same input as a
 * missing sleep.
 */
function makeSleep(fields: Partial<SleepSummary>): SleepSummary {
  return {
    awakeMinutes: null,
    deepMinutes: null,
    durationMinutes: null,
    endTime: null,
    lightMinutes: null,
    remMinutes: null,
    score: null,
    startTime: null,
    ...fields,
  }
}

/** Sleep in the night to 10 March. Hour 23 is the evening before. */
function sleepFrom(startHour: number, endHour: number, durationMinutes: number | null): SleepSummary {
  // Months count from 0, so 2 is March. Hours above 12 fall on 9 March: sleepFrom(23, 6, 420) runs
  // from 23:00 on the 9th to 06:00 on the 10th, which is exactly 420 minutes.
  const toTime = (hour: number) => new Date(Date.UTC(2025, 2, hour > 12 ? 9 : 10, hour)).toISOString()
  return makeSleep({ startTime: toTime(startHour), endTime: toTime(endHour), durationMinutes })
}

describe('the estimated duration of sleep', () => {
  // In the first case the stages add up to 100 + 250 + 90 = 440, which is also 480 less the 40
  // minutes awake. In the third, 23:00 to 06:00 gives 420 in place of the reported 90.
  it.each([
    [
      'does not include the time awake',
      { durationMinutes: 480, deepMinutes: 100, lightMinutes: 250, remMinutes: 90, awakeMinutes: 40 },
      440,
    ],
    [
      'is the sum of the sleep stages if the reported duration is much shorter',
      { durationMinutes: 60, lightMinutes: 400 },
      400,
    ],
    [
      'is the time between start and end if the reported duration is too short for a night',
      sleepFrom(23, 6, 90),
      420,
    ],
    ['is the reported duration for a nap', { durationMinutes: 100, deepMinutes: 80 }, 100],
    ['is null if only the time awake is known', { awakeMinutes: 20 }, null],
  ])('the estimated duration of sleep %s', (_, fields, expected) => {
    expect(chooseDeviceHealthSleepDuration(makeSleep(fields))).toBe(expected)
  })
})

describe('merging a new read of a day', () => {
  const night = sleepFrom(23, 6, 420)
  // Every sleep case below carries this marker. The first and the last case differ only in the
  // provider, so together they show that the marker lets a shorter night win for apple-health but
  // not for health-connect.
  const canonical = { sleepCanonicalizationVersion: 1 }

  // Measured against the stored 420 minutes, 300 is 120 shorter and loses, while 395 is 25 shorter
  // and wins. With the same start and end, even 300 replaces the stored value, as a correction of
  // the same night.
  it.each([
    ['keeps the stored night if the new sleep is much shorter', sleepFrom(1, 6, 300), 'health-connect', 420],
    [
      'replaces the stored night if the new sleep is only a little shorter',
      sleepFrom(0, 6, 395),
      'health-connect',
      395,
    ],
    [
      'replaces the stored night if the new sleep has the same start and end',
      sleepFrom(23, 6, 300),
      'health-connect',
      300,
    ],
    ['replaces the stored night if the new sleep is canonical', sleepFrom(1, 6, 300), 'apple-health', 300],
  ])('%s', (_, sleep, provider, expected) => {
    const merged = mergeDeviceHealthSummaryForStorage(
      makeSummary({ sleep: night }),
      makeSummary({ sleep, provider, rawPayload: canonical }),
    )
    expect(merged.sleep?.durationMinutes).toBe(expected)
  })

  it('keeps values that the new read lacks, the lowest minimum and the highest maximum', () => {
    const rate = (fields: Partial<HeartRateSummary>) => ({
      averageBpm: null,
      hrvRmssdMs: null,
      maxBpm: null,
      minBpm: null,
      restingBpm: null,
      ...fields,
    })
    // The new read has no sleep and no resting rate, so both come from the stored day. The minimum
    // is the lower of 48 and 52, the maximum the higher of 150 and 171.
    const merged = mergeDeviceHealthSummaryForStorage(
      makeSummary({ sleep: night, heartRate: rate({ minBpm: 48, maxBpm: 150, restingBpm: 55 }) }),
      makeSummary({ heartRate: rate({ minBpm: 52, maxBpm: 171 }), syncedAt: 'later' }),
    )
    expect(merged).toMatchObject({ sleep: night, syncedAt: 'later' })
    expect(merged.heartRate).toEqual(rate({ minBpm: 48, maxBpm: 171, restingBpm: 55 }))
  })

  it('does not replace stored values with empty sleep or a heart rate of 0', () => {
    const heartRate = { averageBpm: 70, hrvRmssdMs: null, maxBpm: 150, minBpm: 48, restingBpm: 52 }
    // A 0 stands here for a rate that was not measured. Taken literally it would win as the lowest
    // minimum.
    const nothing = { averageBpm: 0, hrvRmssdMs: null, maxBpm: 0, minBpm: 0, restingBpm: null }
    // Both canonical markers are set, so this also shows that a marked read replaces nothing when
    // it has no values to offer.
    const merged = mergeDeviceHealthSummaryForStorage(
      makeSummary({ provider: 'apple-health', sleep: night, heartRate }),
      makeSummary({
        provider: 'apple-health',
        sleep: makeSleep({}),
        heartRate: nothing,
        rawPayload: { ...canonical, heartRateCanonicalizationVersion: 1 },
      }),
    )
    expect(merged).toMatchObject({ sleep: night, heartRate })
  })

  it('keeps the source that belongs to the stored resting heart rate', () => {
    // The source is added only when given, so that its key is absent and not undefined. The step
    // keeps the payload from being empty.
    const reading = (restingBpm: number | null, restingHeartRateSource?: string) =>
      makeSummary({
        heartRate: { averageBpm: 70, hrvRmssdMs: null, maxBpm: null, minBpm: null, restingBpm },
        rawPayload: { steps: 1, ...(restingHeartRateSource && { restingHeartRateSource }) },
      })
    const estimated = reading(50, 'estimated-from-min-heart-rate')
    const sourceAfter = (existing: typeof estimated, incoming: typeof estimated) =>
      mergeDeviceHealthSummaryForStorage(existing, incoming).rawPayload?.['restingHeartRateSource']
    // The incoming source is ignored because its read has no resting rate: the stored 50 stays,
    // and its source with it.
    expect(sourceAfter(estimated, reading(null, 'health-connect-resting-record'))).toBe(
      'estimated-from-min-heart-rate',
    )
    // Here 53 replaces 50 and names no source. Keeping the old one would call the new value an
    // estimate.
    expect(sourceAfter(estimated, reading(53))).toBeUndefined()
  })

  it('keeps the averages that the watch calculated last, in any order of arrival', () => {
    // One number fills the average, the maximum and the stress, so the result shows which reading
    // each came from.
    const reading = (averageBpm: number, stepsSource: string, dailySummaryAt: string | null = null) =>
      makeSummary({
        provider: 'direct-watch',
        heartRate: { averageBpm, hrvRmssdMs: null, maxBpm: averageBpm, minBpm: null, restingBpm: null },
        rawPayload: { dailySummaryAt, steps: 900, stepsSource, stressAvg: averageBpm },
      })
    const readings = [
      reading(66, 'minute-details-partial'),
      reading(68, 'daily-summary', '2025-03-10T07:00:00Z'),
      reading(76, 'daily-summary', '2025-03-10T21:00:00Z'),
    ]
    // The latest summary arrives last, first, and first with the partial reading straight after
    // it. Arrival order must not decide, only the time of the summary.
    for (const order of [readings, [...readings].reverse(), [readings[2], readings[0], readings[1]]]) {
      const [first, ...later] = order.filter(isDefined)
      // The first reading plays the stored day, and each later one is merged into the result so
      // far.
      const day = later.reduce(mergeDeviceHealthSummaryForStorage, first as DeviceHealthDailySummary)
      expect(day).toMatchObject({ heartRate: { averageBpm: 76, maxBpm: 76 }, rawPayload: { stressAvg: 76 } })
    }
  })

  // A merged count is written under all three names, whichever of them the input used.
  const steps = (count: number) => ({ steps: count, stepCount: count, totalSteps: count })
  // A stored count that wins is marked 'preserved-existing'. A partial count is dropped although
  // its source stays. Read errors vanish only when the new payload has content, since an empty one
  // doesn't prove that a read succeeded.
  it.each<[string, RawHealthPayload | null, RawHealthPayload | null, RawHealthPayload | null]>([
    [
      'keeps the stored step count if the new one is lower',
      { steps: 8000 },
      { steps: 7500 },
      { ...steps(8000), stepsSource: 'preserved-existing' },
    ],
    ['uses the new step count if it is higher', { steps: '7500' }, { stepCount: 8000 }, steps(8000)],
    [
      'uses a lower new step count if it is canonical',
      { steps: 8000 },
      { steps: 7500, stepsCanonicalizationVersion: 1 },
      { ...steps(7500), stepsCanonicalizationVersion: 1 },
    ],
    [
      'ignores a step count that covers only a part of the day',
      null,
      { steps: 900, stepsSource: 'minute-details-partial' },
      { stepsSource: 'minute-details-partial' },
    ],
    [
      'keeps the larger total',
      { calories: 300 },
      { calories: 200, source: '' },
      { calories: 300, source: '' },
    ],
    ['removes stored read errors after a successful read', { queryErrors: ['sleep'] }, { a: 1 }, { a: 1 }],
    [
      'keeps stored read errors if the new payload is empty',
      { queryErrors: ['sleep'] },
      {},
      { queryErrors: ['sleep'] },
    ],
    ['returns null if both payloads are empty', null, {}, null],
  ])('merges raw payloads: %s', (_, existing, incoming, expected) => {
    // Compares the whole payload, so a leftover key such as an old read error fails the case.
    expect(mergeDeviceHealthRawPayloadForStorage(existing, incoming)).toEqual(expected)
  })
})
