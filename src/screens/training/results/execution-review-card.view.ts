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
import { DAY_PARTS, type DayPart, isDayRead, isOutcomeKnown } from '../../../lib/training/day-coverage'
import type { CoachDayData } from '../../../types/training-day'
import { renderCoachAiReviewCard } from '../../coach-review/ai-review.view'
import { renderCoachDayDataQualityCard } from '../../coach-review/data-quality.view'
import { renderCoachDeviceWorkoutPanel } from '../../coach-review/device-workout-panel.view'
import { renderEmpty } from '../../common/empty.view'
import type { AppState } from '../../common/state'
import { describeDayStatus, describeUnread, type ReadsState } from '../../common/unread.view'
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
  const isRead = isDayRead(state, athleteId, selectedDayDate, ...DAY_PARTS)
  const reviews = getCoachAiReviewsForDay(state.data.coachAiReviews, athleteId, selectedDayDate)
  const review = state.aiReviewByDay[getCoachDayAiReviewKey(athleteId, selectedDayDate)] ?? reviews[0] ?? null
  return html`
    <section class="card ${status === 'no-plan' && 'is-empty'}">
      <header class="card-head">
        <p class="kicker">Выбранный день</p>
        <h3>${dayData.athleteName}</h3>
        <p>${formatDate(selectedDayDate)}${isKnown && ` · ${statusLabel.toLowerCase()}`}</p>
        <span class="chip ${isKnown && `is-${status}`}">${statusLabel}</span>
      </header>
      ${
        isKnown &&
        html`<div class="tiles has-words">${readFigures(
          dayData,
          part => isDayRead(state, athleteId, selectedDayDate, part),
          describeUnread(state).toLowerCase(),
        ).map(([label, value, detail]) => renderCoachExecutionReviewMetric(label, value, detail))}</div>`
      }
      ${renderCoachDayCommentBlocks(dayData)}
    </section>
    ${isRead ? renderCoachDayDataQualityCard(dayData) : isKnown && renderEmpty(describeUnread(state), '')}
    ${(isRead || dayData.deviceWorkouts.length > 0) && renderCoachDeviceWorkoutPanel(dayData, state.isBusy)}
    ${renderCoachAiReviewCard(
      getCoachDayCleanSummary(state, athleteId, selectedDayDate, 'ru'),
      review,
      reviews,
      state.isBusy,
      isRead,
    )}`
}

export function renderCoachExecutionReviewMetric(label: string, value: string, detail: string): Markup {
  return html`<p class="tile ${isWords(value) && 'is-text'}">${label} <strong>${value}</strong> <small>${detail}</small></p>`
}

/** What the athlete and the coach wrote about the day; nothing when neither did. */
function renderCoachDayCommentBlocks({
  athleteExecutionNote,
  coachNote,
  latestDiaryEntry,
}: CoachDayData): Markup {
  return html`${athleteExecutionNote && renderComment('Комментарий спортсмена', athleteExecutionNote)}${
    latestDiaryEntry && renderComment('Комментарий тренера', coachNote)
  }`
}

function renderComment(title: string, text: string): Markup {
  return html`<div class="day-comment">
    <strong>${title}</strong>
    <p class="quote">${text}</p>
  </div>`
}

/** Label, value and detail. */
type Figure = [string, string, string]

/** What the phone lacks is called missing only once it has been read; until then its detail says so. */
function readFigures(
  { deviceHealthSummary, readinessEntry, summary }: CoachDayData,
  isRead: (part: DayPart) => boolean,
  unread: string,
): Figure[] {
  const { answeredBlockCount, blockCount, completion } = summary
  const isDeviceKnown = deviceHealthSummary !== null || isRead('devices')
  const ofDevice = (label: string, value: string, detail: string): Figure => [
    label,
    value,
    isDeviceKnown ? detail : unread,
  ]
  return [
    ['План', formatCoachTodayPlanCount(summary), formatCoachTodayPlanNames(summary)],
    [
      completion.unit === 'exercise' ? 'Упражнения' : 'Блоки',
      formatCompletion(completion),
      formatExecutionDisplayBreakdown(completion),
    ],
    [
      'Нагрузка',
      `${formatLoadValue(summary.actualLoad)} / ${formatLoadValue(summary.plannedLoad)}`,
      formatCoachTodayLoadDelta(summary),
    ],
    [
      'Источник нагрузки',
      formatCoachTodayLoadSource(summary),
      'приоритет: факт спортсмена → устройство → оценка',
    ],
    [
      'Полнота факта',
      formatCoachTodayLoadCompleteness(summary),
      `${answeredBlockCount} из ${blockCount} блоков имеют отметку`,
    ],
    [
      'Готовность',
      String(readinessEntry?.score ?? '-'),
      describeReadinessOfDay(readinessEntry, isRead('readiness'), unread),
    ],
    ofDevice(
      'Сон устройства',
      formatDeviceHealthSleepValue(deviceHealthSummary),
      formatDeviceHealthSleepDetail(deviceHealthSummary),
    ),
    ofDevice(
      'Пульс покоя',
      formatDeviceHealthRestingHrValue(deviceHealthSummary),
      formatDeviceHealthHeartRateDetail(deviceHealthSummary),
    ),
    ofDevice(
      'Тренировки устройства',
      formatDeviceHealthWorkoutValue(deviceHealthSummary),
      formatDeviceHealthWorkoutDetail(deviceHealthSummary),
    ),
  ]
}

/** A unit beside a figure is no word yet. */
function isWords(value: string): boolean {
  return /[а-яё]{3}/i.test(value)
}
