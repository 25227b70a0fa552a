/**
 * The watch panel: the state of the linked watch, its last updates, a sync button and the collapsed setup.
 */
import { isDirectWatchRuntime } from '../../integrations/direct-watch/plugin'
import { formatDateTime } from '../../lib/dates'
import { getDeviceHealthSummaryForDate } from '../../lib/device-health/day/device-health-day'
import { formatDirectWatchDeviceId } from '../../lib/direct-watch/device-texts'
import {
  type DirectWatchUpdateRow,
  type DirectWatchUserDiagnostics,
  getDirectWatchUserDiagnostics,
} from '../../lib/direct-watch/diagnostics'
import {
  formatDirectWatchServiceStatusLabel,
  getDirectWatchServiceStatusKind,
  isDirectWatchLinked,
} from '../../lib/direct-watch/status'
import { html, type Markup } from '../../lib/markup'
import { getActiveAthleteId } from '../../lib/selection'
import { SHOW_DIRECT_WATCH_DIAGNOSTICS } from '../../settings'
import { loadDirectWatchConfig } from '../../storage/direct-watch-config'
import type { DirectWatchConfig, WatchSourceResolution } from '../../types/device-health'
import type { AppState } from '../common/state'
import {
  formatWatchSourceResolutionDetail,
  formatWatchSourceResolutionLabel,
  stripWatchSourcePrefix,
} from '../common/watch-source-texts'
import { renderDeviceHealthSyncActionButton } from '../device-health/sync-button.view'
import { renderHealthSyncObservabilityPanel } from '../device-health/sync-report.view'
import { renderDirectWatchDiagnostics } from './diagnostics/panel.view'
import { renderFacts } from './facts.view'
import { renderWatchSetup } from './watch-setup.view'

/**
 * Loads the config once and derives the diagnostics from it once, then hands both to the sections,
 * so that they can't contradict each other within one rendering.
 */
export function renderWatchSyncPanel(state: AppState, date: string): Markup | null {
  // Comes before the config is loaded: where the runtime for a direct connection is missing, there
  // is no panel at all.
  if (!isDirectWatchRuntime()) return null
  const config = loadDirectWatchConfig()
  const { serviceStatus, syncCoordinatorStatus } = state.directWatchDiagnostic
  const diagnostics = getDirectWatchUserDiagnostics(config, serviceStatus, syncCoordinatorStatus)
  const isLinked = isDirectWatchLinked(config)
  // Without a linked watch, the status section offers its own primary button for linking. The sync
  // button then steps back to the secondary style, so that only one of these two stands out.
  const syncClass = isLinked ? 'primary-action' : 'secondary-action'
  return html`<div class="stack watch-link">
    ${renderStatus(state, config, diagnostics, date)}
    ${renderUpdates(diagnostics)}
    ${renderDeviceHealthSyncActionButton(state, date, 'Синхронизировать сейчас', syncClass)}
    ${renderWatchSetup(state, config, date)}
    ${SHOW_DIRECT_WATCH_DIAGNOSTICS && renderDirectWatchDiagnostics(state, date)}
  </div>`
}

/**
 * Renders the head of the panel with the state of the watch, then the sync times, the source of
 * the data and the sync report. Which of them are visible depends on two separate questions:
 * whether a watch is linked, and whether Health Connect is the preferred source.
 */
function renderStatus(
  state: AppState,
  config: DirectWatchConfig,
  diagnostics: DirectWatchUserDiagnostics,
  date: string,
): Markup {
  const { directWatchDiagnostic, watchSourceResolution: resolution } = state
  const { connectionLabel, headline, lastActivityLabel, lastSyncLabel, lastWeatherLabel, userError } =
    diagnostics
  // An error for the user overrides the status of the service, which could otherwise colour the
  // head as if all were well.
  const kind = userError
    ? 'error'
    : getDirectWatchServiceStatusKind(config, directWatchDiagnostic.serviceStatus)
  // Must follow the same condition as `kind`, so that the text of the chip fits its colour.
  const label = userError
    ? connectionLabel
    : formatDirectWatchServiceStatusLabel(config, directWatchDiagnostic.serviceStatus)
  // The summary belongs to the active athlete and the chosen date. It can be missing, and then the
  // times from the diagnostics are used below even without a linked watch.
  const summary = getDeviceHealthSummaryForDate(state, getActiveAthleteId(state), date)
  const isLinked = isDirectWatchLinked(config)
  const isHealthConnect = prefersHealthConnect(resolution)
  // With Health Connect as the source, its name takes the place of the status chip, but the head
  // keeps the class with the status of the watch. The button for linking depends only on the
  // missing link, so it can appear next to either chip.
  return html`<section class="card">
    <header class="watch-sync-head card-head is-${kind}">
      <span class="kicker visually-hidden">Статус часов</span>
      <h3>${formatWatchSyncPanelSourceTitle(resolution, nameWatch(config))}</h3>
      ${isHealthConnect ? html`<span class="chip">Health Connect</span>` : html`<span class="chip is-${kind}">${label}</span>`}
      <p>${headline}</p>
      ${!isLinked && html`<button class="primary-action" type="button" data-direct-watch-link>Подключить часы</button>`}
    </header>
    ${
      // Shows only the sync time if no watch is linked, because the data then comes from another app.
      summary && !isLinked
        ? renderFacts([['Последняя синхронизация', formatDateTime(summary.syncedAt)]])
        : // Only for screen readers, because the list of updates shows the same times.
          html`<div class="visually-hidden">${renderFacts([
            ['Последняя синхронизация', lastSyncLabel],
            ['Погода отправлена', lastWeatherLabel],
            ['Данные получены', lastActivityLabel],
          ])}</div>`
    }
    ${renderSource(resolution)}
    ${renderHealthSyncObservabilityPanel(state, summary, date)}
  </section>`
}

