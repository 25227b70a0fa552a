import { isOneOf } from '../lib/guards'
import { readJson, writeJson } from './json-records'

/** The metrics, in the order in which the settings show them. */
export const COACH_READINESS_CHART_OPTION_ORDER = [
  'readiness',
  'restingHr',
  'bodyWeight',
  'sleepHours',
  'fatigueLevel',
  'muscleSoreness',
  'motivationLevel',
  'painLevel',
] as const
export const COACH_READINESS_CHART_PERIODS = [15, 20, 30] as const

export type CoachReadinessChartMetric = (typeof COACH_READINESS_CHART_OPTION_ORDER)[number]
export type CoachReadinessChartPeriod = (typeof COACH_READINESS_CHART_PERIODS)[number]

export const DEFAULT_COACH_READINESS_CHART_METRICS: readonly CoachReadinessChartMetric[] = [
  'readiness',
  'restingHr',
  'bodyWeight',
]
export const COACH_READINESS_CHART_LIMIT = 4

const METRICS_KEY = 'kaldrin.mobile.coachReadinessChartMetrics'
const PERIOD_KEY = 'kaldrin.mobile.coachReadinessChartPeriod'

export function loadCoachReadinessChartMetrics(): CoachReadinessChartMetric[] {
  return normalizeCoachReadinessChartMetrics(readJson(METRICS_KEY, null))
}

export function saveCoachReadinessChartMetrics(metrics: readonly CoachReadinessChartMetric[]): void {
  writeJson(METRICS_KEY, normalizeCoachReadinessChartMetrics(metrics))
}

export function loadCoachReadinessChartPeriod(): CoachReadinessChartPeriod {
  return normalizeCoachReadinessChartPeriod(readJson(PERIOD_KEY, null))
}

export function saveCoachReadinessChartPeriod(period: CoachReadinessChartPeriod): void {
  writeJson(PERIOD_KEY, normalizeCoachReadinessChartPeriod(period))
}

/**
 * Removes unknown and duplicate metrics and keeps the first four. Returns the default metrics if none are
 * left.
 */
export function normalizeCoachReadinessChartMetrics(value: unknown): CoachReadinessChartMetric[] {
  const metrics = Array.isArray(value)
    ? value.filter(metric => isOneOf(COACH_READINESS_CHART_OPTION_ORDER, metric))
    : []
  const chosen = [...new Set(metrics)].slice(0, COACH_READINESS_CHART_LIMIT)
  return chosen.length > 0 ? chosen : [...DEFAULT_COACH_READINESS_CHART_METRICS]
}

/**
 * Returns a period in days. Accepts numbers and numeric texts. Returns 30 if the value is not one of the
 * periods.
 */
export function normalizeCoachReadinessChartPeriod(value: unknown): CoachReadinessChartPeriod {
  return COACH_READINESS_CHART_PERIODS.find(period => period === Number(value)) ?? 30
}
