/*
 * Checks the short texts, counts and flags that summarise an assigned plan: its units, the volume
 * of a block and the blocks that may link a device workout. Each test builds its records with the
 * shared factories and compares only the returned value. The tests share no state, so their order
 * doesn't matter.
 */
import { expect, test } from 'vitest'
import { blockOf, exerciseOf, planOf, sessionOf } from '../../../tests/records'
import type { AssignedExercise } from '../../types/training'
import {
  canRenderAthleteDeviceWorkoutLinkForBlock,
  countPlanDisplayUnits,
  formatAssignedPlanDisplayVolume,
  formatAthleteExerciseCount,
  formatPlanUnitCount,
  getRepeatedSingleExerciseBlock,
} from './plan-rows'

test('counts a session as one unit unless it is reported by its blocks', () => {
  const [a, b, c] = [blockOf('a'), blockOf('b'), blockOf('c')]
  const plan = planOf({
    sessions: [
      sessionOf([a, b, c], { executionMode: 'whole_session' }),
      sessionOf([a]),
      sessionOf([a, b, c]),
      sessionOf([a, b], { executionMode: 'by_block' }),
    ],
    cancelledSessions: [sessionOf([a])],
  })
  // The sessions add 1 + 1 + 1 + 2: only the `by_block` session counts its blocks, and the
  // cancelled one adds nothing.
  expect(countPlanDisplayUnits(plan)).toBe(5)
})

test('only a single exercise of the same name repeats its block', () => {
  const isRepeated = (blockName: string, ...names: string[]) =>
    getRepeatedSingleExerciseBlock(blockOf(blockName, { exercises: names.map(name => exerciseOf(name)) })) !==
    null
  // Case and extra spaces don't matter in the comparison, but two blank names are no match.
  expect(isRepeated('Жим  лёжа', ' жим лёжа')).toBe(true)
  expect(isRepeated('Жим лёжа', 'Жим стоя')).toBe(false)
  expect(isRepeated('Жим', 'Жим', 'Жим')).toBe(false)
  expect(isRepeated(' ', ' ')).toBe(false)
})

const sets = (id: string, targetSets: number | null, orderIndex = 0) =>
  exerciseOf(id, { targetSets, orderIndex })

// A lone exercise without a volume gives "-", while several without volumes fall back to the
// block's 20 minutes. "сила" repeats the block name, so its volume appears without a name.
test.each<[string, AssignedExercise[], string]>([
  ['no exercise', [], '20 мин.'],
  ['one exercise', [sets('Тяга', 3)], '3 подх.'],
  ['one exercise without a volume', [sets('Тяга', null)], '-'],
  [
    'several exercises in their order',
    [sets('Тяга', 3, 2), sets('Присед', 4, 1)],
    'Присед: 4 подх.; Тяга: 3 подх.',
  ],
  ['an exercise that repeats the block', [sets('сила', 3), sets('Тяга', null)], '3 подх.'],
  ['exercises without any volume', [sets('Присед', null), sets('Тяга', null)], '20 мин.'],
])('gives the volume of a block with %s', (_, exercises, volume) => {
  const block = blockOf('Сила', { targetDurationMinutes: 20, exercises })
  expect(formatAssignedPlanDisplayVolume(block)).toBe(volume)
})

test('athletes link workouts to exercises, workouts and disguised instructions', () => {
  const kinds = ['exercise', 'workout', 'instruction', 'control', 'note', 'recovery']
  const linkable = kinds.filter(rowKind =>
    canRenderAthleteDeviceWorkoutLinkForBlock(blockOf('Разминка', { rowKind })),
  )
  expect(linkable).toEqual(['exercise', 'workout'])
  // The same kind was refused for "Разминка", so the kind alone doesn't decide for an instruction.
  expect(canRenderAthleteDeviceWorkoutLinkForBlock(blockOf('Кросс', { rowKind: 'instruction' }))).toBe(true)
})

test('counts in Russian', () => {
  expect([0, 1, 3, 12].map(formatAthleteExerciseCount)).toEqual([
    'задания без упражнений',
    '1 упражнение',
    '3 упражнения',
    '12 упражнений',
  ])
  // `map` also passes the index, so a second parameter in these formatters would receive it.
  expect([0, 21, 24].map(formatPlanUnitCount)).toEqual(['0 сессий', '21 сессия', '24 сессии'])
})
