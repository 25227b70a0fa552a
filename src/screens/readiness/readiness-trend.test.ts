/*
 * Checks the trend chart, the row of dots and the athlete's card by matching their rendered markup
 * as text. The clock and the browser language are fixed before each test, since the card depends
 * on both.
 */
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
  // Vitest runs the returned function after each test, so the fake clock and navigator don't leak
  // into the next one.
  return () => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  }
})

/**
 * The shared date is the day before the fixed clock, which makes the card treat these entries as
 * older ones.
 */
const createEntries = (...scores: number[]): Pick<ReadinessEntry, 'entryDate' | 'score' | 'status'>[] =>
  scores.map(score => ({ entryDate: '2026-03-11', score, status: 'green' }))

const getPolylinePoints = (...scores: number[]) =>
  renderReadinessTrendSvg(createEntries(...scores), '')
    ?.toString()
    .match(/points="(.*?)"/)?.[1]

it('draws the last ten scores as points between 0 and 100', () => {
  // The chart area reaches from x = 10 to 270, and from y = 84 for a score of 0 to y = 12 for 100.
  expect(getPolylinePoints()).toBeUndefined()
  expect(getPolylinePoints(50)).toBe('10.0,48.0')
  // 130 and -5 are clamped to 100 and 0. For 67, y is 84 - 72 × 0.67 = 35.76, rounded to 35.8.
  expect(getPolylinePoints(130, -5, 67)).toBe('10.0,12.0 140.0,84.0 270.0,35.8')
  // The entry without a valid score is dropped before spacing, so the other two span the full
  // width.
  expect(getPolylinePoints(50, Number.NaN, 100)).toBe('10.0,48.0 270.0,12.0')
  expect(getPolylinePoints(...Array(11).fill(80))?.split(' ')).toHaveLength(10)
})

it('shows the last seven scores with their dates below the chart', () => {
  expect(
    renderReadinessTrendDots(createEntries(...Array(8).fill(80)))
      .toString()
      .match(/11\.03/g),
  ).toHaveLength(7)
})

// The `s` flag lets `.` cross line breaks, so each pattern also checks the order of the texts. The
// change of +4 comes from 70 to 74.
it.each<[string, number[], boolean, RegExp]>([
  ['asks for the first entry', [], false, /Пока нет данных.*Сохрани первый чек-ин.*—/s],
  ['shows that the first entry is queued', [], true, /Пока нет данных.*<p>Ожидает отправки<\/p>/s],
  [
    'says that today is missing beside the score of an older entry',
    [70, 74],
    false,
    /is-stale.*Архивная запись.*11 мар.* 74<.*чек-ин не заполнен.*чек-ин не заполнен.*is-good">\+4 за период/s,
  ],
  [
    'says that today’s entry is queued beside the score of an older entry',
    [74],
    true,
    /· Ожидает.*>Ожидает отправки<.*нужны ещё замеры/s,
  ],
])('%s', (_case, scores, isTodayPending, expected) => {
  const entries = createEntries(...scores).map(
    entry => ({ ...entry, explanation: [] }) as unknown as ReadinessEntry,
  )
  const card = renderAthleteReadinessTrendCard(entries, null, isTodayPending).toString()
  expect(card).toMatch(expected)
  // `match` returns null without a hit, as on the card without entries.
  expect(card.match(/readiness-factor-row/g)?.length ?? 0).toBe(scores.length > 0 ? 5 : 0)
})

it.each([
  ['hides the answers', [], true],
  [
    'keeps a problem visible',
    [{ code: 'fever', field: 'feverFlag', value: true, severity: 'review_required' }],
    false,
  ],
])('%s if the screen also shows all answers of today', (_case, flags, isHidden) => {
  // Dated on the fixed day, because the card of an older entry ignores `areAnswersShown`.
  const entry = {
    entryDate: '2026-03-12',
    score: 70,
    status: 'green',
    explanation: [],
    assessment: { applied: { formulaVersion: 'readiness-v2', flags } },
  } as unknown as ReadinessEntry
  const card = renderAthleteReadinessTrendCard([entry], entry, false, true).toString()
  // Matches only the wrapper directly before the first row, as other parts of the card also use
  // this class.
  expect(/class="visually-hidden"><article class="readiness-factor-row/.test(card)).toBe(isHidden)
})
