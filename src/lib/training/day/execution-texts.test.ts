import { expect, test } from 'vitest'
import type { ExerciseResult } from '../../../types/training'
import type { CoachDayFigures, CoachDaySummary } from '../../../types/training-day'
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

test('loads have one decimal, rounded by the exact value', () => {
  expect([0, -3, null, 12.25, 1.45, 0.04].map(formatLoadValue)).toEqual(['0', '0', '0', '12.3', '1.4', '0'])
  expect([-0.04, -0.05, 2.5, -2.5].map(formatSignedLoadDelta)).toEqual(['0', '-0.1', '+2.5', '-2.5'])
})

test.each([
  [null, 'нет отметки'],
  [emptyRow, 'есть строка, но факт не заполнен'],
  [{ ...emptyRow, weightKg: 0 }, '0 кг'],
  [
    { ...emptyRow, completed: true, setsCompleted: 3, repsCompleted: 10, durationMinutes: 12.5, rpe: 7 },
    'отмечено · 3 подх. · 10 повт. · 12.5 мин. · RPE 7',
  ],
])('an exercise row: %#', (row, details) => {
  expect(formatExerciseActualDetails(row)).toBe(details)
})

test.each([
  [10, true, 'расчёт по отметке · фактические значения не заполнены'],
  [12, true, 'расчётный факт · +2 к плану блока'],
  [8, true, 'расчётный факт · -2 к плану блока'],
  [10.04, false, 'блок по плану'],
  [12.5, false, '+2.5 к плану блока'],
  [9, false, '-1 к плану блока'],
])('a block of 10 done with %s, estimated: %s', (actual, estimated, text) => {
  expect(formatExecutionBlockLoadDelta(actual, 10, estimated)).toBe(text)
})

test.each([
  [{ actualLoad: 10, actualLoadIsEstimated: true }, 'расчёт по отметке · заполните фактические значения'],
  [{ actualLoad: 8, actualLoadIsEstimated: true }, 'расчётный факт · -2 к плану'],
  [{ actualLoad: 0, hasExecutionMarks: false }, 'выполнение ещё не отмечено'],
  [{ actualLoad: 10 }, 'по плану'],
  [{ actualLoad: 12 }, '+2 к плану'],
])('a plan day of 10: %j', (changes, text) => {
  const day = { plannedLoad: 10, actualLoadIsEstimated: false, hasExecutionMarks: true, ...changes }
  expect(formatExecutionLoadDelta(day)).toBe(text)
})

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
])('the load tile of a coach day: %j', (changes, delta, source) => {
  const day = { ...emptyDay, ...changes }
  expect(formatCoachTodayLoadDelta(day)).toBe(delta)
  expect(formatCoachTodayLoadSource(day)).toBe(source)
  const { loadSource, ...figures } = day
  expect(formatCoachTodayLoadSource(figures), `without "${loadSource}"`).toBe(source)
})

test('the plan tiles of a coach day', () => {
  expect(formatCoachTodayPlanCount(emptyDay)).toBe('нет плана')
  expect(formatCoachTodayPlanCount({ planCount: 3 })).toBe('3 назначенных дня')
  expect(formatCoachTodayPlanNames(emptyDay)).toBe('на сегодня не назначено')
  expect(formatCoachTodayPlanNames({ planCount: 1, sessionCount: 2, templateNames: [] })).toBe('2 сесс.')
  expect(formatCoachTodayPlanNames({ ...emptyDay, templateNames: ['Сила', 'Ковёр', 'Бег'] })).toBe(
    'Сила · Ковёр',
  )
})

test.each([
  [0, {}, '0%'],
  [3, { partialBlockCount: 1 }, '67%'],
  [8, {}, '13%'],
  [4, { answeredBlockCount: 3 }, '75%'],
])('of %s blocks one is done, and %j', (blockCount, known, text) => {
  const day = { blockCount, completedBlockCount: 1, partialBlockCount: 0, ...known }
  expect(formatCoachTodayLoadCompleteness(day as CoachDayFigures)).toBe(text)
})

test('a count without other blocks tells of none', () => {
  const completion = { completedCount: 3, partialCount: 0, missedCount: 0, totalCount: 3 }
  expect(formatExecutionDisplayBreakdown({ ...completion, unit: 'block' })).toBe('3 вып. · 0 част. · 0 нет')
})

test('the external load names what is known', () => {
  const external = {
    assignedExercises: 0,
    completedExercises: 0,
    averageRpe: 7.25,
    completedReps: null,
    completedSets: 12,
    durationMinutes: 90,
    strengthTonnageKg: null,
  }
  expect(formatTrainingExternalLoad({ external })).toBe('90 мин · RPE 7.3 · 12 подх.')
  const unknown = { ...external, averageRpe: null, completedSets: null, durationMinutes: null }
  expect(formatTrainingExternalLoad({ external: unknown })).toBe('не заполнен')
})

test('counted days take the form of their last digits', () => {
  const labels = [1, 21, 2, 22, 0, 5, 11, 12, 112].map(formatAssignedDayCountLabel)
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

test('a correction tells each value before and after', () => {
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
  expect(formatExecutionCorrectionFields(['rpe', 'mood'])).toBe('RPE, mood')
})
