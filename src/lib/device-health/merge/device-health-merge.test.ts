import { describe, expect, it } from 'vitest'
import { makeSummary } from '../../../../tests/records'
import type {
  DeviceHealthDailySummary,
  HeartRateSummary,
  RawHealthPayload,
  SleepSummary,
} from '../../../types/device-health'
import { isGiven } from '../../guards'
import { chooseDeviceHealthSleepDuration } from '../day/device-health-sleep'
import { mergeDeviceHealthSummaryForStorage } from './device-health-merge'
import { mergeDeviceHealthRawPayloadForStorage } from './device-health-raw-merge'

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

/** Sleep between two hours of the night to 10 March; 23 is the evening before. */
function sleepFrom(startHour: number, endHour: number, durationMinutes: number | null): SleepSummary {
  const toTime = (hour: number) => new Date(Date.UTC(2025, 2, hour > 12 ? 9 : 10, hour)).toISOString()
  return makeSleep({ startTime: toTime(startHour), endTime: toTime(endHour), durationMinutes })
}

describe('the duration of a night', () => {
  it.each([
    [
      'leaves out the time awake',
      { durationMinutes: 480, deepMinutes: 100, lightMinutes: 250, remMinutes: 90, awakeMinutes: 40 },
      440,
    ],
    ['trusts whole stages over a fragment', { durationMinutes: 60, lightMinutes: 400 }, 400],
    ['takes the window when nothing else makes a night', sleepFrom(23, 6, 90), 420],
    ['leaves a nap as stated', { durationMinutes: 100, deepMinutes: 80 }, 100],
    ['is unknown from the time awake alone', { awakeMinutes: 20 }, null],
  ])('%s', (_, fields, expected) => {
    expect(chooseDeviceHealthSleepDuration(makeSleep(fields))).toBe(expected)
  })
})

describe('a later reading of a day', () => {
  const night = sleepFrom(23, 6, 420)
  const canonical = { sleepCanonicalizationVersion: 1 }

  it.each([
    ['does not replace the night by a nap', sleepFrom(1, 6, 300), 'health-connect', 420],
    ['replaces it when it is only a little shorter', sleepFrom(0, 6, 395), 'health-connect', 395],
    ['corrects the same night', sleepFrom(23, 6, 300), 'health-connect', 300],
    ['replaces it when the phone has cleaned the reading', sleepFrom(1, 6, 300), 'apple-health', 300],
  ])('%s', (_, sleep, provider, expected) => {
    const merged = mergeDeviceHealthSummaryForStorage(
      makeSummary({ sleep: night }),
      makeSummary({ sleep, provider, rawPayload: canonical }),
    )
    expect(merged.sleep?.durationMinutes).toBe(expected)
  })

  it('keeps what it lacks and widens the extremes', () => {
    const rate = (fields: Partial<HeartRateSummary>) => ({
      averageBpm: null,
      hrvRmssdMs: null,
      maxBpm: null,
      minBpm: null,
      restingBpm: null,
      ...fields,
    })
    const merged = mergeDeviceHealthSummaryForStorage(
      makeSummary({ sleep: night, heartRate: rate({ minBpm: 48, maxBpm: 150, restingBpm: 55 }) }),
      makeSummary({ heartRate: rate({ minBpm: 52, maxBpm: 171 }), syncedAt: 'later' }),
    )
    expect(merged).toMatchObject({ sleep: night, syncedAt: 'later' })
    expect(merged.heartRate).toEqual(rate({ minBpm: 48, maxBpm: 171, restingBpm: 55 }))
  })

  it('replaces nothing by an empty night or a pulse of 0', () => {
    const heartRate = { averageBpm: 70, hrvRmssdMs: null, maxBpm: 150, minBpm: 48, restingBpm: 52 }
    const nothing = { averageBpm: 0, hrvRmssdMs: null, maxBpm: 0, minBpm: 0, restingBpm: null }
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

  it('tells of the resting rate that stays how it was found', () => {
    const reading = (restingBpm: number | null, restingHeartRateSource?: string) =>
      makeSummary({
        heartRate: { averageBpm: 70, hrvRmssdMs: null, maxBpm: null, minBpm: null, restingBpm },
        rawPayload: { steps: 1, ...(restingHeartRateSource && { restingHeartRateSource }) },
      })
    const estimated = reading(50, 'estimated-from-min-heart-rate')
    const sourceAfter = (existing: typeof estimated, incoming: typeof estimated) =>
      mergeDeviceHealthSummaryForStorage(existing, incoming).rawPayload?.['restingHeartRateSource']
    expect(sourceAfter(estimated, reading(null, 'health-connect-resting-record'))).toBe(
      'estimated-from-min-heart-rate',
    )
    expect(sourceAfter(estimated, reading(53))).toBeUndefined()
  })

  it('has the averages that the watch has summed up last, whichever come first', () => {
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
    for (const order of [readings, [...readings].reverse(), [readings[2], readings[0], readings[1]]]) {
      const [first, ...later] = order.filter(isGiven)
      const day = later.reduce(mergeDeviceHealthSummaryForStorage, first as DeviceHealthDailySummary)
      expect(day).toMatchObject({ heartRate: { averageBpm: 76, maxBpm: 76 }, rawPayload: { stressAvg: 76 } })
    }
  })

  const steps = (count: number) => ({ steps: count, stepCount: count, totalSteps: count })
  it.each<[string, RawHealthPayload | null, RawHealthPayload | null, RawHealthPayload | null]>([
    ['fewer steps', { steps: 8000 }, { steps: 7500 }, { ...steps(8000), stepsSource: 'preserved-existing' }],
    ['more steps', { steps: '7500' }, { stepCount: 8000 }, steps(8000)],
    [
      'fewer steps from one source',
      { steps: 8000 },
      { steps: 7500, stepsCanonicalizationVersion: 1 },
      { ...steps(7500), stepsCanonicalizationVersion: 1 },
    ],
    [
      'steps known to be partial',
      null,
      { steps: 900, stepsSource: 'minute-details-partial' },
      { stepsSource: 'minute-details-partial' },
    ],
    ['a smaller total', { calories: 300 }, { calories: 200, source: '' }, { calories: 300, source: '' }],
    ['a reading without the failures of the one before', { queryErrors: ['sleep'] }, { a: 1 }, { a: 1 }],
    ['no answer after a failure', { queryErrors: ['sleep'] }, {}, { queryErrors: ['sleep'] }],
    ['no facts at all', null, {}, null],
  ])('merges %s', (_, existing, incoming, expected) => {
    expect(mergeDeviceHealthRawPayloadForStorage(existing, incoming)).toEqual(expected)
  })
})
