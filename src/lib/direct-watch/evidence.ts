import type { DeviceHealthDailySummary, DirectWatchConfig } from '../../types/device-health'
import { hasAutoDeviceHealthPayloadData } from '../device-health/device-health-values'
import { getWatchDisplaySyncedAt } from './sync-time'

/** Long enough that a watch that is read every day always counts as fresh. */
const DIRECT_WATCH_FRESH_SYNC_MAX_AGE_MS = 36 * 3_600_000

/**
 * Returns the name of the watch if the data of the day comes from the linked watch and is fresh, otherwise
 * null.
 */
export function getDirectWatchFreshEvidence(
  summary: DeviceHealthDailySummary | null,
  config: DirectWatchConfig,
  now: number,
): string | null {
  if (summary?.provider !== 'direct-watch' || !hasAutoDeviceHealthPayloadData(summary, null)) return null
  if (!sourceDeviceMatchesConfig(summary.sourceDevice, config.deviceName)) return null
  const age = now - Date.parse(getWatchDisplaySyncedAt(summary, config) ?? '')
  if (!(age <= DIRECT_WATCH_FRESH_SYNC_MAX_AGE_MS)) return null
  return summary.sourceDevice?.trim() || config.deviceName || 'часы'
}

/**
 * True if the data comes from the linked watch, and not from another one that was linked before. It is enough
 * if one name contains the other, because names are often shortened.
 */
function sourceDeviceMatchesConfig(sourceDevice: string | null, deviceName: string | null): boolean {
  const [source, configured] = [normalizeDeviceName(sourceDevice), normalizeDeviceName(deviceName)]
  return source.includes(configured) || configured.includes(source)
}

function normalizeDeviceName(name: string | null): string {
  return (name ?? '').toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')
}
