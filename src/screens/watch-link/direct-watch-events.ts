import {
  addDirectWatchPacketListener,
  addDirectWatchSessionListener,
  addDirectWatchSyncRequestListener,
  getDirectWatchSyncCoordinatorStatus,
  getDirectWatchSyncServiceStatus,
} from '../../integrations/direct-watch/plugin'
import type {
  DirectWatchSessionPacket,
  DirectWatchSessionStatus,
} from '../../lib/direct-watch/device-records'
import { loadDirectWatchConfig, rememberDirectWatchConfig } from '../../storage/direct-watch-config'
import type { MobileApp } from '../app/mobile-app'

const MAX_PACKETS = 8

/**
 * Subscribes to the events of the watch plugin, tells the phone which watch is linked, and loads the status
 * of the background sync.
 */
export function listenToDirectWatch(app: MobileApp): void {
  // Marks the last history sync as partial if the app was closed while the sync was running.
  if (loadDirectWatchConfig().lastHistorySyncStatus === 'running') {
    rememberDirectWatchConfig({ lastHistorySyncStatus: 'partial' })
  }
  app.directWatch.service.syncDirectWatchNativeCoordinatorConfig()
  addDirectWatchPacketListener(packet => addPacket(app, packet))
  addDirectWatchSessionListener(session => updateSession(app, session))
  addDirectWatchSyncRequestListener(request => {
    // Handles the request only after the plugin has finished delivering its event.
    setTimeout(() => app.directWatch.background.handleDirectWatchNativeSyncRequest(request))
  })
  getDirectWatchSyncServiceStatus().then(
    serviceStatus => app.updateDirectWatchDiagnostic({ serviceStatus }),
    () => {},
  )
  getDirectWatchSyncCoordinatorStatus().then(
    syncCoordinatorStatus => app.updateDirectWatchDiagnostic({ syncCoordinatorStatus }),
    () => {},
  )
}

function addPacket(app: MobileApp, packet: DirectWatchSessionPacket): void {
  const { packets, session } = app.state.directWatchDiagnostic
  app.updateDirectWatchDiagnostic({
    packets: [packet, ...packets].slice(0, MAX_PACKETS),
    session: session && {
      ...session,
      lastPacket: packet,
      packetCount: Math.max(session.packetCount ?? 0, packet.packetIndex ?? 0),
    },
  })
}

function updateSession(app: MobileApp, session: DirectWatchSessionStatus): void {
  const { packets } = app.state.directWatchDiagnostic
  app.updateDirectWatchDiagnostic({
    session,
    packets: session.packets.length > 0 ? session.packets : packets,
  })
}
