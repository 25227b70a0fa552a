/*
 * Checks how the target values and free-text notes of a prescription become display texts. Notes
 * are split into parts and cleaned of import remarks before a part is shown as work or as an
 * instruction. The table cells for work and control read the same exercise, so their expected
 * texts are checked side by side. The last tests cover the helpers that recognise a volume, add
 * its unit and round a duration.
 */
import { expect, test } from 'vitest'
import {
  cleanAssignedPlanNotes,
  formatAssignedPlanExerciseVolume,
  formatAssignedPlanTargets,
  formatBlockTarget,
  formatExerciseControlCell,
  formatExerciseDurationValue,
  formatExerciseWorkCell,
  getAssignedPlanDisplay,
} from './assigned-plan-display'
import { isExerciseVolumeNote, normalizeExerciseWorkDisplay } from './exercise-notes'

// The plan text tests for finite numbers and so keeps 0 reps as "3×0", while the day record tests
// for truthy values and drops them. The day record also leaves out the weight.
test.each([
  [
    { targetSets: 3, targetReps: 10, targetWeightKg: 60, targetRpe: 7 },
    '3×10 · 60 кг · RPE 7',
    '3 подх. · 10 повт. · RPE 7',
  ],
  [{ targetSets: 3, targetReps: 0, targetDurationMinutes: 20 }, '3×0 · 20 мин.', '3 подх. · 20 мин.'],
  [{ targetDurationMinutes: 20 }, '20 мин.', '20 мин.'],
  [{ targetSets: null, targetReps: 8, targetWeightKg: 62.5 }, '8 повт. · 62.5 кг', '8 повт.'],
  [{}, '', 'без целевых значений'],
])('formats the target %j as "%s", and in the day record as "%s"', (figures, target, blockTarget) => {
  expect(formatAssignedPlanTargets(figures)).toBe(target)
  expect(formatBlockTarget(figures)).toBe(blockTarget)
})

test('leaves out notes that repeat the target or another note, and import remarks', () => {
  const notes =
    '3×10 / Спина прямая\nТемп 1/2 /  Спина прямая / Импортировано из файла план.xlsx\r\n4×10 / Разминка'
  const exercise = { targetSets: 3, targetReps: 10, notes }
  // "3×10" equals the target and "Разминка" is a common note, so both are dropped. "4×10"
  // contradicts the target and stays, and "1/2" has no spaces around its slash, so it isn't split.
  expect(getAssignedPlanDisplay(exercise, ['Разминка / Imported from plan.csv', undefined])).toEqual({
    target: '3×10',
    notes: ['Спина прямая', 'Темп 1/2', '4×10'],
  })
})

test.each([
  [{ targetSets: 3, notes: 'Техника' }, '3 подх.'],
  [{ notes: 'Техника / Темп' }, 'Техника / Темп'],
  [{ notes: ' / импорт от файла 5' }, '-'],
])('formats the volume of %j as "%s"', (exercise, volume) => {
  expect(formatAssignedPlanExerciseVolume(exercise)).toBe(volume)
})

test('separates the parts of a note by " / " and removes import remarks', () => {
  expect(cleanAssignedPlanNotes('Разминка/Основная часть')).toBe('Разминка / Основная часть')
  expect(cleanAssignedPlanNotes('ИМПОРТ из файла а.csv')).toBe('')
})

// In the first row the name "Ускорения" adds "сек" to "5×30", so the separate part "сек"
// disappears from the control cell. In the second row the added unit is "мин", so only "мин."
// disappears and "сек" stays. Without notes, the total is divided by the sets: 3 × 60 / 6 = 30
// seconds.
test.each([
  ['Ускорения', '5x30 / сек / пульс до 180', {}, '5×30 сек', 'пульс до 180'],
  ['Схватки', '3 Х 2,5 / мин. / сек', {}, '3×2,5 мин', 'сек'],
  ['Бег', 'Импорт из файла а.csv / 4×400 м / легко', { targetRpe: 6 }, '4×400 м', 'легко / RPE 6'],
  ['Спринт', null, { targetSets: 6, targetDurationMinutes: 3 }, '6×30 сек', '-'],
  ['Схватки', null, { targetSets: 4, targetDurationMinutes: 10 }, '4×2.5 мин', '-'],
  ['Sprints', null, { targetSets: 6, targetDurationMinutes: 3 }, '6 подх.', '-'],
  [
    'Жим',
    'Техника',
    { targetSets: 3, targetReps: 10, targetWeightKg: 60, targetRpe: 7 },
    '3×10',
    '60 кг / RPE 7',
  ],
  ['Растяжка', 'Техника дыхания', {}, 'Техника дыхания', 'Техника дыхания'],
  ['Растяжка', null, { targetDurationMinutes: 15 }, '15 мин.', '-'],
  ['Планка', null, {}, '-', '-'],
])(
  'describes the exercise "%s" with notes "%s" and targets %j as "%s" and "%s"',
  (name, notes, figures, work, control) => {
    const exercise = { name, notes, ...figures }
    expect(formatExerciseWorkCell(exercise)).toBe(work)
    expect(formatExerciseControlCell(exercise)).toBe(control)
  },
)

// A digit is required, and so is a set structure or a unit. The "м" in "5 метко" isn't read as
// metres because a letter follows it.
test.each([
  ['3 по 200 м', true],
  ['10 reps', true],
  ['Техника 2', false],
  ['5 метко', false],
  ['много раз', false],
])('the note "%s" contains a volume: %s', (note, expected) => {
  expect(isExerciseVolumeNote(note)).toBe(expected)
})

test('adds the missing unit only to the first volume', () => {
  expect(normalizeExerciseWorkDisplay('Рывок', '2 * 10, затем 3*5')).toBe('2×10 сек, затем 3*5')
  // A value that already has its unit is returned untouched, so even the "x" isn't replaced by
  // "×".
  expect(normalizeExerciseWorkDisplay('Рывок', '2x10 сек')).toBe('2x10 сек')
})

test.each([
  [30, '30'],
  [2.5, '2.5'],
  [1.45, '1.5'],
  [29.96, '30'],
])('formats a duration of %s as "%s"', (value, text) => {
  expect(formatExerciseDurationValue(value)).toBe(text)
})
