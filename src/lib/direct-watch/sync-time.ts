import type { DeviceHealthDailySummary, DirectWatchConfig } from '../../types/device-health'
import { readDeviceHealthRawText } from '../device-health/device-health-values'
import { isRecord } from '../guards'
import { getLatestIsoTimestamp } from '../timestamp-utils'

type PluginRecord = Record<string, unknown> | null

/** When the linked watch was last read, as the phone has noted it. An attempt that failed has read nothing. */
export function getLatestDirectWatchConfigSyncAt(config: DirectWatchConfig): string | null {
  return getLatestIsoTimestamp([config.lastServiceSyncedAt, getReadAt(config)])
}

function getReadAt({ lastActivitySyncAt, lastActivitySyncStatus }: DirectWatchConfig): string | null {
  return lastActivitySyncStatus === 'error' ? null : lastActivitySyncAt
}

/** When the watch last gave its files, and not only took the time and the weather. */
export function getLatestDirectWatchDataAt(
  config: DirectWatchConfig,
  serviceStatus: PluginRecord,
): string | null {
  const background = serviceStatus?.['backgroundSync']
  return getLatestIsoTimestamp([
    isRecord(background) ? readDeviceHealthRawText(background, 'dataUpdatedAt') : null,
    getReadAt(config),
  ])
}

/** The same, when the phone's background service may have read the watch since the page last looked. */
export function getLatestDirectWatchSyncAt(
  config: DirectWatchConfig,
  serviceStatus: PluginRecord,
  coordinatorStatus: PluginRecord,
): string | null {
  const background = serviceStatus?.['backgroundSync']
  return getLatestIsoTimestamp([
    isRecord(background) ? readDeviceHealthRawText(background, 'serviceUpdatedAt') : null,
    readDeviceHealthRawText(coordinatorStatus, 'lastSuccessfulAt'),
    getLatestDirectWatchConfigSyncAt(config),
  ])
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
