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

const CHART_ENTRIES = 10
const DOT_ENTRIES = 7

/** The drawing is 280 wide and 96 high; the points keep clear of its edge. */
const LEFT = 10
const RIGHT = 270
const TOP = 12
const BOTTOM = 84
const GUIDES = [22, 48, 74]

const CARD_FACTORS = 5

export const READINESS_WAITS = 'Ожидает отправки'
/** Stands beside a score that was saved before them. */
export const NEWER_ANSWERS_WAIT = 'Новые ответы ожидают отправки'

const LABELS: Record<CopyLanguage, string> = {
  ru: 'Тренд готовности',
  bg: 'Тенденция на готовността',
  en: 'Readiness trend',
}

type TrendEntry = Pick<ReadinessEntry, 'entryDate' | 'score' | 'status'>

/**
 * The latest check-in, how the index has moved, and what wants attention. While a check-in of today waits on the
 * phone, nobody is told that it is missing, nor that an older score is the last word.
 */
export function renderAthleteReadinessTrendCard(
  entries: readonly ReadinessEntry[],
  todayEntry: ReadinessEntry | null,
  isTodayWaiting = false,
): Markup {
  const latest = todayEntry ?? entries.at(-1)
  return latest ? renderLatestEntry(latest, entries, isTodayWaiting) : renderNoEntry(isTodayWaiting)
}

function renderNoEntry(isTodayWaiting: boolean): Markup {
  return html`<article class="card readiness-card is-missing-readiness">
    <header class="card-head">
      <div>
        <p class="kicker">Тренд готовности</p>
        <h3>Пока нет данных</h3>
        <p>${isTodayWaiting ? READINESS_WAITS : 'Сохрани первый чек-ин, и здесь появится динамика состояния.'}</p>
      </div>
      <strong class="card-figure">—</strong>
    </header>
  </article>`
}

function renderLatestEntry(
  latest: ReadinessEntry,
  entries: readonly ReadinessEntry[],
  isTodayWaiting: boolean,
): Markup {
  const locale = readinessLocale()
  if (isReadinessEntryStale(latest)) return renderOlderEntry(latest, entries, isTodayWaiting)
  const details = listFactors(latest).map(({ detail }) => detail)
  const areReasonsInRows =
    latest.explanation.length === 0 ||
    mobileReadinessReasonLabels(latest, locale).every(reason => details.includes(reason))
  return html`<article class="card readiness-card readiness-${latest.status}">
    <header class="card-head">
      <div>
        <p class="kicker">${LABELS[locale]}</p>
        <h3>${formatReadinessStatus(latest.status)}</h3>
        <p><span class="for-readers">${formatDate(latest.entryDate)} ·</span> <span class="${areReasonsInRows && 'for-readers'}">${formatReadinessContext(latest)}</span></p>
      </div>
      ${renderScoreRing(latest.score)}
    </header>
    ${isTodayWaiting && html`<p class="note is-stale">${NEWER_ANSWERS_WAIT}</p>`}
    ${renderCourse(latest, entries)}
  </article>`
}

/** A score of another day must not pass for today's: it is told in a line, which opens. */
function renderOlderEntry(
  latest: ReadinessEntry,
  entries: readonly ReadinessEntry[],
  isTodayWaiting: boolean,
): Markup {
  const locale = readinessLocale()
  const copy = readinessCopy[locale]
  return html`<details class="card readiness-card readiness-${latest.status} is-stale" data-keep="readiness trend">
    <summary><span>${LABELS[locale]} <small>${copy.archive} · ${formatDate(latest.entryDate)} · ${latest.score ?? '-'}</small></span></summary>
    <div class="stack">
      <p class="muted">${formatDate(latest.entryDate)} · ${isTodayWaiting ? READINESS_WAITS : formatReadinessContext(latest)}</p>
      <p class="note is-stale">${isTodayWaiting ? READINESS_WAITS : copy.missingToday}</p>
      ${renderCourse(latest, entries)}
    </div>
  </details>`
}

function renderCourse(latest: ReadinessEntry, entries: readonly ReadinessEntry[]): Markup {
  const delta = getReadinessTrendDelta(entries)
  const title = 'Последние дни'
  // An older entry has a line that opens in place of a heading above.
  const heading = isReadinessEntryStale(latest) ? html`<h3>${title}</h3>` : html`<h4>${title}</h4>`
  return html`
    <div>
      <header class="card-head">
        ${heading}
        <span class="chip is-${getReadinessTrendClass(delta)}">${formatReadinessTrendDelta(delta)}</span>
      </header>
      ${renderReadinessTrendSvg(entries, 'readiness-trend-svg')}
    </div>
    <div>${listFactors(latest).map(renderReadinessFactorRow)}</div>`
}

const listFactors = (entry: ReadinessEntry): ReadinessFactorRow[] =>
  getReadinessPriorityRows(entry).slice(0, CARD_FACTORS)

/** The index over the last entries, oldest first; nothing without an entry. */
export function renderReadinessTrendSvg(entries: readonly TrendEntry[], className: string): Markup | null {
  const shown = entries.filter(hasScore).slice(-CHART_ENTRIES)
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
    .filter(hasScore)
    .slice(-DOT_ENTRIES)
    .map(
      ({ entryDate, score, status }) =>
        html`<span class="readiness-${status}">${score} <small>${formatShortDate(entryDate)}</small></span>`,
    )}</div>`
}

function toCoordinate(value: number): string {
  return value.toFixed(1)
}
