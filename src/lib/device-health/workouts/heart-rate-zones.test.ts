/*
 * Checks the estimate of the maximum heart rate, the limits between zones, and the zone times
 * counted from samples or by the watch.
 */
import { expect, it, test } from 'vitest'
import { makeWorkout } from '../../../../tests/records'
import { toTimeSeries } from '../charts/graph-samples'
import {
  buildDeviceWorkoutHeartRateZones,
  getDeviceWorkoutHeartRateZone,
  getDeviceWorkoutRawHeartRateZones,
  getEstimatedHeartRateMax,
} from './heart-rate-zones'

// 150 / 0.9 gives 167, which the floor of 180 replaces; 198 / 0.9 gives 220.
test.each([
  [150, 180],
  [198, 220],
])('for a highest heart rate of %i in a workout, estimates a maximum of %i', (reached, highest) => {
  expect(getEstimatedHeartRateMax(reached)).toBe(highest)
})

it('starts the zones at 60, 70, 80 and 90 % of the maximum heart rate', () => {
  // A limit belongs to the harder zone: 162 / 180 is 0.9 and gives 5, while 161 gives 4.
  const zones = [162, 161, 144, 126, 108, 107].map(value => getDeviceWorkoutHeartRateZone(value, 180))
  expect(zones).toEqual([5, 4, 4, 3, 2, 1])
})

it.each([
  ['but at most for the given time', 120_000, [60, 33], [120, 67]],
  ['without a limit by default', undefined, [60, 3], [1800, 97]],
])('counts each sample until the next one, %s', (_, longestMs, hardest, easiest) => {
  const at = (seconds: number, value: number) => ({ sampledAt: seconds * 1000, value })
  // The 130 shares its second with the 100, so it gets no time; the last 170 has no successor and
  // adds none. The 100 lasts 1800 s, or 120 s when capped: 60 of 180 s is 33 %.
  const points = [at(0, 170), at(60, 130), at(60, 100), at(1860, 170)]
  const zones = buildDeviceWorkoutHeartRateZones({ everyPoint: toTimeSeries(points) }, 180, longestMs)
  expect(
    zones.map(({ zone, durationMs, percent }) => [zone, durationMs / 1000, Math.round(percent)]),
  ).toEqual([
    [5, ...hardest],
    [4, 0, 0],
    [3, 0, 0],
    [2, 0, 0],
    [1, ...easiest],
  ])
})

// A numeric string counts, a negative time becomes 0. Without any time above 0 the list is empty.
test.each([
  [{ aerobic: '600', extreme: -5 }, [0, 0, 100, 0, 0]],
  [{ aerobic: 0 }, []],
  [[600], []],
])('reads the heart rate zones that the watch has stored as %j', (heartRateZonesSeconds, percents) => {
  const workout = makeWorkout({ rawPayload: { workoutSummary: { heartRateZonesSeconds } } })
  expect(getDeviceWorkoutRawHeartRateZones(workout).map(({ percent }) => percent)).toEqual(percents)
})