/**
 * Renders the source of the health data with its explanation. Hides the name of Health Connect, because the
 * title of the panel contains it.
 */
function renderSource(resolution: WatchSourceResolution | null): Markup {
  // Both texts are made for a null resolution too, since the source may not be determined yet. For
  // Health Connect the detail is visible at once; for other sources only the label is, and the
  // detail has to be opened.
  const label = formatWatchSourceResolutionLabel(resolution)
  const detail = formatWatchSourceResolutionDetail(resolution)
  if (prefersHealthConnect(resolution)) {
    return html`<p class="muted"><span class="visually-hidden">${label}</span> ${detail}</p>`
  }
  return html`<details class="explanation" data-keep="watch-source">
    <summary><span class="muted">${label}</span></summary>
    <p class="muted">${detail}</p>
  </details>`
}

/**
 * Lists when each kind of data was last updated. Only screen readers get the list before the first update,
 * because the status above already says what is missing.
 */
function renderUpdates({ connectionLabel, updates }: DirectWatchUserDiagnostics): Markup {
  // The last row is left out of the check, so the tones "muted", "muted", "ok" still hide the
  // list. A row added at the end of `updates` would change which one is ignored. With one row or
  // none, `every` returns true and the list is hidden as well.
  const isUnused = updates.slice(0, -1).every(({ tone }) => tone === 'muted')
  return html`<section class="card ${isUnused && 'visually-hidden'}">
    <header class="card-head">
      <span class="kicker visually-hidden">Фоновая синхронизация</span>
      <h3>Что обновилось</h3>
      <span class="visually-hidden">${connectionLabel}</span>
    </header>
    <ul class="rows watch-updates">${updates.map(renderUpdate)}</ul>
  </section>`
}

/**
 * If a row is fine and has a `meta` text, that text is enough on the screen, and the value is left
 * to screen readers. In other cases the value stays visible, because it may be the only
 * explanation.
 */
function renderUpdate({ label, meta, tone, value }: DirectWatchUpdateRow): Markup {
  return html`<li class="row is-${tone}">
    <strong>${label}</strong> ${meta && html`<span>${meta}</span>`}
    <small class="${tone === 'ok' && meta && 'visually-hidden'}">${value}</small>
  </li>`
}

/**
 * Falls back from the stored name to the formatted id, and then to a text that says no watch is
 * chosen. A linked watch without a name can therefore still be told apart by its id.
 */
function nameWatch({ deviceId, deviceName }: DirectWatchConfig): string {
  return deviceName ?? (deviceId ? formatDirectWatchDeviceId(deviceId) : 'часы не выбраны')
}

/**
 * Returns the title of the panel: the name of the watch (`fallback`), or the app whose data is read through
 * Health Connect instead.
 */
export function formatWatchSyncPanelSourceTitle(
  resolution: WatchSourceResolution | null,
  fallback: string,
): string {
  // The check also narrows the type, so `displayLabel` can be read without another test for null.
  return prefersHealthConnect(resolution) ? stripWatchSourcePrefix(resolution.displayLabel) : fallback
}

/**
 * The one place that decides whether Health Connect is preferred; title, chip and source text all
 * ask it. A null resolution gives false, which leads to the name of the watch as the title.
 */
function prefersHealthConnect(resolution: WatchSourceResolution | null): resolution is WatchSourceResolution {
  return resolution?.preferredProvider === 'health-connect'
}
