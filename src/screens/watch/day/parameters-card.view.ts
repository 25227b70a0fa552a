/** Today at a glance: the link to the watch, three rings, and a tile for every metric. */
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
import { lockWhileReading } from '../../common/busy-controls'
import type { AppState } from '../../common/state'
import { describeWatchConnection, type WatchConnection } from './connection'
import { formatWatchMetricDayDetail } from './metric-detail.view'
import { renderWatchMetricPreview } from './metric-preview.view'

type Summary = DeviceHealthDailySummary | null
/** Several sources may tell of a day: each figure comes from the best one that has it. */
type FindSummary = (metric: WatchDetailMetric) => Summary

const RESTING = 'покой'
/** A resting pulse that fills the ring. */
const FULL_PULSE = 150
/** Less than this would pass for an empty ring. */
const LEAST_SHARE = 8

export function renderWatchParametersCard(
  summary: Summary,
  samples: readonly DeviceHealthSample[],
  state: AppState,
  date: string,
  /** Said in place of "there is none" until the server has been asked. */
  unread: string | null,
): Markup {
  const { user } = state.session
  const ofDay = getDeviceHealthSummariesForDates(state, user?.athleteId ?? null, [date])
  const find: FindSummary = metric => findWatchMetricSummary(ofDay, metric, date)
  const connection = describeWatchConnection(summary, state, unread)
  return html`<header class="screen-head">
      <h2>Часы</h2>
      <p>${formatDate(date)}</p>
      <p class="${connection.isSourceRepeated && 'for-readers'}">${connection.source}</p>
    </header>
    <section class="card watch-today">
      ${renderRings(find)}
      <dl class="for-readers">${listHeadlines(find).map(
        ([label, value, detail]) => html`<div><dt>${label}</dt> <dd>${value} ${detail}</dd></div>`,
      )}</dl>
      ${renderConnection(connection, user?.role === 'athlete' && renderSyncButton(state, date))}
    </section>
    <div class="watch-tiles">${TILES.filter(tile => isTileShown(tile, find)).map(tile =>
      renderTile(tile, find(tile.kind), samples, unread),
    )}</div>`
}

function renderConnection(
  { device, isDeviceUnknown, kind, status, updated }: WatchConnection,
  syncButton: Markup | false,
): Markup {
  return html`<div class="watch-source is-${kind}">
    <p><strong>${status}</strong> ${device !== status && html`<small class="${isDeviceUnknown && 'for-readers'}">${device}</small>`} <small>${updated}</small></p>
    ${syncButton}
  </div>`
}

function renderSyncButton(state: AppState, date: string): Markup {
  return html`<button class="secondary-action" type="button" data-device-health-sync data-device-health-date="${date}" ${lockWhileReading(state)}>${state.isReadingDevice ? 'Обновление' : 'Обновить'}</button>`
}

/** Lists the figures beside the rings. Only screen readers get them: the tiles below show the same figures. */
function listHeadlines(find: FindSummary): [label: string, value: string, detail: string][] {
  return [
    ['Пульс', formatDeviceHealthRestingHrValue(find('pulse')), RESTING],
    ['SpO2', formatDeviceHealthOxygenValue(find('oxygen')), 'сатурация'],
    ['Шаги', formatWatchStepsValue(find('steps')), 'сегодня'],
  ]
}

function renderTile(
  { formatValue, icon, kind, label, unit }: Tile,
  summary: Summary,
  samples: readonly DeviceHealthSample[],
  unread: string | null,
): Markup {
  const value = formatValue(summary)
  const isMissing = value === '-'
  const detail = isMissing && unread ? unread.toLowerCase() : formatWatchMetricDayDetail(kind, summary)
  return html`<button class="tile is-${kind} ${isMissing && 'is-missing'}" type="button" data-keep="watch ${kind}" data-watch-detail="${kind}">
    <span class="icon" aria-hidden="true">${icon}</span> <span>${label}</span>
    <span class="figure"><strong>${value}</strong> ${unit && !isMissing && html`<span class="unit">${unit}</span>`}</span>
    <small>${detail}</small>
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
  { kind: 'pulse', icon: '♥', label: 'Пульс', formatValue: formatDeviceHealthRestingHrValue, unit: RESTING },
  { kind: 'sleep', icon: '◔', label: 'Сон', formatValue: formatWatchSleepGridValue },
  { kind: 'oxygen', icon: 'O₂', label: 'SpO₂', formatValue: formatDeviceHealthOxygenValue },
  { kind: 'steps', icon: '↥', label: 'Шаги', formatValue: formatWatchStepsValue },
  { kind: 'stress', icon: '−', label: 'Стресс', formatValue: formatStress },
]

function formatStress(summary: Summary): string {
  return formatWatchOptionalNumber(getWatchMetricNumericValue(summary, 'stress'))
}

/** Not every watch measures stress. */
function isTileShown({ kind }: Tile, find: FindSummary): boolean {
  return kind !== 'stress' || getWatchMetricNumericValue(find(kind), kind) !== null
}

/** The icons of the tiles, filled, on a grid of 24 by 24. */
const RING_ICONS = {
  pulse: 'M12 19.5s-7.5-4.3-7.5-9.6A4.1 4.1 0 0 1 12 7.6a4.1 4.1 0 0 1 7.5 2.3c0 5.3-7.5 9.6-7.5 9.6z',
  sleep: 'M19.5 14.2A7.9 7.9 0 0 1 9.8 4.5a7.9 7.9 0 1 0 9.7 9.7z',
  oxygen: 'M12 4c3.6 4 5.7 7 5.7 9.8a5.7 5.7 0 0 1-11.4 0C6.3 11 8.4 8 12 4z',
}

/** Renders three rings from the outside in, each with its icon at the start. A missing value leaves its ring empty. */
function renderRings(find: FindSummary): Markup {
  const pulse = getDeviceRestingHeartRateValue(find('pulse')) ?? 0
  const { averagePercent, latestPercent } = find('oxygen')?.oxygenSaturation ?? {}
  const rings: [series: keyof typeof RING_ICONS, radius: number, share: number][] = [
    ['pulse', 52, (pulse / FULL_PULSE) * 100],
    ['sleep', 37, getWatchSleepProgress(find('sleep'))],
    ['oxygen', 22, latestPercent ?? averagePercent ?? 0],
  ]
  return html`<svg class="watch-rings" viewBox="0 0 120 120" role="img" aria-label="Пульс, сон и SpO₂ за сегодня">${rings.map(
    ([series, radius, share]) => {
      const shown = Math.max(LEAST_SHARE, Math.min(100, Math.round(share)))
      return html`<g class="is-${series}">
        <circle cx="60" cy="60" r="${radius}"/>
        ${share > 0 && html`<circle class="is-value" cx="60" cy="60" r="${radius}" pathLength="100" stroke-dasharray="${shown} 100"/>`}
        <path d="${RING_ICONS[series]}" transform="translate(60 ${60 - radius}) scale(0.55) translate(-12 -12)"/>
      </g>`
    },
  )}</svg>`
}
