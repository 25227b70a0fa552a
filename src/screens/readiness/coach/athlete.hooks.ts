/*
 * Turns clicks and changes on the chart settings and day controls into state updates. Chart
 * settings are normalized first, then the same value goes to storage and to `app.update`, so the
 * two agree. The day controls all end in `selectDay`, which passes the day to `app.dayChoice`.
 */
import { addDays, todayValue } from '../../../lib/dates'
import { isOneOf } from '../../../lib/guards'
import { onDateSelected, onEach, onFirst } from '../../../lib/hooks'
import {
  COACH_READINESS_CHART_LIMIT,
  COACH_READINESS_CHART_OPTION_ORDER,
  normalizeCoachReadinessChartMetrics,
  normalizeCoachReadinessChartPeriod,
  saveCoachReadinessChartMetrics,
  saveCoachReadinessChartPeriod,
} from '../../../storage/chart-preferences'
import { tryToStore } from '../../../storage/json-records'
import type { MobileApp } from '../../app/mobile-app'

/**
 * Binds the chart settings of the athlete's screen, and the date controls that a coach has on several
 * screens.
 */
export function bindCoachAthleteHooks(app: MobileApp, root: HTMLElement): void {
  onEach(root, 'data-coach-readiness-chart-period', 'click', ({ dataset }) => {
    const coachReadinessChartPeriod = normalizeCoachReadinessChartPeriod(dataset['coachReadinessChartPeriod'])
    tryToStore(() => saveCoachReadinessChartPeriod(coachReadinessChartPeriod))
    app.update({ coachReadinessChartPeriod })
  })
  onEach<HTMLInputElement>(root, 'data-coach-readiness-chart-metric', 'change', checkbox =>
    toggleChartMetric(app, checkbox),
  )

  const selectDay = (day: string) => app.dayChoice.updateSelectedDayDate(day)
  onDateSelected(root, 'data-coach-day-date', selectDay)
  // An empty option value is ignored, so the selected day stays as it is.
  onFirst<HTMLSelectElement>(root, 'data-coach-day-plan-date', 'change', ({ value }) => {
    if (value) selectDay(value)
  })
  // The shift is added to the day in the state at the moment of the click, so clicks add up: "-1"
  // on 2026-03-11 gives 2026-03-10. "today" ignores the selected day.
  onEach(root, 'data-coach-day-shift', 'click', ({ dataset: { coachDayShift } }) =>
    selectDay(
      coachDayShift === 'today' ? todayValue() : addDays(app.state.selectedDayDate, Number(coachDayShift)),
    ),
  )
}

/** Adds or removes a chart. The charts are shown in the order in which they were selected. */
function toggleChartMetric(app: MobileApp, { checked, value }: HTMLInputElement): void {
  // The value comes from the markup as a plain string. The check also narrows its type for the
  // code below.
  if (!isOneOf(COACH_READINESS_CHART_OPTION_ORDER, value)) return
  const { coachReadinessChartMetrics: selectedMetrics } = app.state
  const coachReadinessChartMetrics = normalizeCoachReadinessChartMetrics(
    checked ? [...selectedMetrics, value] : selectedMetrics.filter(metric => metric !== value),
  )
  // A metric that was just checked but is absent after normalization did not fit within the limit.
  const isLimitReached = checked && !coachReadinessChartMetrics.includes(value)
  tryToStore(() => saveCoachReadinessChartMetrics(coachReadinessChartMetrics))
  app.update({
    coachReadinessChartMetrics,
    message: isLimitReached ? `Можно выбрать до ${COACH_READINESS_CHART_LIMIT} графиков.` : null,
  })
}
