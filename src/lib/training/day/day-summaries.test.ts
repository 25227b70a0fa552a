/*
 * Checks the day summaries from stored records to final texts: the summary of one plan day, the
 * summary of an athlete's whole day, the coach's day record with its rows, and the list of
 * selectable days. Each test builds a small snapshot with the record builders and calls the public
 * functions on it, so statuses, loads and labels are tested together. Two tables hold most load
 * cases, and the tests after them cover archived plans, cancelled sessions, sources, notes and day
 * labels. The expected loads rest on two numbers: 300 for measured work and 80 for an estimated
 * block.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  blockOf,
  exerciseOf,
  exerciseResultOf,
  linkOf,
  planOf,
  resultOf,
  sessionOf,
  stateOf,
} from '../../../../tests/records'
import type { MobileDataSnapshot } from '../../../types/snapshot'
import type { AssignedPlan, CoachDiaryEntry, ExecutionResult } from '../../../types/training'
import type { CoachDaySummary, ExecutionDaySummary } from '../../../types/training-day'
import { serializeAthleteSessionDiary } from '../../diary/athlete-session-diary'
import { serializeCoachDiaryResponse } from '../../diary/coach-diary-response'
import { getCoachDayCleanSummary } from './coach-day-data'
import { getCoachSelectableDayOptions } from './coach-day-options'
import { getCoachDaySummary } from './coach-day-summary'
import { getExecutionDaySummary } from './execution-day-summary'

/**
 * The summaries are read for this date, so plans built without a `dayDate` of their own have to
 * fall on it.
 */
const DAY = '2026-03-11'

// The expected texts are Russian and the summaries are called without a language, so the result
// must not depend on the machine that runs the tests.
beforeEach(() => vi.stubGlobal('navigator', { language: 'ru' }))
afterEach(() => {
  vi.unstubAllGlobals()
  // The clock is faked in one test. Restoring it here also works when that test fails halfway, so
  // later tests get the real time back.
  vi.useRealTimers()
})

// 50 minutes × RPE 6 = a load of 300. A block without minutes and RPE has an estimated planned load of 80.
const measured = { durationMinutes: 50, rpe: 6 }
/**
 * Blocks use the same letters as ids: `linkOf('a', 'c')` links a workout to exercise `c` of block
 * `a`, while `linkOf('a')` links it to the whole block.
 */
const fourExercises = ['a', 'b', 'c', 'd'].map(id => exerciseOf(id))

/**
 * Holds the title, the plan, the other records of the snapshot and the expected fields. The
 * expected part may be incomplete because `toMatchObject` ignores fields that are not listed.
 */
type Case<Summary> = [string, AssignedPlan, Partial<MobileDataSnapshot>, Partial<Summary>]

/**
 * Has no active session, so there are no statuses to sum up. Both tables use it: the plan summary
 * calls such a day `cancelled`, the athlete's summary `no-plan`.
 */
const cancelledDay = planOf({
  cancelledSessions: [sessionOf([blockOf('a'), blockOf('b')], { status: 'cancelled' })],
})

/**
 * The numbers add up as follows. On the cancelled day, block `a` gives 50 × 6 = 300 and the mark
 * on `b` an estimated 80, together 380, while the planned load is 0. With one block reported of
 * two, 80 + 80 = 160 is planned, completeness is 1 / 2 = 50, and the tonnage is 4 × 5 × 62.55 =
 * 1251. One block of eight is 12.5 percent, which rounds to 13. A linked workout without a report
 * brings the block's planned load of 80, but no measured data.
 */
