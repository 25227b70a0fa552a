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

it('counts a pulse for no longer than its line bridges, when the sensor is lost for half an hour', () => {
  const samples = [0, 1, 32, 33].map(minute => ({
    ...(makeWorkoutSamples(1)[0] as DeviceWorkoutSample),
    heartRateBpm: minute === 1 ? 178 : 110,
    sampleTime: new Date(Date.UTC(2025, 2, 10, 10, minute)).toISOString(),
  }))
  const [markup] = drawInFull(makeWorkout({ samples })) as [Markup]
  expect(toFragment(markup).querySelectorAll('polyline')).toHaveLength(2)
  expect(readLines(markup, '.watch-heart-rate-approved-zone-row.z4')).toEqual(['4 60% 00:03:00'])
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
