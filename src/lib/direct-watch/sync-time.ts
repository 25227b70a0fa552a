import type { DeviceHealthDailySummary, DirectWatchConfig } from '../../types/device-health'
import { readDeviceHealthRawText } from '../device-health/device-health-values'
import { isRecord } from '../guards'
import { getLatestIsoTimestamp } from '../timestamp-utils'

type PluginStatus = Record<string, unknown> | null

/**
 * Returns the time of the last successful exchange with the linked watch, according to the stored
 * configuration.
 */
export function getLatestDirectWatchConfigSyncAt(config: DirectWatchConfig): string | null {
  return getLatestIsoTimestamp([config.lastServiceSyncedAt, getLastDeviceReadAt(config)])
}

function getLastDeviceReadAt({
  lastActivitySyncAt,
  lastActivitySyncStatus,
}: DirectWatchConfig): string | null {
  return lastActivitySyncStatus === 'error' ? null : lastActivitySyncAt
}

/**
 * Returns when files were last read from the watch. Ignores exchanges that only sent the time and the
 * weather.
 */
export function getLatestDirectWatchDataAt(
  config: DirectWatchConfig,
  serviceStatus: PluginStatus,
): string | null {
  const background = serviceStatus?.['backgroundSync']
  return getLatestIsoTimestamp([
    isRecord(background) ? readDeviceHealthRawText(background, 'dataUpdatedAt') : null,
    getLastDeviceReadAt(config),
  ])
}

/**
 * Like `getLatestDirectWatchConfigSyncAt`, but also includes background reads that the app has not processed
 * yet.
 */
export function getLatestDirectWatchSyncAt(
  config: DirectWatchConfig,
  serviceStatus: PluginStatus,
  coordinatorStatus: PluginStatus,
): string | null {
  const background = serviceStatus?.['backgroundSync']
  return getLatestIsoTimestamp([
    isRecord(background) ? readDeviceHealthRawText(background, 'serviceUpdatedAt') : null,
    readDeviceHealthRawText(coordinatorStatus, 'lastSuccessfulAt'),
    getLatestDirectWatchConfigSyncAt(config),
  ])
}

/**
 * Returns when the data of a day was last updated or confirmed. A device read without new data also confirms
 * the data of the watch.
 */
export function getWatchDisplaySyncedAt(
  summary: DeviceHealthDailySummary | null | undefined,
  config: DirectWatchConfig | null,
): string | null {
  if (!summary) return null
  const isOfWatch = summary.provider === 'direct-watch'
  const watchSyncedAt = isOfWatch && config ? getLatestDirectWatchConfigSyncAt(config) : null
  return getLatestIsoTimestamp([summary.syncedAt, watchSyncedAt]) ?? summary.syncedAt
}
