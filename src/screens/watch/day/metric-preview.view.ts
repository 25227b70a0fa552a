import { html, type Markup } from '../../../lib/markup'
import type { DeviceHealthDailySummary, DeviceHealthSample } from '../../../types/device-health'
import { buildWatchHeartRateSparkline } from './heart-rate-sparkline'

type Summary = DeviceHealthDailySummary | null

const TALLEST_BAR = 58
const SHORTEST_BAR = 22
/** Stand for the night while it is unknown. */
const PLACEHOLDER_NIGHT = [35, 52, 28, 44]
/** There are no steps by the hour to draw. */
const STEPS = [36, 58, 42]

const EMPTY = html`<span class="tile-preview" aria-hidden="true"></span>`

/** The picture at the foot of a tile. */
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
      return renderBars(STEPS)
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

/** Deep, REM and light sleep, and what of the night is neither deep nor REM. */
function getSleepBars(summary: Summary): number[] {
  const { deepMinutes, durationMinutes, lightMinutes, remMinutes } = summary?.sleep ?? {}
  const [deep, rem, light] = [deepMinutes ?? 0, remMinutes ?? 0, lightMinutes ?? 0]
  const rest = durationMinutes ? Math.max(20, durationMinutes - deep - rem) : 0
  const parts = [deep, rem, light, rest].filter(minutes => minutes > 0)
  const longest = Math.max(...parts)
  return parts.length > 0
    ? parts.map(minutes => Math.max(SHORTEST_BAR, Math.round((minutes / longest) * TALLEST_BAR)))
    : PLACEHOLDER_NIGHT
}

function renderBars(heights: readonly number[]): Markup {
  return html`<span class="tile-preview is-bars" aria-hidden="true">${heights.map(height => html`<i style="block-size: ${height}px"></i>`)}</span>`
}
