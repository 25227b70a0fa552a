/*
 * Compares the axes that the three scale builders return for a lowest and highest value, including
 * values near their limits.
 */
import { expect, test } from 'vitest'
import { buildAdaptiveHeartRateScale, buildWatchSampleScale, buildWorkoutScale } from './chart-scales'

// 60 to 150 is padded to 40 and 180, and the step of 30 then lowers 40 to 30.
test.each([
  [60, 150, [180, 150, 120, 90, 60, 30]],
  [55, 72, [120, 100, 80, 60, 40]],
  [100, 100, [140, 130, 120, 110, 100, 90]],
  [35, 220, [240, 200, 160, 120, 80, 40]],
  [238, 238, [240, 230, 220, 210, 200, 190]],
  [231, 238, [240, 230, 220, 210, 200, 190]],
])('for heart rates from %i to %i, the axis shows %j', (lowest, highest, axisValues) => {
  expect(buildAdaptiveHeartRateScale(lowest, highest).axisValues).toEqual(axisValues)
})

// All values from 70 to 77 lie below 80, so the axis may start at 69.
test.each([
  ['oxygen', 97, 97, [100, 97, 94]],
  ['oxygen', 99, 100, [100, 98, 96]],
  ['oxygen', 70, 77, [80, 75, 69]],
  ['oxygen', 70, 79, [82, 76, 69]],
  ['stress', 38, 41, [50, 40, 30]],
  ['stress', 2, 5, [20, 10, 0]],
] as const)('for %s from %i to %i, the axis shows %j', (metric, lowest, highest, axisValues) => {
  expect(buildWatchSampleScale(metric, lowest, highest).axisValues).toEqual(axisValues)
})

// The margin isn't clamped: 8 % of 100 gives -8 and 108.
test.each([
  ['spo2', 98, 98, [96, 100]],
  ['stress', 0, 100, [-8, 108]],
] as const)(
  'for %s from %i to %i in a workout, the axis covers %j',
  (key, lowest, highest, [lower, upper]) => {
    expect(buildWorkoutScale(key, lowest, highest)).toEqual({ lower, upper })
  },
)
