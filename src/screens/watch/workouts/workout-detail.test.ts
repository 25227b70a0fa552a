// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { linkOf, makeWorkout, makeWorkoutSamples, stateOf } from '../../../../tests/records'
import { toFragment } from '../../../lib/markup'
import type { MobileDataSnapshot } from '../../../types/snapshot'
import type { AppState } from '../../common/state'
import { renderCoachDeviceWorkoutDetailScreen } from './coach-workout.view'

/**
 * Marks the samples of "run" as failed to load, so a workout with this id gets the note with the
 * retry button instead of the loading text.
 */
const open = (data: Partial<MobileDataSnapshot>, workoutId: string) => {
  const state = { ...stateOf(data), unloadedWorkoutIds: ['run'] } as unknown as AppState
  return toFragment(renderCoachDeviceWorkoutDetailScreen(state, 'anna', workoutId))
}

it('shows the heart rate zones from the watch if the samples could not be loaded', () => {
  // The 600 seconds of the aerobic zone are the 00:10:00 that is expected in the zone row below.
  const rawPayload = { workoutSummary: { heartRateZonesSeconds: { aerobic: 600 } } }
  const screen = open({ deviceWorkouts: [makeWorkout({ rawPayload, sampleCount: 600 })] }, 'run')
  expect(screen.textContent).toContain('Точки тренировки не загрузились.')
  expect(screen.querySelector('.device-workout-zone-row')?.textContent).toContain('00:10:00')
  // The note above the zones already says why there is no graph, so the longer explanation that
  // accompanies the zones elsewhere must not appear too.
  expect(screen.textContent).not.toContain('без точек графика')
})

it('shows the heart rate samples of the day if the workout has only one sample', () => {
  // One sample has no duration to draw, so the two samples of the day, ten minutes apart, have to
  // supply the graph.
  const deviceHealthSamples = ['10:10', '10:20'].map(time => ({
    athleteId: 'anna',
    entryDate: '2025-03-10',
    metric: 'heart_rate' as const,
    sampledAt: `2025-03-10T${time}:00Z`,
    value: 120,
    rawPayload: null,
  }))
  const deviceWorkouts = [makeWorkout({ samples: makeWorkoutSamples(1) })]
  expect(open({ deviceHealthSamples, deviceWorkouts }, 'run').textContent).toContain('ОКНО ТРЕНИРОВКИ')
})

// Both rows open the id "linked". In the first, a local record with another id has an average of
// 150 and must win over the 140 of the link. In the second, the link is the only source.
it.each([
  ['a more complete record', [makeWorkout({ id: 'fuller', averageHeartRateBpm: 150 })], '150 ср.'],
  ['only the link', [], '140 ср.'],
])('opens a linked workout if the local data contains %s', (_, deviceWorkouts, heartRate) => {
  const workout = makeWorkout({ id: 'linked', averageHeartRateBpm: 140 })
  const deviceWorkoutLinks = [{ ...linkOf('run'), athleteId: 'anna', workout }]
  expect(open({ deviceWorkouts, deviceWorkoutLinks }, 'linked').textContent).toContain(heartRate)
})
