import { describe, expect, it } from 'vitest'
import { linkOf, makeWorkout } from '../../../../tests/records'
import type { DeviceWorkoutLink } from '../../../types/device-health'
import { getCoachDeviceWorkoutLinkGroups, getDeviceWorkoutLinkGroupForBlocks } from './device-workout-links'

function link(assignedBlockId: string, deviceWorkoutId: string, assignedExerciseId = ''): DeviceWorkoutLink {
  const workout = makeWorkout({ id: deviceWorkoutId })
  return { ...linkOf(assignedBlockId, assignedExerciseId), deviceWorkoutId, workout }
}

describe('two blocks of one session', () => {
  it.each([
    ['both linked to one workout', [link('A', 'W1'), link('B', 'W1')], 'W1', 'fully'],
    ['one of them linked', [link('A', 'W1'), link('B', 'W1', 'squat')], 'W1', 'partially'],
    ['linked to different workouts', [link('A', 'W1'), link('B', 'W2')], undefined, 'partially, mixed'],
    ['linked by exercise only', [link('A', 'W1', 'squat')], undefined, ''],
  ])('%s', (_, links, workoutId, expected) => {
    const group = getDeviceWorkoutLinkGroupForBlocks(links, ['A', 'B'])
    const facts = [
      group.isFullyLinked && 'fully',
      group.isPartiallyLinked && 'partially',
      group.hasMixedWorkouts && 'mixed',
    ]
    expect(group.linkedWorkout?.id).toBe(workoutId)
    expect(facts.filter(Boolean).join(', ')).toBe(expected)
  })
})

describe('what a coach can link a workout to', () => {
  it.each([
    ['nothing where the session forbids it', 'none', ['workout'], []],
    ['each workout row where links go by block', 'block', ['workout', 'exercise', 'workout'], ['0', '2']],
    ['no plain exercise where links go by block', 'block', ['exercise'], []],
    ['all the work of a session', undefined, ['workout', 'exercise', 'recovery'], ['0,1']],
    ['the exercises of a session without workout rows', undefined, ['exercise', 'note', 'exercise'], ['0,2']],
    ['nothing in a session of rest and notes', undefined, ['recovery', 'note'], []],
  ])('%s', (_, mode, rowKinds, expected) => {
    const rows = rowKinds.map((rowKind, index) => ({
      ...rowOf(index),
      rowKind,
      ...(mode && { sessionDeviceLinkMode: mode }),
    }))
    expect(readTargets(rows)).toEqual(expected)
  })

  it.each([
    ['that bear the same name', { sessionId: 'morning' }, { sessionId: 'evening' }],
    ['that are known by their names alone', {}, { sessionName: 'Кросс' }],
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
