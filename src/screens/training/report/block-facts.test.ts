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
import { renderExecutionBlockReadonly } from '../reported-facts.view'
import { renderExecutionBlockForm } from './fact-form.view'

const squat = exerciseOf('squat', { targetWeightKg: 60 })
const press = exerciseOf('press', { orderIndex: 1 })
/**
 * The exercises are listed against their `orderIndex`, so the tests that expect squat before press
 * also check the sorting.
 */
const strength = blockOf('strength', { exercises: [press, squat] })

function itemOf(block: AssignedBlock) {
  const plan = planOf([block])
  return { block, plan, sessionId: 'morning', sessionName: 'Утро' }
}

/**
 * Replaces the whole body, so each draw removes the markup of the previous one and the helpers
 * below can query the document.
 */
function drawForm(block: AssignedBlock, result: ExecutionResult | null, isLocked = false): void {
  const options = { isLocked, deviceWorkouts: [], deviceWorkoutLinks: [] }
  setMarkup(document.body, renderExecutionBlockForm(itemOf(block), result, options))
}

/**
 * A null result means that the state holds no report at all, not an empty one.
 */
function drawReadonly(block: AssignedBlock, result: ExecutionResult | null): void {
  const [fact] = getBlockExecutions(stateOf({ executionResults: result ? [result] : [] }), planOf([block]))
  setMarkup(document.body, html`<table>${fact && renderExecutionBlockReadonly(fact)}</table>`)
}

const ticked = () =>
  [...document.querySelectorAll<HTMLInputElement>('[type="checkbox"]')]
    .filter(({ checked }) => checked)
    .map(({ name }) => name)
/**
 * A field that does not exist gives undefined, which keeps it distinct from an empty field with
 * the value ''.
 */
const values = (...names: string[]) =>
  names.map(name => document.querySelector<HTMLInputElement>(`[name="${name}"]`)?.value)

// The first case has no exercise rows, so the completed block ticks both exercises. In the second,
// the row for press takes over and squat stays unticked although the block is completed.
test.each<[string, Partial<ExecutionResult>, string[]]>([
  ['every exercise of a block that was done as a whole', {}, ['squat', 'press']],
  [
    'only its own rows once there are any',
    { exerciseResults: [exerciseResultOf('press', { completed: true })] },
    ['press'],
  ],
])('athlete and coach see ticked %s', (_name, fields, exercises) => {
  const result = resultOf('strength', { completed: true, ...fields })
  drawForm(strength, result)
  expect(ticked()).toEqual(exercises.map(id => `exerciseCompleted:${id}`))
  // What the coach leaves as it is must not come back as "not done".
  drawReadonly(strength, result)
  expect(ticked()).toEqual(exercises.map(id => `correctionExerciseCompleted:${id}`))
})

it('fills the fields with facts alone and keeps a reported zero', () => {
  // The row has no repetitions. The 8 reported for the whole block must not appear in the field of
  // the exercise, which stays empty.
  const row = exerciseResultOf('squat', { weightKg: 62.5, setsCompleted: 0 })
  drawForm(strength, resultOf('strength', { repsCompleted: 8, exerciseResults: [row] }))
  expect(values('exerciseWeight:squat', 'exerciseSets:squat', 'exerciseReps:squat')).toEqual([
    '62.5',
    '0',
    '',
  ])
  // The target of 60 is only a placeholder, so it cannot be mistaken for the reported 62.5 or be
  // submitted as a value.
  expect(document.querySelector('[name="exerciseWeight:squat"]')?.getAttribute('placeholder')).toBe('60')
})

it('locks every control that can be seen', () => {
  drawForm(blockOf('run'), null, true)
  const open = document.querySelectorAll('input:not([type="hidden"], :disabled)')
  // The exact count keeps the next check from passing merely because no inputs were rendered.
  expect(document.querySelectorAll('input:disabled')).toHaveLength(6)
  expect(open).toHaveLength(0)
})

it('says that nothing is known of a block without a report', () => {
  drawReadonly(blockOf('run', { targetDurationMinutes: 5, targetRpe: 2.5 }), null)
  const page = document.body.textContent
  // Planned load, actual load and difference: 5 minutes × 2.5 is 12.5, nothing was reported, and 0
  // − 12.5 is −12.5.
  expect(page).toContain('12.5 / 0 / -12.5')
  expect(page).toContain('Источник: нет факта · данных недостаточно')
  expect(document.querySelector('form')).toBeNull()
})

// Only 'run' has a result, and its diary marks the session as completed. `slice(1)` skips that
// block, so the page shows just the strength block, which has no result.
it('reads a block that readiness had taken out of a reported session as neither done nor missing', () => {
  const notes = serializeAthleteSessionDiary({ completion: 'completed' })
  const session = sessionOf([blockOf('run'), strength])
  const facts = getBlockExecutions(
    stateOf({ executionResults: [resultOf('run', { notes })] }),
    planOf({ sessions: [session] }),
  )
  setMarkup(document.body, html`<table>${facts.slice(1).map(renderExecutionBlockReadonly)}</table>`)
  expect(document.body.textContent).toContain('не входит в отчёт')
  expect(document.body.textContent).not.toMatch(/Факт|Источник|отмет/)
})

// The block and its only exercise have ids that differ just in case. The separate exercise row is
// left out, but the correction control for the exercise must remain.
it('shows an exercise that repeats its block once, and lets it be corrected', () => {
  const result = resultOf('Squat', { latestCorrection: { actorName: 'Асель' } })
  drawReadonly(blockOf('Squat', { exercises: [squat] }), result)
  expect(document.querySelector('.execution-readonly-exercise')).toBeNull()
  expect(document.querySelector('[data-coach-correction-exercise="squat"]')).not.toBeNull()
  expect(document.body.textContent).toContain('Источник: исправлено тренером: Асель')
})
