/*
 * Judges how complete the data of an athlete's day is and turns the gaps into a status, texts and
 * advice for the coach. `buildCoachDayDataQuality` applies each rule in `SIGNAL_RULES` to the day,
 * and the limitation text and the offline actions are cut from its lists. The order of the rules
 * therefore decides which gaps are still mentioned after the cut. The two device checks at the end
 * are independent of this and compare single values with fixed limits.
 */
import type {
  CoachDayDataQuality,
  CoachDayDataQualitySignal,
  CoachDayDataQualityStatus,
} from '../../types/coach-review'
import type { DeviceHealthDailySummary } from '../../types/device-health'
import type { CoachDayData } from '../../types/training-day'
import {
  hasDeviceOxygenSaturationData,
  hasDeviceRestingHeartRateData,
  hasDeviceSleepData,
} from '../device-health/device-health-values'

type DayData = Pick<
  CoachDayData,
  | 'summary'
  | 'readinessEntry'
  | 'deviceHealthSummary'
  | 'deviceWorkouts'
  | 'deviceWorkoutLinks'
  | 'hasExecutionMarks'
  | 'latestDiaryEntry'
>

/**
 * `present` is left out because it is a result: `isPresent` computes it for each day.
 */
interface SignalRule extends Omit<CoachDayDataQualitySignal, 'present'> {
  isPresent: (day: DayData) => boolean
}

/** The signals: the kinds of data that a complete day contains. They are always listed in this order. */
const SIGNAL_RULES: readonly SignalRule[] = [
  {
    key: 'readiness',
    label: 'готовность',
    action: 'Попросите спортсмена отправить готовность за выбранный день.',
    isPresent: day => day.readinessEntry !== null,
  },
  {
    key: 'plan',
    label: 'план',
    action: 'Назначьте план или выберите день с планом.',
    isPresent: hasPlan,
  },
  {
    key: 'execution',
    label: 'выполнение',
    action: 'Попросите спортсмена отметить выполнение упражнений.',
    // Without a plan there is nothing to carry out, so the signal counts as present and the day
    // lacks only the plan. A linked device workout replaces the athlete's marks.
    isPresent: day => !hasPlan(day) || day.hasExecutionMarks || hasLinkedWorkout(day),
  },
  {
    key: 'actualValues',
    label: 'фактические значения нагрузки',
    action: 'Попросите спортсмена указать фактические подходы, повторы, вес или длительность.',
    // This is a gap only if a planned day has marks, its load is estimated, and no device workout
    // is linked. Without marks, the `execution` rule already reports the problem, so the athlete
    // isn't asked for values as well.
    isPresent: day =>
      !hasPlan(day) || !day.hasExecutionMarks || !day.summary.actualLoadIsEstimated || hasLinkedWorkout(day),
  },
  {
    key: 'coachComment',
    label: 'комментарий тренера',
    action: 'Добавьте короткий комментарий тренера по дню.',
    isPresent: day => day.latestDiaryEntry !== null,
  },
  {
    key: 'deviceSync',
    label: 'синхронизация устройства',
    action: 'Попросите спортсмена синхронизировать часы или приложение здоровья.',
    isPresent: day => day.deviceHealthSummary !== null,
  },
  {
    key: 'sleep',
    label: 'сон',
    action: 'Проверьте доступ приложения здоровья ко сну и повторите синхронизацию.',
    isPresent: day => hasDeviceSleepData(day.deviceHealthSummary),
  },
  {
    key: 'restingHr',
    label: 'пульс покоя',
    action: 'Проверьте доступ приложения здоровья к пульсу и повторите синхронизацию.',
    isPresent: day => hasDeviceRestingHeartRateData(day.deviceHealthSummary),
  },
  {
    key: 'oxygenSaturation',
    label: 'SpO2',
    action: 'Проверьте доступ приложения здоровья к SpO2 и повторите синхронизацию.',
    isPresent: day => hasDeviceOxygenSaturationData(day.deviceHealthSummary),
  },
  {
    key: 'deviceWorkout',
    label: 'тренировки с устройства',
    action: 'Проверьте, пришли ли тренировки с устройства за выбранный день.',
    // The workout can come from the daily summary or from the list of single workouts, so a day
    // without a summary can still pass.
    isPresent: day => Boolean(day.deviceHealthSummary?.workout) || day.deviceWorkouts.length > 0,
  },
]

