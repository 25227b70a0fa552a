/*
 * Checks the axis limits, value labels and trend texts of the charts against tables of worked
 * examples. The tests use the real definitions, so a change to a step, a minimum range or a
 * direction there can change the results expected here.
 */
import { expect, it } from 'vitest'
import type { CoachReadinessChartMetric } from '../../../storage/chart-preferences'
import { COACH_READINESS_CHART_DEFINITIONS as CHARTS } from './chart-definitions'
import {
  formatCoachReadinessMetricTrend,
  getCoachReadinessChartScale,
  getCoachReadinessMetricTrendClass,
  shouldRenderCoachMetricValueLabel,
} from './chart-rules'

// For pulses of 50 and 70, the range is 20 * 1.35 = 27 and the step is 10. Around the middle of 60
// that gives 46.5 to 73.5, which is widened to 40 to 80.
it.each<[CoachReadinessChartMetric, number[], number[]]>([
  ['readiness', [70, 75], [100, 50, 0]],
  ['fatigueLevel', [2], [5, 3, 1]],
  ['restingHr', [55], [65, 55, 45]],
  ['restingHr', [50, 70], [80, 60, 40]],
  ['bodyWeight', [70], [70.6, 70, 69.4]],
  ['bodyWeight', [70.1], [70.6, 70.1, 69.6]],
  ['sleepHours', [6, 9], [10, 7.5, 5]],
])('the axis of %s for the values %j has round limits', (metric, values, ticks) => {
  const scale = getCoachReadinessChartScale(values, CHARTS[metric])
  // Multiples of 0.2 are not exact in floating point, so the ticks are rounded before the
  // comparison.
  expect(scale.ticks.map(tick => Number(tick.toFixed(6)))).toEqual(ticks)
})

// The totals lie on both sides of the limits of 15 and 22 points. The last point keeps its value
// even if it is out of step, as 15 and 22 are here.
it.each([
  [15, [0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14]],
  [16, [0, 2, 4, 6, 8, 10, 12, 14, 15]],
  [23, [0, 3, 6, 9, 12, 15, 18, 21, 22]],
])('in a chart with %i points, shows the values only above the points %j', (total, labelled) => {
  const indexes = Array.from({ length: total }, (_, index) => index)
  expect(indexes.filter(index => shouldRenderCoachMetricValueLabel(index, total, CHARTS.restingHr))).toEqual(
    labelled,
  )
  // The chart of the sleep has no labels at all.
  expect(indexes.some(index => shouldRenderCoachMetricValueLabel(index, total, CHARTS.sleepHours))).toBe(
    false,
  )
})

// A falling pulse is good, but falling weight is marked for attention because its definition does
// not set `lowerIsBetter`.
it.each<[CoachReadinessChartMetric, number, string, string]>([
  ['restingHr', 3, '+3 уд/мин', 'is-watch'],
  ['restingHr', -3, '-3 уд/мин', 'is-good'],
  ['bodyWeight', -0.4, '-0.4 кг', 'is-watch'],
  ['readiness', 5, '+5', 'is-good'],
  ['painLevel', 0, 'без изменений', 'is-good'],
])('a change of %s by %d is shown as %s with the class %s', (metric, delta, text, tone) => {
  expect(formatCoachReadinessMetricTrend(delta, CHARTS[metric])).toBe(text)
  expect(getCoachReadinessMetricTrendClass(delta, CHARTS[metric])).toBe(tone)
})
