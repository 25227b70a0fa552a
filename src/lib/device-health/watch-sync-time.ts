import type { DeviceHealthDailySummary, DirectWatchConfig } from '../../types/device-health'
import { getLatestIsoTimestamp } from '../timestamp-utils'

/** When the linked watch was last read, by the background service or for its workouts. */
export function getLatestDirectWatchConfigSyncAt(config: DirectWatchConfig): string | null {
  return getLatestIsoTimestamp([config.lastServiceSyncedAt, config.lastActivitySyncAt])
}

/** When a day was last brought up to date: reading the watch proves its day current even when nothing was new. */
export function getWatchDisplaySyncedAt(
  summary: DeviceHealthDailySummary | null | undefined,
  config: DirectWatchConfig | null,
): string | null {
  if (!summary) return null
  const isOfWatch = summary.provider === 'direct-watch'
  const watchSyncedAt = isOfWatch && config ? getLatestDirectWatchConfigSyncAt(config) : null
  return getLatestIsoTimestamp([summary.syncedAt, watchSyncedAt]) ?? summary.syncedAt
}
