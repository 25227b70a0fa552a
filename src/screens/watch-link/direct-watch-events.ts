import type {
  DirectWatchSessionPacket,
  DirectWatchSessionStatus,
} from '../../integrations/direct-watch/device-records'
import {
  addDirectWatchPacketListener,
  addDirectWatchSessionListener,
  addDirectWatchSyncRequestListener,
  getDirectWatchSyncCoordinatorStatus,
  getDirectWatchSyncServiceStatus,
} from '../../integrations/direct-watch/plugin'
import { loadDirectWatchConfig, rememberDirectWatchConfig } from '../../storage/direct-watch-config'
import type { MobileApp } from '../app/mobile-app'

const KEPT_PACKETS = 8

/** Follows the native link to the watch, which runs on its own while the page sleeps. */
export function listenToDirectWatch(app: MobileApp): void {
  // The application was closed in the middle of it.
  if (loadDirectWatchConfig().lastHistorySyncStatus === 'running') {
    rememberDirectWatchConfig({ lastHistorySyncStatus: 'partial' })
  }
  app.directWatch.service.syncDirectWatchNativeCoordinatorConfig()
  addDirectWatchPacketListener(packet => showPacket(app, packet))
  addDirectWatchSessionListener(session => showSession(app, session))
  addDirectWatchSyncRequestListener(request => {
    // Never inside the plugin's delivery of its event.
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

function showPacket(app: MobileApp, packet: DirectWatchSessionPacket): void {
  const { packets, session } = app.state.directWatchDiagnostic
  app.updateDirectWatchDiagnostic({
    packets: [packet, ...packets].slice(0, KEPT_PACKETS),
    session: session && {
      ...session,
      lastPacket: packet,
      packetCount: Math.max(session.packetCount ?? 0, packet.packetIndex ?? 0),
    },
  })
}

function showSession(app: MobileApp, session: DirectWatchSessionStatus): void {
  const { packets } = app.state.directWatchDiagnostic
  app.updateDirectWatchDiagnostic({
    session,
    packets: session.packets.length > 0 ? session.packets : packets,
  })
}
