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

/**
 * Collapses whitespace, so the expected texts don't depend on the line breaks and indentation of
 * the templates.
 */
const readLines = (markup: Markup, selector: string) =>
  [...toFragment(markup).querySelectorAll(selector)].map(line =>
    line.textContent?.replace(/\s+/g, ' ').trim(),
  )

/**
 * Draws only the first series and returns an empty array if the workout has none, which a test
 * below relies on.
 */
const drawInFull = (workout: DeviceWorkout) =>
  buildDeviceWorkoutGraphSeries(workout)
    .slice(0, 1)
    .map(series => renderDeviceWorkoutSeriesDetailGraph(series, workout))

/** Two hours with a sample every second: 150 beats per minute, but 100 in every ninth second. */
const long = makeWorkout({
  endTime: '2025-03-10T12:00:00Z',
  samples: makeWorkoutSamples(7200).map((sample, second) => ({
    ...sample,
    heartRateBpm: second % 9 === 0 ? 100 : 150,
  })),
})

it('calculates the average and the zones from all samples, not only from those that are drawn', () => {
  const [markup] = drawInFull(long) as [Markup]
  // 800 of the 7200 samples are 100 and 6400 are 150, so the mean is 1,040,000 / 7200 = 144.4.
  expect(readLines(markup, '.tile')).toEqual(['Мин 100', 'Сред 144', 'Макс 150'])
  // 7200 samples have 7199 seconds between them, each counted for the sample that starts it. The
  // last sample is 150 and starts none, which leaves 6399 seconds in zone 4 and 800 in zone 1.
  expect(readLines(markup, '.z4, .z1').slice(-2)).toEqual(['4 89% 01:46:39', '1 11% 00:13:20'])
  // `toBe` accepts only the very same value, so drawing an unchanged workout again must return the
  // earlier result.
  expect(drawInFull(long)[0]).toBe(markup)
})

// The columns are the minutes of the samples, the number of lines and the time in the zones. A gap
// that is too long for a line adds only the longest permitted gap: in the first case 1 + 3 + 1 = 5
// minutes. With a median step of 10 minutes the limit is 20, so the fourth case gives 10 + 10 + 20
// + 10 = 50. The limit never follows the median beyond 20 minutes, so steps of 30 give three
// separate points and 20 + 20 = 40.
it.each([
  ['the watch does not measure for 15 minutes', [0, 1, 16, 17], 2, '00:05:00'],
  ['the watch measures every 5 minutes', [0, 5, 10, 15, 20, 25, 30], 1, '00:30:00'],
  ['two sources have a sample for each timestamp', [0, 0, 5, 5, 10, 10], 1, '00:10:00'],
  ['the watch measures every 10 minutes, but not for 30 minutes', [0, 10, 20, 50, 60], 2, '00:50:00'],
  ['the watch measures every 30 minutes', [0, 30, 60], 3, '00:40:00'],
])(
  'adds the time between two samples to the zones only if a line connects them: %s',
  (_, minutes, lines, counted) => {
    // A constant heart rate puts all the time into zone 2, so its row shows the whole counted
    // time. Months start at 0 in `Date.UTC`, so 2 is March.
    const samples = minutes.map(minute => ({
      ...(makeWorkoutSamples(1)[0] as DeviceWorkoutSample),
      heartRateBpm: 110,
      sampleTime: new Date(Date.UTC(2025, 2, 10, 10) + minute * 60_000).toISOString(),
    }))
    const [markup] = drawInFull(makeWorkout({ samples })) as [Markup]
    expect(toFragment(markup).querySelectorAll('polyline')).toHaveLength(lines)
    expect(readLines(markup, '.watch-heart-rate-approved-zone-row.z2')).toEqual([`2 100% ${counted}`])
  },
)

it('places the axis labels at the height of their grid lines', () => {
  // The values are 45, 70 and 95. The scale has to start below the lowest one, at 40.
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

it('shows only the values from the watch for a workout without samples, but no line and no zones', () => {
  const figures = { averageHeartRateBpm: 150, minHeartRateBpm: 120, maxHeartRateBpm: 175 }
  const workout = makeWorkout({ ...figures, sampleCount: 5100 })
  expect(drawInFull(workout)).toEqual([])
  // An absent summary becomes empty markup, so the test fails at the comparison of the tiles and
  // not with a type error.
  const summary = renderDeviceWorkoutHeartRateSummary(workout) ?? html``
  expect(readLines(summary, '.tile')).toEqual(['Мин 120', 'Сред 150', 'Макс 175'])
  expect(readLines(summary, 'svg, .zone-number')).toEqual([])
})

// 597 and 3 of 600 seconds are 99.5% and 0.5%. Both are rounded up, so the shown shares add up to
// 101%. Zones without time are left out if they come from the watch, but zones calculated from
// samples include them, as the third case shows for zone 5.
test.each<[string, Partial<DeviceWorkout>, string[]]>([
  [
    'the heart rate zones from the watch if there are no samples',
    { rawPayload: { workoutSummary: { heartRateZonesSeconds: { aerobic: 597, extreme: 3 } } } },
    ['Зоны ЧСС из часов', '5 1% 00:00:03', '3 100% 00:09:57'],
  ],
  ['a note if there is no data for a chart', {}, ['Графики пока недоступны']],
  ['the chart and the zones of the heart rate', long, ['Пульс', '5 0% 00:00:00']],
])('shows %s', (_, fields, lines) => {
  const shown = renderDeviceWorkoutGraph(makeWorkout(fields), null)
  expect(readLines(shown, 'strong, .device-workout-zone-row').slice(0, lines.length)).toEqual(lines)
})
