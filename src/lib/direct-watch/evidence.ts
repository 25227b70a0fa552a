import type { DeviceHealthDailySummary, DirectWatchConfig } from '../../types/device-health'
import { hasAutoDeviceHealthPayloadData } from '../device-health/device-health-values'
import { getWatchDisplaySyncedAt } from './sync-time'

/** Longer than a night and a day off, so that a watch that is read daily keeps its place. */
const DIRECT_WATCH_FRESH_SYNC_MAX_AGE_MS = 36 * 3_600_000

/** The name of the linked watch when it has delivered the day's data lately; null when that is not proven. */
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

/** The day may come from a watch that was linked before. One of the names is often shortened. */
function sourceDeviceMatchesConfig(sourceDevice: string | null, deviceName: string | null): boolean {
  const [source, configured] = [toComparisonForm(sourceDevice), toComparisonForm(deviceName)]
  return source.includes(configured) || configured.includes(source)
}

function toComparisonForm(name: string | null): string {
  return (name ?? '').toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')
}
