import { getCoachAiReviewsForDay, getCoachDayAiReviewKey } from '../../../lib/coach-review/reviews'
import { formatDate } from '../../../lib/dates'
import {
  formatDeviceHealthHeartRateDetail,
  formatDeviceHealthRestingHrValue,
  formatDeviceHealthSleepDetail,
  formatDeviceHealthSleepValue,
  formatDeviceHealthWorkoutDetail,
  formatDeviceHealthWorkoutValue,
} from '../../../lib/device-health/day/device-health-texts'
import { html, type Markup } from '../../../lib/markup'
import { getCoachDayCleanSummary } from '../../../lib/training/day/coach-day-data'
import { getDayStatusClass } from '../../../lib/training/day/execution-status'
import {
  formatCoachTodayLoadCompleteness,
  formatCoachTodayLoadDelta,
  formatCoachTodayLoadSource,
  formatCoachTodayPlanCount,
  formatCoachTodayPlanNames,
  formatCompletion,
  formatExecutionDisplayBreakdown,
  formatLoadValue,
} from '../../../lib/training/day/execution-texts'
import {
  DAY_DATA_KINDS,
  type DayDataKind,
  isDayLoaded,
  isOutcomeKnown,
} from '../../../lib/training/day-coverage'
import { getExecutionDayNoteForGroups } from '../../../lib/training/plans/day-notes'
import { getExecutionPlanGroups } from '../../../lib/training/plans/plan-selectors'
import type { HasSnapshot } from '../../../types/snapshot'
import type { CoachDayData } from '../../../types/training-day'
import { renderCoachAiReviewCard } from '../../coach-review/ai-review.view'
import { renderCoachDayDataQualityCard } from '../../coach-review/data-quality.view'
import { renderCoachDeviceWorkoutPanel } from '../../coach-review/device-workout-panel.view'
import { renderEmpty } from '../../common/empty.view'
import { describeDayStatus, describeNotLoaded, type LoadingState } from '../../common/not-loaded.view'
import type { AppState } from '../../common/state'
import { describeReadinessOfDay } from './day-analytics.view'

/** Renders a summary of the selected day for the coach. */
export function renderCoachExecutionReviewSummary(
  state: Pick<AppState, 'aiReviewByDay' | 'data' | 'isBusy'> & LoadingState,
  athleteId: string | null,
  selectedDayDate: string,
): Markup {
  if (!athleteId) {
    return renderEmpty(
      'Выберите спортсмена',
      'После выбора спортсмена разбор покажет план, факт, выполнение и комментарий за выбранный день.',
    )
  }
  const dayData = getCoachDayCleanSummary(state, athleteId, selectedDayDate)
  const { status } = dayData.summary
  const statusLabel = describeDayStatus(state, dayData)
  const isKnown = isOutcomeKnown(state, dayData)
  const isLoaded = isDayLoaded(state, athleteId, selectedDayDate, ...DAY_DATA_KINDS)
  const reviews = getCoachAiReviewsForDay(state.data.coachAiReviews, athleteId, selectedDayDate)
  const review = state.aiReviewByDay[getCoachDayAiReviewKey(athleteId, selectedDayDate)] ?? reviews[0] ?? null
  return html`
    <section class="card ${isKnown && 'has-day-figures'} ${status === 'no-plan' && 'is-empty'}">
      <header class="card-head">
        <p class="for-readers">Выбранный день</p>
        <h3 class="for-readers">${dayData.athleteName}</h3>
        <p class="for-readers">${formatDate(selectedDayDate)}${isKnown && ` · ${statusLabel.toLowerCase()}`}</p>
        <span class="chip ${isKnown && getDayStatusClass(status, selectedDayDate)}">${statusLabel}</span>
      </header>
      ${
        isKnown &&
        renderFigures(
          dayData,
          part => isDayLoaded(state, athleteId, selectedDayDate, part),
          describeNotLoaded(state).toLowerCase(),
        )
      }
      ${renderCoachDayCommentBlocks(dayData, isKnown ? listNotesOfOpenReports(state, dayData) : [])}
    </section>
    ${!isLoaded && isKnown && renderEmpty(describeNotLoaded(state), '')}
    ${
      (isLoaded || dayData.deviceWorkouts.length > 0) &&
      html`<div class="card rows">
        ${isLoaded && renderCoachDayDataQualityCard(dayData)}
        ${renderCoachDeviceWorkoutPanel(dayData, state.isBusy)}
      </div>`
    }
    ${renderCoachAiReviewCard(
      getCoachDayCleanSummary(state, athleteId, selectedDayDate, 'ru'),
      review,
      reviews,
      state.isBusy,
      isLoaded,
    )}`
}

