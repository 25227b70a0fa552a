/*
 * Connects the health controls inside `root` to the actions of the app, through their data
 * attributes.
 */
import { todayValue } from '../../lib/dates'
import { onEach } from '../../lib/hooks'
import type { MobileApp } from '../app/mobile-app'
import { CLOSED_WATCH_VIEWS } from '../common/state'

export function bindDeviceHealthHooks(app: MobileApp, root: HTMLElement): void {
  // `||` also replaces an empty date attribute with today.
  onEach(root, 'data-device-health-sync', 'click', ({ dataset }) =>
    app.deviceHealth.syncDeviceHealth(dataset['deviceHealthDate'] || todayValue()),
  )
  onEach<HTMLSelectElement>(root, 'data-device-workout-link', 'change', select =>
    app.workoutLinks.linkDeviceWorkoutToBlock(select),
  )
  onEach(root, 'data-coach-device-workout-detail', 'click', ({ dataset }) =>
    openCoachWorkout(app, dataset['coachDeviceWorkoutDetail']),
  )
  onEach(root, 'data-coach-device-workout-detail-back', 'click', () => app.nestedViews.closeNestedView())
}

function openCoachWorkout(app: MobileApp, workoutId: string | undefined): void {
  if (!workoutId) return
  // The id comes after the spread, so that the closed views can't reset it.
  app.update({ ...CLOSED_WATCH_VIEWS, coachDeviceWorkoutDetailId: workoutId })
  app.healthWrites.hydrateDeviceWorkoutSamples(workoutId)
}
