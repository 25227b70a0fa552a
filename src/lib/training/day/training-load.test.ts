/*
 * Checks how the load of a training block is rounded, estimated and read, and which plan rows may
 * be linked to a device workout. Most cases are tables of inputs with expected values, run through
 * the real functions on records that helpers build. Planned loads are tested without a result, so
 * they rest on the plan alone. The actual-load table stores a planned load in each result, which
 * keeps its numbers free of that estimate.
 */
import { expect, test } from 'vitest'
import { blockOf, exerciseOf, exerciseResultOf, resultOf } from '../../../../tests/records'
import type {
  AssignedBlock,
  AssignedExercise,
  ExecutionResult,
  ExerciseResult,
} from '../../../types/training'
import { isDeviceWorkoutLinkablePlanBlock } from '../plans/plan-rows'
import {
  getExecutionBlockActualLoad,
  getExecutionBlockLoadCalculation,
  getExecutionBlockPlannedLoad,
  roundLoad,
} from './training-load'
import { roundTrainingLoad } from './training-load-calculation'

test('rounds the exact binary value, and ties away from zero', () => {
  // 0.15 and 1.45 are stored slightly below their decimal form, so they go down; multiplying by 10
  // first would hide that and give 0.2 and 1.5. 2.25 is an exact tie. `map` also passes the index,
  // which roundLoad ignores but roundTrainingLoad would take as the number of decimals.
  const rounded = [0.15, 1.45, 2.25, -0.25, -0.04, 57.25].map(roundLoad)
  expect(rounded).toEqual([0.1, 1.4, 2.3, -0.3, 0, 57.3])
  expect(roundTrainingLoad(2.675, 2)).toBe(2.67)
  expect(roundTrainingLoad(Number.NaN)).toBe(0)
})

// Missing values come from the block type (by default 20 minutes, RPE 5), scaled by the priority: 0.8 for 1,
// 1.2 for 5.
const plannedLoads: [string, Partial<AssignedBlock>, number][] = [
  ['neither minutes nor RPE', {}, 80],
  ['an unknown block type', { blockType: 'constructor' }, 80],
  ['block type and priority', { blockType: 'technical', blockPriority: 3 }, 175],
  ['the highest priority', { blockType: 'strength', blockPriority: 5 }, 252],
  ['minutes and RPE', { targetDurationMinutes: 45, targetRpe: 6 }, 270],
  ['minutes alone', { blockType: 'speed', blockPriority: 2, targetDurationMinutes: 30 }, 202.5],
  ['RPE alone', { blockType: 'speed', blockPriority: 2, targetRpe: 6 }, 118.8],
  ['minutes that are too many to be meant', { targetDurationMinutes: 300, targetRpe: 6 }, 96],
  ['an RPE above 10', { targetDurationMinutes: 30, targetRpe: 11 }, 120],
  [
    'minutes for two of three exercises',
    {
      blockType: 'metabolic',
      exercises: [
        exerciseOf('a', { targetDurationMinutes: 10 }),
        exerciseOf('b', { targetDurationMinutes: 5, targetRpe: 9 }),
        exerciseOf('c', { targetRpe: 9 }),
      ],
    },
    113,
  ],
  [
    'the kind "instruction", which has no load',
    { rowKind: 'instruction', targetDurationMinutes: 30, targetRpe: 6 },
    0,
  ],
  ['the kind "recovery"', { rowKind: 'recovery', blockType: 'recovery' }, 40],
]

// Load is minutes times RPE: 20 × 5 × 0.8 = 80 from defaults, but 45 × 6 = 270 without a priority
// factor when both are given. Values out of range count as missing: 300 minutes at RPE 6 give 20 ×
// 6 × 0.8 = 96. The type "constructor" is a name that plain objects inherit, so a bare table
// lookup would find a function instead of the default.
test.each(plannedLoads)('estimates the planned load of a block with %s', (_, block, load) => {
  expect(getExecutionBlockPlannedLoad(blockOf('block', block), null)).toBe(load)
})

/**
 * `exercises` and `rows` match by position, and a null row means that the exercise at that
 * position was not reported at all.
 */
interface ActualLoadCase {
  planned: number
  exercises?: Partial<AssignedExercise>[]
  rows?: (Partial<ExerciseResult> | null)[]
  fact?: Partial<ExecutionResult>
}

/**
 * Expected are load, method and data quality. Minutes and RPE ignore the planned load: 20 × 8 + 15
 * × 6 = 250. Volume is a share of the target, averaged over all assigned exercises and applied to
 * the planned load: 30 of 40 repetitions and an unreported exercise give (0.75 + 0) / 2 × 200 =
 * 75. A done exercise counts as 1, and 72 of 30 repetitions is cut from 2.4 to 2.
 */
