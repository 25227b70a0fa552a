/*
 * Checks how the coach's daily list turns plans, execution results, inbox signals and readiness
 * entries into rows, reasons, order and filter counts. `build` calls the builder with one athlete,
 * one plan and no reports, and each test replaces only the inputs it is about. Plans, results and
 * signals meet through their ids: the builder drops a signal unless its plan belongs to the same
 * athlete and day, so the ids set in a test have to agree with each other.
 */
import { expect, test } from 'vitest'
import { blockOf, planOf, resultOf, sessionOf } from '../../../tests/records'
import type { ReadinessEntry } from '../../types/readiness'
import type { AssignedBlock } from '../../types/training'
import { type AthleteSessionDiaryInput, createAthleteSessionDiary } from '../diary/athlete-session-diary'
import { buildCoachDailyPriorities, type CoachDailyPriorityFilter } from './daily-priorities'
import type { CoachDiaryInboxSignal } from './inbox'

const DAY = '2026-03-11'
type Input = Parameters<typeof buildCoachDailyPriorities>[0]

/**
 * An override replaces the whole default list and isn't merged with it. `today` equals the
 * selected day, so the default plan already counts as one missing report unless a test supplies a
 * result or removes the plan.
 */
const build = (input: Partial<Input>) =>
  buildCoachDailyPriorities({
    athletes: [{ athleteId: 'athlete', fullName: 'Анна' }],
    assignedPlans: [planOf([blockOf('run')])],
    executionResults: [],
    signals: [],
    selectedDate: DAY,
    today: DAY,
    ...input,
  })

/**
 * Creates a completed session that waits for a response. `diary` is set after `fields`, so the
 * completion and the blockers can only come from the second argument.
 */
const signalOf = (
  id: string,
  diary: AthleteSessionDiaryInput,
  fields: Partial<CoachDiaryInboxSignal> = {},
): CoachDiaryInboxSignal =>
  ({
    id,
    athleteId: 'athlete',
    assignedPlanId: 'plan',
    trainingDate: DAY,
    updatedAt: `${DAY}T10:00:00.000Z`,
    manualReviewReasons: [],
    priority: 'review',
    status: 'needs_response',
    ...fields,
    diary: createAthleteSessionDiary({ completion: 'completed', ...diary }),
  }) as CoachDiaryInboxSignal

// Each row holds the expected count, the end of the test's title, the blocks of one session, and
// other input. The count is per session, not per block: two unreported blocks give 1, and a report
// for just one of them gives 0. A result with an empty training date counts for the selected day.
test.each<[number, string, AssignedBlock[], Partial<Input>]>([
  [1, 'without a report', [blockOf('run'), blockOf('squat')], {}],
  [
    0,
    'with a report for one of its blocks',
    [blockOf('run'), blockOf('squat')],
    { executionResults: [resultOf('squat')] },
  ],
  [
    0,
    'with a report that has no training date',
    [blockOf('run')],
    { executionResults: [resultOf('run', { trainingDate: '' })] },
  ],
  [
    1,
    'with a report for another day',
    [blockOf('run')],
    { executionResults: [resultOf('run', { trainingDate: '2026-03-10' })] },
  ],
  [
    0,
    'that contains only notes and recovery',
    [blockOf('talk', { rowKind: 'note' }), blockOf('sleep', { rowKind: 'recovery' })],
    {},
  ],
  [0, 'of a future day', [blockOf('run')], { today: '2026-03-10' }],
])('counts %s missing reports for a session %s', (missingReportCount, _, blocks, input) => {
  const assignedPlans = [planOf({ sessions: [sessionOf(blocks)] })]
  // An array in `toMatchObject` must match in length too, so this also checks that the athlete has
  // exactly one row, even when nothing is missing.
  expect(build({ assignedPlans, ...input }).rows).toMatchObject([{ missingReportCount }])
})

test('explains the most serious problem, the missing reports and the changed sessions', () => {
  // `calm` is already acknowledged, so only `tired` and `hurt` need a response, but it still
  // counts as a change. `yesterday` is dropped by its date, so its missed session must not appear
  // in the reasons.
  const signals = [
    signalOf('calm', { completion: 'partial' }, { status: 'acknowledged' }),
    signalOf('tired', { completion: 'modified', blockers: ['fatigue'] }),
    signalOf('hurt', { completion: 'partial', blockers: ['pain_or_restriction'] }),
    signalOf('yesterday', { completion: 'missed' }, { trainingDate: '2026-03-10' }),
  ]
  const [row] = build({ signals }).rows
  // Pain hides the fatigue of the other report, because only one problem is named. The changes
  // partial, modified, partial become two labels, in the order of the signals. The missing report
  // remains because signals don't count as execution results.
  expect(row?.reasons).toEqual([
    'Нужен ответ на отчёты: 2.',
    'Спортсмен сообщил о боли или ограничении; требуется ответ тренера.',
    'Не получен отчёт по тренировкам: 1. Это не отметка о пропуске.',
    'Спортсмен отметил: частично, с изменениями.',
  ])
})

