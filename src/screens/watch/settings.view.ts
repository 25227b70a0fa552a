/** The settings of the watch: their entry card on the watch screen, and the settings view itself. */
import { isAppleHealthRuntime } from '../../integrations/apple-health'
import { isDirectWatchRuntime } from '../../integrations/direct-watch/plugin'
import { formatDateTime } from '../../lib/dates'
import { getDirectWatchHistorySyncProgress } from '../../lib/direct-watch/history'
import {
  formatDirectWatchServiceStatusLabel,
  getDirectWatchServiceStatusKind,
} from '../../lib/direct-watch/status'
import { getLatestDirectWatchConfigSyncAt } from '../../lib/direct-watch/sync-time'
import { html, type Markup } from '../../lib/markup'
import { loadDirectWatchConfig } from '../../storage/direct-watch-config'
import type { DeviceHealthDailySummary } from '../../types/device-health'
import type { AppState } from '../common/state'
import {
  formatWatchProviderLabel,
  formatWatchSourceDescription,
  formatWatchSourceHint,
} from '../common/watch-source-texts'
import { renderAppleHealthDisclosure } from '../device-health/apple-health-disclosure.view'
import { renderHealthConnectDiagnostics } from '../device-health/health-connect-diagnostics.view'
import { renderDeviceHealthSyncActionButton } from '../device-health/sync-button.view'
import { renderHealthSyncObservabilityPanel } from '../device-health/sync-report.view'
import { renderWatchSyncPanel } from '../watch-link/watch-sync-panel.view'
import { renderDetailHeader } from './detail-head.view'

type Summary = DeviceHealthDailySummary | null

/**
 * Takes the line of the card from one of two sources: the stored config and service status of a
 * directly linked watch, or the hint about the summary of a health store.
 */
export function renderWatchSettingsEntryCard(state: AppState, summary: Summary): Markup {
  // Both branches give the same three fields. Without a direct watch, an existing summary makes
  // the line redundant, so it stays only for screen readers, and `kind` is null, so no status
  // class is built.
  const { isRedundant, kind, line } = isDirectWatchRuntime()
    ? { isRedundant: false, ...describeDirectWatch(state) }
    : { isRedundant: summary !== null, kind: null, line: formatWatchSourceHint(summary) }
  // The whole card is one button, and the click hook finds it by `data-watch-settings-open`.
  return html`<button class="card watch-settings-entry ${kind && `is-${kind}`}" type="button" data-keep="watch settings" data-watch-settings-open>
    <span><strong>Настройка часов</strong> <small class="${isRedundant && 'visually-hidden'}">${line}</small></span>
    <span class="way-on" aria-hidden="true">›</span>
  </button>`
}

/**
 * Loads the stored config itself, so the caller passes only the state. The label and the kind are
 * derived from the same config and service status, so the text and the class of the card describe
 * the same situation.
 */
function describeDirectWatch({ directWatchDiagnostic: { serviceStatus } }: AppState) {
  const config = loadDirectWatchConfig()
  const { deviceId, deviceName, lastHistorySyncedAt, lastHistorySyncStatus } = config
  const syncedAt = getLatestDirectWatchConfigSyncAt(config)
  // A first history sync that is still running has no timestamp yet, so its status counts as
  // history too.
  const hasHistory = lastHistorySyncStatus === 'running' || lastHistorySyncedAt !== null
  const status = formatDirectWatchServiceStatusLabel(config, serviceStatus)
  // Missing parts are null or false here and are filtered out before the join, so they leave no
  // stray separator. A watch with an id but without name, sync or history gives "часы выбраны",
  // the status and "ещё не было", joined by " · ".
  const parts = [
    // Leaves out the name if no watch is linked, because the status already says this.
    deviceName ?? (deviceId && 'часы выбраны'),
    status,
    syncedAt ? formatDateTime(syncedAt) : 'ещё не было',
    hasHistory && `история ${getDirectWatchHistorySyncProgress(config).label}`,
  ]
  // All four signs must be absent. A name or an old sync time that remains without a device id
  // still leads to the full line.
  const isNeverLinked = !deviceId && !deviceName && !syncedAt && !hasHistory
  return {
    kind: getDirectWatchServiceStatusKind(config, serviceStatus),
    // Hides that there was no sync yet if no watch was ever linked, because the status already implies it.
    line: isNeverLinked
      ? html`${status} <span class="visually-hidden">· ещё не было</span>`
      : parts.filter(Boolean).join(' · '),
  }
}

/**
 * Puts the shared header around one of two panels. `summary` is used only by the panel for a
 * health store, and the direct watch panel works from the state and the date.
 */
export function renderWatchSettingsScreen(state: AppState, summary: Summary, date: string): Markup {
  return html`<section class="watch-detail-screen">
    ${renderDetailHeader('Настройка часов', html`data-watch-settings-back`)}
    <p class="watch-detail-date muted">Синхронизация, погода и подключение</p>
    ${isDirectWatchRuntime() ? renderWatchSyncPanel(state, date) : renderWatchSettingsPanel(state, summary, date)}
  </section>`
}

/** Renders the settings for a phone that can't connect to a watch, but reads a health store. */
function renderWatchSettingsPanel(state: AppState, summary: Summary, date: string): Markup {
  const resolution = state.watchSourceResolution
  // The same runtime check selects the last panel below, so the store named in the note and the
  // panel under it belong together.
  const store = isAppleHealthRuntime() ? 'Apple Health' : 'Health Connect'
  // The provider label is visible only while there is no summary. The sync button and the note
  // about the store appear only for the role "athlete".
  return html`<details class="card" data-keep="watch-settings" open>
    <summary><span><span class="visually-hidden">Настройка часов</span> ${formatWatchSourceHint(summary, resolution)}</span></summary>
    <div class="stack">
      <p class="note"><strong class="${summary && 'visually-hidden'}">${formatWatchProviderLabel(summary, resolution)}</strong> ${formatWatchSourceDescription(summary, resolution)}</p>
      ${
        state.session.user?.role === 'athlete' &&
        html`${renderDeviceHealthSyncActionButton(state, date, 'Синхронизировать сейчас', 'primary-action')}
        <p class="muted">KALDRIN QEV читает разрешённые показатели из ${store}. Приложение часов должно сначала записать их в ${store}.</p>`
      }
      ${renderHealthSyncObservabilityPanel(state, summary, date)}
      ${isAppleHealthRuntime() ? renderAppleHealthDisclosure(summary, 'full') : renderHealthConnectDiagnostics(summary)}
    </div>
  </details>`
}
