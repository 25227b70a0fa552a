import { getCoachAiReviewsForDay, getCoachDayAiReviewKey } from '../../../lib/coach-review/reviews'
import { formatDate, todayValue } from '../../../lib/dates'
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
import { getDayStatusClass, isTodayStillOpen } from '../../../lib/training/day/execution-status'
import {
  describeOpenBlockCount,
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
import { listSessionNotes, type SessionNote } from '../../../lib/training/plans/day-notes'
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
  const isStatusHidden = isKnown && isTodayStillOpen(dayData.summary, selectedDayDate)
  const isLoaded = isDayLoaded(state, athleteId, selectedDayDate, ...DAY_DATA_KINDS)
  const reviews = getCoachAiReviewsForDay(state.data.coachAiReviews, athleteId, selectedDayDate)
  const review = state.aiReviewByDay[getCoachDayAiReviewKey(athleteId, selectedDayDate)] ?? reviews[0] ?? null
  return html`
    <section class="card ${isKnown && 'has-day-figures'} ${status === 'no-plan' && 'is-empty'}">
      <header class="card-head ${isStatusHidden && 'visually-hidden'}">
        <p class="visually-hidden">Выбранный день</p>
        <h3 class="visually-hidden">${dayData.athleteName}</h3>
        <p class="visually-hidden">${formatDate(selectedDayDate)}${isKnown && ` · ${statusLabel.toLowerCase()}`}</p>
        <strong class="readiness-conclusion ${isKnown && getDayStatusClass(status, selectedDayDate)}">${statusLabel}</strong>
      </header>
      ${
        isKnown &&
        renderFigures(
          dayData,
          part => isDayLoaded(state, athleteId, selectedDayDate, part),
          describeNotLoaded(state).toLowerCase(),
        )
      }
      ${renderCoachDayCommentBlocks(state, dayData, isKnown)}
      ${isLoaded && renderCoachDayDataQualityCard(dayData)}
      ${(isLoaded || dayData.deviceWorkouts.length > 0) && renderCoachDeviceWorkoutPanel(dayData, state.isBusy)}
    </section>
    ${!isLoaded && isKnown && renderEmpty(describeNotLoaded(state), '')}
    ${renderCoachAiReviewCard(
      getCoachDayCleanSummary(state, athleteId, selectedDayDate, 'ru'),
      review,
      reviews,
      state.isBusy,
      isLoaded,
    )}`
}

/**
 * Renders the values of a day. The most important ones are always visible, the others only while the section is
 * open. Some of the others stand in the `<summary>`, where CSS hides them while the section is closed.
 * `notLoadedText` replaces the details of data that is not loaded yet.
 */
function renderFigures(
  dayData: CoachDayData,
  isLoaded: (part: DayDataKind) => boolean,
  notLoadedText: string,
): Markup {
  const render = ({ detail, label, value, ...look }: Figure) =>
    renderCoachExecutionReviewMetric(label, value, detail, look)
  const { athleteId, date, deviceHealthSummary, summary } = dayData
  const deviceNotLoadedText = !deviceHealthSummary && !isLoaded('devices') ? notLoadedText : null
  return html`<details class="day-figures ${getDayStatusClass(summary.status, date)}" data-keep="figures ${athleteId} ${date}">
    <summary>${listDayFigures(dayData, isLoaded('readiness'), notLoadedText).map(render)}</summary>
    <div>${listDeviceFigures(dayData, deviceNotLoadedText).map(render)}</div>
  </details>`
}

/** Renders a value as a row, with its detail below. */
export function renderCoachExecutionReviewMetric(
  label: string,
  value: string,
  detail: string,
  { className, detailClass, percent }: FigureLook = {},
): Markup {
  const [, main = '', whole] = /^(.*?)(\s?\/.*)?$/.exec(value) ?? []
  return html`<p class="tile is-row ${className}">${label} ${
    percent ? html`<span class="meter" style="--value: ${percent}"></span>` : null
  }<strong><span>${main}${whole && html`<span class="unit">${whole}</span>`}</span></strong> <small class="${detailClass}">${detail}</small></p>`
}

