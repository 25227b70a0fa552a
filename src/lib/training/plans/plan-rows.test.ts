/*
 * These tests fix which rows may carry a device workout and how volumes and counts are worded for
 * athletes. Blocks and exercises come from shared record builders, so each case spells out just
 * the fields that decide its result. The expected Russian strings are compared exactly.
 */
import { expect, test } from 'vitest'
import { blockOf, exerciseOf } from '../../../../tests/records'
import type { AssignedExercise } from '../../../types/training'
import {
  canRenderAthleteDeviceWorkoutLinkForBlock,
  formatAssignedPlanDisplayVolume,
  formatSessionCount,
  formatWorkCount,
  getRepeatedSingleExerciseBlock,
} from './plan-rows'

test('an exercise repeats its block if it is the only one and has the same name', () => {
  const isRepeated = (blockName: string, ...names: string[]) =>
    getRepeatedSingleExerciseBlock(blockOf(blockName, { exercises: names.map(name => exerciseOf(name)) })) !==
    null
  // Spaces and letter case are evened out on both sides, so both names become "жим лёжа".
  expect(isRepeated('Жим  лёжа', ' жим лёжа')).toBe(true)
  expect(isRepeated('Жим лёжа', 'Жим стоя')).toBe(false)
  // Two exercises rule out a repeat even though every name matches.
  expect(isRepeated('Жим', 'Жим', 'Жим')).toBe(false)
  // Blank names normalize to empty text, which must not count as a match.
  expect(isRepeated(' ', ' ')).toBe(false)
})

const sets = (id: string, targetSets: number | null, orderIndex = 0) =>
  exerciseOf(id, { targetSets, orderIndex })

// A single exercise returns its own volume at once, so a missing one gives "-". With several
// exercises the "-" entries are dropped, and the block's 20 minutes appear if nothing is left.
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
])('formats the volume of a block with %s', (_, exercises, volume) => {
  const block = blockOf('Сила', { targetDurationMinutes: 20, exercises })
  expect(formatAssignedPlanDisplayVolume(block)).toBe(volume)
})

test('athletes can link device workouts to exercises, workouts, and instructions that are really workouts', () => {
  const kinds = ['exercise', 'workout', 'instruction', 'control', 'note', 'recovery']
  const linkable = kinds.filter(rowKind =>
    canRenderAthleteDeviceWorkoutLinkForBlock(blockOf('Разминка', { rowKind })),
  )
  expect(linkable).toEqual(['exercise', 'workout'])
  // "Кросс" matches the name pattern, while "Разминка" above does not.
  expect(canRenderAthleteDeviceWorkoutLinkForBlock(blockOf('Кросс', { rowKind: 'instruction' }))).toBe(true)
})

test('counts exercises, blocks and sessions with the Russian plural forms', () => {
  const talk = blockOf('talk')
  const squats = blockOf('squats', { exercises: [exerciseOf('back squat'), exerciseOf('front squat')] })
  // The last case has two blocks but shows the two exercises, because blocks are counted just when
  // there are no exercises.
  expect([[], [talk], [talk, talk], [talk, squats]].map(formatWorkCount)).toEqual([
    'нет заданий',
    '1 блок',
    '2 блока',
    '2 упражнения',
  ])
  expect([0, 21, 24].map(formatSessionCount)).toEqual(['0 сессий', '21 сессия', '24 сессии'])
})
