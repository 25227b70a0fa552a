// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { MobileApp } from '../app/mobile-app'
import { loadStoredState } from '../app/stored-state'
import { createAppState, createViewState } from '../common/state'

it('leaves nothing open, chosen or found that belonged to the former user', async () => {
  const app = new MobileApp(document.body, createAppState(loadStoredState()))
  const untouched = createViewState()
  app.setQuietly({
    coachAiStatus: { available: true },
    coachDeviceWorkoutDetailId: 'workout-1',
    directWatchDiagnostic: { ...untouched.directWatchDiagnostic, devices: [{ id: 'watch-1' }] },
    readinessEditMode: true,
    readinessSelectedDate: '2026-03-10',
    watchDetailMetric: 'pulse',
  })

  await app.session.handleLogout()
  expect(app.state).toMatchObject(untouched)
})
