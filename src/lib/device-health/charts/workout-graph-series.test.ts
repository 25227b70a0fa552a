/*
 * Builds workouts with a few samples, sometimes with samples of the day around them, and checks
 * which chart series result. The cases cover the choice between the workout's own samples and
 * those of the day, the filters for implausible values, the average and the cache. The last table
 * compares the two checks that tell if there is a chart at all. Each helper sets only what a case
 * needs, so that a line in the result comes from the values in its row.
 */
import { expect, it, test } from 'vitest'
import { makeWorkout, makeWorkoutSamples } from '../../../../tests/records'
import type { DeviceHealthSample, DeviceWorkout, DeviceWorkoutSample } from '../../../types/device-health'
import type { WatchWorkoutDetailContext } from '../workouts/workout-metrics'
import { hasDeviceWorkoutGraph, hasDeviceWorkoutGraphSummary } from './workout-graph-presence'
import { buildDeviceWorkoutGraphSeries, summarizeWorkoutSeries } from './workout-graph-series'

/**
 * Clears the heart rate that a generated sample may have. Otherwise a case about pace or oxygen
 * would also get a heart rate line.
 */
const samplesOf = (values: Partial<DeviceWorkoutSample>[]): DeviceWorkoutSample[] =>
  makeWorkoutSamples(values.length).map((sample, index) => ({
    ...sample,
    heartRateBpm: null,
    ...values[index],
  }))

/** Samples at the given minutes after 10:00, when the workout starts. */
const dayOf = (metric: DeviceHealthSample['metric'], ...minutes: number[]): DeviceHealthSample[] =>
  minutes.map(minute => ({
    metric,
    sampledAt: new Date(Date.UTC(2025, 2, 10, 10, minute)).toISOString(),
    value: 90,
    rawPayload: null,
  }))

/**
 * The lists start empty, and `summary` is null. In the cache test, the cache key therefore changes
 * only with the samples that a case passes.
 */
const contextOf = (context: Partial<WatchWorkoutDetailContext>): WatchWorkoutDetailContext => ({
  heartRateSamples: [],
  oxygenSamples: [],
  stressSamples: [],
  summary: null,
  ...context,
})

const heartRates = [{ heartRateBpm: 120 }, { heartRateBpm: 130 }]
/**
 * The speed of 3 m/s would be a plausible pace of 333 seconds, but a recorded pace takes
 * precedence. A pace of 12,000 is therefore dropped and not replaced, and the speed is drawn as 3
 * * 3.6 = 10.8 km/h.
 */
const paced = (paceSecondsPerKm: number) => ({ paceSecondsPerKm, speedMetersPerSecond: 3 })

// Each row has the fields of the workout, the samples of the day and the expected series as text.
// A maximum of 150 allows heart rates up to 158, so 170 is left out. Minutes -15 and 65 are the
// outermost ones inside the window, while -16 and 66 fall outside. A single oxygen sample draws no
// line, so that row expects no SpO2 series.
test.each<[string, Partial<DeviceWorkout>, Partial<WatchWorkoutDetailContext>, string[]]>([
  [
    'the samples of the workout',
    { samples: samplesOf(heartRates), averageHeartRateBpm: 125 },
    {},
    ['Пульс 120 130'],
  ],
  [
    'no heart rates outside the range that the watch reported',
    {
      samples: samplesOf([...heartRates, { heartRateBpm: 170 }, { heartRateBpm: 38 }]),
      maxHeartRateBpm: 150,
    },
    {},
    ['Пульс 120 130'],
  ],
  [
    'samples of the day if the workout has only one sample',
    { samples: samplesOf([{ heartRateBpm: 120 }]), averageHeartRateBpm: 125 },
    { heartRateSamples: dayOf('heart_rate', 1, 2) },
    ['Пульс вокруг тренировки 90 90'],
  ],
  [
    'samples of the day from 15 minutes before the workout until 5 minutes after it',
    {},
    {
      heartRateSamples: dayOf('heart_rate', -16, -15, 65, 66),
      oxygenSamples: dayOf('oxygen_saturation', 10),
      stressSamples: dayOf('stress', 10, 20),
    },
    ['Пульс вокруг тренировки 90 90', 'Стресс вокруг тренировки 90 90'],
  ],
  [
    'samples of the day sorted by time, without zeros and invalid values',
    {},
    {
      oxygenSamples: dayOf('oxygen_saturation', 20, 10, 15, 16, 5).map((sample, index) => ({
        ...sample,
        value: [97, 95, 0, '96' as unknown as number, 96][index] ?? 0,
      })),
    },
    ['SpO2 вокруг тренировки 96 95 97'],
  ],
  [
    'only samples of the workout that contain a number',
    {
      samples: samplesOf([95, '96', {}, 97].map(value => ({ oxygenSaturationPercent: value as number }))),
    },
    {},
    ['SpO2 95 97'],
  ],
  [
    'the pace without values that are implausibly slow or fast',
    { samples: samplesOf([300, 12_000, 310, 20].map(paced)) },
    {},
    ['Темп 300 310'],
  ],
  [
    'the speed if no pace is plausible',
    { samples: samplesOf([12_000, 12_000].map(paced)) },
    {},
    ['Скорость 10.8 10.8'],
  ],
])('draws %s', (_, fields, context, expected) => {
  const series = buildDeviceWorkoutGraphSeries(makeWorkout(fields), contextOf(context))
  // Rounding to one decimal hides floating-point noise in converted speeds, and `Number` turns
  // "90.0" back into 90.
  expect(
    series.map(({ label, samples }) =>
      [label, ...samples.map(({ value }) => Number(value.toFixed(1)))].join(' '),
    ),
  ).toEqual(expected)
})

