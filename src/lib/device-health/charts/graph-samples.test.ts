/*
 * Checks on plain numbers which points remain when a list is reduced for a chart.
 */
import { expect, it } from 'vitest'
import { limitDeviceWorkoutSamples } from './graph-samples'

const reduce = (values: number[], limit: number) =>
  limitDeviceWorkoutSamples(
    values.map(value => ({ value })),
    limit,
  ).map(({ value }) => value)

it('keeps the first and last value of a long list and all its peaks', () => {
  expect(reduce([5, 1, 9, 2, 3, 4, 8, 0, 7, 6], 4)).toEqual([5, 1, 9, 8, 0, 6])
  // Equal values leave index 0, index 2 and the last index, each once.
  expect(reduce([7, 7, 7, 7, 7], 4)).toEqual([7, 7, 7])
  expect(reduce([1, 2, 3, 4], 4)).toEqual([1, 2, 3, 4])
})
