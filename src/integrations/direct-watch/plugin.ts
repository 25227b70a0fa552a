import type { DirectWatchSessionPacket, DirectWatchSessionStatus } from '../../types/direct-watch'

export interface DirectWatchSyncRequest {
  requested: boolean
}

export const isDirectWatchRuntime = (): boolean => false
export const addDirectWatchPacketListener = async (
  _listen: (packet: DirectWatchSessionPacket) => void,
): Promise<void> => {}
export const addDirectWatchSessionListener = async (
  _listen: (session: DirectWatchSessionStatus) => void,
): Promise<void> => {}
export const addDirectWatchSyncRequestListener = async (
  _listen: (request: DirectWatchSyncRequest) => void,
): Promise<void> => {}
export const getDirectWatchSyncServiceStatus = async (): Promise<Record<string, unknown>> => ({
  running: false,
})
export const getDirectWatchSyncCoordinatorStatus = async (): Promise<Record<string, unknown>> => ({
  configured: false,
  enabled: false,
})
export const configureDirectWatchSyncCoordinator = async (
  _configuration: Record<string, unknown>,
): Promise<Record<string, unknown>> => ({ configured: false, enabled: false })
export const stopDirectWatchSyncService = async (): Promise<Record<string, unknown>> => ({ running: false })
export const clearDirectWatchBackgroundSyncResult = async (): Promise<Record<string, unknown>> => ({
  available: false,
})
