/*
 * Pins the exact texts that the formatters build from a daily summary, and the status that lists
 * which kinds of data a day has. Most cases spread a few values over an all-null constant, wrap
 * the result with `makeSummary` and compare the returned string literally, so a changed separator,
 * rounding or order of parts fails here. The heart rate cases also fill `rawPayload`, because the
 * source stored there helps to decide between "≈48" and a plain number and selects the detail. An
 * absent section, a section full of nulls and a zero are tested apart, since they can lead to
 * different texts.
 */
import { expect, test } from 'vitest'
import { makeSummary } from '../../../../tests/records'
import type { HeartRateSummary, SleepSummary, WorkoutSummary } from '../../../types/device-health'
import { getDeviceHealthStatus } from './device-health-status'
import {
  formatDeviceHealthHeartRateDetail,
  formatDeviceHealthOxygenDetail,
  formatDeviceHealthRestingHrValue,
  formatDeviceHealthSleepDetail,
  formatDeviceHealthSleepValue,
  formatDeviceHealthWorkoutDetail,
  formatDeviceHealthWorkoutValue,
  formatWatchSleepGridValue,
} from './device-health-texts'

const NO_SLEEP: SleepSummary = {
  awakeMinutes: null,
  deepMinutes: null,
  durationMinutes: null,
  endTime: null,
  lightMinutes: null,
  remMinutes: null,
  score: null,
  startTime: null,
}
const NO_RATE: HeartRateSummary = {
  averageBpm: null,
  hrvRmssdMs: null,
  maxBpm: null,
  minBpm: null,
  restingBpm: null,
}
/**
 * A count of 0 says that the day had no workouts, which gets a different text from a summary
 * without `workout`.
 */
const NO_WORKOUTS: WorkoutSummary = {
  activeCalories: null,
  averageHeartRateBpm: null,
  count: 0,
  maxHeartRateBpm: null,
  totalDistanceMeters: null,
  totalDurationMinutes: null,
}

test('says which data is missing if there is no summary', () => {
  expect([
    formatDeviceHealthSleepValue(null),
    formatDeviceHealthSleepDetail(null),
    formatDeviceHealthRestingHrValue(null),
    formatDeviceHealthHeartRateDetail(null),
    formatDeviceHealthWorkoutValue(null),
    formatDeviceHealthWorkoutDetail(null),
    formatDeviceHealthOxygenDetail(null),
  ]).toEqual(['-', 'сон не пришёл', '-', 'пульс не пришёл', '-', 'тренировки не пришли', 'нет данных'])
})

// The duration wins over the score: 445 minutes give "7.4 ч", and the score of 82 moves to the
// detail. A score of 0 is still shown, because the formatter compares with null instead of testing
// for truth.
test.each<[Partial<SleepSummary>, string, string]>([
  [{ durationMinutes: 480 }, '8 ч', 'нет детализации сна'],
  [
    { durationMinutes: 445, score: 82, deepMinutes: 90, remMinutes: 60 },
    '7.4 ч',
    'оценка 82 · глубокий 1.5 ч · REM 1 ч',
  ],
  [{ score: 0 }, 'оценка 0', 'оценка 0'],
])('formats the sleep %o as %s with the detail %s', (sleep, value, detail) => {
  const summary = makeSummary({ sleep: { ...NO_SLEEP, ...sleep } })
  expect(formatDeviceHealthSleepValue(summary)).toBe(value)
  expect(formatDeviceHealthSleepDetail(summary)).toBe(detail)
})

// Minutes are rounded before they are split: 59.6 becomes 60, so the tile shows "1 ч" and not "0 ч
// 60". 425 is 7 * 60 + 5, with the 5 padded to "05". Zero counts as a duration, and only null
// falls back to the score.
test.each([
  [425, '7 ч 05'],
  [59.6, '1 ч'],
  [0, '0 ч'],
  [null, 'оценка 80'],
])('formats %s minutes of sleep on a tile as %s', (durationMinutes, value) => {
  const summary = makeSummary({ sleep: { ...NO_SLEEP, durationMinutes, score: 80 } })
  expect(formatWatchSleepGridValue(summary)).toBe(value)
})

