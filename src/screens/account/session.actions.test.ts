// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { WebStorage } from '../../../tests/app/web-storage'
import { ATHLETE, openSignedInApp, settle } from '../../../tests/signed-in-app'
import { openPhone } from '../../../tests/simulated-phone'
import {
  DIRECT_WATCH_CONFIG_KEY,
  loadDirectWatchConfig,
  saveDirectWatchConfig,
} from '../../storage/direct-watch-config'
import { SESSION_KEY } from '../../storage/signed-in-user'
import { MobileApp } from '../app/mobile-app'
import { loadStoredState } from '../app/stored-state'
import { createAppState, createViewState } from '../common/state'

const TOKEN = 'simulated-phone.secure-storage.session-token'

it('resets opened views, selections and found watches at sign-out', async () => {
  const app = new MobileApp(document.body, createAppState(loadStoredState()))
  // Taken before the fields are changed, as the measure for the state after the sign-out.
  const initialViewState = createViewState()
  app.setQuietly({
    coachAiStatus: { available: true },
    coachDeviceWorkoutDetailId: 'workout-1',
    directWatchDiagnostic: { ...initialViewState.directWatchDiagnostic, devices: [{ id: 'watch-1' }] },
    readinessEditMode: true,
    readinessSelectedDate: '2026-03-10',
    watchDetailMetric: 'pulse',
  })

  await app.session.handleLogout()
  // Compares just the fields of the view state. The rest of the app state may differ.
  expect(app.state).toMatchObject(initialViewState)
})

it('never stores a user together with the watch or token of another user, at any step of a sign-in', async () => {
  const storage = new WebStorage()
  vi.stubGlobal('localStorage', storage)
  openPhone('android')
  const { app, records, server } = openSignedInApp(ATHLETE)
  // Saved before the writes are watched, so the first recorded state already contains the watch of
  // the first user.
  await saveDirectWatchConfig({ ...loadDirectWatchConfig(), deviceId: 'watch' })
  records['/auth/login'] = { sessionToken: 'of the next', user: { ...ATHLETE, id: 'next' } }
  // A set drops repeated states but keeps the order in which they first appeared, so the expected
  // list below is a sequence.
  const storedStates = new Set<string>()
  const recordStoredState = () => {
    const [session, watch, token] = [SESSION_KEY, DIRECT_WATCH_CONFIG_KEY, TOKEN].map(key =>
      storage.getItem(key),
    )
    const user = session ? JSON.parse(session).user.id : 'nobody'
    // With no session and the token 'of the next', for example, this gives 'nobody and the new
    // token'. The token of the first user is not mentioned.
    storedStates.add(
      `${user}${watch ? ' with the watch' : ''}${token === 'of the next' ? ' and the new token' : ''}`,
    )
  }
  for (const write of ['setItem', 'removeItem'] as const) {
    vi.spyOn(storage, write).mockImplementation((...input: [string, string]) => {
      // Carries out the real write first. The state is recorded afterwards, as a page closed at
      // this moment would leave it.
      WebStorage.prototype[write].apply(storage, input)
      recordStoredState()
    })
  }

  await app.session.handleLogin(document.createElement('form'))
  await settle(server)
  // The watch goes first, then the old user, and the new token arrives while nobody is stored. The
  // new user comes last, so an interruption between two writes leaves no mixed pair.
  expect([...storedStates]).toEqual([
    'user-anna with the watch',
    'user-anna',
    'nobody',
    'nobody and the new token',
    'next and the new token',
  ])
})
