import type { HealthSyncProvider } from '../../../types/device-health'
import type {
  HealthSyncMetricObservation,
  HealthSyncObservabilityEvent,
  HealthSyncSourceKind,
} from '../../../types/health-sync-report'
import type { CopyLanguage } from '../../copy-language'
import { type HealthSyncObservabilityCopy, syncReportCopy } from './sync-report.copy'

export function getHealthSyncObservabilityCopy(locale: CopyLanguage): HealthSyncObservabilityCopy {
  return syncReportCopy[locale].panel
}

export interface HealthSyncMetricCopy {
  action: string
  metricLabel: string
  reasonLabel: string
  statusLabel: string
}

export function getHealthSyncMetricCopy(
  { metric, reasonCode, status }: Pick<HealthSyncMetricObservation, 'metric' | 'reasonCode' | 'status'>,
  locale: CopyLanguage,
): HealthSyncMetricCopy {
  const { actions, metrics, reasons, statuses } = syncReportCopy[locale]
  return {
    action: actions[status],
    metricLabel: metrics[metric],
    reasonLabel: reasons[reasonCode],
    statusLabel: statuses[status],
  }
}

export function getHealthSyncProviderLabel(provider: HealthSyncProvider, locale: CopyLanguage): string {
  return syncReportCopy[locale].providers[provider]
}

/** Bridge apps for each health store: they copy the data of a watch into it. */
const BRIDGES = new Map<HealthSyncProvider, readonly HealthSyncSourceKind[]>([
  ['apple_health', ['health_sync_bridge', 'huawei_health']],
  ['health_connect', ['health_sync_bridge', 'huawei_health', 'mi_fitness']],
])

/** True if a bridge app has copied the data from `sourceKind` into the health store `provider`. */
export function isBridgedSource(sourceKind: HealthSyncSourceKind, provider: HealthSyncProvider): boolean {
  return BRIDGES.get(provider)?.includes(sourceKind) ?? false
}

/** Returns "Health Sync → Apple Health" if the data came through a bridge app. */
export function getHealthSyncSourceLabel(
  sourceKind: HealthSyncSourceKind,
  provider: HealthSyncProvider,
  locale: CopyLanguage,
): string {
  const { providers, sources } = syncReportCopy[locale]
  return isBridgedSource(sourceKind, provider)
    ? `${sources[sourceKind]} → ${providers[provider]}`
    : sources[sourceKind]
}

export function getHealthSyncEventLabel(
  { reasonCode }: Pick<HealthSyncObservabilityEvent, 'reasonCode'>,
  locale: CopyLanguage,
): string {
  return syncReportCopy[locale].events[reasonCode]
}
