import { MobileApp } from '../../src/screens/app/mobile-app'
import { loadStoredState } from '../../src/screens/app/stored-state'
import { createAppState } from '../../src/screens/common/state'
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
  return times
}
