import { type CopyLanguage, readinessLocale } from '../../lib/copy-language'
import { formatDate, formatShortDate } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import { readinessCopy } from '../../lib/readiness/readiness.copy'
import {
  formatReadinessContext,
  formatReadinessStatus,
  formatReadinessTrendDelta,
  getReadinessPriorityRows,
  getReadinessTrendClass,
  getReadinessTrendDelta,
  hasScore,
  isReadinessEntryStale,
} from '../../lib/readiness/readiness-day'
import { mobileReadinessReasonLabels } from '../../lib/readiness/readiness-state'
import type { ReadinessEntry, ReadinessFactorRow } from '../../types/readiness'
import { renderScoreRing } from '../common/badges.view'
import { renderReadinessFactorRow } from './readiness-factor-row.view'

const MAX_CHART_ENTRIES = 10
const MAX_DOT_ENTRIES = 7

/** The edges of the chart within the SVG of 280 × 96. The margins keep the points inside. */
const LEFT = 10
const RIGHT = 270
const TOP = 12
const BOTTOM = 84
const GRID_LINES_Y = [22, 48, 74]

const MAX_CARD_FACTORS = 5

export const READINESS_PENDING_MESSAGE = 'Ожидает отправки'
/** Shown beside the saved score while newer answers are queued. */
export const NEWER_ANSWERS_PENDING_MESSAGE = 'Новые ответы ожидают отправки'

const LABELS: Record<CopyLanguage, string> = {
  ru: 'Тренд готовности',
  bg: 'Тенденция на готовността',
  en: 'Readiness trend',
}

type TrendEntry = Pick<ReadinessEntry, 'entryDate' | 'score' | 'status'>

/**
 * Renders the latest readiness entry, the trend of the score and the most important answers. If today's entry
 * is still queued (`isTodayPending`), the card says so instead of asking for it. If the screen also shows all
 * answers of today (`areAnswersShown`), the card shows only those that are a problem.
 */
export function renderAthleteReadinessTrendCard(
  entries: readonly ReadinessEntry[],
  todayEntry: ReadinessEntry | null,
  isTodayPending = false,
  areAnswersShown = false,
): Markup {
  const latest = todayEntry ?? entries.at(-1)
  return latest
    ? renderLatestEntry(latest, entries, isTodayPending, areAnswersShown)
    : renderNoEntry(isTodayPending)
}

function renderNoEntry(isTodayPending: boolean): Markup {
  return html`<article class="card readiness-card is-missing-readiness">
    <header class="card-head">
      <div>
        <p class="kicker">Тренд готовности</p>
        <h3>Пока нет данных</h3>
        <p>${isTodayPending ? READINESS_PENDING_MESSAGE : 'Сохрани первый чек-ин, и здесь появится динамика состояния.'}</p>
      </div>
      <strong class="card-figure">—</strong>
    </header>
  </article>`
}

function renderLatestEntry(
  latest: ReadinessEntry,
  entries: readonly ReadinessEntry[],
  isTodayPending: boolean,
  areAnswersShown: boolean,
): Markup {
  const locale = readinessLocale()
  if (isReadinessEntryStale(latest)) return renderOlderEntry(latest, entries, isTodayPending)
  const details = listFactors(latest).map(({ detail }) => detail)
  const areReasonsInRows =
    latest.explanation.length === 0 ||
    mobileReadinessReasonLabels(latest, locale).every(reason => details.includes(reason))
  return html`<article class="card readiness-card readiness-${latest.status}">
    <header class="card-head">
      <div>
        <p class="kicker">${LABELS[locale]}</p>
        <h3>${formatReadinessStatus(latest.status)}</h3>
        <p><span class="visually-hidden">${formatDate(latest.entryDate)} ·</span> <span class="${areReasonsInRows && 'visually-hidden'}">${formatReadinessContext(latest)}</span></p>
      </div>
      ${renderScoreRing(latest.score)}
    </header>
    ${isTodayPending && html`<p class="note is-stale">${NEWER_ANSWERS_PENDING_MESSAGE}</p>`}
    ${renderTrend(latest, entries, areAnswersShown)}
  </article>`
}

