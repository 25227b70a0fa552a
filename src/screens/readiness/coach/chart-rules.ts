import type { CoachReadinessChartDefinition } from './chart-definitions'

export interface CoachReadinessChartScale {
  min: number
  max: number
  /** The values of the grid lines, from top to bottom. */
  ticks: [number, number, number]
}

/** Returns an axis with round limits that contains all values. The athlete's usual value may lie outside. */
export function getCoachReadinessChartScale(
  values: readonly number[],
  { axis }: Pick<CoachReadinessChartDefinition, 'axis'>,
): CoachReadinessChartScale {
  if ('min' in axis) return createScale(axis.min, axis.max)
  const low = Math.min(...values)
  const high = Math.max(...values)
  const range = Math.max((high - low) * 1.35, axis.minWindow)
  const step = axis.steps.find(([upTo]) => range <= upTo)?.[1] ?? 1
  const middle = (low + high) / 2
  // Rounds the result of the division, because 69.6 / 0.2 is 347.99999999999994 in JavaScript.
  const countSteps = (value: number) => Number((value / step).toFixed(6))
  return createScale(
    Math.floor(countSteps(middle - range / 2)) * step,
    Math.ceil(countSteps(middle + range / 2)) * step,
  )
}

/**
 * True if the markup of a chart contains the value of this point, visible or not. With more than 15 points,
 * only the last value and every second or third one are included.
 */
export function shouldRenderCoachMetricValueLabel(
  index: number,
  total: number,
  { hasValueLabels }: Pick<CoachReadinessChartDefinition, 'hasValueLabels'>,
): boolean {
  if (!hasValueLabels) return false
  if (total <= 15 || index === total - 1) return true
  return index % (total <= 22 ? 2 : 3) === 0
}

/** Returns for example "84" or "72.5". */
export function formatCoachReadinessAxisValue(
  value: number,
  { decimals }: Pick<CoachReadinessChartDefinition, 'decimals'>,
): string {
  return decimals === 0 ? String(Math.round(value)) : value.toFixed(decimals)
}

/** Describes the difference between the first and the last value, for example "+3 уд/мин" or "-0.4 кг". */
export function formatCoachReadinessMetricTrend(
  delta: number,
  definition: Pick<CoachReadinessChartDefinition, 'decimals' | 'unit'>,
): string {
  if (isUnchanged(delta)) return 'без изменений'
  const value = formatCoachReadinessAxisValue(delta, definition)
  return [`${delta > 0 ? '+' : ''}${value}`, definition.unit].filter(Boolean).join(' ')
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
