/** Where the figures of the day come from, and how the link to that source stands. */
import { isAppleHealthRuntime } from '../../../integrations/apple-health'
import { isDirectWatchRuntime } from '../../../integrations/direct-watch/plugin'
import { formatDateTime } from '../../../lib/dates'
import {
  formatDirectWatchServiceStatusLabel,
  getDirectWatchServiceStatusKind,
} from '../../../lib/direct-watch/status'
import {
  getLatestDirectWatchConfigSyncAt,
  getWatchDisplaySyncedAt,
} from '../../../lib/direct-watch/sync-time'
import { getLatestIsoTimestamp } from '../../../lib/timestamp-utils'
import { explainOtherUsersPhone } from '../../../privacy/health-data-consent'
import { loadDirectWatchConfig } from '../../../storage/direct-watch-config'
import type { DeviceHealthDailySummary, DirectWatchConfig } from '../../../types/device-health'
import type { AppState } from '../../common/state'
import {
  formatWatchProviderLabel,
  formatWatchSourceResolutionLabel,
  stripWatchSourcePrefix,
} from '../../common/watch-source-texts'

export interface WatchConnection {
  source: string
  /** True if the other fields name the same source. */
  isSourceRepeated: boolean
  device: string
  /** True if `device` only says that the phone will choose a source by itself. */
  isDeviceUnknown?: boolean
  status: string
  kind: 'setup' | 'running' | 'error' | 'stopped'
  updated: string
}

export function describeWatchConnection(
  summary: DeviceHealthDailySummary | null,
  { directWatchDiagnostic, healthDataConsent, watchSourceResolution }: AppState,
  unread: string | null,
): WatchConnection {
  const config = isDirectWatchRuntime() ? loadDirectWatchConfig() : null
  const syncedAt = getWatchDisplaySyncedAt(summary, config)
  const resolved = formatWatchSourceResolutionLabel(watchSourceResolution)
  const source = summary ? `${formatWatchProviderLabel(summary)} · ${formatDateTime(syncedAt)}` : resolved
  // Nothing will appear of a team-mate's phone.
  const updated = (!syncedAt && explainOtherUsersPhone(healthDataConsent)) || describeUpdate(syncedAt)
  const kind = summary ? 'running' : 'setup'

  const isHealthConnect =
    watchSourceResolution?.preferredProvider === 'health-connect' || summary?.provider === 'health-connect'
  if (isHealthConnect) {
    return {
      source,
      isSourceRepeated: !summary || summary.provider === 'health-connect',
      device: stripWatchSourcePrefix(resolved),
      isDeviceUnknown: resolved === formatWatchSourceResolutionLabel(null),
      status: 'Health Connect',
      kind,
      updated,
    }
  }
  if (config) {
    const { serviceStatus } = directWatchDiagnostic
    return {
      source,
      isSourceRepeated: summary?.provider === 'direct-watch',
      device: nameWatch(config),
      status: formatDirectWatchServiceStatusLabel(config, serviceStatus),
      kind: getDirectWatchServiceStatusKind(config, serviceStatus),
      updated: describeUpdate(getLatestIsoTimestamp([getLatestDirectWatchConfigSyncAt(config), syncedAt])),
    }
  }
  const status = isAppleHealthRuntime() ? 'Apple Health' : summary ? 'обновлено' : (unread ?? 'нет данных')
  return {
    source,
    isSourceRepeated: summary !== null,
    device: formatWatchProviderLabel(summary, watchSourceResolution),
    status,
    kind,
    updated,
  }
}

function nameWatch({ deviceId, deviceName }: DirectWatchConfig): string {
  return deviceName ?? (deviceId ? 'Часы выбраны' : 'Часы не выбраны')
}

function describeUpdate(moment: string | null): string {
  return moment ? `Обновлено ${formatDateTime(moment)}` : 'После синхронизации здесь появятся данные часов'
}