// Without a source, the sign "≈" depends on whether `restingBpm` is set; with one, an estimated
// source adds it even to a stored resting value. The two directly received sources return their
// origin alone. The last row has no branch of its own in the switch and gets its text from the
// general check for estimated sources after it.
test.each<[string | null, Partial<HeartRateSummary>, string, string]>([
  [null, { minBpm: 48, maxBpm: 150 }, '≈48', '≈ по минимальному пульсу · мин 48 · макс 150'],
  [null, { averageBpm: 71 }, '≈71', '≈ по среднему пульсу · средний 71'],
  [null, { restingBpm: 52, averageBpm: 70 }, '52', 'средний 70'],
  [null, { restingBpm: 52 }, '52', 'в покое'],
  [null, { hrvRmssdMs: 60 }, '-', 'нет пульса покоя'],
  ['direct-watch-resting', { restingBpm: 55 }, '55', 'получен с часов'],
  ['health-connect-resting-record', { restingBpm: 55 }, '55', 'получен напрямую'],
  [
    'estimated-from-min-heart-rate',
    { restingBpm: 50, averageBpm: 70, maxBpm: 160 },
    '≈50',
    '≈ по минимальному пульсу · средний 70 · макс 160',
  ],
  [
    'estimated-from-average-heart-rate',
    { restingBpm: 60, minBpm: 50 },
    '≈60',
    '≈ по среднему пульсу · мин 50',
  ],
  ['estimated-from-sleep-heart-rate', { restingBpm: 50 }, '≈50', 'пульс покоя рассчитан'],
])(
  'formats the resting heart rate with the source %s and the values %o as %s',
  (restingHeartRateSource, heartRate, value, detail) => {
    const summary = makeSummary({
      heartRate: { ...NO_RATE, ...heartRate },
      rawPayload: { restingHeartRateSource },
    })
    expect(formatDeviceHealthRestingHrValue(summary)).toBe(value)
    expect(formatDeviceHealthHeartRateDetail(summary)).toBe(detail)
  },
)

// This source has its own branch, which reads the sample count and the window from `rawPayload`
// and leaves out the average, minimum and maximum of the day.
test('shows the samples and hours of sleep from which the resting heart rate was calculated', () => {
  const summary = makeSummary({
    heartRate: { ...NO_RATE, restingBpm: 49 },
    rawPayload: {
      restingHeartRateSource: 'calculated-from-sleep-heart-rate',
      sleepHeartRateSampleCount: 312,
      restingHeartRateWindowStart: '2025-03-09T23:10:00',
      restingHeartRateWindowEnd: '2025-03-10T06:40:00',
    },
  })
  expect(formatDeviceHealthHeartRateDetail(summary)).toBe('средний за сон · 312 зам. · сон 23:10-06:40')
})

test('formats the number, duration and distance of the workouts', () => {
  const workout = { ...NO_WORKOUTS, count: 2, totalDurationMinutes: 90, totalDistanceMeters: 5240 }
  expect(formatDeviceHealthWorkoutValue(makeSummary({ workout }))).toBe('2')
  // An object without `count` gives a dash, while a count of 0 would give "0". The cast lets the
  // incomplete object pass the type check.
  expect(formatDeviceHealthWorkoutValue(makeSummary({ workout: {} as never }))).toBe('-')
  expect(formatDeviceHealthWorkoutDetail(makeSummary({ workout }))).toBe('1.5 ч · 5.2 км')
  // All parts are null here, so the joined text is empty and the fallback replaces it.
  expect(formatDeviceHealthWorkoutDetail(makeSummary({ workout: NO_WORKOUTS }))).toBe(
    'внешних тренировок нет',
  )
})

// The range needs both bounds, and a sample count of 0 would hide even a known average.
test('formats the average, range and sample count of the oxygen saturation', () => {
  const oxygenSaturation = {
    averagePercent: 97.25,
    latestPercent: null,
    maxPercent: 99,
    minPercent: 94,
    sampleCount: 40,
  }
  expect(formatDeviceHealthOxygenDetail(makeSummary({ oxygenSaturation }))).toBe(
    'средний 97.3% · 94-99% · 40 зам.',
  )
})

// The second day has two kinds present and two missing, hence the partial status. Its workout
// count of 0 adds an entry to the present list, but absent workouts never appear among the missing
// ones. A resting heart rate changes the name of the entry, and a sample count alone is enough for
// SpO2.
test.each([
  ['no summary', null, 'Нет синхронизации', [], ['сон', 'пульс', 'SpO2']],
  ['an empty summary', makeSummary(), 'Данных мало', [], ['сон', 'пульс', 'SpO2']],
  [
    'only a heart rate',
    makeSummary({ heartRate: { ...NO_RATE, minBpm: 48 }, workout: NO_WORKOUTS }),
    'Данные частичные',
    ['пульс', 'тренировки: 0'],
    ['сон', 'SpO2'],
  ],
  [
    'all kinds of data',
    makeSummary({
      sleep: { ...NO_SLEEP, durationMinutes: 480 },
      heartRate: { ...NO_RATE, restingBpm: 52 },
      oxygenSaturation: {
        averagePercent: null,
        latestPercent: null,
        maxPercent: null,
        minPercent: null,
        sampleCount: 30,
      },
      workout: { ...NO_WORKOUTS, count: 1 },
    }),
    'Данные полные',
    ['сон', 'пульс покоя', 'SpO2', 'тренировки с устройства'],
    [],
  ],
])('lists the present and missing data of a day with %s', (_, summary, statusLabel, present, missing) => {
  expect(getDeviceHealthStatus(summary)).toEqual({ statusLabel, present, missing })
})