/**
 * Renders the values of a day: three are always visible, the others only while the section is open. Some of
 * the others stand between the three in the `<summary>`, where CSS hides them while the section is closed.
 * `notLoadedText` replaces the details of data that is not loaded yet.
 */
function renderFigures(
  dayData: CoachDayData,
  isLoaded: (part: DayDataKind) => boolean,
  notLoadedText: string,
): Markup {
  const render = ({ detail, label, percent, tone, value }: Figure) =>
    renderCoachExecutionReviewMetric(label, value, detail, percent, tone)
  const { athleteId, date, deviceHealthSummary } = dayData
  const deviceNotLoadedText = !deviceHealthSummary && !isLoaded('devices') ? notLoadedText : null
  return html`<details class="day-figures" data-keep="figures ${athleteId} ${date}">
    <summary class="tiles">${listDayFigures(dayData, isLoaded('readiness'), notLoadedText).map(render)}</summary>
    <div>${listDeviceFigures(dayData, deviceNotLoadedText).map(render)}</div>
  </details>`
}

/** Renders a value as a row. With a `percent`, renders a tile with a meter instead. */
export function renderCoachExecutionReviewMetric(
  label: string,
  value: string,
  detail: string,
  percent?: number,
  tone = '',
): Markup {
  if (percent === undefined) {
    return html`<p class="tile is-row">${label} <strong>${value}</strong> <small>${detail}</small></p>`
  }
  const [, main = '', whole] = /^(.*?)(\s?\/.*)?$/.exec(value) ?? []
  return html`<p class="tile ${tone}">${label} <strong><span>${main}${whole && html`<span class="unit">${whole}</span>`}</span></strong><span class="meter" style="--value: ${percent}"></span> <small>${detail}</small></p>`
}

/**
 * Returns the athlete's notes about the sessions whose reports are visible below: those of the first plan,
 * without cancelled sessions. The reports of other plans are collapsed.
 */
function listNotesOfOpenReports(state: HasSnapshot, { plans }: CoachDayData): string[] {
  const [first] = getExecutionPlanGroups(plans)
  if (!first) return []
  const day = { ...first.plan.day, cancelledSessions: [] }
  return splitNotes(getExecutionDayNoteForGroups(state, [{ plan: { ...first.plan, day } }]))
}

const splitNotes = (notes: string): string[] => notes.split('\n\n')

/** Renders the comments of the athlete and the coach about the day. */
function renderCoachDayCommentBlocks(
  { athleteExecutionNote, coachNote, latestDiaryEntry }: CoachDayData,
  notesOfOpenReports: readonly string[],
): Markup {
  const notes = splitNotes(athleteExecutionNote).map(
    (note, index) =>
      html`${index > 0 && '\n\n'}${renderSessionNote(note, notesOfOpenReports.includes(note))}`,
  )
  return html`${athleteExecutionNote && renderComment('Комментарий спортсмена', html`${notes}`)}${
    latestDiaryEntry && renderComment('Комментарий тренера', coachNote)
  }`
}

/**
 * Splits the notes of a session into name, answers, pain and comment. Never takes words of the comment for
 * answers, because these are hidden.
 */
