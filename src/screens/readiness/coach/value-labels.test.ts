import { expect, test } from 'vitest'
import { placeValueLabels } from './value-labels'

/** Returns points at a distance of 10. A greater `y` is lower in the chart. */
const chart = (...heights: number[]) =>
  heights.map((y, index) => ({ x: 50 + index * 10, y, text: String(y) }))

const place = (...heights: number[]) =>
  placeValueLabels(chart(...heights), [], 110).map(({ index, y }) => [index, y])

test('labels the latest, first, highest and lowest value', () => {
  expect(place(60, 60, 40, 60, 60, 80, 60, 60)).toEqual([
    [7, 55],
    [0, 55],
    [2, 35],
    [5, 93],
  ])
})

test('puts a label on the side where the line leaves more room', () => {
  // The line comes from above to the latest value, and leaves the first value downward.
  const [latest, first] = place(40, 60, 60, 60, 40, 60)
  expect(latest?.[1]).toBeGreaterThan(60)
  expect(first?.[1]).toBeLessThan(40)
})

test('leaves out a label that would cover a more important one or the dates', () => {
  expect(place(60, 60, 60, 60, 60, 59, 60)).toEqual([
    [6, 73],
    [0, 55],
    [5, 54],
  ])
  expect(place(104, 104, 104, 105, 104, 104).map(([index]) => index)).toEqual([5, 0])
})
