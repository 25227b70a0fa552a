import { expect, it, test } from 'vitest'
import { makeWorkout, makeWorkoutSamples } from '../../../../tests/records'
import type { DeviceHealthSample, DeviceWorkout, DeviceWorkoutSample } from '../../../types/device-health'
import type { WatchWorkoutDetailContext } from '../workouts/workout-metrics'
import { hasDeviceWorkoutGraph, hasDeviceWorkoutGraphSummary } from './workout-graph-presence'
import { buildDeviceWorkoutGraphSeries, summarizeWorkoutSeries } from './workout-graph-series'

const samplesOf = (values: Partial<DeviceWorkoutSample>[]): DeviceWorkoutSample[] =>
  makeWorkoutSamples(values.length).map((sample, index) => ({
    ...sample,
    heartRateBpm: null,
    ...values[index],
  }))

/** A value at each of the given minutes after ten, when the workout begins. */
const dayOf = (metric: DeviceHealthSample['metric'], ...minutes: number[]): DeviceHealthSample[] =>
  minutes.map(minute => ({
    metric,
    sampledAt: new Date(Date.UTC(2025, 2, 10, 10, minute)).toISOString(),
    value: 90,
    rawPayload: null,
  }))

const contextOf = (context: Partial<WatchWorkoutDetailContext>): WatchWorkoutDetailContext => ({
  heartRateSamples: [],
  oxygenSamples: [],
  stressSamples: [],
  summary: null,
  ...context,
})

const pulse = [{ heartRateBpm: 120 }, { heartRateBpm: 130 }]
const paced = (paceSecondsPerKm: number) => ({ paceSecondsPerKm, speedMetersPerSecond: 3 })

test.each<[string, Partial<DeviceWorkout>, Partial<WatchWorkoutDetailContext>, string[]]>([
  ['its own points', { samples: samplesOf(pulse), averageHeartRateBpm: 125 }, {}, ['Пульс 120 130']],
  [
    'no rate beyond those that the watch names',
    { samples: samplesOf([...pulse, { heartRateBpm: 170 }, { heartRateBpm: 38 }]), maxHeartRateBpm: 150 },
    {},
    ['Пульс 120 130'],
  ],
  [
    'the day around it in place of a single point',
    { samples: samplesOf([{ heartRateBpm: 120 }]), averageHeartRateBpm: 125 },
    { heartRateSamples: dayOf('heart_rate', 1, 2) },
    ['Пульс вокруг тренировки 90 90'],
  ],
  [
    'the day around it from 15 minutes before until 5 after',
    {},
    {
      heartRateSamples: dayOf('heart_rate', -16, -15, 65, 66),
      oxygenSamples: dayOf('oxygen_saturation', 10),
      stressSamples: dayOf('stress', 10, 20),
    },
    ['Пульс вокруг тренировки 90 90', 'Стресс вокруг тренировки 90 90'],
  ],
  [
    'the day in the order of its moments, without what the watch has not measured',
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
    'its own points without those that hold no number',
    {
      samples: samplesOf([95, '96', {}, 97].map(value => ({ oxygenSaturationPercent: value as number }))),
    },
    {},
    ['SpO2 95 97'],
  ],
  [
    'a pace without the stop at a traffic light',
    { samples: samplesOf([300, 12_000, 310, 20].map(paced)) },
    {},
    ['Темп 300 310'],
  ],
  [
    'the speed where no pace can be believed',
    { samples: samplesOf([12_000, 12_000].map(paced)) },
    {},
    ['Скорость 10.8 10.8'],
  ],
])('draws %s', (_, fields, context, expected) => {
  const series = buildDeviceWorkoutGraphSeries(makeWorkout(fields), contextOf(context))
  expect(
    series.map(({ label, samples }) =>
      [label, ...samples.map(({ value }) => Number(value.toFixed(1)))].join(' '),
    ),
  ).toEqual(expected)
})

it('works the average out of every point, not of the peaks that are drawn', () => {
  const samples = samplesOf(
    Array.from({ length: 7200 }, (_, second) => ({ heartRateBpm: second % 9 === 0 ? 100 : 150 })),
  )
  const [series] = buildDeviceWorkoutGraphSeries(makeWorkout({ samples }))
  expect(series?.samples.length).toBeLessThanOrEqual(1602)
  expect(series && summarizeWorkoutSeries(series)).toEqual({ avg: 144, min: 100, max: 150 })
})

it('builds a list again only when the day around the workout has changed', () => {
  const workout = makeWorkout({ samples: samplesOf(pulse) })
  const build = (...minutes: number[]) =>
    buildDeviceWorkoutGraphSeries(workout, contextOf({ stressSamples: dayOf('stress', ...minutes) }))
  const first = build(1)
  expect(build(1)).toBe(first)
  for (const minute of [2, 3, 4, 5, 6, 7]) expect(build(minute)).not.toBe(first)
  expect(build(1)).not.toBe(first)
})

test.each<[string, Partial<DeviceWorkout>, inFull: boolean, atFirstSight: boolean]>([
  ['a summary alone', { maxHeartRateBpm: 150 }, false, false],
  ['one value of each kind', { samples: samplesOf([{ heartRateBpm: 120 }, paced(300)]) }, false, false],
  ['two values of a kind', { samples: samplesOf([...pulse]) }, true, true],
  ['samples that are still on the server', { sampleCount: 500 }, false, true],
  [
    'zones that the watch has counted',
    { rawPayload: { workoutSummary: { heartRateZonesSeconds: { aerobic: 600 } } } },
    false,
    true,
  ],
  ['nothing', {}, false, false],
])('a workout with %s has a graph: %s, at first sight %s', (_, fields, inFull, atFirstSight) => {
  const workout = makeWorkout(fields)
  expect([hasDeviceWorkoutGraph(workout), hasDeviceWorkoutGraphSummary(workout)]).toEqual([
    inFull,
    atFirstSight,
  ])
})