test('opens an urgent report first, otherwise the one that has waited longest', () => {
  // The times are compared as text, so the hours need two digits.
  const at = (hour: number, fields = {}) => ({ updatedAt: `${DAY}T${hour}:00:00.000Z`, ...fields })
  // The later report comes first in the input, so the test fails if the builder just takes the
  // first signal.
  const waiting = [signalOf('late', {}, at(12)), signalOf('early', {}, at(10))]
  expect(build({ signals: waiting }).rows[0]?.responseSignalId).toBe('early')
  // This report is the newest of the three, so only its priority can put it first.
  const urgent = signalOf('urgent', {}, at(13, { priority: 'urgent' }))
  expect(build({ signals: [...waiting, urgent] }).rows[0]?.responseSignalId).toBe('urgent')
})

// Борис needs a response and has rank 0. Анна and Вера have no plan and share rank 3, where the
// red readiness of the day decides. Анна's red entry is from the day before and must be ignored,
// otherwise her name would put her ahead of Вера.
test('lists a red readiness first among athletes of the same priority, and gives its reason', () => {
  const athletes = ['Анна', 'Борис', 'Вера'].map(fullName => ({ athleteId: fullName, fullName }))
  // The label is empty, so the text about the temperature has to come from the code of the reason.
  const ofMorning = (athleteId: string, entryDate: string) =>
    ({
      ...{ athleteId, entryDate, status: 'red' },
      explanation: [{ code: 'fever_reported', label: '', impact: -20 }],
    }) as unknown as ReadinessEntry
  const { rows } = build({
    athletes,
    signals: [signalOf('1', {}, { athleteId: 'Борис', assignedPlanId: 'Борис' })],
    assignedPlans: [planOf([blockOf('run')], { id: 'Борис', athleteId: 'Борис' })],
    readinessHistory: [ofMorning('Вера', DAY), ofMorning('Анна', '2026-03-10')],
  })
  expect(rows.map(({ athleteName }) => athleteName)).toEqual(['Борис', 'Вера', 'Анна'])
  expect(rows.map(({ reasons }) => reasons.some(reason => reason.includes('температур')))).toEqual([
    false,
    true,
    false,
  ])
})

// Pain is last among the codes of the red entry but must come first in the text, which holds at
// most three reasons. With a yellow status, fatigue is left out and only pain is named.
test.each<[string, string, string[], string[]]>([
  [
    'first among three reasons of a red readiness',
    'red',
    ['fever', 'illness', 'general_feeling', 'pain'],
    ['Отмечена боль · Отмечена повышенная температура · Есть симптомы болезни.'],
  ],
  ['as the only reason of a yellow readiness', 'yellow', ['fatigue', 'pain_reported'], ['Отмечена боль.']],
  ['only if the athlete has reported it', 'yellow', ['fatigue'], []],
])('names pain %s', (_, status, codes, reasons) => {
  const entry = { athleteId: 'athlete', entryDate: DAY, status, explanation: codes.map(code => ({ code })) }
  const readinessHistory = [entry as unknown as ReadinessEntry]
  // Without a plan there is no missing report, so the reasons contain nothing but the readiness
  // text.
  expect(build({ assignedPlans: [], readinessHistory }).rows[0]?.reasons).toEqual(reasons)
})

test('sorts the team by priority and counts the athletes for each filter', () => {
  // The ranks are -1 for Юля (urgent), 0 for Жанна, 1 for Егор and Ёлка (no report), 2 for Борис
  // (modified) and 3 for Анна (no plan). The input order differs from the expected one.
  const names = ['Юля', 'Ёлка', 'Егор', 'Жанна', 'Борис', 'Анна']
  const athletes = names.map(fullName => ({ athleteId: fullName, fullName }))
  const of = (name: string) => ({ athleteId: name, assignedPlanId: name })
  const input = {
    athletes,
    assignedPlans: names
      .filter(name => name !== 'Анна')
      .map(name => planOf([blockOf('run')], { id: name, athleteId: name })),
    executionResults: ['Юля', 'Жанна', 'Борис'].map(name => resultOf('run', of(name))),
    signals: [
      signalOf('1', {}, of('Жанна')),
      signalOf('2', {}, of('Жанна')),
      signalOf('3', {}, { ...of('Юля'), priority: 'urgent' }),
      signalOf('4', { completion: 'modified' }, { ...of('Борис'), status: 'responded' }),
    ],
  }
  const readNames = (filter: CoachDailyPriorityFilter) =>
    build({ ...input, filter }).rows.map(({ athleteName }) => athleteName)
  // Егор comes before Ёлка only if names are compared by the alphabet: by character code, Ё would
  // precede Е.
  expect(readNames('all')).toEqual(['Юля', 'Жанна', 'Егор', 'Ёлка', 'Борис', 'Анна'])
  expect(readNames('missing_report')).toEqual(['Егор', 'Ёлка'])
  // The counts cover the whole team whatever filter is selected. They count athletes, not reports:
  // Жанна's two reports and Юля's one give 2.
  expect(build({ ...input, filter: 'modified' }).counts).toEqual({
    all: 6,
    needs_response: 2,
    missing_report: 2,
    modified: 1,
  })
})
