/*
 * Checks that a recording reduced to a point a minute keeps its lowest, highest and mean pulse.
 */
import { expect, it } from 'vitest'
import { makeWorkoutSamples } from '../../../../tests/records'
import { measureSamples } from '../charts/graph-samples'
import { getSentPoints } from './sent-points'

it('tells of the hard seconds of every minute, also with a point a minute', () => {
  // The first 20 seconds of each minute are hard. Taking the same second every time would give a
  // flat curve of 170 or 110.
  const points = makeWorkoutSamples(7 * 3600).map((point, second) => ({
    ...point,
    heartRateBpm: second % 60 < 20 ? 170 : 110,
  }))
  const sent = getSentPoints(points)
  expect(sent).toHaveLength(7 * 60)
  const rates = measureSamples(sent.map(({ heartRateBpm }) => ({ value: heartRateBpm ?? 0 })))
  expect(rates).toMatchObject({ lowest: 110, highest: 170, mean: 130 })
})
