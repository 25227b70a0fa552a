/*
 * Pins the exact Russian texts that the formatters for loads, exercises, days and coach
 * corrections return, so a changed word, separator or rounding rule fails here. The table tests
 * pair an input with its expected text and print the input in their titles. Rows and days are
 * built by spreading a few changes over the shared constants `nothing`, `emptyRow` and `emptyDay`,
 * which no test modifies. There is no setup or teardown, so the tests don't depend on their order.
 */
import { expect, test } from 'vitest'
import type { ExerciseResult } from '../../../types/training'
import type { CoachDaySummary, PartialCoachDaySummary } from '../../../types/training-day'
import { serializeAthleteSessionDiary } from '../../diary/athlete-session-diary'
import {
  formatExecutionCorrectionChanges,
  formatExecutionCorrectionFields,
} from '../report/execution-correction-texts'
import {
  formatAssignedDayCountLabel,
  formatCoachTodayLoadCompleteness,
  formatCoachTodayLoadDelta,
  formatCoachTodayLoadSource,
  formatCoachTodayPlanCount,
  formatCoachTodayPlanNames,
  formatExecutionBlockLoadDelta,
  formatExecutionDisplayBreakdown,
  formatExecutionLoadDelta,
  formatExerciseActualDetails,
  formatLoadValue,
  formatSignedLoadDelta,
  formatTrainingExternalLoad,
} from './execution-texts'

const nothing = { setsCompleted: null, repsCompleted: null, weightKg: null, durationMinutes: null, rpe: null }
const emptyRow = { ...nothing, completed: false, notes: '' } as ExerciseResult
/**
 * A day without plans, with zero loads and counts and the source `none`. Tests spread changes over
 * it, so `{ planCount: 1 }` alone still has a planned and an actual load of 0. The spread is
 * shallow: the copies share one `completion` object.
 */
const emptyDay: CoachDaySummary = {
  status: 'no-plan',
  statusLabel: '',
  planCount: 0,
  sessionCount: 0,
  templateNames: [],
  completion: {
    unit: 'block',
    completedCount: 0,
    partialCount: 0,
    missedCount: 0,
    totalCount: 0,
    uncountedOpenCount: 0,
  },
  blockCount: 0,
  answeredBlockCount: 0,
  completedBlockCount: 0,
  partialBlockCount: 0,
  missedBlockCount: 0,
  exerciseCount: 0,
  completedExerciseCount: 0,
  partialExerciseCount: 0,
  missedExerciseCount: 0,
  plannedLoad: 0,
  manualActualLoad: 0,
  deviceConfirmedLoad: 0,
  actualLoad: 0,
  actualLoadIsEstimated: false,
  hasCoachCorrection: false,
  loadSource: 'none',
  latestDiaryEntry: null,
}

test('formats loads with at most one decimal, and missing or negative ones as "0"', () => {
  // 12.25 is stored exactly, and the tie goes up to 12.3. 1.45 is stored as slightly less than
  // that, which makes 1.4 correct. 0.04 is positive but still rounds to "0".
  expect([0, -3, null, 12.25, 1.45, 0.04].map(formatLoadValue)).toEqual(['0', '0', '0', '12.3', '1.4', '0'])
  // -0.04 must lose its sign, while -0.05 is stored just beyond the tie and becomes -0.1. `map`
  // also passes the index, which a second parameter of these formatters would receive.
  expect([-0.04, -0.05, 2.5, -2.5].map(formatSignedLoadDelta)).toEqual(['0', '-0.1', '+2.5', '-2.5'])
})

// A weight of 0 is a reported value and must appear as "0 кг", so the formatter has to check for
// null and not for falsy values. `emptyRow` gets another text than null, because a row exists even
// though nothing was filled in.
test.each([
  [null, 'нет отметки'],
  [emptyRow, 'есть строка, но факт не заполнен'],
  [{ ...emptyRow, weightKg: 0 }, '0 кг'],
  [
    { ...emptyRow, completed: true, setsCompleted: 3, repsCompleted: 10, durationMinutes: 12.5, rpe: 7 },
    'отмечено · 3 подх. · 10 повт. · 12.5 мин. · RPE 7',
  ],
])('describes the reported values of an exercise: %j', (row, details) => {
  expect(formatExerciseActualDetails(row)).toBe(details)
})

