import { MobileApp } from '../../src/screens/app/mobile-app'
import { loadStoredState } from '../../src/screens/app/stored-state'
import { type AppState, createAppState } from '../../src/screens/common/state'
import { getScreensForRole } from '../../src/screens/common/tabs'
import { initializeProtectedLocalStore } from '../../src/storage/local-store'
import { type ScreenTime, timeRender } from './timing'

/**
 * Measures how long the app takes to render each tab of the signed-in user, with the data of the demo team.
 */
export async function timeDemoScreens(): Promise<ScreenTime[]> {
  await initializeProtectedLocalStore()
  const root = document.querySelector('#app') as HTMLElement
  const app = new MobileApp(root, createAppState(loadStoredState()))
  await app.refresh.refreshData(true)

  const role = app.state.session.user?.role
  const times: ScreenTime[] = []
  for (const { id, label } of getScreensForRole(role)) {
    app.update({ selectedScreen: id })
    times.push(await timeRender(`${role}: ${label}`, root, () => app.render()))
  }
  return role === 'athlete' ? [...times, ...(await timeWatchPanels(app))] : times
}

/**
 * Measures the views within the watch tab, which are rendered alone. For the heart rate of the day, most of
 * the time is spent by the chart component.
 */
async function timeWatchPanels(app: MobileApp): Promise<ScreenTime[]> {
  const latestWorkoutId = app.state.data.deviceWorkouts[0]?.id ?? null
  const panels: Record<string, Partial<AppState>> = {
    'day of the watch': {},
    'month of workouts': { watchWorkoutHistoryOpen: true, watchWorkoutHistoryPeriod: 'month' },
    'a workout': { watchWorkoutDetailId: latestWorkoutId },
    'pulse of the day': { watchDetailMetric: 'pulse' },
  }
  app.update({ selectedScreen: 'watches' })
  if (latestWorkoutId) await app.healthWrites.hydrateDeviceWorkoutSamples(latestWorkoutId)
  const panel = app.root.querySelector('.screen-panel') as HTMLElement
  const times: ScreenTime[] = []
  for (const [name, viewState] of Object.entries(panels)) {
    app.updateWatchState(viewState)
    times.push(await timeRender(`panel: ${name}`, panel, () => app.updateWatchState({})))
  }
  return times
}
