import type { DeviceHealthDailySummary, DirectWatchConfig } from '../../types/device-health'
import { formatDateTime } from '../dates'
import { getLatestIsoTimestamp } from '../timestamp-utils'

type SyncTimes = Pick<
  DirectWatchConfig,
  'lastActivitySyncAt' | 'lastActivitySyncStatus' | 'lastServiceSyncedAt'
>

/** When the day's data last came in; a linked watch also reports syncs that brought nothing new for the day. */
export function getWatchDisplaySyncedAt(
  summary: DeviceHealthDailySummary | null,
  config: SyncTimes | null,
): string | null {
  if (!summary) return null
  const watch = summary.provider === 'direct-watch' ? config : null
  const activitySyncAt = watch?.lastActivitySyncStatus === 'error' ? null : watch?.lastActivitySyncAt
  const times = [summary.syncedAt, watch?.lastServiceSyncedAt, activitySyncAt]
  return getLatestIsoTimestamp(times) ?? summary.syncedAt
}

/** "обновлено 18 мар., 07:52" */
export function formatReadinessDeviceHealthSyncLabel(
  summary: DeviceHealthDailySummary | null,
  config: SyncTimes | null,
): string {
  return summary
    ? `обновлено ${formatDateTime(getWatchDisplaySyncedAt(summary, config))}`
    : 'нет данных за сегодня'
}
