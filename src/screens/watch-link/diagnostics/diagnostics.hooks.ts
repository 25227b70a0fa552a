/*
 * Connects the buttons of the diagnostics panel to one shared WatchDiagnosticsActions, passing on
 * the device id that a button carries in its data attribute.
 */
import { onEach } from '../../../lib/hooks'
import type { MobileApp } from '../../app/mobile-app'
import { WatchDiagnosticsActions } from './diagnostics.actions'

export function bindWatchDiagnosticsHooks(app: MobileApp, root: HTMLElement): void {
  const actions = new WatchDiagnosticsActions(app)
  // The name is the attribute in its dataset form, so both must change together:
  // data-direct-watch-pair is read as directWatchPair. A missing value becomes an empty id, which
  // the action answers with a request to choose a watch.
  const onDevice = (attribute: string, name: string, act: (deviceId: string) => Promise<void>) =>
    onEach(root, attribute, 'click', ({ dataset }) => act(dataset[name] ?? ''))
  onDevice('data-direct-watch-inspect', 'directWatchInspect', id => actions.inspectDirectWatch(id))
  onDevice('data-direct-watch-pair', 'directWatchPair', id => actions.pairDirectWatch(id))
  onDevice('data-direct-watch-unpair', 'directWatchUnpair', id => actions.unpairDirectWatch(id))
  onDevice('data-direct-watch-classic-probe', 'directWatchClassicProbe', id =>
    actions.probeDirectWatchClassic(id),
  )
  // Runs the same probe as the button above, but goes on to start the authentication.
  onDevice('data-direct-watch-auth-probe', 'directWatchAuthProbe', id =>
    actions.probeDirectWatchClassic(id, true),
  )
  onDevice('data-direct-watch-session-start', 'directWatchSessionStart', id =>
    actions.startDirectWatchConnection(id),
  )
  onEach(root, 'data-direct-watch-session-stop', 'click', () => actions.stopDirectWatchConnection())
  onEach(root, 'data-direct-watch-session-refresh', 'click', () => actions.refreshDirectWatchSession())
}
