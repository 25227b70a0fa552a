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

/** The charts of an athlete, and the day that a coach looks at, on whichever screen it is chosen. */
export function bindCoachAthleteHooks(app: MobileApp, root: HTMLElement): void {
  onEach(root, 'data-coach-readiness-chart-period', 'click', ({ dataset }) => {
    const coachReadinessChartPeriod = normalizeCoachReadinessChartPeriod(dataset['coachReadinessChartPeriod'])
    tryToStore(() => saveCoachReadinessChartPeriod(coachReadinessChartPeriod))
    app.update({ coachReadinessChartPeriod })
  })
  onEach<HTMLInputElement>(root, 'data-coach-readiness-chart-metric', 'change', box => chooseMetric(app, box))

  const chooseDay = (day: string) => app.dayChoice.updateSelectedDayDate(day)
  onDateSelected(root, 'data-coach-day-date', chooseDay)
  onFirst<HTMLSelectElement>(root, 'data-coach-day-plan-date', 'change', ({ value }) => {
    if (value) chooseDay(value)
  })
  onEach(root, 'data-coach-day-shift', 'click', ({ dataset: { coachDayShift } }) =>
    chooseDay(
      coachDayShift === 'today' ? todayValue() : addDays(app.state.selectedDayDate, Number(coachDayShift)),
    ),
  )
}

/** The charts stand in the order in which they were chosen. */
function chooseMetric(app: MobileApp, { checked, value }: HTMLInputElement): void {
  if (!isOneOf(COACH_READINESS_CHART_OPTION_ORDER, value)) return
  const { coachReadinessChartMetrics: chosen } = app.state
  const coachReadinessChartMetrics = normalizeCoachReadinessChartMetrics(
    checked ? [...chosen, value] : chosen.filter(metric => metric !== value),
  )
  const isRefused = checked && !coachReadinessChartMetrics.includes(value)
  tryToStore(() => saveCoachReadinessChartMetrics(coachReadinessChartMetrics))
  app.update({
    coachReadinessChartMetrics,
    message: isRefused ? `Можно выбрать до ${COACH_READINESS_CHART_LIMIT} графиков.` : null,
  })
}