/** Renders an entry of an earlier day as a collapsed line, so that its score is not mistaken for today's. */
function renderOlderEntry(
  latest: ReadinessEntry,
  entries: readonly ReadinessEntry[],
  isTodayPending: boolean,
): Markup {
  const locale = readinessLocale()
  const copy = readinessCopy[locale]
  return html`<details class="card readiness-card readiness-${latest.status} is-stale" data-keep="readiness trend">
    <summary><span>${LABELS[locale]} <small>${copy.archive} · ${formatDate(latest.entryDate)} · ${latest.score ?? '-'}</small></span></summary>
    <div class="stack">
      <p class="muted">${formatDate(latest.entryDate)} · ${isTodayPending ? READINESS_PENDING_MESSAGE : formatReadinessContext(latest)}</p>
      <p class="note is-stale">${isTodayPending ? READINESS_PENDING_MESSAGE : copy.missingToday}</p>
      ${renderTrend(latest, entries)}
    </div>
  </details>`
}

function renderTrend(
  latest: ReadinessEntry,
  entries: readonly ReadinessEntry[],
  areAnswersShown = false,
): Markup {
  const factors = listFactors(latest)
  const hasProblem = factors.some(({ severity }) => severity !== 'neutral')
  const delta = getReadinessTrendDelta(entries)
  const title = 'Последние дни'
  // Uses a higher heading level for an older entry, whose card has a summary line instead of a heading.
  const heading = isReadinessEntryStale(latest) ? html`<h3>${title}</h3>` : html`<h4>${title}</h4>`
  return html`
    <div>
      <header class="card-head">
        ${heading}
        <span class="chip is-${getReadinessTrendClass(delta)}">${formatReadinessTrendDelta(delta)}</span>
      </header>
      ${renderReadinessTrendSvg(entries, 'readiness-trend-svg')}
    </div>
    <div class="${areAnswersShown && !hasProblem && 'visually-hidden'}">${factors.map(renderReadinessFactorRow)}</div>`
}

const listFactors = (entry: ReadinessEntry): ReadinessFactorRow[] =>
  getReadinessPriorityRows(entry).slice(0, MAX_CARD_FACTORS)

/** Renders the last 10 scores as a line chart, oldest first. Returns null if no entry has a score. */
export function renderReadinessTrendSvg(entries: readonly TrendEntry[], className: string): Markup | null {
  const recentEntries = entries.filter(hasScore).slice(-MAX_CHART_ENTRIES)
  if (recentEntries.length === 0) return null
  const points = recentEntries.map(({ score, status }, index) => ({
    x: toCoordinate(LEFT + ((RIGHT - LEFT) * index) / Math.max(recentEntries.length - 1, 1)),
    y: toCoordinate(BOTTOM - ((BOTTOM - TOP) * Math.min(Math.max(score, 0), 100)) / 100),
    status,
  }))
  return html`<svg class="${className}" viewBox="0 0 280 96" role="img" aria-label="График готовности">
    ${GRID_LINES_Y.map(toCoordinate).map(
      y => html`<line x1="${toCoordinate(LEFT)}" y1="${y}" x2="${toCoordinate(RIGHT)}" y2="${y}"/>`,
    )}
    <polyline points="${points.map(({ x, y }) => `${x},${y}`).join(' ')}"/>
    ${points.map(({ x, y, status }) => html`<circle class="readiness-${status}" cx="${x}" cy="${y}" r="4.2"/>`)}
  </svg>`
}

/** Renders the last 7 scores with their dates as a row below the chart. */
export function renderReadinessTrendDots(entries: readonly TrendEntry[]): Markup {
  return html`<div class="readiness-trend-dots">${entries
    .filter(hasScore)
    .slice(-MAX_DOT_ENTRIES)
    .map(
      ({ entryDate, score, status }) =>
        html`<span class="readiness-${status}">${score} <small>${formatShortDate(entryDate)}</small></span>`,
    )}</div>`
}

function toCoordinate(value: number): string {
  return value.toFixed(1)
}
