import { beforeEach, expect, it, vi } from 'vitest'
import type { ReadinessEntry } from '../../types/readiness'
import {
  renderAthleteReadinessTrendCard,
  renderReadinessTrendDots,
  renderReadinessTrendSvg,
} from './readiness-trend.view'

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 2, 12, 8) })
  vi.stubGlobal('navigator', { language: 'ru-RU' })
  return () => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  }
})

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
  expect(drawPoints(50, Number.NaN, 100)).toBe('10.0,48.0 270.0,12.0')
  expect(drawPoints(...Array(11).fill(80))?.split(' ')).toHaveLength(10)
  expect(
    renderReadinessTrendDots(entriesOf(...Array(8).fill(80)))
      .toString()
      .match(/11\.03/g),
  ).toHaveLength(7)
})

it.each<[string, number[], boolean, RegExp]>([
  ['asks for the first check-in', [], false, /Пока нет данных.*Сохрани первый чек-ин.*—/s],
  ['does not ask for one that waits', [], true, /Пока нет данных.*<p>Ожидает отправки<\/p>/s],
  [
    'says twice that today is missing',
    [70, 74],
    false,
    /is-stale.*Архивная запись.*11 мар.* 74<.*чек-ин не заполнен.*чек-ин не заполнен.*is-good">\+4 за период/s,
  ],
  ['says of a waiting one that it waits', [74], true, /· Ожидает.*>Ожидает отправки<.*нужны ещё замеры/s],
])('the card %s', (_case, scores, isTodayWaiting, expected) => {
  const entries = entriesOf(...scores).map(
    entry => ({ ...entry, explanation: [] }) as unknown as ReadinessEntry,
  )
  const card = renderAthleteReadinessTrendCard(entries, null, isTodayWaiting).toString()
  expect(card).toMatch(expected)
  expect(card.match(/readiness-factor-row/g)?.length ?? 0).toBe(scores.length > 0 ? 5 : 0)
})