const actualLoads: [string, ActualLoadCase, [number, string, string]][] = [
  [
    'minutes and RPE of the block, not those of its exercises',
    {
      planned: 100,
      fact: { durationMinutes: 60, rpe: 7 },
      exercises: [{}],
      rows: [{ durationMinutes: 5, rpe: 5 }],
    },
    [420, 'actual_session_rpe', 'observed'],
  ],
  [
    'minutes and RPE of two exercises of three',
    {
      planned: 100,
      exercises: [{}, {}, {}],
      rows: [{ durationMinutes: 20, rpe: 8 }, { durationMinutes: 15, rpe: 6 }, null],
    },
    [250, 'actual_exercise_rpe', 'partial'],
  ],
  [
    'the volume of one exercise of two',
    {
      planned: 200,
      exercises: [{ targetSets: 4, targetReps: 10 }, {}],
      rows: [{ setsCompleted: 3, repsCompleted: 10 }, null],
    },
    [75, 'external_volume_estimate', 'partial'],
  ],
  [
    'one exercise marked as done and half the volume of the other',
    {
      planned: 200,
      exercises: [{}, { targetSets: 4 }],
      rows: [{ completed: true }, { setsCompleted: 2 }],
    },
    [150, 'external_volume_estimate', 'partial'],
  ],
  [
    'the volume, but at most twice the planned load',
    {
      planned: 100,
      exercises: [{ targetSets: 3, targetReps: 10 }],
      rows: [{ setsCompleted: 6, repsCompleted: 12 }],
    },
    [200, 'external_volume_estimate', 'partial'],
  ],
  [
    'the mark on the whole block',
    { planned: 120, fact: { completed: true } },
    [120, 'completed_plan_estimate', 'estimated'],
  ],
  [
    'RPE of one exercise of three',
    { planned: 90, exercises: [{}, {}, {}], rows: [{ rpe: 6 }, null, null] },
    [30, 'partial_completion_estimate', 'partial'],
  ],
  [
    'the volume if no load was planned',
    { planned: 0, exercises: [{ targetSets: 4 }], rows: [{ setsCompleted: 4 }] },
    [0, 'no_execution', 'missing'],
  ],
]

test.each(actualLoads)(
  'calculates the actual load from %s',
  (_, { planned, exercises = [], rows = [], fact }, expected) => {
    const block = blockOf('block', {
      exercises: exercises.map((fields, index) => exerciseOf(`${index}`, fields)),
    })
    // The index is taken before null rows drop out, so each remaining row keeps the id of its own
    // exercise.
    const exerciseResults = rows.flatMap((row, index) => (row ? exerciseResultOf(`${index}`, row) : []))
    const result = resultOf('block', { plannedLoad: planned, exerciseResults, ...fact })
    const calculation = getExecutionBlockLoadCalculation(block, result)
    expect([calculation.internalLoad, calculation.method, calculation.dataQuality]).toEqual(expected)
    // Holds for the whole table: both RPE methods and "no_execution" must not be flagged as
    // estimates.
    expect(calculation.isEstimated).toBe(calculation.method.endsWith('estimate'))
  },
)

test('adds up the sets, repetitions, minutes and weight of the exercises', () => {
  const block = blockOf('block', { exercises: [exerciseOf('a'), exerciseOf('b'), exerciseOf('c')] })
  // Totals run over the plan's exercises, so the 50 sets of the removed one are left out. Only the
  // first row has a weight, hence a tonnage of 3 × 10 × 62.5 = 1875.
  const exerciseResults = [
    exerciseResultOf('a', { setsCompleted: 3, repsCompleted: 10, weightKg: 62.5, rpe: 7 }),
    exerciseResultOf('b', { setsCompleted: 2, durationMinutes: 12.345, rpe: 8 }),
    exerciseResultOf('removed from the plan', { setsCompleted: 50 }),
  ]
  const { external } = getExecutionBlockLoadCalculation(block, resultOf('block', { exerciseResults }))
  expect(external).toEqual({
    assignedExercises: 3,
    averageRpe: 7.5,
    completedExercises: 2,
    completedReps: 10,
    completedSets: 5,
    durationMinutes: 12.35,
    strengthTonnageKg: 1875,
  })
})

test("prefers the server's load calculation to its stored load, and that to an estimate", () => {
  const block = blockOf('block')
  const calculation = getExecutionBlockLoadCalculation(
    block,
    resultOf('block', { durationMinutes: 10, rpe: 5 }),
  )
  const completed = resultOf('block', { completed: true })
  const stored = { ...completed, actualLoad: 33.3 }
  const calculated = { ...stored, loadCalculation: calculation }
  // Each record adds a stronger source to the one before: a bare mark gives the planned 80, and
  // the calculation gives 10 × 5 = 50 although actualLoad still says 33.3.
  const loads = [null, completed, stored, calculated].map(result =>
    getExecutionBlockActualLoad(block, result),
  )
  expect(loads).toEqual([0, 80, 33.3, 50])
})

// An instruction row qualifies through its name or through a type written in its notes, in Russian
// or English. A workout row needs neither, while the kinds "exercise" and "recovery" stay out even
// when named after a run.
test.each([
  ['instruction', 'КРОСС 5 км', '', true],
  ['instruction', 'Разминка', 'Type: ExerciseWorkout', true],
  ['instruction', 'Разминка', 'тип  : workout', true],
  ['instruction', 'Разминка', 'тип: силовая', false],
  ['workout', 'Разминка', '', true],
  ['exercise', 'Бег', '', false],
  ['recovery', 'Бег', '', false],
])(
  'a plan row of kind "%s" named "%s" with notes "%s" can be linked to a whole device workout: %s',
  (rowKind, name, notes, isLinkable) => {
    expect(isDeviceWorkoutLinkablePlanBlock({ rowKind, name, notes })).toBe(isLinkable)
  },
)