const planDays: Case<ExecutionDaySummary>[] = [
  [
    'all sessions cancelled after they were reported',
    cancelledDay,
    { executionResults: [resultOf('a', measured), resultOf('b', { completed: true })] },
    {
      status: 'cancelled',
      statusLabel: 'Тренировка отменена',
      plannedLoad: 0,
      actualLoad: 380,
      actualLoadIsEstimated: true,
      hasExecutionMarks: true,
      completenessPercent: 0,
      loadDataQualityLabel: 'частично измерено',
      externalLoadLabel: '50 мин',
    },
  ],
  [
    'minutes and RPE reported for one block of two',
    planOf([blockOf('a'), blockOf('b')]),
    {
      executionResults: [resultOf('a', { ...measured, setsCompleted: 4, repsCompleted: 5, weightKg: 62.55 })],
    },
    {
      status: 'partial',
      plannedLoad: 160,
      actualLoad: 300,
      completenessPercent: 50,
      loadSourceLabel: 'факт спортсмена',
      loadDataQualityLabel: 'полный измеренный факт',
      externalLoadLabel: '50 мин · 4 подх. · 5 повт. · 1251 кг тоннаж',
    },
  ],
  [
    'one block of eight reported, and corrected by the coach',
    planOf([...'abcdefgh'].map(id => blockOf(id))),
    { executionResults: [resultOf('a', { ...measured, latestCorrection: { actorName: 'Тренер' } })] },
    { completenessPercent: 13, loadSourceLabel: 'корректировка тренера' },
  ],
  [
    'a device workout but no report',
    planOf([blockOf('a')]),
    { deviceWorkoutLinks: [linkOf('a')] },
    {
      status: 'completed',
      actualLoad: 80,
      loadSourceLabel: 'подтверждение устройства',
      loadDataQualityLabel: 'нет факта',
      externalLoadLabel: 'внешний объём не заполнен',
    },
  ],
  [
    'a block that was only marked as done',
    planOf([blockOf('a')]),
    { executionResults: [resultOf('a', { completed: true })] },
    { status: 'completed', loadSourceLabel: 'оценка по отметке', loadDataQualityLabel: 'расчёт по отметкам' },
  ],
]

// Passes no diary entries, since none of these cases is about them. The title in the first place
// fills `%s` and is not needed in the test itself.
test.each(planDays)('summarizes a plan day with %s', (_, plan, data, expected) => {
  expect(getExecutionDaySummary(stateOf({ assignedPlans: [plan], ...data }), { plan }, [])).toMatchObject(
    expected,
  )
})

/**
 * Just the mat has minutes and RPE, and 30 × 5 = 150 is the planned load of the whole day, so the
 * instruction and the note plan none. A workout linked to the run therefore completes a block but
 * adds no load. The cool-down counts as done once the run and the mat are both done.
 */
const runAndMat = planOf({
  sessions: [
    sessionOf([
      blockOf('Бег', { rowKind: 'instruction' }),
      blockOf('mat', { targetDurationMinutes: 30, targetRpe: 5 }),
      blockOf('cool-down', { rowKind: 'note' }),
    ]),
  ],
})

/**
 * Each of the two blocks has an estimated planned load of 80, which makes 160 for the day.
 */
const reducedDay = planOf({
  sessions: [
    sessionOf([
      blockOf('strength', { exercises: fourExercises }),
      blockOf('sprints', { exercises: [exerciseOf('sprint')] }),
    ]),
  ],
})
/**
 * Covers exercises `a`, `b` and `c` of the first block, and says nothing about `d` or about the
 * sprints. The block still counts as fully done, with 4 exercises of 4, and the sprints drop out
 * of the block count but stay in the planned load: 160 planned, 80 done. A workout linked to the
 * sprints brings them back as a second block and raises the actual load to 80 + 80 = 160.
 */
const reducedReport = resultOf('strength', {
  completed: true,
  notes: serializeAthleteSessionDiary({ completion: 'completed' }),
  exerciseResults: ['a', 'b', 'c'].map(id => exerciseResultOf(id, { completed: true })),
})

/**
 * Reported and device loads of a block are not added together: with 20 × 5 = 100 reported and 80
 * confirmed by a device, the actual load is 100. A workout linked to a whole block completes its
 * four exercises, while links to two of the four confirm 80 × 2 / 4 = 40. A workout linked to a
 * cancelled session keeps its 80, although nothing is planned any more.
 */
