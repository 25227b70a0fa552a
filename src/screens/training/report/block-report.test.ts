// @vitest-environment happy-dom
import { expect, it, test } from 'vitest'
import {
  blockOf,
  exerciseOf,
  exerciseResultOf,
  planOf,
  resultOf,
  sessionOf,
  stateOf,
} from '../../../../tests/records'
import { serializeAthleteSessionDiary } from '../../../lib/diary/athlete-session-diary'
import { html, setMarkup } from '../../../lib/markup'
import { getBlockExecutions } from '../../../lib/training/day/block-executions'
import type { AssignedBlock, ExecutionResult } from '../../../types/training'
import { renderExecutionBlockReadonly } from '../reported-blocks.view'
import { renderExecutionBlockForm } from './block-report-form.view'

const squat = exerciseOf('squat', { targetWeightKg: 60 })
const press = exerciseOf('press', { orderIndex: 1 })
/**
 * The exercises are passed in the wrong order: "press" has the order index 1 but comes first. The
 * tests expect "squat" first, so they also check the sorting.
 */
const strength = blockOf('strength', { exercises: [press, squat] })

function itemOf(block: AssignedBlock) {
  const plan = planOf([block])
  return { block, plan, sessionId: 'morning', sessionName: 'Утро' }
}

/**
 * Replaces the whole page with the athlete's form. The empty lists mean that no device workout is
 * involved.
 */
function renderForm(block: AssignedBlock, result: ExecutionResult | null, isLocked = false): void {
  const options = { isLocked, deviceWorkouts: [], deviceWorkoutLinks: [] }
  setMarkup(document.body, renderExecutionBlockForm(itemOf(block), result, options))
}

function renderForCoach(block: AssignedBlock, result: ExecutionResult | null): void {
  // The plan has a single block, so the first execution is the one to show. Without a result, the
  // state contains no report at all.
  const [fact] = getBlockExecutions(stateOf({ executionResults: result ? [result] : [] }), planOf([block]))
  // The table is needed around the rendered block, because an HTML parser drops table rows that
  // stand outside a table.
  setMarkup(document.body, html`<table>${fact && renderExecutionBlockReadonly(fact)}</table>`)
}

/**
 * Returns the names in the order of the page, so the comparisons below check the order of the
 * exercises too.
 */
const getCheckedNames = () =>
  [...document.querySelectorAll<HTMLInputElement>('[type="checkbox"]')]
    .filter(({ checked }) => checked)
    .map(({ name }) => name)
/**
 * A missing field gives undefined and an empty one gives "", so a test can tell them apart.
 */
const getValues = (...names: string[]) =>
  names.map(name => document.querySelector<HTMLInputElement>(`[name="${name}"]`)?.value)

test.each<[string, Partial<ExecutionResult>, string[]]>([
  ['every exercise if the report contains only the whole block', {}, ['squat', 'press']],
  [
    'only the completed exercises if the report contains single exercises',
    { exerciseResults: [exerciseResultOf('press', { completed: true })] },
    ['press'],
  ],
])('the forms of the athlete and the coach check %s', (_name, fields, exercises) => {
  // The block is completed in both cases. The second case thus shows that a single exercise row is
  // enough to keep the block's state from checking "squat".
  const result = resultOf('strength', { completed: true, ...fields })
  renderForm(strength, result)
  expect(getCheckedNames()).toEqual(exercises.map(id => `exerciseCompleted:${id}`))
  // Otherwise a coach who corrects another value would mark the exercise as not done.
  renderForCoach(strength, result)
  expect(getCheckedNames()).toEqual(exercises.map(id => `correctionExerciseCompleted:${id}`))
})

it('fills the fields only with reported values, including 0, and shows the target as a placeholder', () => {
  const row = exerciseResultOf('squat', { weightKg: 62.5, setsCompleted: 0 })
  // The 8 repetitions belong to the block. They must not appear in the field of the exercise,
  // which is expected to stay empty.
  renderForm(strength, resultOf('strength', { repsCompleted: 8, exerciseResults: [row] }))
  expect(getValues('exerciseWeight:squat', 'exerciseSets:squat', 'exerciseReps:squat')).toEqual([
    '62.5',
    '0',
    '',
  ])
  // The placeholder remains the target of 60 although 62.5 was reported.
  expect(document.querySelector('[name="exerciseWeight:squat"]')?.getAttribute('placeholder')).toBe('60')
})

it('disables all visible controls if the report is locked', () => {
  renderForm(blockOf('run'), null, true)
  // Hidden inputs are left out, because they carry the ids of the report and are not disabled.
  const enabled = document.querySelectorAll('input:not([type="hidden"], :disabled)')
  // A block without exercises has one checkbox, and the rest are its number fields. A new entry in
  // `ACTUAL_FIELDS` changes this number.
  expect(document.querySelectorAll('input:disabled')).toHaveLength(6)
  expect(enabled).toHaveLength(0)
})

it('shows the reported values of an exercise as text if the report is locked', () => {
  // Only "squat" has a result, so a single text is expected and "press" adds none.
  const result = resultOf('strength', { exerciseResults: [exerciseResultOf('squat', { weightKg: 62.5 })] })
  const getValueTexts = () => [...document.querySelectorAll('.reported-values')].map(text => text.textContent)
  renderForm(strength, result, true)
  expect(getValueTexts()).toEqual(['Факт: 62.5 кг'])
  renderForm(strength, result)
  expect(getValueTexts()).toEqual([])
})

it('shows a load of 0 from no source, and no correction form, for a block without a report', () => {
  renderForCoach(blockOf('run', { targetDurationMinutes: 5, targetRpe: 2.5 }), null)
  const page = document.body.textContent
  // The planned load is 5 minutes × RPE 2.5 = 12.5. The actual load is 0, and the difference is 0
  // − 12.5 = −12.5.
  expect(page).toContain('12.5 / 0 / -12.5')
  expect(page).toContain('Источник: нет факта · данных недостаточно')
  expect(document.querySelector('form')).toBeNull()
})

it('shows a block as not part of the report if its session was reported without it', () => {
  const notes = serializeAthleteSessionDiary({ completion: 'completed' })
  const session = sessionOf([blockOf('run'), strength])
  // The diary is stored in the notes of the result for "run". "strength" belongs to the same
  // session but has no result, which makes it a block that was left out of the report.
  const facts = getBlockExecutions(
    stateOf({ executionResults: [resultOf('run', { notes })] }),
    planOf({ sessions: [session] }),
  )
  // Skips "run", so that its own fact and source don't appear in the text that is checked below.
  setMarkup(
    document.body,
    html`<table>${facts.slice(1).map(fact => renderExecutionBlockReadonly(fact))}</table>`,
  )
  expect(document.body.textContent).toContain('не входит в отчёт')
  expect(document.body.textContent).not.toMatch(/Факт|Источник|отмет/)
})

it('shows a block and its only exercise of the same name as one row, which can be corrected', () => {
  const result = resultOf('Squat', { latestCorrection: { actorName: 'Асель' } })
  renderForCoach(blockOf('Squat', { exercises: [squat] }), result)
  expect(document.querySelector('.execution-readonly-exercise')).toBeNull()
  // Although the exercise has no row of its own, the correction must still refer to the exercise
  // id "squat" and not to the block.
  expect(document.querySelector('[data-coach-correction-exercise="squat"]')).not.toBeNull()
  expect(document.body.textContent).toContain('Источник: исправлено тренером: Асель')
})
