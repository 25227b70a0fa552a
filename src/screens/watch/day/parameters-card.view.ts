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
import { describeWatchConnection } from './connection'
import { formatWatchMetricDayDetail } from './metric-detail.view'
import { renderWatchMetricPreview } from './metric-preview.view'

type Summary = DeviceHealthDailySummary | null
/** Several sources may tell of a day: each figure comes from the best one that has it. */
type FindSummary = (metric: WatchDetailMetric) => Summary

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
  const { device, kind, source, status, updated } = describeWatchConnection(summary, state, unread)
  return html`<section class="card">
      <header class="watch-head">
        <h2>Часы</h2>
        <span class="chip">${formatDate(date)}</span>
        <p>${source}</p>
      </header>
      <div class="watch-today">
        ${renderRings(find)}
        <dl>${listHeadlines(find).map(
          ([metric, label, value, detail]) =>
            html`<div class="is-${metric}"><dt>${label}</dt> <dd><span class="figure">${value}</span> <small>${detail}</small></dd></div>`,
        )}</dl>
      </div>
      <div class="watch-source is-${kind}">
        <p><strong>${status}</strong> ${device !== status && html`<small>${device}</small>`} <small>${updated}</small></p>
        ${user?.role === 'athlete' && renderSyncButton(state, date)}
      </div>
    </section>
    <div class="watch-tiles">${TILES.filter(tile => isTileShown(tile, find)).map(
      ({ formatValue, icon, kind, label }) => {
        const value = formatValue(find(kind))
        const detail =
          value === '-' && unread ? unread.toLowerCase() : formatWatchMetricDayDetail(kind, find(kind))
        return html`<button class="tile is-${kind} ${value === '-' && 'has-no-figure'}" type="button" data-keep="watch ${kind}" data-watch-detail="${kind}"><span class="icon" aria-hidden="true">${icon}</span> <span>${label}</span> <strong>${value}</strong> <small>${detail}</small>
        ${renderWatchMetricPreview(kind, find(kind), samples)}
      </button>`
      },
    )}</div>`
}

function renderSyncButton(state: AppState, date: string): Markup {
  return html`<button class="secondary-action" type="button" data-device-health-sync data-device-health-date="${date}" ${lockWhileReading(state)}>${state.isReadingDevice ? 'Обновление' : 'Обновить'}</button>`
}

function listHeadlines(
  find: FindSummary,
): [metric: WatchDetailMetric, label: string, value: string, detail: string][] {
  return [
    ['pulse', 'Пульс', formatDeviceHealthRestingHrValue(find('pulse')), 'покой'],
    ['oxygen', 'SpO2', formatDeviceHealthOxygenValue(find('oxygen')), 'сатурация'],
    ['steps', 'Шаги', formatWatchStepsValue(find('steps')), 'сегодня'],
  ]
}

interface Tile {
  kind: WatchDetailMetric
  icon: string
  label: string
  formatValue: (summary: Summary) => string
}

const TILES: readonly Tile[] = [
  { kind: 'pulse', icon: '♥', label: 'Пульс', formatValue: formatDeviceHealthRestingHrValue },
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

/** From the outside in. What was not measured leaves its ring empty. */
function renderRings(find: FindSummary): Markup {
  const pulse = getDeviceRestingHeartRateValue(find('pulse')) ?? 0
  const { averagePercent, latestPercent } = find('oxygen')?.oxygenSaturation ?? {}
  const rings: [series: string, radius: number, share: number][] = [
    ['pulse', 52, (pulse / FULL_PULSE) * 100],
    ['sleep', 40, getWatchSleepProgress(find('sleep'))],
    ['oxygen', 28, latestPercent ?? averagePercent ?? 0],
  ]
  return html`<svg class="watch-rings" viewBox="0 0 120 120" role="img" aria-label="Пульс, сон и SpO₂ за сегодня">${rings.map(
    ([series, radius, share]) => {
      const shown = Math.max(LEAST_SHARE, Math.min(100, Math.round(share)))
      return html`<circle class="is-${series}" cx="60" cy="60" r="${radius}"/>${share > 0 && html`<circle class="is-${series} is-value" cx="60" cy="60" r="${radius}" pathLength="100" stroke-dasharray="${shown} 100"/>`}`
    },
  )}</svg>`
}