const athleteDays: Case<CoachDaySummary>[] = [
  [
    'all sessions cancelled',
    cancelledDay,
    {},
    { status: 'no-plan', statusLabel: 'Тренировка отменена', planCount: 0 },
  ],
  [
    'a device workout linked to one block of two',
    planOf([blockOf('a', { exercises: fourExercises }), blockOf('b')]),
    { deviceWorkoutLinks: [linkOf('a')] },
    {
      status: 'partial',
      completedBlockCount: 1,
      missedBlockCount: 1,
      completedExerciseCount: 4,
      plannedLoad: 160,
      manualActualLoad: 0,
      deviceConfirmedLoad: 80,
      actualLoad: 80,
    },
  ],
  [
    'a device workout linked to a block that was reported as partly done',
    planOf([blockOf('a')]),
    { deviceWorkoutLinks: [linkOf('a')], executionResults: [resultOf('a', { durationMinutes: 20, rpe: 5 })] },
    { status: 'partial', manualActualLoad: 100, deviceConfirmedLoad: 80, actualLoad: 100 },
  ],
  [
    'device workouts linked to two exercises of four',
    planOf([blockOf('a', { exercises: fourExercises })]),
    { deviceWorkoutLinks: [linkOf('a', 'a'), linkOf('a', 'c')] },
    {
      status: 'partial',
      partialBlockCount: 1,
      completedExerciseCount: 2,
      missedExerciseCount: 2,
      deviceConfirmedLoad: 40,
    },
  ],
  [
    'a device workout linked only to the warm-up run, not to the training on the mat',
    runAndMat,
    { deviceWorkoutLinks: [linkOf('Бег')] },
    { status: 'partial', completedBlockCount: 1, plannedLoad: 150, deviceConfirmedLoad: 0, actualLoad: 0 },
  ],
  [
    'a device workout linked to a run, and exercises without a report',
    planOf({
      sessions: [
        sessionOf([
          blockOf('Бег', { rowKind: 'instruction' }),
          blockOf('b', { exercises: fourExercises, targetDurationMinutes: 30, targetRpe: 5 }),
        ]),
      ],
    }),
    { deviceWorkoutLinks: [linkOf('Бег')] },
    { status: 'partial', completedExerciseCount: 0, plannedLoad: 150, actualLoad: 0 },
  ],
  [
    'device workouts linked to all blocks but the cool-down, which then counts as done',
    runAndMat,
    { deviceWorkoutLinks: [linkOf('Бег'), linkOf('mat')] },
    { status: 'completed', plannedLoad: 150, deviceConfirmedLoad: 150, actualLoad: 150 },
  ],
  [
    'a device workout linked to a session that was cancelled later',
    cancelledDay,
    { deviceWorkoutLinks: [linkOf('a')] },
    { plannedLoad: 0, deviceConfirmedLoad: 80, actualLoad: 80 },
  ],
  [
    'a report that leaves out a block and an exercise removed because of low readiness',
    reducedDay,
    { executionResults: [reducedReport] },
    {
      status: 'completed',
      completedExerciseCount: 4,
      exerciseCount: 4,
      blockCount: 1,
      answeredBlockCount: 1,
      plannedLoad: 160,
      actualLoad: 80,
    },
  ],
  [
    'a device workout linked to a block that the report leaves out',
    reducedDay,
    { executionResults: [reducedReport], deviceWorkoutLinks: [linkOf('sprints')] },
    { status: 'completed', blockCount: 2, actualLoad: 160 },
  ],
  [
    'a block marked as done without results for its exercises',
    planOf([blockOf('a', { exercises: fourExercises })]),
    { executionResults: [resultOf('a', { completed: true })] },
    { status: 'completed', completedExerciseCount: 4, actualLoadIsEstimated: true },
  ],
]

// Reads the day by athlete and date instead of passing the plan, so these cases also cover how the
// plans of a day are found.
test.each(athleteDays)("summarizes an athlete's day with %s", (_, plan, data, expected) => {
  const state = stateOf({ assignedPlans: [plan], ...data })
  expect(getCoachDaySummary(state, 'athlete', DAY)).toMatchObject(expected)
})

test('returns default texts and no blocks for a day without any data', () => {
  // The athlete is not in the snapshot either, so the record has to fall back to a general name.
  const record = getCoachDayCleanSummary(stateOf(), 'athlete', DAY)
  expect(record).toMatchObject({
    athlete: null,
    athleteName: 'Спортсмен',
    blocks: [],
    hasExecutionMarks: false,
    coachNote: 'Комментария тренера за выбранный день пока нет.',
    athleteExecutionNote: '',
  })
  expect(record.summary).toMatchObject({ status: 'no-plan', statusLabel: 'Нет плана', actualLoad: 0 })
})

