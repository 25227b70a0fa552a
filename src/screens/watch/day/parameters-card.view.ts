/** The overview of today's data: three rings, a row for each metric, and the state of the connection. */
import { formatDate } from '../../../lib/dates'
import {
  formatDeviceHealthOxygenValue,
  formatDeviceHealthRestingHrValue,
  formatWatchSleepGridValue,
  getDeviceRestingHeartRateValue,
} from '../../../lib/device-health/day/device-health-texts'
import {
  formatWatchOptionalNumber,
  formatWatchStepsValue,
  getWatchSleepProgress,
} from '../../../lib/device-health/day/watch-day-texts'
import {
  findWatchMetricSummary,
  getDeviceHealthSummariesForDates,
  getWatchMetricNumericValue,
  type WatchDetailMetric,
} from '../../../lib/device-health/day/watch-metrics'
import { html, type Markup } from '../../../lib/markup'
import type { DeviceHealthDailySummary, DeviceHealthSample } from '../../../types/device-health'
import { disableDuringDeviceRead } from '../../common/busy-controls'
import type { AppState } from '../../common/state'
import { describeWatchConnection, type WatchConnection } from './connection'
import { formatWatchMetricDayDetail } from './metric-detail.view'
import { renderWatchMetricPreview } from './metric-preview.view'

type Summary = DeviceHealthDailySummary | null
/**
 * Returns the summary with the best data for a metric, because several sources can have data of the same day.
 */
type FindSummary = (metric: WatchDetailMetric) => Summary

const RESTING_LABEL = 'покой'
/** The resting heart rate at which the ring is full. */
const FULL_RING_BPM = 150
/** The minimum length of a ring that has a value. A shorter ring would look empty. */
const MIN_RING_PERCENT = 8

export function renderWatchParametersCard(
  summary: Summary,
  samples: readonly DeviceHealthSample[],
  state: AppState,
  date: string,
  /** Shown instead of "no data" until the day is loaded from the server. */
  notLoadedMessage: string | null,
): Markup {
  const { user } = state.session
  const summariesOfDay = getDeviceHealthSummariesForDates(state, user?.athleteId ?? null, [date])
  const findSummary: FindSummary = metric => findWatchMetricSummary(summariesOfDay, metric, date)
  const connection = describeWatchConnection(summary, state, notLoadedMessage)
  return html`<header class="screen-head">
      <h2>Часы</h2>
      <p>${formatDate(date)}</p>
      <p class="${connection.isSourceRedundant && 'visually-hidden'}">${connection.source}</p>
    </header>
    <section class="card watch-today">
      ${renderRings(findSummary)}
      <dl class="visually-hidden">${listMainValues(findSummary).map(
        ([label, value, detail]) => html`<div><dt>${label}</dt> <dd>${value} ${detail}</dd></div>`,
      )}</dl>
      <div class="rows watch-tiles">${TILES.filter(tile => isTileShown(tile, findSummary)).map(tile =>
        renderTile(tile, findSummary(tile.kind), samples, notLoadedMessage),
      )}</div>
      ${renderConnection(connection, user?.role === 'athlete' && renderSyncButton(state, date))}
    </section>`
}

function renderConnection(
  { device, isDeviceUnknown, kind, status, updated }: WatchConnection,
  syncButton: Markup | false,
): Markup {
  return html`<div class="watch-source is-${kind}">
    <p><strong>${status}</strong> ${device !== status && html`<small class="${isDeviceUnknown && 'visually-hidden'}">${device}</small>`} <small>${updated}</small></p>
    ${syncButton}
  </div>`
}

function renderSyncButton(state: AppState, date: string): Markup {
  return html`<button class="secondary-action" type="button" data-device-health-sync data-device-health-date="${date}" ${disableDuringDeviceRead(state)}>${state.isReadingDevice ? 'Обновление' : 'Обновить'}</button>`
}

/** Returns the main values for screen readers. Other users see them in the rows. */
function listMainValues(find: FindSummary): [label: string, value: string, detail: string][] {
  return [
    ['Пульс', formatDeviceHealthRestingHrValue(find('pulse')), RESTING_LABEL],
    ['SpO2', formatDeviceHealthOxygenValue(find('oxygen')), 'сатурация'],
    ['Шаги', formatWatchStepsValue(find('steps')), 'сегодня'],
  ]
}

/**
 * Renders the row of a metric, which opens its details. The text below the value is visible only if the value
 * is missing or an estimate ("≈"). Otherwise it only contains what the details show.
 */
