import type { CoachReadinessChartDefinition } from './chart-definitions'

export interface CoachReadinessChartScale {
  min: number
  max: number
  /** From the top down. */
  ticks: [number, number, number]
}

/** Spans the figures by round ticks; the usual figure of the athlete does not widen it. */
export function getCoachReadinessChartScale(
  values: readonly number[],
  { axis }: Pick<CoachReadinessChartDefinition, 'axis'>,
): CoachReadinessChartScale {
  if ('min' in axis) return createScale(axis.min, axis.max)
  const low = Math.min(...values)
  const high = Math.max(...values)
  const window = Math.max((high - low) * 1.35, axis.minWindow)
  const step = axis.steps.find(([upTo]) => window <= upTo)?.[1] ?? 1
  const middle = (low + high) / 2
  // 69.6 kg is not a whole number of fifths to a computer, but nearly.
  const countSteps = (value: number) => Number((value / step).toFixed(6))
  return createScale(
    Math.floor(countSteps(middle - window / 2)) * step,
    Math.ceil(countSteps(middle + window / 2)) * step,
  )
}

/** Many figures would run into each other: beyond 15 points only some have one, the last always. */
export function shouldRenderCoachMetricValueLabel(
  index: number,
  total: number,
  { hasValueLabels }: Pick<CoachReadinessChartDefinition, 'hasValueLabels'>,
): boolean {
  if (!hasValueLabels) return false
  if (total <= 15 || index === total - 1) return true
  return index % (total <= 22 ? 2 : 3) === 0
}

/** "84", "72.5" */
export function formatCoachReadinessAxisValue(
  value: number,
  { decimals }: Pick<CoachReadinessChartDefinition, 'decimals'>,
): string {
  return decimals === 0 ? String(Math.round(value)) : value.toFixed(decimals)
}

/** The change from the first figure to the last, as exact as it is shown: "+3 уд/мин", "-0.4 кг" */
export function formatCoachReadinessMetricTrend(
  delta: number,
  definition: Pick<CoachReadinessChartDefinition, 'decimals' | 'unit'>,
): string {
  if (isUnchanged(delta)) return 'без изменений'
  const figure = formatCoachReadinessAxisValue(delta, definition)
  return [`${delta > 0 ? '+' : ''}${figure}`, definition.unit].filter(Boolean).join(' ')
}

export function getCoachReadinessMetricTrendClass(
  delta: number,
  { lowerIsBetter = false }: Pick<CoachReadinessChartDefinition, 'lowerIsBetter'>,
): 'is-good' | 'is-watch' {
  return isUnchanged(delta) || delta < 0 === lowerIsBetter ? 'is-good' : 'is-watch'
}

function createScale(min: number, max: number): CoachReadinessChartScale {
  return { min, max, ticks: [max, (min + max) / 2, min] }
}

function isUnchanged(delta: number): boolean {
  return Math.abs(delta) < 0.0001
}