test('an archived plan adds no open blocks, but its reported blocks still count', () => {
  // Needs an id of its own, because a report belongs to a plan through `assignedPlanId`. With the
  // same id, a report could not tell the two plans apart.
  const archivedPlan = planOf([blockOf('a'), blockOf('b')], { id: 'archived', status: 'archived' })
  // Keeps both plans the same and changes just the reports, so a different result can come from
  // nothing else.
  const sumUp = (executionResults: ExecutionResult[]) =>
    getCoachDaySummary(
      stateOf({
        assignedPlans: [planOf([blockOf('c')])],
        assignedPlanHistory: [archivedPlan],
        executionResults,
      }),
      'athlete',
      DAY,
    )
  const done = resultOf('c', { ...measured, completed: true })
  // Neither block of the archived plan was reported, so the day has the one block of the current
  // plan and its planned load of 80.
  expect(sumUp([done])).toMatchObject({ status: 'completed', planCount: 1, blockCount: 1, plannedLoad: 80 })
  const ofArchivedPlan = resultOf('a', { ...measured, assignedPlanId: 'archived', completed: true })
  // The report brings in block `a` of the archived plan, and the load becomes 300 + 300 = 600.
  // Block `b` still has no report and must not turn the day into a partly done one.
  expect(sumUp([done, ofArchivedPlan])).toMatchObject({ status: 'completed', blockCount: 2, actualLoad: 600 })
})

test('the day record lists only the reported blocks and exercises of a cancelled session', () => {
  // Listed against their `orderIndex`, so the rows come out as `a`, `b` only if they are sorted.
  const exercises = [exerciseOf('b', { orderIndex: 2 }), exerciseOf('a', { orderIndex: 1 })]
  const plan = planOf({
    sessions: [sessionOf([blockOf('active', { targetSets: 3, exercises })])],
    cancelledSessions: [
      sessionOf([blockOf('reported', { exercises }), blockOf('untouched')], { status: 'cancelled' }),
    ],
  })
  // The active block has a mark but no exercise results, so its exercises take their status from
  // the block. In the cancelled session, exercise `b` alone has a result, and `a` must get no row.
  const executionResults = [
    resultOf('active', { completed: true }),
    resultOf('reported', { exerciseResults: [exerciseResultOf('b', { ...measured, completed: true })] }),
  ]
  const state = stateOf({ assignedPlans: [plan], executionResults })
  const [active, reported, ...others] = getCoachDayCleanSummary(state, 'athlete', DAY).blocks

  // `untouched` was cancelled without a report, so no third row may appear.
  expect(others).toEqual([])
  expect(active).toMatchObject({ sessionName: 'Утро', target: '3 подх.', plannedLoad: 80, actualLoad: 80 })
  // Checks for the key itself: a field that the block lacks must be left out of the row, not set
  // to `undefined`.
  expect(active).not.toHaveProperty('rowKind')
  expect(active?.exercises.map(row => row.name)).toEqual(['a', 'b'])
  expect(active?.exercises[0]).toMatchObject({
    status: 'completed',
    statusLabel: 'выполнено',
    sourceLabel: 'отмечено спортсменом',
    actualDetails: 'отмечено',
  })
  // The minutes and RPE stand on the exercise result, and 50 × 6 = 300 still reaches the block.
  // The plan side of the row shows the cancellation instead of a target.
  expect(reported).toMatchObject({
    sessionName: 'Утро · Тренировка отменена',
    target: 'Тренировка отменена',
    plannedLoad: 0,
    actualLoad: 300,
  })
  expect(reported?.exercises.map(row => [row.name, row.plannedWork, row.statusLabel])).toEqual([
    ['b', 'Тренировка отменена', 'выполнено'],
  ])
})

