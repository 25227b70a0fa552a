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
  /** The class that sets the color of the chart. */
  lineClass: string
  axis: FixedAxis | FreeAxis
  /** True if the values are shown above their points. */
  hasValueLabels?: boolean
  /** The field with the athlete's usual value, which is drawn as a dashed line. */
  reference?: keyof CoachAthlete & `baseline${string}`
}

/** An axis that always shows the complete range of possible answers. */
interface FixedAxis {
  min: number
  max: number
}

/** An axis that adapts to the values. */
interface FreeAxis {
  /** The smallest range of the axis. Otherwise small changes would look large. */
  minWindow: number
  /**
   * The step for each range of the axis, smallest range first. The step applies to ranges up to `upTo`. The
   * axis begins and ends at a multiple of its step.
   */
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