/** Only these signals decide whether the data is complete, partial or insufficient. */
const CRITICAL_SIGNALS: ReadonlySet<string> = new Set([
  'readiness',
  'plan',
  'execution',
  'actualValues',
  'sleep',
  'restingHr',
])

const STATUS_LABELS: Record<CoachDayDataQualityStatus, string> = {
  complete: 'Данных достаточно',
  partial: 'Данные частичные',
  insufficient: 'Данных мало для анализа',
}

/**
 * Both limits keep the first gaps in rule order, so a rule moved up can push another one out of
 * the text or the advice.
 */
const MAX_LIMITATIONS = 6
const MAX_OFFLINE_ACTIONS = 2
const SHORT_SLEEP_MINUTES = 360
const POOR_SLEEP_SCORE = 60
const HIGH_RESTING_BPM = 80

export function buildCoachDayDataQuality(day: DayData): CoachDayDataQuality {
  // Copies the fields one by one so that the `isPresent` function doesn't end up in the result.
  const signals = SIGNAL_RULES.map(({ action, key, label, isPresent }) => ({
    action,
    key,
    label,
    present: isPresent(day),
  }))
  const missing = signals.filter(signal => !signal.present)
  const gapCount = missing.filter(signal => CRITICAL_SIGNALS.has(signal.key)).length
  // One or two critical gaps make the data partial, three or more insufficient. A day without any
  // records lacks four (readiness, plan, sleep and resting heart rate) and is insufficient. Its
  // missing comment, device sync, SpO2 and workouts don't count here, so a complete day can still
  // have entries in `missing`.
  const status = gapCount === 0 ? 'complete' : gapCount <= 2 ? 'partial' : 'insufficient'
  return {
    actions: missing.map(signal => signal.action),
    available: signals.filter(signal => signal.present).map(signal => signal.label),
    missing: missing.map(signal => signal.label),
    signals,
    status,
    statusLabel: STATUS_LABELS[status],
  }
}

export function buildCoachDayAiLimitations({ missing }: Pick<CoachDayDataQuality, 'missing'>): string[] {
  if (missing.length === 0) return []
  return [`Вывод ограничен, потому что не хватает ${missing.slice(0, MAX_LIMITATIONS).join(', ')}.`]
}

/**
 * Adds advice for the coach on how to get missing data to the `actions` of a review that the app creates
 * without the server. Covers at most two kinds of missing data.
 */
export function addOfflineCoachAiDataQualityActions(actions: string[], day: DayData): void {
  // Changes the caller's array and keeps the advice that is already in it.
  actions.push(...buildCoachDayDataQuality(day).actions.slice(0, MAX_OFFLINE_ACTIONS))
}

/**
 * Either value is enough: 480 minutes with a score of 59 is low. Both limits are exclusive, so 360
 * minutes with a score of 60 is not.
 */
export function isDeviceSleepLow(summary: Pick<DeviceHealthDailySummary, 'sleep'>): boolean {
  // Absent sleep, absent fields and null all end up as null, which the checks skip. Unknown sleep
  // is therefore never reported as low.
  const { durationMinutes = null, score = null } = summary.sleep ?? {}
  return (
    (durationMinutes !== null && durationMinutes < SHORT_SLEEP_MINUTES) ||
    (score !== null && score < POOR_SLEEP_SCORE)
  )
}

export function isDeviceRestingHrHigh(summary: Pick<DeviceHealthDailySummary, 'heartRate'>): boolean {
  // An unknown rate becomes 0 and stays below the limit. Unlike the sleep limits, this one is
  // inclusive: 80 is high.
  return (summary.heartRate?.restingBpm ?? 0) >= HIGH_RESTING_BPM
}

function hasPlan({ summary }: DayData): boolean {
  return summary.planCount > 0
}

function hasLinkedWorkout({ deviceWorkoutLinks }: DayData): boolean {
  return deviceWorkoutLinks.length > 0
}
