/*
 * Connects clicks and key presses below a root element to the actions of the watch screen.
 * Elements carry their arguments in data attributes, which the handlers read from `dataset` and
 * pass on, and the actions then update the state of the app.
 */
import { isWatchPeriod } from '../../lib/device-health/day/watch-periods'
import { onEach } from '../../lib/hooks'
import type { MobileApp } from '../app/mobile-app'
import { selectPeriodByKey } from './tab-keys'

/** Binds the buttons of the watch screen and its detail views. */
export function bindWatchHooks(app: MobileApp, root: HTMLElement): void {
  const { watch } = app
  onEach(root, 'data-watch-detail', 'click', ({ dataset }) =>
    watch.openWatchDetail(dataset['watchDetail'] ?? ''),
  )
  onEach(root, 'data-watch-detail-back', 'click', () => watch.closeWatchDetail())
  onEach(root, 'data-watch-detail-period', 'click', ({ dataset }) =>
    app.updateWatchState({ watchDetailPeriod: toPeriod(dataset['watchDetailPeriod']) }),
  )
  // The keydown handler focuses and clicks another tab, so a key press changes the period through
  // the click handlers bound to the same attributes.
  for (const attribute of ['data-watch-detail-period', 'data-watch-workouts-period']) {
    onEach(root, attribute, 'keydown', selectPeriodByKey)
  }
  onEach(root, 'data-watch-settings-open', 'click', () => watch.openWatchSettings())
  onEach(root, 'data-watch-settings-back', 'click', () => watch.closeWatchSettings())
  onEach(root, 'data-watch-workouts-open', 'click', () => watch.openWatchWorkoutHistory())
  onEach(root, 'data-watch-workouts-back', 'click', () => watch.closeWatchWorkoutHistory())
  onEach(root, 'data-watch-workouts-period', 'click', ({ dataset }) =>
    watch.updateWatchWorkoutHistoryPeriod(toPeriod(dataset['watchWorkoutsPeriod'])),
  )
  onEach(root, 'data-watch-workout-open', 'click', ({ dataset }) => {
    // Ignores an empty id, whereas an empty metric above is passed on and becomes null.
    if (dataset['watchWorkoutOpen']) watch.openWatchWorkoutDetail(dataset['watchWorkoutOpen'])
  })
  onEach(root, 'data-watch-workout-detail-back', 'click', () => watch.closeWatchWorkoutDetail())
  onEach(root, 'data-device-workout-reload', 'click', ({ dataset }) =>
    app.healthWrites.hydrateDeviceWorkoutSamples(dataset['deviceWorkoutReload'] ?? ''),
  )
}

/**
 * A missing or unknown value becomes "day", so markup can't put an invalid period into the state.
 */
const toPeriod = (value: string | undefined) => (isWatchPeriod(value) ? value : 'day')
