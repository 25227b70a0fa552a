import type { CoachReadinessChartMetric } from '../../../storage/chart-preferences'
import type { CoachAthlete } from '../../../types/coach-review'
import type { ReadinessEntry } from '../../../types/readiness'

export interface CoachReadinessChartDefinition {
  field: Exclude<keyof ReadinessEntry, 'athleteId' | 'entryDate' | 'status' | 'explanation' | 'assessment'>
  label: string
  detail: string
  unit: string
  decimals: 0 | 1
  lowerIsBetter?: boolean
  /** Colours the card. */
  lineClass: string
  axis: FixedAxis | FreeAxis
  /** The figures stand above the line. */
  hasValueLabels?: boolean
  /** The athlete's usual figure, drawn as a dashed line. */
  reference?: keyof CoachAthlete & `baseline${string}`
}

/** The ends of an answer's scale. */
interface FixedAxis {
  min: number
  max: number
}

/** Follows the figures. */
interface FreeAxis {
  /** Small changes must not look large. */
  minWindow: number
  /** The distance of round ticks, by the widest window that it serves. */
  steps: readonly [upTo: number, step: number][]
}

export const COACH_READINESS_CHART_DEFINITIONS: Record<
  CoachReadinessChartMetric,
  CoachReadinessChartDefinition
> = {
  readiness: {
    field: 'score',
    label: 'Готовность',
    detail: 'общая оценка',
    unit: '',
    decimals: 0,
    lineClass: 'is-readiness',
    axis: { min: 0, max: 100 },
    hasValueLabels: true,
  },
  restingHr: {
    field: 'restingHr',
    label: 'Пульс покоя',
    detail: 'пульс покоя',
    unit: 'уд/мин',
    decimals: 0,
    lowerIsBetter: true,
    lineClass: 'is-pulse',
    axis: {
      minWindow: 18,
      steps: [
        [20, 5],
        [Number.POSITIVE_INFINITY, 10],
      ],
    },
    hasValueLabels: true,
    reference: 'baselineRestingHr',
  },
  bodyWeight: {
    field: 'bodyWeight',
    label: 'Вес',
    detail: 'изменение веса',
    unit: 'кг',
    decimals: 1,
    lineClass: 'is-weight',
    axis: {
      minWindow: 1,
      steps: [
        [1.2, 0.2],
        [3, 0.5],
        [Number.POSITIVE_INFINITY, 1],
      ],
    },
    hasValueLabels: true,
    reference: 'baselineWeightKg',
  },
  sleepHours: {
    field: 'sleepHours',
    label: 'Сон',
    detail: 'часы сна',
    unit: 'ч',
    decimals: 1,
    lineClass: 'is-sleep',
    axis: {
      minWindow: 2,
      steps: [
        [3, 0.5],
        [Number.POSITIVE_INFINITY, 1],
      ],
    },
  },
  fatigueLevel: {
    field: 'fatigueLevel',
    label: 'Усталость',
    detail: 'ниже лучше',
    unit: '/5',
    decimals: 0,
    lowerIsBetter: true,
    lineClass: 'is-fatigue',
    axis: { min: 1, max: 5 },
  },
  muscleSoreness: {
    field: 'muscleSoreness',
    label: 'Мышцы',
    detail: 'ниже лучше',
    unit: '/5',
    decimals: 0,
    lowerIsBetter: true,
    lineClass: 'is-muscles',
    axis: { min: 1, max: 5 },
  },
  motivationLevel: {
    field: 'motivationLevel',
    label: 'Мотивация',
    detail: 'выше лучше',
    unit: '/5',
    decimals: 0,
    lineClass: 'is-motivation',
    axis: { min: 1, max: 5 },
  },
  painLevel: {
    field: 'painLevel',
    label: 'Боль',
    detail: 'ниже лучше',
    unit: '/10',
    decimals: 0,
    lowerIsBetter: true,
    lineClass: 'is-pain',
    axis: { min: 0, max: 10 },
  },
}
