/** Describes the source of today's health data and the connection to it. */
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
  /** True if the other texts already name the source, so that `source` can be hidden. */
  isSourceRedundant: boolean
  device: string
  /**
   * True if the source of health data is not determined yet. `device` then only says that the phone will
   * select a source.
   */
  isDeviceUnknown?: boolean
  status: string
  kind: 'setup' | 'running' | 'error' | 'stopped'
  updated: string
}

export function describeWatchConnection(
  summary: DeviceHealthDailySummary | null,
  { directWatchDiagnostic, healthDataConsent, watchSourceResolution }: AppState,
  notLoadedMessage: string | null,
): WatchConnection {
  const config = isDirectWatchRuntime() ? loadDirectWatchConfig() : null
  const syncedAt = getWatchDisplaySyncedAt(summary, config)
  const resolved = formatWatchSourceResolutionLabel(watchSourceResolution)
  const source = summary ? `${formatWatchProviderLabel(summary)} · ${formatDateTime(syncedAt)}` : resolved
  // If the phone belongs to another user and nothing was synced yet, explains that the health data of this
  // phone is not read. Otherwise the text would promise data after the next sync.
  const updated = (!syncedAt && explainOtherUsersPhone(healthDataConsent)) || describeLastUpdate(syncedAt)
  const kind = summary ? 'running' : 'setup'

  const isHealthConnect =
    watchSourceResolution?.preferredProvider === 'health-connect' || summary?.provider === 'health-connect'
  if (isHealthConnect) {
    return {
      source,
      isSourceRedundant: !summary || summary.provider === 'health-connect',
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
      isSourceRedundant: summary?.provider === 'direct-watch',
      device: getWatchName(config),
      status: formatDirectWatchServiceStatusLabel(config, serviceStatus),
      kind: getDirectWatchServiceStatusKind(config, serviceStatus),
      updated: describeLastUpdate(
        getLatestIsoTimestamp([getLatestDirectWatchConfigSyncAt(config), syncedAt]),
      ),
    }
  }
  const status = isAppleHealthRuntime()
    ? 'Apple Health'
    : summary
      ? 'обновлено'
      : (notLoadedMessage ?? 'нет данных')
  return {
    source,
    isSourceRedundant: summary !== null,
    device: formatWatchProviderLabel(summary, watchSourceResolution),
    status,
    kind,
    updated,
  }
}

function getWatchName({ deviceId, deviceName }: DirectWatchConfig): string {
  return deviceName ?? (deviceId ? 'Часы выбраны' : 'Часы не выбраны')
}

function describeLastUpdate(syncedAt: string | null): string {
  return syncedAt
    ? `Обновлено ${formatDateTime(syncedAt)}`
    : 'После синхронизации здесь появятся данные часов'
}