test('shows for each exercise who has confirmed it: the athlete, a device or the coach', () => {
  const plan = planOf([blockOf('a', { exercises: fourExercises.slice(0, 2) })])
  // The workout stays linked to exercise `a` in each call, so the calls differ just in what the
  // report says.
  const readSources = (results: Partial<ExecutionResult>[]) => {
    const data = { assignedPlans: [plan], executionResults: results.map(fields => resultOf('a', fields)) }
    const state = stateOf({ ...data, deviceWorkoutLinks: [linkOf('a', 'a')] })
    const [row] = getCoachDayCleanSummary(state, 'athlete', DAY).blocks
    return row?.exercises.map(({ sourceLabel }) => sourceLabel)
  }
  // Without a report, the link speaks for `a`, and nothing confirms `b`.
  expect(readSources([])).toEqual(['подтверждено устройством', 'нет отметки или данных устройства'])
  // A report takes precedence over the link, so `a` no longer names the device.
  expect(readSources([{ completed: true }])).toEqual(['отмечено спортсменом', 'отмечено спортсменом'])
  // A correction by the coach comes before both the athlete's report and the device.
  expect(readSources([{ latestCorrection: { actorName: 'Тренер' } }])?.[0]).toBe('Корректировка тренера')
})

/**
 * The id becomes the second digit of the hour, so `1` is saved at 11:00 and `2` at 12:00. It has
 * to be a single digit, or `updatedAt` is not a valid time.
 */
const entryOf = (id: string, notes: string): CoachDiaryEntry => ({
  id,
  athleteId: 'athlete',
  assignedPlanId: 'plan',
  entryDate: DAY,
  scope: 'day',
  notes,
  assignedBlockIds: [],
  assignedExerciseIds: [],
  coachName: 'Тренер',
  updatedAt: `2026-03-11T1${id}:00:00.000Z`,
})

test("shows the message of the newest coach response as the coach's note", () => {
  const response = serializeCoachDiaryResponse({
    sourceExecutionResultId: 'result',
    decision: 'no_change',
    message: 'Продолжаем по плану',
  })
  // The newer entry stands last, so taking the first one of the stored list would show the wrong
  // note. Its text is a serialized response, of which just the message may appear.
  const coachDiaryEntries = [entryOf('1', 'Хорошая работа'), entryOf('2', response)]
  const record = getCoachDayCleanSummary(stateOf({ coachDiaryEntries }), 'athlete', DAY)
  expect(record.coachNote).toBe('Продолжаем по плану')
})

test('lists the days that have data with their first two labels, unanswered reports first', () => {
  // A time without a zone is read as local time, so today is 11 March wherever the test runs.
  vi.useFakeTimers({ now: new Date('2026-03-11T12:00:00') })
  const start = { id: 'start', athleteId: 'athlete', competitionId: null, competitionTitle: 'Кубок' }
  // Two plans with the same label on one day must give that label once. The plan on 30 February
  // and the competition without a start date have no usable date and must add no day.
  const state = stateOf({
    assignedPlans: [planOf({ label: 'А' }), planOf({ label: 'А' }, { id: 'second' })],
    assignedPlanHistory: [planOf({ dayDate: '2025-02-30' }, { id: 'impossible' })],
    coachDiaryEntries: [entryOf('1', 'Да'), { ...entryOf('2', 'Нет'), entryDate: '2026-03-09' }],
    competitionPlans: [
      { ...start, competitionStartDate: '2026-03-20' },
      { ...start, competitionStartDate: null },
    ],
  })
  // 11 March also has a diary entry, but today and the plan already take the two places.
  expect(getCoachSelectableDayOptions(state, 'athlete')).toEqual([
    { date: '2026-03-09', label: 'Дневник' },
    { date: '2026-03-11', label: 'Сегодня · План А' },
    { date: '2026-03-20', label: 'Старт' },
  ])
  // Without an athlete, the plans and the competition add no labels here. 20 March disappears, and
  // the diary moves up to second place on 11 March.
  expect(getCoachSelectableDayOptions(state, null).map(option => option.label)).toEqual([
    'Дневник',
    'Сегодня · Дневник',
  ])
  // The repeated day must not repeat its label. 10 March has no other data and is listed just
  // because a report waits for an answer.
  const unansweredDays = ['2026-03-11', '2026-03-11', '2026-03-10']
  expect(getCoachSelectableDayOptions(state, null, unansweredDays, ['2026-03-11'])).toEqual([
    { date: '2026-03-09', label: 'Дневник' },
    { date: '2026-03-10', label: 'нужен ответ' },
    { date: '2026-03-11', label: 'нужен ответ о боли · Сегодня' },
  ])
})
