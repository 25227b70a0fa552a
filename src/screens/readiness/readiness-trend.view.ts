import { formatShortDate } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import type { ReadinessEntry } from '../../types/readiness'

const CHART_ENTRIES = 10
const DOT_ENTRIES = 7

/** The drawing is 280 wide and 96 high; the points keep clear of its edge. */
const LEFT = 10
const RIGHT = 270
const TOP = 12
const BOTTOM = 84
const GUIDES = [22, 48, 74]

type TrendEntry = Pick<ReadinessEntry, 'entryDate' | 'score' | 'status'>

/** The index over the last entries, oldest first; nothing without an entry. */
export function renderReadinessTrendSvg(entries: readonly TrendEntry[], className: string): Markup | null {
  const shown = entries.slice(-CHART_ENTRIES)
  if (shown.length === 0) return null
  const points = shown.map(({ score, status }, index) => ({
    x: toCoordinate(LEFT + ((RIGHT - LEFT) * index) / Math.max(shown.length - 1, 1)),
    y: toCoordinate(BOTTOM - ((BOTTOM - TOP) * Math.min(Math.max(score, 0), 100)) / 100),
    status,
  }))
  return html`<svg class="${className}" viewBox="0 0 280 96" role="img" aria-label="График готовности">
    ${GUIDES.map(toCoordinate).map(
      y => html`<line x1="${toCoordinate(LEFT)}" y1="${y}" x2="${toCoordinate(RIGHT)}" y2="${y}"/>`,
    )}
    <polyline points="${points.map(({ x, y }) => `${x},${y}`).join(' ')}"/>
    ${points.map(({ x, y, status }) => html`<circle class="readiness-${status}" cx="${x}" cy="${y}" r="4.2"/>`)}
  </svg>`
}

/** The figures of the last entries, each below its point of the chart. */
export function renderReadinessTrendDots(entries: readonly TrendEntry[]): Markup {
  return html`<div class="readiness-trend-dots">${entries
    .slice(-DOT_ENTRIES)
    .map(
      ({ entryDate, score, status }) =>
        html`<span class="readiness-${status}">${score} <small>${formatShortDate(entryDate)}</small></span>`,
    )}</div>`
}

function toCoordinate(value: number): string {
  return value.toFixed(1)
}
