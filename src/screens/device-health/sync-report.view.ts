/*
 * Turns the app state and one day's summary into a collapsible panel about the health sync. The
 * panel first builds a report from the summary, the day's workouts and the user's own queued
 * writes, then passes its metrics and events to small row renderers. The block about sync attempts
 * is the exception: it reads the stored reliability record, so it does not depend on the chosen
 * date. One locale is read at the start and handed down, which keeps all the texts in the same
 * language. Nothing here changes the state.
 */
import { isAppleHealthRuntime } from '../../integrations/apple-health'
import { isDirectWatchRuntime } from '../../integrations/direct-watch/plugin'
import { getHealthSyncReliabilityCopy } from '../../integrations/health-sync-reliability'
import { type CopyLanguage, readinessLocale } from '../../lib/copy-language'
import { getDeviceWorkoutsForDate } from '../../lib/device-health/day/device-health-day'
import { buildHealthSyncObservabilityReport } from '../../lib/device-health/sync-report/sync-report'
import {
  formatAppleHealthDiagnosticEvidence,
  formatHealthSyncAttemptCount,
  formatHealthSyncObservabilityCount,
  formatHealthSyncObservabilityTimestamp,
} from '../../lib/device-health/sync-report/sync-report-evidence'
import {
  getHealthSyncEventLabel,
  getHealthSyncMetricCopy,
  getHealthSyncObservabilityCopy,
  getHealthSyncProviderLabel,
  getHealthSyncSourceLabel,
  isBridgedSource,
} from '../../lib/device-health/sync-report/sync-report-texts'
import { html, type Markup } from '../../lib/markup'
import { getActiveAthleteId } from '../../lib/selection'
import { getQueueItemsForOwner } from '../../sync/queue-owner'
import type { DeviceHealthDailySummary, HealthSyncProvider } from '../../types/device-health'
import type {
  HealthSyncMetricObservation,
  HealthSyncMetricStatus,
  HealthSyncObservabilityEvent,
  HealthSyncObservabilityReport,
} from '../../types/health-sync-report'
import type { AppState } from '../common/state'

/**
 * Shows which health data of the day has arrived, why the rest is missing, and what the athlete can do about
 * it.
 */
export function renderHealthSyncObservabilityPanel(
  state: AppState,
  summary: DeviceHealthDailySummary | null,
  date: string,
): Markup {
  const locale = readinessLocale()
  const copy = getHealthSyncObservabilityCopy(locale)
  const report = buildReport(state, summary, date)
  const { latestSuccessfulSyncAt, metrics, overallStatus, provider, readyCount, totalCount } = report
  // Picks the first metric that has the overall status, and only its advice is shown below the
  // list. With an overall status of 'stale' and metrics ready, stale, stale, the second one
  // supplies the text. If none matches, the paragraph is left out.
  const decisiveMetric = metrics.find(({ status }) => status === overallStatus)
  const providerLabel = getHealthSyncProviderLabel(provider, locale)
  const isAppleHealth = provider === 'apple_health'
  // The received count is visually hidden in the rows because the heading already shows it. The
  // advice is hidden in the same way when the overall status is 'ready', but both stay in the
  // markup for screen readers.
  return html`<details
    class="health-sync-report ${isAppleHealth && 'apple-health-sync-diagnostics'}"
    data-keep="health-sync-report"
    data-health-sync-observability
    data-health-sync-provider="${provider}"
    data-health-sync-status="${overallStatus}"
    ${isAppleHealth && html`data-apple-health-diagnostics`}
  >
    <summary>
      <span>${copy.heading} <small>${providerLabel} · ${formatHealthSyncObservabilityCount(readyCount, totalCount, locale)}</small></span>
    </summary>
    <div class="stack">
      ${renderReliability(state, locale)}
      <dl class="rows">
        <div class="row visually-hidden"><dt>${copy.received}</dt> <dd>${readyCount} / ${totalCount}</dd></div>
        <div class="row">
          <dt>${copy.latestSuccessfulSync}</dt>
          <dd>${formatHealthSyncObservabilityTimestamp(latestSuccessfulSyncAt, locale)}</dd>
        </div>
        <div class="row"><dt>${copy.queued}</dt> <dd>${report.queuedCount}</dd></div>
      </dl>
      <div data-apple-health-diagnostic-list data-health-sync-metric-list>
        <ul class="rows">${metrics.map(metric => renderMetric(metric, report, locale))}</ul>
        ${decisiveMetric && html`<p class="note ${overallStatus === 'ready' && 'visually-hidden'}">${getHealthSyncMetricCopy(decisiveMetric, locale).action}</p>`}
      </div>
      ${renderHealthSyncObservabilityEvents(report.events, provider, locale)}
      <p class="muted">${copy.privacyNote}</p>
    </div>
  </details>`
}

/**
 * Narrows the queue to the signed-in user before the report sees it, so that writes left by
 * another account on the same phone are not counted. Without a user, the owner is passed as null.
 */
function buildReport(
  state: AppState,
  summary: DeviceHealthDailySummary | null,
  date: string,
): HealthSyncObservabilityReport {
  const { user } = state.session
  // The athlete named in the summary takes precedence for the workouts, so both records belong to
  // the same person. The active athlete is used only when the day has no summary.
  return buildHealthSyncObservabilityReport({
    consentStatus: state.healthDataConsent.status,
    provider: getExpectedProvider(state),
    queue: getQueueItemsForOwner(state.queue, user?.id ?? null, user?.role ?? null),
    summary,
    workouts: getDeviceWorkoutsForDate(state, summary?.athleteId ?? getActiveAthleteId(state), date),
  })
}

