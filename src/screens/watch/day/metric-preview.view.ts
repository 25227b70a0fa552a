import { html, type Markup } from '../../../lib/markup'
import type { DeviceHealthDailySummary, DeviceHealthSample } from '../../../types/device-health'
import { buildWatchHeartRateSparkline } from './heart-rate-sparkline'

type Summary = DeviceHealthDailySummary | null

const MAX_BAR_HEIGHT = 58
const MIN_BAR_HEIGHT = 22
/** Bar heights for a night without data. */
const PLACEHOLDER_SLEEP_BARS = [35, 52, 28, 44]
/** Bar heights for the steps. They are always the same, because there are no step counts by the hour. */
const PLACEHOLDER_STEP_BARS = [36, 58, 42]

const EMPTY = html`<span class="tile-preview" aria-hidden="true"></span>`

/** Renders a small picture of a metric. CSS hides it, because the metric's details contain a real chart. */
export function renderWatchMetricPreview(
  kind: string,
  summary: Summary,
  samples: readonly DeviceHealthSample[],
): Markup {
  switch (kind) {
    case 'pulse':
      return renderPulse(summary, samples)
    case 'sleep':
      return renderBars(getSleepBars(summary))
    case 'steps':
      return renderBars(PLACEHOLDER_STEP_BARS)
    case 'oxygen':
      return html`<svg class="tile-preview" viewBox="0 0 100 50" preserveAspectRatio="none" aria-hidden="true"><polyline points="0,40 12,38 24,34 36,35 48,27 60,24 72,18 84,16 100,10"/></svg>`
    default:
      return EMPTY
  }
}

function renderPulse(summary: Summary, samples: readonly DeviceHealthSample[]): Markup {
  const line = buildWatchHeartRateSparkline(summary, samples)
  if (!line) return EMPTY
  return html`<svg class="tile-preview is-pulse" viewBox="0 0 100 44" preserveAspectRatio="none" aria-hidden="true">
    <line x1="0" y1="${line.averageY}" x2="100" y2="${line.averageY}"/>
    <polyline points="${line.points}"/>
  </svg>`
}

/**
 * Returns the bar heights for deep, REM and light sleep, and for the part of the night that is neither deep
 * nor REM sleep.
 */
function getSleepBars(summary: Summary): number[] {
  const { deepMinutes, durationMinutes, lightMinutes, remMinutes } = summary?.sleep ?? {}
  const [deep, rem, light] = [deepMinutes ?? 0, remMinutes ?? 0, lightMinutes ?? 0]
  const rest = durationMinutes ? Math.max(20, durationMinutes - deep - rem) : 0
  const parts = [deep, rem, light, rest].filter(minutes => minutes > 0)
  const longest = Math.max(...parts)
  return parts.length > 0
    ? parts.map(minutes => Math.max(MIN_BAR_HEIGHT, Math.round((minutes / longest) * MAX_BAR_HEIGHT)))
    : PLACEHOLDER_SLEEP_BARS
}

function renderBars(heights: readonly number[]): Markup {
  return html`<span class="tile-preview" aria-hidden="true">${heights.map(height => html`<i style="block-size: ${height}px"></i>`)}</span>`
}
