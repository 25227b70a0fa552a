/*
 * Checks that thinning out an overlong recording doesn't distort its heart rates.
 */
import { expect, it } from 'vitest'
import { makeWorkoutSamples } from '../../../../tests/records'
import { getSampleRange } from '../charts/graph-samples'
import { prepareSamplesForSending } from './samples-for-sending'

it('keeps the share of hard seconds when it reduces a recording to one sample per minute', () => {
  // Seven hours exceed the limit of 21,600 samples. The chosen second moves on by one each minute,
  // so 420 minutes pass through all 60 seconds seven times: a third at 170 and the rest at 110
  // average 130.
  const samples = makeWorkoutSamples(7 * 3600).map((sample, second) => ({
    ...sample,
    heartRateBpm: second % 60 < 20 ? 170 : 110,
  }))
  const sent = prepareSamplesForSending(samples)
  expect(sent).toHaveLength(7 * 60)
  const rates = getSampleRange(sent.map(({ heartRateBpm }) => ({ value: heartRateBpm ?? 0 })))
  expect(rates).toMatchObject({ lowest: 110, highest: 170, mean: 130 })
})