it('calculates the average from all samples, not only from those in the chart', () => {
  // Every ninth value is 100, so 800 values of 100 and 6400 of 150 have a mean of 144.4. The chart
  // keeps the lowest and highest of each section of nine, about as many 100s as 150s, and their
  // mean would be near 125.
  const samples = samplesOf(
    Array.from({ length: 7200 }, (_, second) => ({ heartRateBpm: second % 9 === 0 ? 100 : 150 })),
  )
  const [series] = buildDeviceWorkoutGraphSeries(makeWorkout({ samples }))
  // The render limit of 1600, plus the first and the last sample.
  expect(series?.samples.length).toBeLessThanOrEqual(1602)
  expect(series && summarizeWorkoutSeries(series)).toEqual({ avg: 144, min: 100, max: 150 })
})

it('caches the series for the last 6 versions of the day', () => {
  // Created once, outside `build`, because the series are cached for this workout object.
  const workout = makeWorkout({ samples: samplesOf(heartRates) })
  const build = (...minutes: number[]) =>
    buildDeviceWorkoutGraphSeries(workout, contextOf({ stressSamples: dayOf('stress', ...minutes) }))
  const first = build(1)
  // The second call passes new but equal sample lists. The key is made from their length and their
  // first and last sample, so the same array is returned.
  expect(build(1)).toBe(first)
  for (const minute of [2, 3, 4, 5, 6, 7]) expect(build(minute)).not.toBe(first)
  // Minutes 1 to 7 are seven versions, one more than the cache keeps, so the series for minute 1
  // is built again.
  expect(build(1)).not.toBe(first)
})

// The two results differ if no samples are loaded: the summary check also accepts a `sampleCount`
// above 1 or heart rate zones.
test.each<[hasGraph: boolean, hasGraphSummary: boolean, string, Partial<DeviceWorkout>]>([
  [false, false, 'only a maximum heart rate', { maxHeartRateBpm: 150 }],
  [false, false, 'one value of each metric', { samples: samplesOf([{ heartRateBpm: 120 }, paced(300)]) }],
  [true, true, 'two heart rates', { samples: samplesOf([...heartRates]) }],
  [false, true, 'samples that are still on the server', { sampleCount: 500 }],
  [
    false,
    true,
    'heart rate zones from the watch',
    { rawPayload: { workoutSummary: { heartRateZonesSeconds: { aerobic: 600 } } } },
  ],
  [false, false, 'no data', {}],
])(
  'has a chart: %s, in the faster check: %s, for a workout with %s',
  (hasGraph, hasGraphSummary, _, fields) => {
    const workout = makeWorkout(fields)
    // Neither call gets samples of the day, so only the workout itself counts.
    expect([hasDeviceWorkoutGraph(workout), hasDeviceWorkoutGraphSummary(workout)]).toEqual([
      hasGraph,
      hasGraphSummary,
    ])
  },
)
