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
import type { CoachDayData } from '../../../types/training-day'
import { renderCoachAiReviewCard } from '../../coach-review/ai-review.view'
import { renderCoachDayDataQualityCard } from '../../coach-review/data-quality.view'
import { renderCoachDeviceWorkoutPanel } from '../../coach-review/device-workout-panel.view'
import { renderEmpty } from '../../common/empty.view'
import { describeDayStatus, describeUnread, type ReadsState } from '../../common/not-loaded.view'
import type { AppState } from '../../common/state'
import { describeReadinessOfDay } from './day-analytics.view'

/** How the chosen day of an athlete went, at a glance. */
export function renderCoachExecutionReviewSummary(
  state: Pick<AppState, 'aiReviewByDay' | 'data' | 'isBusy'> & ReadsState,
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
  const isRead = isDayLoaded(state, athleteId, selectedDayDate, ...DAY_DATA_KINDS)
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
          describeUnread(state).toLowerCase(),
        )
      }
      ${renderCoachDayCommentBlocks(dayData, isKnown)}
    </section>
    ${!isRead && isKnown && renderEmpty(describeUnread(state), '')}
    ${
      (isRead || dayData.deviceWorkouts.length > 0) &&
      html`<div class="card rows">
        ${isRead && renderCoachDayDataQualityCard(dayData)}
        ${renderCoachDeviceWorkoutPanel(dayData, state.isBusy)}
      </div>`
    }
    ${renderCoachAiReviewCard(
      getCoachDayCleanSummary(state, athleteId, selectedDayDate, 'ru'),
      review,
      reviews,
      state.isBusy,
      isRead,
    )}`
}

/**
 * Renders three leading figures. A tap on them opens the others, of which some are in the summary, because all figures
 * keep their order in the document. `unread` is shown for data that is not loaded yet.
 */
function renderFigures(
  dayData: CoachDayData,
  isRead: (part: DayDataKind) => boolean,
  unread: string,
): Markup {
  const render = ({ detail, label, percent, tone, value }: Figure) =>
    renderCoachExecutionReviewMetric(label, value, detail, percent, tone)
  const { athleteId, date, deviceHealthSummary } = dayData
  const unreadDevice = !deviceHealthSummary && !isRead('devices') ? unread : null
  return html`<details class="day-figures" data-keep="figures ${athleteId} ${date}">
    <summary class="tiles">${listDayFigures(dayData, isRead('readiness'), unread).map(render)}</summary>
    <div>${listDeviceFigures(dayData, unreadDevice).map(render)}</div>
  </details>`
}

/** Renders a figure as a row, or as a tile with a meter if it has a `percent`. */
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

/** What the athlete and the coach wrote about the day; nothing when neither did. */
function renderCoachDayCommentBlocks(
  { athleteExecutionNote, coachNote, latestDiaryEntry }: CoachDayData,
  areReportsShown: boolean,
): Markup {
  const note = areReportsShown
    ? html`${athleteExecutionNote.split('\n\n').map((text, index) => html`${index > 0 && '\n\n'}${renderSessionNote(text)}`)}`
    : athleteExecutionNote
  return html`${athleteExecutionNote && renderComment('Комментарий спортсмена', note)}${
    latestDiaryEntry && renderComment('Комментарий тренера', coachNote)
  }`
}

/** Leaves the pain and the comment of a session visible. The report below shows the other answers. */
function renderSessionNote(note: string): Markup {
  const [, name, answers, pain, comment] =
    /^(.+?: )(.*? · помешало: [^·]* · (?:комментарий: )?)(ограничение: (?:(?!комментарий: ).)*)?(.*)$/s.exec(
      note,
    ) ?? []
  if (!pain && !comment) return html`${note}`
  return html`${name}<span class="for-readers">${answers}</span>${pain && html`<strong class="is-risk">${pain}</strong>`}${comment}`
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
  /** How full the meter of a leading figure is. */
  percent?: number
  tone?: string
}

function listDayFigures(
  { readinessEntry, restrictions = [], summary }: CoachDayData,
  isReadinessRead: boolean,
  unread: string,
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
      detail: describeReadinessOfDay(readinessEntry, isReadinessRead, unread),
      percent: readinessEntry?.score ?? 0,
      // A reported pain is more serious than a good score.
      tone: restrictions.length > 0 ? '' : `readiness-${readinessEntry?.status ?? 'none'}`,
    },
  ]
}

/** Until the device data is loaded, `unread` replaces the details, which would call the data missing. */
function listDeviceFigures({ deviceHealthSummary: day }: CoachDayData, unread: string | null): Figure[] {
  return [
    {
      label: 'Сон устройства',
      value: formatDeviceHealthSleepValue(day),
      detail: unread ?? formatDeviceHealthSleepDetail(day),
    },
    {
      label: 'Пульс покоя',
      value: formatDeviceHealthRestingHrValue(day),
      detail: unread ?? formatDeviceHealthHeartRateDetail(day),
    },
    {
      label: 'Тренировки устройства',
      value: formatDeviceHealthWorkoutValue(day),
      detail: unread ?? formatDeviceHealthWorkoutDetail(day),
    },
  ]
}

function getPercent(part: number, whole: number): number {
  return whole > 0 ? Math.min(100, Math.round((100 * part) / whole)) : 0
}