const SESSION_NOTE =
  /^((?:(?!комментарий: ).)+?: )((?:(?!комментарий: ).)*? · помешало: [^·]* · (?:комментарий: )?)(ограничение: (?:(?!комментарий: ).)*)?(.*)$/s

/**
 * Renders the athlete's notes about one session. If the report below is open, only the pain and the comment
 * are visible, because the report shows the other answers.
 */
function renderSessionNote(note: string, isReportOpen: boolean): Markup {
  const [, name, answers, pain, comment] = SESSION_NOTE.exec(note) ?? []
  if (!pain && !comment) return html`${note}`
  return html`${name}<span class="${isReportOpen && 'for-readers'}">${answers}</span>${pain && html`<strong class="is-risk">${pain}</strong>`}${comment}`
}

function renderComment(title: string, text: Markup | string): Markup {
  return html`<div class="day-comment">
    <strong>${title}</strong>
    <p class="quote">${text}</p>
  </div>`
}

interface Figure {
  label: string
  value: string
  detail: string
  /** How full the meter is, from 0 to 100. Undefined for a value without a meter. */
  percent?: number
  tone?: string
}

function listDayFigures(
  { readinessEntry, restrictions = [], summary }: CoachDayData,
  isReadinessLoaded: boolean,
  notLoadedText: string,
): Figure[] {
  const { actualLoad, answeredBlockCount, blockCount, completion, plannedLoad } = summary
  return [
    { label: 'План', value: formatCoachTodayPlanCount(summary), detail: formatCoachTodayPlanNames(summary) },
    {
      label: completion.unit === 'exercise' ? 'Упражнения' : 'Блоки',
      value: formatCompletion(completion),
      detail: formatExecutionDisplayBreakdown(completion),
      percent: getPercent(completion.completedCount, completion.totalCount),
    },
    {
      label: 'Нагрузка',
      value: `${formatLoadValue(actualLoad)} / ${formatLoadValue(plannedLoad)}`,
      detail: formatCoachTodayLoadDelta(summary),
      percent: getPercent(actualLoad, plannedLoad),
    },
    {
      label: 'Источник нагрузки',
      value: formatCoachTodayLoadSource(summary),
      detail: 'приоритет: факт спортсмена → устройство → оценка',
    },
    {
      label: 'Полнота факта',
      value: formatCoachTodayLoadCompleteness(summary),
      detail: `${answeredBlockCount} из ${blockCount} блоков имеют отметку`,
    },
    {
      label: 'Готовность',
      value: String(readinessEntry?.score ?? '-'),
      detail: describeReadinessOfDay(readinessEntry, isReadinessLoaded, notLoadedText),
      percent: readinessEntry?.score ?? 0,
      // Doesn't color the score if the athlete has reported a pain, because a green score would look
      // harmless.
      tone: restrictions.length > 0 ? '' : `readiness-${readinessEntry?.status ?? 'none'}`,
    },
  ]
}

/**
 * Lists the values from the athlete's devices. If the data isn't loaded yet, `notLoadedText` replaces the
 * details, which would say that the data is missing.
 */
function listDeviceFigures(
  { deviceHealthSummary: day }: CoachDayData,
  notLoadedText: string | null,
): Figure[] {
  return [
    {
      label: 'Сон устройства',
      value: formatDeviceHealthSleepValue(day),
      detail: notLoadedText ?? formatDeviceHealthSleepDetail(day),
    },
    {
      label: 'Пульс покоя',
      value: formatDeviceHealthRestingHrValue(day),
      detail: notLoadedText ?? formatDeviceHealthHeartRateDetail(day),
    },
    {
      label: 'Тренировки устройства',
      value: formatDeviceHealthWorkoutValue(day),
      detail: notLoadedText ?? formatDeviceHealthWorkoutDetail(day),
    },
  ]
}

function getPercent(part: number, whole: number): number {
  return whole > 0 ? Math.min(100, Math.round((100 * part) / whole)) : 0
}
