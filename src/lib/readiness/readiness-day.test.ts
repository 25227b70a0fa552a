/*
 * Checks how stored readiness entries are selected, compared and put into words for the athlete.
 * The device clock and language are replaced before each test, because the functions read both
 * when they are called without explicit values. Small helpers build entries with only the fields
 * that matter here and reduce results to the day of the month, which keeps selection and order
 * easy to compare.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ReadinessEntry } from '../../types/readiness'
import {
  formatAthleteTodayRecommendation,
  formatReadinessContext,
  formatReadinessNumber,
  formatReadinessStatus,
  formatReadinessTrendDelta,
  getReadinessEntriesForAthlete,
  getReadinessEntryAgeDays,
  getReadinessHistory,
  getReadinessPriorityRows,
  getReadinessTrendClass,
  getReadinessTrendDelta,
  getRecentReadinessEntriesForAthlete,
  isReadinessEntryStale,
  upsertReadinessHistory,
} from './readiness-day'

beforeEach(() => {
  // Months count from 0, so this is noon on 20 March in local time. It fixes what the functions
  // regard as today.
  vi.useFakeTimers({ now: new Date(2025, 2, 20, 12) })
  vi.stubGlobal('navigator', { language: 'ru-RU' })
  // Vitest runs the returned function after each test, so a changed clock or language doesn't
  // reach the next one.
  return () => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  }
})

/**
 * The cast is needed because most tests don't supply the remaining fields of an entry.
 */
function makeEntry(entryDate: string, changes: Partial<ReadinessEntry> = {}): ReadinessEntry {
  return {
    athleteId: 'anna',
    entryDate,
    score: 80,
    status: 'green',
    explanation: [],
    ...changes,
  } as ReadinessEntry
}

/**
 * The days are padded to two digits because dates are compared as text, where "2025-03-9" would
 * come after "2025-03-10". Works for up to 31 entries.
 */
const days = (count: number): ReadinessEntry[] =>
  Array.from({ length: count }, (_, index) => makeEntry(`2025-03-${String(index + 1).padStart(2, '0')}`))

const dates = (entries: ReadinessEntry[]): string[] => entries.map(entry => entry.entryDate.slice(-2))

// Age and staleness are separate questions. Tomorrow's entry and an unreadable date both have the
// age 0 but are still stale, since neither is an entry of today. The context text depends only on
// the age, so these two get the usual explanation and not the note that today's entry is missing.
test.each([
  ['2025-03-19', 1, true, 'Сегодня чек-ин не заполнен. Историческая оценка не отражает текущее состояние.'],
  ['2025-03-20', 0, false, 'Дополнительных пояснений к сохранённой оценке нет.'],
  ['2025-03-21', 0, true, 'Дополнительных пояснений к сохранённой оценке нет.'],
  ['когда-то', 0, true, 'Дополнительных пояснений к сохранённой оценке нет.'],
])('on 20 March, an entry of %s is %i days old, stale: %s', (entryDate, age, isStale, context) => {
  const entry = makeEntry(entryDate)
  expect(getReadinessEntryAgeDays(entry)).toBe(age)
  expect(isReadinessEntryStale(entry)).toBe(isStale)
  expect(formatReadinessContext(entry)).toBe(context)
})

test('gives recommendations only for an entry of today', () => {
  // Mixes known, unknown and historical codes, and two codes that share the label for pain.
  const reasons = ['sleep_quality', 'unknown', 'competition_phase', 'pain_reported', 'sleep_hours', 'pain']
  const explanation = reasons.map(code => ({ code, label: '', impact: 0 }))
  const tired = makeEntry('2025-03-20', { status: 'yellow', explanation })
  // The recommendation names only the two sleep reasons, whereas the context below lists all six
  // in their given order, with the pain label twice.
  expect(formatAthleteTodayRecommendation(tired)).toBe(
    'Снизить нагрузку. Плохое качество сна; Недостаточно сна.',
  )
  expect(formatReadinessContext(tired)).toBe(
    'Плохое качество сна · Учтены показатели анкеты · В историческом расчёте учтён этап подготовки · ' +
      'Отмечена боль · Недостаточно сна · Отмечена боль',
  )
  expect(formatAthleteTodayRecommendation({ ...tired, status: 'red', explanation: [] })).toBe(
    'Отложить тренировку из-за текущих показателей.',
  )
  // An old entry and no entry at all get different texts, and neither gives advice for today's
  // training.
  expect(formatAthleteTodayRecommendation(makeEntry('2025-03-19'))).toBe(
    'Запись за другую дату. Она не отражает состояние сегодня.',
  )
  expect(formatAthleteTodayRecommendation(null)).toMatch(/^Сегодня чек-ин не заполнен/)
})

