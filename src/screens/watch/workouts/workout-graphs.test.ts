// @vitest-environment happy-dom
import { expect, it, test } from 'vitest'
import { makeWorkout, makeWorkoutSamples } from '../../../../tests/records'
import { buildDeviceWorkoutGraphSeries } from '../../../lib/device-health/charts/workout-graph-series'
import { html, type Markup, toFragment } from '../../../lib/markup'
import type { DeviceWorkout, DeviceWorkoutSample } from '../../../types/device-health'
import {
  renderDeviceWorkoutHeartRateSummary,
  renderDeviceWorkoutSeriesDetailGraph,
} from './heart-rate-detail.view'
import { renderDeviceWorkoutGraph } from './workout-graphs.view'

const readLines = (markup: Markup, selector: string) =>
  [...toFragment(markup).querySelectorAll(selector)].map(line =>
    line.textContent?.replace(/\s+/g, ' ').trim(),
  )

const drawInFull = (workout: DeviceWorkout) =>
  buildDeviceWorkoutGraphSeries(workout)
    .slice(0, 1)
    .map(series => renderDeviceWorkoutSeriesDetailGraph(series, workout))

/** Two hours at a value a second: 150, with a short breath every nine seconds. */
const long = makeWorkout({
  endTime: '2025-03-10T12:00:00Z',
  samples: makeWorkoutSamples(7200).map((sample, second) => ({
    ...sample,
    heartRateBpm: second % 9 === 0 ? 100 : 150,
  })),
})

it('tells average and zones of every second, not of the peaks that are drawn', () => {
  const [markup] = drawInFull(long) as [Markup]
  expect(readLines(markup, '.tile')).toEqual(['Мин 100', 'Сред 144', 'Макс 150'])
  expect(readLines(markup, '.z4, .z1').slice(-2)).toEqual(['4 89% 01:46:39', '1 11% 00:13:20'])
  expect(drawInFull(long)[0]).toBe(markup)
})

it.each([
  ['the watch is off for a quarter of an hour', [0, 1, 16, 17], 2, '00:05:00'],
  ['it measures every five minutes', [0, 5, 10, 15, 20, 25, 30], 1, '00:30:00'],
  ['two sources have measured each of these points', [0, 0, 5, 5, 10, 10], 1, '00:10:00'],
  ['it measures every ten, and is off for half an hour', [0, 10, 20, 50, 60], 2, '00:50:00'],
  ['it measures twice an hour', [0, 30, 60], 3, '00:40:00'],
])('counts a pulse for no longer than its line bridges, when %s', (_, minutes, lines, counted) => {
  const samples = minutes.map(minute => ({
    ...(makeWorkoutSamples(1)[0] as DeviceWorkoutSample),
    heartRateBpm: 110,
    sampleTime: new Date(Date.UTC(2025, 2, 10, 10) + minute * 60_000).toISOString(),
  }))
  const [markup] = drawInFull(makeWorkout({ samples })) as [Markup]
  expect(toFragment(markup).querySelectorAll('polyline')).toHaveLength(lines)
  expect(readLines(markup, '.watch-heart-rate-approved-zone-row.z2')).toEqual([`2 100% ${counted}`])
})

it('writes each value of the axis at its line', () => {
  const samples = makeWorkoutSamples(3).map((sample, index) => ({ ...sample, heartRateBpm: 45 + 25 * index }))
  const calm = makeWorkout({ samples })
  const drawing = toFragment(...(drawInFull(calm) as [Markup]))
  const lines = [...drawing.querySelectorAll('.grid')].map(
    line => `inset-block-start: ${line.getAttribute('y1')}%`,
  )
  const labels = [...drawing.querySelectorAll('.device-workout-axis-y > span')]
  expect(labels.map(label => label.getAttribute('style'))).toEqual(lines)
  expect(labels.at(-1)?.textContent).toBe('40')
})

it('invents neither a line nor zones for a workout without points', () => {
  const figures = { averageHeartRateBpm: 150, minHeartRateBpm: 120, maxHeartRateBpm: 175 }
  const workout = makeWorkout({ ...figures, sampleCount: 5100 })
  expect(drawInFull(workout)).toEqual([])
  const summary = renderDeviceWorkoutHeartRateSummary(workout) ?? html``
  expect(readLines(summary, '.tile')).toEqual(['Мин 120', 'Сред 150', 'Макс 175'])
  expect(readLines(summary, 'svg, .zone-number')).toEqual([])
})

test.each<[string, Partial<DeviceWorkout>, string[]]>([
  [
    'the zones of the watch where there are no points',
    { rawPayload: { workoutSummary: { heartRateZonesSeconds: { aerobic: 597, extreme: 3 } } } },
    ['Зоны ЧСС из часов', '5 1% 00:00:03', '3 100% 00:09:57'],
  ],
  ['that there is nothing to draw', {}, ['Графики пока недоступны']],
  ['bars and zones of the pulse', long, ['Пульс', '5 0% 00:00:00']],
])('shows %s', (_, fields, lines) => {
  const shown = renderDeviceWorkoutGraph(makeWorkout(fields), null)
  expect(readLines(shown, 'strong, .device-workout-zone-row').slice(0, lines.length)).toEqual(lines)
})