/** Returns the provider from which this phone will get data. The report shows it for days without data. */
function getExpectedProvider({ watchSourceResolution }: AppState): HealthSyncProvider {
  // This check must stay first: on Apple Health the watch preference below has no influence.
  if (isAppleHealthRuntime()) return 'apple_health'
  // A missing resolution gives false here, so a phone that can read the watch directly then
  // reports 'direct_watch'. The preference is spelled 'health-connect' with a hyphen, while the
  // returned provider has an underscore.
  const prefersStore = watchSourceResolution?.preferredProvider === 'health-connect'
  return isDirectWatchRuntime() && !prefersStore ? 'direct_watch' : 'health_connect'
}

/**
 * Shows the attempts recorded for the user. The queue count here is the one stored in that record,
 * so it can differ from the count in the panel's own rows, which comes from the report built for
 * this render.
 */
function renderReliability({ healthSyncReliability }: AppState, locale: CopyLanguage): Markup {
  const { lastSuccessAt, nextAutomaticAttemptAt, queuedActionCount, status } = healthSyncReliability
  const copy = getHealthSyncReliabilityCopy(healthSyncReliability, locale)
  // `as const` keeps each entry a pair of label and value instead of widening it to an array of
  // mixed types. Either timestamp may be null, and the formatter supplies the text for that case.
  const rows = [
    [copy.lastSuccessLabel, formatHealthSyncObservabilityTimestamp(lastSuccessAt, locale)],
    [copy.nextAttemptLabel, formatHealthSyncObservabilityTimestamp(nextAutomaticAttemptAt, locale)],
    [copy.queuedLabel, queuedActionCount],
  ] as const
  return html`<section
    class="note is-${status}"
    aria-label="${copy.heading}"
    data-health-sync-reliability
    data-health-sync-reliability-status="${status}"
  >
    <div class="health-sync-reliability-head"><strong>${copy.heading}</strong> <span>${copy.statusLabel}</span></div>
    <p>${copy.statusDetail}</p>
    <dl>${rows.map(([label, value]) => html`<div><dt>${label}</dt> <dd>${value}</dd></div>`)}</dl>
    <small>${copy.automaticLabel}</small>
  </section>`
}

/**
 * Builds one list row. The provider comes from the report and not from the metric, because the
 * source label and the Apple attributes depend on the panel as a whole.
 */
function renderMetric(
  observation: HealthSyncMetricObservation,
  { provider }: HealthSyncObservabilityReport,
  locale: CopyLanguage,
): Markup {
  const { metric, sourceKind, status } = observation
  const { metricLabel, reasonLabel, statusLabel } = getHealthSyncMetricCopy(observation, locale)
  // Despite its name, this formatter supplies the evidence text for every provider, so a change to
  // it also affects Health Connect and direct watch rows.
  const evidence = formatAppleHealthDiagnosticEvidence(observation, locale)
  const source = getHealthSyncSourceLabel(sourceKind, provider, locale)
  // Shows the source only to screen readers if it repeats the provider in the title of the panel. A bridge
  // app is always visible.
  const isSourceRepeated = status === 'ready' && !isBridgedSource(sourceKind, provider)
  // Repeats the metric and status under Apple-specific names. They are added beside the general
  // attributes, and only when the provider is 'apple_health'.
  const appleAttributes = html`data-apple-health-metric="${metric}" data-apple-health-status="${status}"`
  return html`<li
    class="row is-${TONE_BY_STATUS[status]}"
    data-health-sync-metric="${metric}"
    data-health-sync-metric-status="${status}"
    ${provider === 'apple_health' && appleAttributes}
  >
    <strong>${metricLabel}</strong> <b>${statusLabel}</b>
    <small class="${isSourceRepeated && 'visually-hidden'}">${source}</small>
    <small>${reasonLabel} · ${evidence}</small>
  </li>`
}

/**
 * Maps the six statuses to three row tones, which become classes such as `is-warning`. The Record
 * type requires an entry for each status, so a new status does not compile until it has a tone
 * here.
 */
const TONE_BY_STATUS: Record<HealthSyncMetricStatus, 'error' | 'warning' | 'ready'> = {
  permission_required: 'error',
  partial_failure: 'error',
  pending_source: 'warning',
  stale: 'warning',
  no_data: 'warning',
  ready: 'ready',
}

export function renderHealthSyncObservabilityEvents(
  events: readonly HealthSyncObservabilityEvent[],
  provider: HealthSyncProvider,
  locale: CopyLanguage,
): Markup {
  const copy = getHealthSyncObservabilityCopy(locale)
  // An event without its own provider takes the one of the panel. The spread makes a copy for
  // this, so the events of the report stay unchanged. An empty list gives a sentence instead of an
  // empty `ul`.
  return html`<details data-keep="health-sync-events">
    <summary><span>${copy.eventHeading}</span></summary>
    ${
      events.length === 0
        ? html`<p>${copy.noEvents}</p>`
        : html`<ul class="rows">${events.map(event => renderEvent({ ...event, provider: event.provider ?? provider }, locale))}</ul>`
    }
  </details>`
}

function renderEvent(event: HealthSyncObservabilityEvent, locale: CopyLanguage): Markup {
  const { at, attemptCount, outcome, provider } = event
  // The attempt count is added only above zero: with 0 the line reads provider · time, and with 2
  // a third part follows. Spreading an empty array avoids a trailing separator.
  const details = [
    getHealthSyncProviderLabel(provider, locale),
    formatHealthSyncObservabilityTimestamp(at, locale),
    ...(attemptCount > 0 ? [formatHealthSyncAttemptCount(attemptCount, locale)] : []),
  ]
  return html`<li class="row" data-health-sync-event="${outcome}">
    <strong>${getHealthSyncEventLabel(event, locale)}</strong>
    <small>${details.join(' · ')}</small>
  </li>`
}
