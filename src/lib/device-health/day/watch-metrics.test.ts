/*
 * Runs stored summaries through the whole chain, from the dates of a period over the chosen
 * summaries and the trend to the stats, and compares the finished texts. The cases cover which
 * provider supplies a metric, how the highest value and the average of a period arise, and what
 * appears without data. Everything goes through `show`, so a change in any step of the chain can
 * alter these texts.
 */
import { expect, it } from 'vitest'
import { makeSummary, stateOf } from '../../../../tests/records'
import type { DeviceHealthDailySummary } from '../../../types/device-health'
import {
  buildWatchMetricStats,
  buildWatchMetricTrend,
  findWatchMetricSummary,
  getDeviceHealthSummariesForDates,
  type WatchDetailMetric,
} from './watch-metrics'
import { getWatchDetailPeriodDates, type WatchPeriod } from './watch-periods'

/**
 * Tests that omit `entryDate` rely on `makeSummary` using this same date.
 */
const TODAY = '2025-03-10'
/**
 * The 450 minutes appear as hours and minutes, the 90 as 1.5 hours. Zero REM minutes must give a
 * dash, not "0 ч".
 */
const sleep = {
  durationMinutes: 450,
  deepMinutes: 90,
  remMinutes: 0,
  startTime: '2025-03-09T23:10:00',
  endTime: '2025-03-10T06:40:00',
} as DeviceHealthDailySummary['sleep']
/**
 * The latest value differs from the average, so a mix-up would show. Without `maxPercent`, the
 * highest value of a day falls back to its average.
 */
const oxygenOf = (averagePercent: number) =>
  ({ averagePercent, latestPercent: 99, sampleCount: 3 }) as DeviceHealthDailySummary['oxygenSaturation']

/** Returns the values above the chart and the bars of the chart. */
function show(
  metric: WatchDetailMetric,
  period: WatchPeriod,
  deviceHealthSummaries: DeviceHealthDailySummary[],
) {
  const dates = getWatchDetailPeriodDates(TODAY, period)
  const summaries = getDeviceHealthSummariesForDates(stateOf({ deviceHealthSummaries }), 'anna', dates)
  const trend = buildWatchMetricTrend(metric, dates, summaries)
  const stats = buildWatchMetricStats(metric, period, findWatchMetricSummary(summaries, metric, TODAY), trend)
  return {
    stats: stats.map(({ label, value, detail }) => [label, value, detail].filter(Boolean).join(' ')),
    bars: trend.map(({ displayValue }) => displayValue),
  }
}

it('takes each metric of a day from the best provider that has it', () => {
  const watch = makeSummary({ provider: 'direct-watch', rawPayload: { steps: 11_480 } })
  const phone = makeSummary({
    sleep,
    oxygenSaturation: oxygenOf(97),
    rawPayload: { stressAvg: '35', stressMin: 12, stressMax: 68 },
  })
  const ofAnother = makeSummary({ athleteId: 'boris', rawPayload: { steps: 1 } })
  const day = [ofAnother, watch, phone]
  // `\s` also matches a non-breaking space between the digit groups.
  expect(show('steps', 'day', day).bars.join()).toMatch(/^11\s480$/)
  expect(show('stress', 'day', day).stats).toEqual(['Значение 35', 'Мин 12', 'Макс 68'])
  expect(show('sleep', 'day', day).stats).toEqual(['Всего 7 ч 30 23:10-06:40', 'Глубокий 1.5 ч', 'REM -'])
  // Neither summary has a duration here, so the search falls through to the one with a sleep
  // score.
  const scored = makeSummary({ sleep: { score: 82 } as DeviceHealthDailySummary['sleep'] })
  expect(show('sleep', 'day', [watch, scored]).stats[0]).toMatch(/^Всего оценка 82/)
})

it('shows the highest measured value of a period, not the highest daily average', () => {
  const heartRate = (averageBpm: number, maxBpm: number | null) =>
    ({ averageBpm, maxBpm }) as DeviceHealthDailySummary['heartRate']
  // Today has no maximum and contributes its average of 77, yesterday contributes 153, and the
  // larger one wins.
  const days = [
    makeSummary({ heartRate: heartRate(77, null) }),
    makeSummary({ entryDate: '2025-03-09', heartRate: heartRate(70, 153) }),
  ]
  expect(show('pulse', 'week', days).stats).toContain('Макс 153')
})

it('counts the days with data and rounds their average', () => {
  const days = [TODAY, '2025-03-09', '2025-03-04'].map((entryDate, index) =>
    makeSummary({ entryDate, oxygenSaturation: oxygenOf(96 + Math.min(index, 1)) }),
  )
  // The week runs from 4 to 10 March, so this day lies just outside. If counted, it would raise
  // the maximum to 99%.
  const tooOld = makeSummary({ entryDate: '2025-03-03', oxygenSaturation: oxygenOf(99) })
  expect(show('oxygen', 'week', [...days, tooOld])).toEqual({
    stats: ['Сред 96.7%', 'Макс 97%', 'Дней 3/7 с данными'],
    bars: ['97%', 'нет', 'нет', 'нет', 'нет', '97%', '96%'],
  })
  // Equals the mean of 96, 97 and 97. A day reads it from the summary, not the trend, yet must
  // round it alike.
  const today = makeSummary({ oxygenSaturation: oxygenOf(290 / 3) })
  expect(show('oxygen', 'day', [today]).stats).toContain('Сред 96.7%')
  // The mean of no values is 0 / 0, and the formatter turns that NaN into a dash.
  expect(show('pulse', 'month', []).stats).toEqual(['Сред -', 'Макс -', 'Дней 0/30 с данными'])
  expect(show('steps', 'day', []).stats).toEqual(['Сегодня -', 'Макс -', 'Дней 0'])
})