/** Renders the comments of the athlete and the coach about the day. */
function renderCoachDayCommentBlocks(
  state: HasSnapshot,
  { coachNote, latestDiaryEntry, plans }: CoachDayData,
  areReportsShown: boolean,
): Markup {
  const groups = getExecutionPlanGroups(plans)
  // The reports of the first plan are open, except those of cancelled sessions. All others are collapsed.
  const notes = listSessionNotes(state, groups).map((note, index) => {
    const isReportOpen = areReportsShown && note.isActive && note.plan === groups[0]?.plan
    return html`${index > 0 && '\n\n'}${renderSessionNote(note, isReportOpen)}`
  })
  return html`${notes.length > 0 && renderComment('Комментарий спортсмена', html`${notes}`)}${
    latestDiaryEntry && renderComment('Комментарий тренера', coachNote)
  }`
}

/**
 * Renders the athlete's notes about one session. If the report below is open, only the pain and the comment
 * are visible, because the report shows the other answers.
 */
function renderSessionNote(
  { answers, comment, restriction, sessionName }: SessionNote,
  isReportOpen: boolean,
): Markup {
  const areAnswersHidden = isReportOpen && (restriction || comment)
  return html`${sessionName}: <span class="${areAnswersHidden && 'visually-hidden'}">${answers}</span>${restriction && html`<strong class="is-risk">${restriction}</strong>`}${comment}`
}

function renderComment(title: string, text: Markup | string): Markup {
  return html`<div class="day-comment">
    <strong>${title}</strong>
    <p class="quote">${text}</p>
  </div>`
}

interface FigureLook {
  /** How full the meter is, from 0 to 100. A value of 0 has no meter. */
  percent?: number
  /** `is-first` is for the first value. `is-more` hides a value or its detail while the section is closed. */
  className?: string | undefined
  detailClass?: string | undefined
}

interface Figure extends FigureLook {
  label: string
  value: string
  detail: string
}

function listDayFigures(
  { date, readinessEntry, restrictions = [], summary }: CoachDayData,
  isReadinessLoaded: boolean,
  notLoadedText: string,
): Figure[] {
  const { actualLoad, answeredBlockCount, blockCount, completion, plannedLoad } = summary
  const isBeforeTraining = answeredBlockCount === 0 && date >= todayValue()
  // Until the athlete has trained, the readiness is more important than the completion. A reported pain is more
  // important than both.
  const isReadinessFirst = isBeforeTraining && readinessEntry !== null && restrictions.length === 0
  return [
    {
      label: 'План',
      value: formatCoachTodayPlanCount(summary),
      detail: formatCoachTodayPlanNames(summary),
      className: 'is-more',
    },
    {
      label: completion.unit === 'exercise' ? 'Упражнения' : 'Блоки',
      value: formatCompletion(completion),
      detail: formatExecutionDisplayBreakdown(completion),
      percent: getPercent(completion.completedCount, completion.totalCount),
      className: isReadinessFirst || completion.totalCount === 0 ? undefined : 'is-first is-large',
      detailClass: describeOpenBlockCount(completion) ? undefined : 'is-more',
    },
    {
      label: 'Нагрузка',
      value: `${formatLoadValue(actualLoad)} / ${formatLoadValue(plannedLoad)}`,
      detail: formatCoachTodayLoadDelta(summary),
      percent: getPercent(actualLoad, plannedLoad),
      // A session that was cancelled after the athlete had trained still adds to the actual load.
      className: isBeforeTraining && actualLoad === 0 ? 'is-more' : undefined,
      detailClass: summary.actualLoadIsEstimated ? undefined : 'is-more',
    },
    {
      label: 'Источник нагрузки',
      value: formatCoachTodayLoadSource(summary),
      detail: 'приоритет: факт спортсмена → устройство → оценка',
      className: 'is-more',
    },
    {
      label: 'Полнота факта',
      value: formatCoachTodayLoadCompleteness(summary),
      detail: `${answeredBlockCount} из ${blockCount} блоков имеют отметку`,
      className: 'is-more',
    },
    {
      label: 'Готовность',
      value: String(readinessEntry?.score ?? '-'),
      detail: describeReadinessOfDay(readinessEntry, isReadinessLoaded, notLoadedText),
      // Doesn't color the score if the athlete has reported a pain, because a green score would look
      // harmless.
      className:
        readinessEntry && restrictions.length === 0
          ? `readiness-${readinessEntry.status} ${isReadinessFirst ? 'is-first' : ''}`
          : undefined,
      detailClass: isReadinessFirst ? 'readiness-conclusion' : undefined,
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
