/*
 * Checks which color classes an athlete's card and readiness score get. Each case changes one or
 * two facts of the same good day, so the expected classes show what that change does.
 */
import { expect, it } from 'vitest'
import type { CoachDailyPriority } from '../../lib/coach-review/daily-priorities'
import { getPriorityColors } from './team-day.view'

/** A day with all data, a completed plan and green readiness. */
const GOOD_DAY = {
  dataStatus: 'complete',
  dayStatus: 'completed',
  hasReportedPain: false,
  readinessStatus: 'green',
} as const

// The columns are the case name, the changes to the athlete, the changes to the day, and the
// expected card and score classes. One unanswered report gives `is-risk` and an empty score class,
// although the readiness is still green.
it.each<
  [string, Partial<CoachDailyPriority>, Partial<Parameters<typeof getPriorityColors>[1]>, string, string]
>([
  ['a good day', {}, {}, 'is-complete', 'readiness-green'],
  ['an unanswered report', { needsResponseCount: 1 }, {}, 'is-risk', ''],
  ['a reported pain that was answered', {}, { hasReportedPain: true }, '', ''],
  ['pain beside a green readiness', { hasPainInReadiness: true }, {}, '', ''],
  [
    'pain that made the readiness red',
    { hasPainInReadiness: true },
    { readinessStatus: 'red' },
    '',
    'readiness-red',
  ],
  ['a missing report', { reasons: ['Не получен отчёт'] }, {}, '', 'readiness-green'],
  ['a missed training session', {}, { dayStatus: 'missed' }, '', 'readiness-green'],
  ['a red readiness', {}, { readinessStatus: 'red' }, '', 'readiness-red'],
  ['a day that is not loaded', {}, { dataStatus: null }, '', 'readiness-green'],
  ['missing data', {}, { dataStatus: 'insufficient', readinessStatus: null }, 'is-insufficient', ''],
])('colors the card and the score of an athlete with %s', (_, priority, day, card, score) => {
  // The changes are spread last, so they replace these defaults.
  const athlete = { hasPainInReadiness: false, needsResponseCount: 0, reasons: [], ...priority }
  expect(getPriorityColors(athlete, { ...GOOD_DAY, ...day })).toEqual({ card, score })
})