function renderTile(
  { formatValue, icon, kind, label, unit }: Tile,
  summary: Summary,
  samples: readonly DeviceHealthSample[],
  notLoadedMessage: string | null,
): Markup {
  const value = formatValue(summary)
  const isMissing = value === '-'
  const detail =
    isMissing && notLoadedMessage ? notLoadedMessage.toLowerCase() : formatWatchMetricDayDetail(kind, summary)
  const isMeasured = !isMissing && !value.startsWith('≈')
  return html`<button class="is-${kind} ${isMissing && 'is-missing'}" type="button" data-keep="watch ${kind}" data-watch-detail="${kind}">
    <span class="icon" aria-hidden="true">${icon}</span> <span>${label}</span>
    <span class="figure ${isMissing && 'visually-hidden'}"><strong>${value}</strong> ${unit && !isMissing && html`<span class="unit">${unit}</span>`}</span>
    <small class="${isMeasured && 'visually-hidden'}">${detail}</small>
    ${renderWatchMetricPreview(kind, summary, samples)}
  </button>`
}

interface Tile {
  kind: WatchDetailMetric
  icon: string
  label: string
  formatValue: (summary: Summary) => string
  unit?: string
}

const TILES: readonly Tile[] = [
  {
    kind: 'pulse',
    icon: '♥',
    label: 'Пульс',
    formatValue: formatDeviceHealthRestingHrValue,
    unit: RESTING_LABEL,
  },
  { kind: 'sleep', icon: '◔', label: 'Сон', formatValue: formatWatchSleepGridValue },
  { kind: 'oxygen', icon: 'O₂', label: 'SpO₂', formatValue: formatDeviceHealthOxygenValue },
  { kind: 'steps', icon: '↥', label: 'Шаги', formatValue: formatWatchStepsValue },
  { kind: 'stress', icon: '−', label: 'Стресс', formatValue: formatStress },
]

function formatStress(summary: Summary): string {
  return formatWatchOptionalNumber(getWatchMetricNumericValue(summary, 'stress'))
}

/** Returns false for the stress tile if there is no value, because not every watch measures stress. */
function isTileShown({ kind }: Tile, find: FindSummary): boolean {
  return kind !== 'stress' || getWatchMetricNumericValue(find(kind), kind) !== null
}

/** SVG paths of the icons in the rings, in a box of 24 by 24. */
const RING_ICONS = {
  pulse: 'M12 19.5s-7.5-4.3-7.5-9.6A4.1 4.1 0 0 1 12 7.6a4.1 4.1 0 0 1 7.5 2.3c0 5.3-7.5 9.6-7.5 9.6z',
  sleep: 'M19.5 14.2A7.9 7.9 0 0 1 9.8 4.5a7.9 7.9 0 1 0 9.7 9.7z',
  oxygen: 'M12 4c3.6 4 5.7 7 5.7 9.8a5.7 5.7 0 0 1-11.4 0C6.3 11 8.4 8 12 4z',
}

/**
 * Renders a ring each for heart rate, sleep and oxygen, with an icon at its start. The ring of a missing
 * value is empty.
 */
function renderRings(find: FindSummary): Markup {
  const pulse = getDeviceRestingHeartRateValue(find('pulse')) ?? 0
  const { averagePercent, latestPercent } = find('oxygen')?.oxygenSaturation ?? {}
  const rings: [series: keyof typeof RING_ICONS, radius: number, share: number][] = [
    ['pulse', 52, (pulse / FULL_RING_BPM) * 100],
    ['sleep', 37, getWatchSleepProgress(find('sleep'))],
    ['oxygen', 22, latestPercent ?? averagePercent ?? 0],
  ]
  return html`<svg class="watch-rings" viewBox="0 0 120 120" role="img" aria-label="Пульс, сон и SpO₂ за сегодня">${rings.map(
    ([series, radius, share]) => {
      const shown = Math.max(MIN_RING_PERCENT, Math.min(100, Math.round(share)))
      return html`<g class="is-${series}">
        <circle cx="60" cy="60" r="${radius}"/>
        ${share > 0 && html`<circle class="is-value" cx="60" cy="60" r="${radius}" pathLength="100" stroke-dasharray="${shown} 100"/>`}
        <path d="${RING_ICONS[series]}" transform="translate(60 ${60 - radius}) scale(0.55) translate(-12 -12)"/>
      </g>`
    },
  )}</svg>`
}
