// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { ATHLETE, openSignedInApp } from '../../../../tests/signed-in-app'
import { openPhone } from '../../../../tests/simulated-phone'
import { grantHealthDataConsent } from '../../../privacy/health-data-consent'
import { WatchDiagnosticsActions } from './diagnostics.actions'

/**
 * Grants the consent beforehand, because inspecting, pairing, probing and connecting return early
 * without it.
 */
function openDiagnostics() {
  const { app } = openSignedInApp(ATHLETE, { healthDataConsent: grantHealthDataConsent() })
  const { directWatch } = openPhone('android')
  return { app, directWatch, actions: new WatchDiagnosticsActions(app) }
}

type Act = (actions: WatchDiagnosticsActions, id: string) => Promise<void>

// Each row gives an action, a fragment of its success message and the part of the diagnostic state
// it must leave behind. Arrays in that part must match in length, so the last row also proves that
// a new connection holds exactly one packet.
it.each<[name: string, act: Act, said: string, found: object]>([
  [
    'inspects',
    (actions, id) => actions.inspectDirectWatch(id),
    'Диагностика готова: часы отдают',
    { inspection: { serviceCount: 3 } },
  ],
  [
    'pairs',
    (actions, id) => actions.pairDirectWatch(id),
    'Сопряжение выполнено.',
    { devices: [{ bondState: 'bonded', name: 'Watch 01' }] },
  ],
  [
    'unpairs',
    (actions, id) => actions.unpairDirectWatch(id),
    'Привязка часов сброшена.',
    { devices: [{ bondState: 'not-bonded' }] },
  ],
  [
    'starts the authentication of',
    (actions, id) => actions.probeDirectWatchClassic(id, true),
    'Часы отдали первый ответ авторизации.',
    { classicProbe: { authStage: 'watch-nonce' } },
  ],
  [
    'listens to',
    (actions, id) => actions.startDirectWatchConnection(id),
    'Часы подключены:',
    { session: { connected: true }, packets: [{ rawHex: '0040' }] },
  ],
])(
  '%s a watch, and shows an error without a selected watch or Bluetooth permission',
  async (_name, act, said, found) => {
    const { app, directWatch, actions } = openDiagnostics()
    const { id } = directWatch.watch
    // The device must be listed before the action, because a pairing result only changes entries
    // that are already there. With an empty list, the pairing rows would find no device.
    app.updateDirectWatchDiagnostic({ devices: [{ id }] })
    await act(actions, id)
    expect(app.state).toMatchObject({ directWatchDiagnostic: found, error: null, isReadingDevice: false })
    expect(app.state.message).toContain(said)

    // An empty id is refused while the permission is still granted, so the error can only come
    // from the check of the device.
    await act(actions, '')
    expect(app.state.error).toMatch(/^Выберите часы для /)
    // Withdrawn last, since the successful run above needs the permission. The same id now fails,
    // and the expected null shows that no earlier message remains.
    directWatch.bluetooth.permission = 'refused'
    await act(actions, id)
    expect(app.state).toMatchObject({ error: expect.stringContaining('Нужно разрешить'), message: null })
  },
)

it('shows the received packets of a connection, and closes it', async () => {
  const { app, directWatch, actions } = openDiagnostics()
  await actions.startDirectWatchConnection(directWatch.watch.id)
  // Adds a second packet to the one the connection started with. The refresh then copies the
  // packets of the session to the state, which makes two.
  directWatch.session.notify(70)
  await actions.refreshDirectWatchSession()
  expect(app.state.directWatchDiagnostic.packets).toHaveLength(2)
  await actions.stopDirectWatchConnection()
  expect(app.state).toMatchObject({
    directWatchDiagnostic: { session: { connected: false } },
    message: 'Прямое подключение часов остановлено.',
  })
})