// 10.04 is 0.04 above the plan, which rounds to 0 and counts as on plan. An estimate equal to the
// plan gets its own text, because a mark without values simply yields the planned load.
test.each([
  [10, true, 'расчёт по отметке · фактические значения не заполнены'],
  [12, true, 'расчётный факт · +2 к плану блока'],
  [8, true, 'расчётный факт · -2 к плану блока'],
  [10.04, false, 'блок по плану'],
  [12.5, false, '+2.5 к плану блока'],
  [9, false, '-1 к плану блока'],
])(
  'compares an actual block load of %s with a planned load of 10, estimated: %s',
  (actual, estimated, text) => {
    expect(formatExecutionBlockLoadDelta(actual, 10, estimated)).toBe(text)
  },
)

// In the third row the difference is -10, but without execution marks it must not be shown as a
// shortfall.
test.each([
  [{ actualLoad: 10, actualLoadIsEstimated: true }, 'расчёт по отметке · заполните фактические значения'],
  [{ actualLoad: 8, actualLoadIsEstimated: true }, 'расчётный факт · -2 к плану'],
  [{ actualLoad: 0, hasExecutionMarks: false }, 'выполнение ещё не отмечено'],
  [{ actualLoad: 10 }, 'по плану'],
  [{ actualLoad: 12 }, '+2 к плану'],
])('compares the load of a plan day with a planned load of 10: %j', (changes, text) => {
  const day = { plannedLoad: 10, actualLoadIsEstimated: false, hasExecutionMarks: true, ...changes }
  expect(formatExecutionLoadDelta(day)).toBe(text)
})

// The strings are the expected load text and the expected source text. The row with a manual load
// of 5 and a device load of 7 is estimated, which keeps it from being taken for the athlete's own
// values when the source is inferred.
test.each<[Partial<CoachDaySummary>, string, string]>([
  [{}, 'нет плановой нагрузки', 'Нет факта'],
  [{ planCount: 1 }, 'выполнение ещё не отмечено', 'Нет факта'],
  [
    {
      planCount: 1,
      plannedLoad: 9,
      actualLoad: 9,
      manualActualLoad: 9,
      actualLoadIsEstimated: true,
      loadSource: 'mark',
    },
    'выполнение отмечено · фактические значения не заполнены',
    'Расчёт по отметке',
  ],
  [
    { planCount: 1, plannedLoad: 9, actualLoad: 9, manualActualLoad: 9, loadSource: 'athlete' },
    'факт совпадает с планом',
    'Факт спортсмена',
  ],
  [
    {
      planCount: 1,
      plannedLoad: 9,
      actualLoad: 7,
      manualActualLoad: 5,
      deviceConfirmedLoad: 7,
      actualLoadIsEstimated: true,
      loadSource: 'device',
    },
    'расчётный факт · -2 к плану',
    'Факт + устройство',
  ],
  [{ planCount: 1, actualLoad: 7, deviceConfirmedLoad: 7, loadSource: 'device' }, '+7 к плану', 'Устройство'],
  [
    { planCount: 1, actualLoad: 7, manualActualLoad: 7, hasCoachCorrection: true, loadSource: 'correction' },
    '+7 к плану',
    'Корректировка тренера',
  ],
])("describes the load and its source in the coach's view of a day: %j", (changes, delta, source) => {
  const day = { ...emptyDay, ...changes }
  expect(formatCoachTodayLoadDelta(day)).toBe(delta)
  expect(formatCoachTodayLoadSource(day)).toBe(source)
  // Without `loadSource`, the formatter has to infer the source from the loads and the correction
  // flag. Both ways must agree for each row, and the message shows which source was removed.
  const { loadSource, ...figures } = day
  expect(formatCoachTodayLoadSource(figures), `without "${loadSource}"`).toBe(source)
})

