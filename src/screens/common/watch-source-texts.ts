/**
 * Texts about the source of health data. They name the source of the given day. Without data for the day,
 * they name the source that this phone will read.
 */
import { isAppleHealthRuntime } from '../../integrations/apple-health'
import { isDirectWatchRuntime } from '../../integrations/direct-watch/plugin'
import { formatDateTime } from '../../lib/dates'
import { isHuaweiAppleHealthSummary } from '../../lib/device-health/day/apple-health-day'
import { getWatchDisplaySyncedAt } from '../../lib/direct-watch/sync-time'
import { loadDirectWatchConfig } from '../../storage/direct-watch-config'
import type { DeviceHealthDailySummary, WatchSourceResolution } from '../../types/device-health'

type Summary = DeviceHealthDailySummary | null | undefined
type Resolution = WatchSourceResolution | null

/**
 * The provider of the day's data decides first, then the platform, then the resolution. A summary
 * whose provider has no case here is treated like a missing one.
 */
export function formatWatchProviderLabel(summary: Summary, resolution: Resolution = null): string {
  switch (summary?.provider) {
    case 'direct-watch':
      return 'Часы'
    case 'apple-health':
      return isHuaweiAppleHealthSummary(summary) ? 'Huawei Health через Apple Health' : 'Apple Health'
    case 'health-connect':
      return 'Health Connect'
    case 'huawei-health':
      return 'Huawei Health'
  }
  if (isAppleHealthRuntime()) return 'Apple Health'
  // A resolution overrides the runtime check: if it prefers another provider, the label is "Health
  // Connect" even where the watch can be read directly.
  const isWatch = resolution ? resolution.preferredProvider === 'direct-watch' : isDirectWatchRuntime()
  return isWatch ? 'Часы' : 'Health Connect'
}

/**
 * Returns the source of the day with the time of its last update. Without data for the day, returns the
 * source that will be read.
 */
export function formatWatchSourceHint(summary: Summary, resolution: Resolution = null): string {
  // The resolution isn't passed on, because it describes a future read and not the source of this
  // data.
  if (summary) return `${formatWatchProviderLabel(summary)} · ${formatSyncedAt(summary)}`
  if (isAppleHealthRuntime()) return 'Apple Health и разрешения iPhone'
  // Where the watch can be read directly but nothing is resolved yet, the label function receives
  // null and returns its automatic-choice text.
  return resolution || isDirectWatchRuntime()
    ? formatWatchSourceResolutionLabel(resolution)
    : 'Health Connect и приложения здоровья'
}

/**
 * Explains how data arrives from the source. The order of the checks matters: direct watch data is
 * handled before the platform, and the platform before the remaining providers, so on an iPhone a
 * Health Connect summary gets the Apple Health text.
 */
export function formatWatchSourceDescription(summary: Summary, resolution: Resolution = null): string {
  const provider = summary?.provider
  if (provider === 'direct-watch') {
    return 'Прямая синхронизация читает часы напрямую. Настройка ниже нужна только для подключения и проверки соединения.'
  }
  if (provider === 'apple-health' || isAppleHealthRuntime()) {
    return 'iPhone отдаёт данные через Apple Health. Если показателей нет, проверь разрешения в приложении Здоровье.'
  }
  if (provider === 'health-connect') {
    return 'Android читает данные через Health Connect. В диагностике видно, какой источник реально записал сон, пульс и тренировки.'
  }
  if (provider === 'huawei-health') {
    return 'Это старая запись прямого Huawei Health. Новая синхронизация Huawei идёт через Health Sync и Health Connect.'
  }
  // `reason` is followed by another sentence, so it must be a complete sentence with its own full
  // stop.
  return resolution
    ? `${resolution.reason} Если источник не отдаст данные, KALDRIN QEV попробует следующий fallback.`
    : 'После первой синхронизации здесь будет видно, откуда пришли данные и что именно удалось прочитать.'
}

export function formatWatchSourceResolutionLabel(resolution: Resolution): string {
  // `||` also replaces an empty label, which `??` would let through.
  return resolution?.displayLabel || 'Источник будет выбран автоматически'
}

/** Removes the prefix "Источник:" (source) from a label. */
export function stripWatchSourcePrefix(label: string): string {
  // Matches only at the start and in either letter case: "Источник: Band" becomes "Band". If
  // nothing is left after the prefix, the original label is returned, so a non-empty label never
  // turns into an empty text.
  return label.replace(/^источник:\s*/i, '').trim() || label
}

export function formatWatchSourceResolutionDetail(resolution: Resolution): string {
  if (!resolution) {
    return 'KALDRIN QEV проверит Bluetooth, приложения здоровья и Health Connect перед синхронизацией.'
  }
  const { confidence, reason } = resolution
  // Any confidence other than high or medium is shown as low.
  const level = confidence === 'high' ? 'высокая' : confidence === 'medium' ? 'средняя' : 'низкая'
  return `${level} уверенность: ${reason}`
}

/**
 * The text for null speaks of today, so the caller must pass the summary of the current day.
 */
export function formatReadinessDeviceHealthSyncLabel(summary: Summary): string {
  return summary ? `обновлено ${formatSyncedAt(summary)}` : 'нет данных за сегодня'
}

function formatSyncedAt(summary: DeviceHealthDailySummary): string {
  // The stored watch settings are read on each call, but only where the watch can be read
  // directly. Elsewhere the sync time is worked out with null instead of settings.
  const config = isDirectWatchRuntime() ? loadDirectWatchConfig() : null
  return formatDateTime(getWatchDisplaySyncedAt(summary, config))
}
