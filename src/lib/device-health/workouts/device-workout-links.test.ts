/*
 * Checks how links between device workouts and plan blocks are summed up for a pair of blocks, and
 * which link targets a coach gets from plan rows. The first suite builds links, asks for the group
 * of blocks A and B and compares its flags as one text. The second turns row kinds into rows and
 * compares only the block ids of the returned targets, not their labels.
 */
import { describe, expect, it } from 'vitest'
import { linkOf, makeWorkout } from '../../../../tests/records'
import type { DeviceWorkoutLink } from '../../../types/device-health'
import { getCoachDeviceWorkoutLinkGroups, getDeviceWorkoutLinkGroupForBlocks } from './device-workout-links'

/**
 * With two arguments the link counts for the whole block. A third one, such as 'squat', ties it to
 * an exercise, and the group for blocks leaves it out.
 */
function link(assignedBlockId: string, deviceWorkoutId: string, assignedExerciseId = ''): DeviceWorkoutLink {
  const workout = makeWorkout({ id: deviceWorkoutId })
  return { ...linkOf(assignedBlockId, assignedExerciseId), deviceWorkoutId, workout }
}

describe('two blocks of a training session', () => {
  it.each([
    ['are fully linked if both have the same workout', [link('A', 'W1'), link('B', 'W1')], 'W1', 'fully'],
    [
      'are partially linked if one is linked only by an exercise',
      [link('A', 'W1'), link('B', 'W1', 'squat')],
      'W1',
      'partially',
    ],
    [
      'are partially linked if they have different workouts',
      [link('A', 'W1'), link('B', 'W2')],
      undefined,
      'partially, mixed',
    ],
    ['are not linked if only an exercise is linked', [link('A', 'W1', 'squat')], undefined, ''],
  ])('two blocks of a training session %s', (_, links, workoutId, expected) => {
    const group = getDeviceWorkoutLinkGroupForBlocks(links, ['A', 'B'])
    // Unset flags are `false` and drop out before the join, so the text also proves which flags
    // are off. Links A to W1 and B to W2 name two workouts, which gives "partially, mixed".
    const facts = [
      group.isFullyLinked && 'fully',
      group.isPartiallyLinked && 'partially',
      group.hasMixedWorkouts && 'mixed',
    ]
    // Without a single common workout `linkedWorkout` is null, and `?.` turns that into the
    // `undefined` of the table.
    expect(group.linkedWorkout?.id).toBe(workoutId)
    expect(facts.filter(Boolean).join(', ')).toBe(expected)
  })
})

describe('the targets to which a coach can link a workout', () => {
  it.each([
    ['none if the session turns links off', 'none', ['workout'], []],
    [
      'each workout row if the session links by block',
      'block',
      ['workout', 'exercise', 'workout'],
      ['0', '2'],
    ],
    ['no exercise row if the session links by block', 'block', ['exercise'], []],
    [
      'all workout and exercise rows of a session together',
      undefined,
      ['workout', 'exercise', 'recovery'],
      ['0,1'],
    ],
    ['the exercises of a session without workout rows', undefined, ['exercise', 'note', 'exercise'], ['0,2']],
    ['none in a session with only recovery and notes', undefined, ['recovery', 'note'], []],
  ])('%s', (_, mode, rowKinds, expected) => {
    // The index becomes the block id, so '0,2' means the first and third rows.
    const rows = rowKinds.map((rowKind, index) => ({
      ...rowOf(index),
      rowKind,
      ...(mode && { sessionDeviceLinkMode: mode }),
    }))
    expect(readTargets(rows)).toEqual(expected)
  })

  // Sessions are told apart by plan and `sessionId`, or by `sessionName` where there is no id.
  it.each([
    ['with the same name and different ids', { sessionId: 'morning' }, { sessionId: 'evening' }],
    ['with different names and no ids', {}, { sessionName: 'Кросс' }],
  ])('each of two sessions %s', (_, first, second) => {
    const rows = [
      { ...rowOf(0), ...first },
      { ...rowOf(1), ...second },
    ]
    expect(readTargets(rows)).toEqual(['0', '1'])
  })

  const rowOf = (index: number) => ({
    assignedPlanId: 'plan',
    assignedBlockId: String(index),
    name: `row ${index}`,
    sessionName: 'На ковре',
  })
  const readTargets = (rows: Parameters<typeof getCoachDeviceWorkoutLinkGroups>[0]) =>
    getCoachDeviceWorkoutLinkGroups(rows).map(target => target.assignedBlockIds.join())
})