test("shows the number and the names of an athlete's plans", () => {
  expect(formatCoachTodayPlanCount(emptyDay)).toBe('нет плана')
  expect(formatCoachTodayPlanCount({ planCount: 3 })).toBe('3 назначенных дня')
  expect(formatCoachTodayPlanNames(emptyDay)).toBe('на сегодня не назначено')
  expect(formatCoachTodayPlanNames({ planCount: 1, sessionCount: 2, templateNames: [] })).toBe('2 сесс.')
  // The third name is left out, without a hint that there are more.
  expect(formatCoachTodayPlanNames({ ...emptyDay, templateNames: ['Сила', 'Ковёр', 'Бег'] })).toBe(
    'Сила · Ковёр',
  )
})

test.each([
  [0, {}, '0%'],
  [3, { partialBlockCount: 1 }, '67%'],
  [8, {}, '13%'],
  [4, { answeredBlockCount: 3 }, '75%'],
])('with one completed block of %s and %j, the share of known blocks is %s', (blockCount, known, text) => {
  // `known` comes last and can replace the partial count. Without `answeredBlockCount`, completed
  // and partial blocks are added: (1 + 1) / 3 gives 67%. If it is given, it replaces that sum: 3 /
  // 4 gives 75%.
  const day = { blockCount, completedBlockCount: 1, partialBlockCount: 0, ...known }
  expect(formatCoachTodayLoadCompleteness(day as PartialCoachDaySummary)).toBe(text)
})

test('mentions no open blocks if a completion has no `uncountedOpenCount`', () => {
  const completion = { completedCount: 3, partialCount: 0, missedCount: 0, totalCount: 3 }
  expect(formatExecutionDisplayBreakdown({ ...completion, unit: 'block' })).toBe('3 вып. · 0 част. · 0 нет')
})

test('lists only the known values of the external load', () => {
  const external = {
    assignedExercises: 0,
    completedExercises: 0,
    averageRpe: 7.25,
    completedReps: null,
    completedSets: 12,
    durationMinutes: 90,
    strengthTonnageKg: null,
  }
  // 7.25 rounds to 7.3, and the two null values leave no gap or extra separator. The exercise
  // counts are not part of the text.
  expect(formatTrainingExternalLoad({ external })).toBe('90 мин · RPE 7.3 · 12 подх.')
  const unknown = { ...external, averageRpe: null, completedSets: null, durationMinutes: null }
  expect(formatTrainingExternalLoad({ external: unknown })).toBe('не заполнен')
})

test('uses the plural form that Russian requires for the number', () => {
  const labels = [1, 21, 2, 22, 0, 5, 11, 12, 112].map(formatAssignedDayCountLabel)
  // The label holds no number, only an adjective and the noun, so removing the adjective leaves
  // the noun to compare. `\S` is needed because `\w` doesn't match Cyrillic letters. 11, 12 and
  // 112 take "дней" although they end in 1 and 2.
  expect(labels.map(label => label.replace(/^назначен\S+ /, ''))).toEqual([
    'день',
    'день',
    'дня',
    'дня',
    'дней',
    'дней',
    'дней',
    'дней',
    'дней',
  ])
})

test('lists each value that a coach has corrected, before and after', () => {
  // A note of only spaces counts as not given. A note that holds a serialized diary must appear as
  // readable text, not in its stored form.
  expect(
    formatExecutionCorrectionChanges({
      changedFields: ['completed', 'weightKg', 'durationMinutes', 'notes'],
      before: { completed: false, weightKg: null, durationMinutes: 40, notes: ' ' },
      after: { completed: true, weightKg: 60, durationMinutes: 45, notes: serializeAthleteSessionDiary({}) },
    }),
  ).toBe(
    'статус: не выполнено → выполнено · вес: не указано → 60 кг · минуты: 40 мин → 45 мин · ' +
      'комментарий: не указано → Выполнена частично · получилось: не отмечено · помешало: Ничего',
  )
  expect(formatExecutionCorrectionChanges({})).toBe('Значения подтверждены без изменения')
  // A field name without a known label is shown unchanged.
  expect(formatExecutionCorrectionFields(['rpe', 'mood'])).toBe('RPE, mood')
})
