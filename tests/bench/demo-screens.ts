import { MobileApp } from '../../src/screens/app/mobile-app'
import { loadStoredState } from '../../src/screens/app/stored-state'
import { type AppState, createAppState } from '../../src/screens/common/state'
import { getScreensForRole } from '../../src/screens/common/tabs'
import { initializeProtectedLocalStore } from '../../src/storage/local-store'
import { type ScreenTime, timeRender } from './timing'

/** Every tab of the signed-in user, drawn by the real application over the demo team's season. */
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

/** What a tap inside the watch tab draws. The pulse has a chart: what it takes is the chart's own time. */
async function timeWatchPanels(app: MobileApp): Promise<ScreenTime[]> {
  const latest = app.state.data.deviceWorkouts[0]?.id ?? null
  const panels: Record<string, Partial<AppState>> = {
    'day of the watch': {},
    'month of workouts': { watchWorkoutHistoryOpen: true, watchWorkoutHistoryPeriod: 'month' },
    'a workout': { watchWorkoutDetailId: latest },
    'pulse of the day': { watchDetailMetric: 'pulse' },
  }
  app.update({ selectedScreen: 'watches' })
  if (latest) await app.healthWrites.hydrateDeviceWorkoutSamples(latest)
  const panel = app.root.querySelector('.screen-panel') as HTMLElement
  const times: ScreenTime[] = []
  for (const [name, opened] of Object.entries(panels)) {
    app.updateWatchState(opened)
    times.push(await timeRender(`panel: ${name}`, panel, () => app.updateWatchState({})))
  }
  return times
}