test('shows the status in the language of the device, and an unknown status unchanged', () => {
  expect(formatReadinessStatus('yellow')).toBe('Обсудить снижение нагрузки')
  // The language is read on each call, so a new stub takes effect at once. Upper case is accepted,
  // and Ukrainian, which has no texts of its own here, falls back to English.
  vi.stubGlobal('navigator', { language: 'BG' })
  expect(formatReadinessStatus('yellow')).toBe('Обсъдете намаляване на натоварването')
  vi.stubGlobal('navigator', { language: 'uk-UA' })
  expect(formatReadinessStatus('yellow')).toBe('Discuss reducing load')
  expect(formatReadinessStatus('unknown')).toBe('unknown')
})

// The invalid score is dropped before the comparison, so 80 and 83 remain. Of the ten scores only
// the last seven count: 62 - 50 = 12, not 62 - 10 = 52. A change of 3 is still neutral, while 4 in
// either direction is not.
test.each([
  [[80], null, 'нужны ещё замеры', 'watch'],
  [[80, 80], 0, 'без изменений', 'watch'],
  [[Number.NaN, 80, 83], 3, '+3 за период', 'watch'],
  [[80, 76], -4, '-4 за период', 'risk'],
  [[10, 20, 30, 50, 52, 54, 56, 58, 60, 62], 12, '+12 за период', 'good'],
])('for the scores %j, calculates a trend of %s', (scores, delta, text, trendClass) => {
  expect(getReadinessTrendDelta(scores.map(score => ({ score })))).toBe(delta)
  expect(formatReadinessTrendDelta(delta)).toBe(text)
  expect(getReadinessTrendClass(delta)).toBe(trendClass)
})

test('returns the entries of only one athlete, sorted and limited', () => {
  const state = {
    data: {
      readinessHistory: [...days(12).reverse(), makeEntry('2025-03-13', { athleteId: 'boris' })],
      readinessEntry: null,
    },
  }
  expect(dates(getRecentReadinessEntriesForAthlete(state, 'anna'))).toEqual([
    '06',
    '07',
    '08',
    '09',
    '10',
    '11',
    '12',
  ])
  // The last date is included, and entries after it are removed before the limit applies.
  // Otherwise the two latest entries would be 11 and 12, and nothing would be left.
  expect(dates(getRecentReadinessEntriesForAthlete(state, 'anna', 2, '2025-03-05'))).toEqual(['04', '05'])
  expect(getRecentReadinessEntriesForAthlete(state, 'anna', 2, '2025-02-28')).toEqual([])
  expect(dates(getReadinessHistory(state, 'anna'))).toHaveLength(10)
  expect(dates(getReadinessHistory(state, 'anna'))[0]).toBe('12')
  expect(getReadinessHistory(state)).toEqual([])

  // With an empty history, the current entry takes its place, but it is still filtered by athlete.
  const first = { data: { readinessHistory: [], readinessEntry: makeEntry('2025-03-20') } }
  expect(getReadinessEntriesForAthlete(first, 'anna')).toHaveLength(1)
  expect(getReadinessEntriesForAthlete(first, 'boris')).toEqual([])
})

test('replaces only the entry of the same date', () => {
  const corrected = makeEntry('2025-03-02', { score: 40 })
  // The newest entry comes first, so the corrected score of 2 March stands in the middle.
  expect(upsertReadinessHistory(days(3), corrected).map(entry => entry.score)).toEqual([80, 40, 80])
  // All 15 entries are kept: the limit of ten applies when the history is read, not when an entry
  // is added.
  expect(dates(upsertReadinessHistory(days(14), makeEntry('2025-03-15')))).toHaveLength(15)
})

test('shows a value with at most one decimal', () => {
  // 72.04 keeps its decimal as "72.0", because only whole numbers are shown without one.
  expect([7, 7.25, 72.04].map(formatReadinessNumber)).toEqual(['7', '7.3', '72.0'])
})

test('shows the flagged answers, the most severe first, or all answers if there are no flags', () => {
  // The milder flag comes first on purpose, so the expected order can only result from sorting by
  // severity.
  const flags = [
    { code: 'short_sleep', field: 'sleepHours', value: 5.256, severity: 'attention' },
    { code: 'illness_reported', field: 'illnessFlag', value: true, severity: 'review_required' },
  ] as const
  // The flags are copied into a new array because `as const` makes the original read-only.
  const flagged = makeEntry('2025-03-20', {
    assessment: { applied: { formulaVersion: 'readiness-v2', flags: [...flags] } },
  })
  expect(getReadinessPriorityRows(flagged)).toEqual([
    { label: 'Есть симптомы болезни', value: 'Да', detail: 'Есть симптомы болезни', severity: 'risk' },
    { label: 'Сон, часов', value: '5,26', detail: 'Недостаточно сна', severity: 'watch' },
  ])

  // Without flags, answers that weren't given keep their row and show a text instead of a value.
  const rows = getReadinessPriorityRows(makeEntry('2025-03-20', { restingHr: 52 }))
  expect(rows).toHaveLength(11)
  expect(rows[0]).toMatchObject({ label: 'Пульс покоя', value: '52', severity: 'neutral' })
  expect(rows[1]).toMatchObject({ label: 'Сон, часов', value: 'Не указано' })
})
