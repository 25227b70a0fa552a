import { expect, it } from 'vitest'
import type { ReadinessEntry } from '../../types/readiness'
import { renderReadinessTrendDots, renderReadinessTrendSvg } from './readiness-trend.view'

const entriesOf = (...scores: number[]): Pick<ReadinessEntry, 'entryDate' | 'score' | 'status'>[] =>
  scores.map(score => ({ entryDate: '2026-03-11', score, status: 'green' }))

const drawPoints = (...scores: number[]) =>
  renderReadinessTrendSvg(entriesOf(...scores), '')
    ?.toString()
    .match(/points="(.*?)"/)?.[1]

it('draws the index of the last ten entries between the lines of 0 and 100', () => {
  expect(drawPoints()).toBeUndefined()
  expect(drawPoints(50)).toBe('10.0,48.0')
  expect(drawPoints(130, -5, 67)).toBe('10.0,12.0 140.0,84.0 270.0,35.8')
  expect(drawPoints(...Array(11).fill(80))?.split(' ')).toHaveLength(10)
  expect(
    renderReadinessTrendDots(entriesOf(...Array(8).fill(80)))
      .toString()
      .match(/11\.03/g),
  ).toHaveLength(7)
})
