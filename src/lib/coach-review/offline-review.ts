/*
 * Builds a coach review from the day's data by fixed rules, without calling a server. The
 * observation, the risk notes and the actions are derived separately from the same day. The last
 * two start with fixed texts and hand their array to helpers that append to it, so the order of
 * the calls is the order that the coach reads. For the actions this order also decides what
 * survives the final cut.
 */
import type { CoachAiReview, CoachDayAiPayload } from '../../types/coach-review'
import type { DeviceHealthDailySummary } from '../../types/device-health'
import type { CoachDayData } from '../../types/training-day'
import { formatDurationHours } from '../device-health/device-health-values'
import { formatLoadValue } from '../training/day/execution-texts'
import {
  addOfflineCoachAiDataQualityActions,
  buildCoachDayDataQuality,
  isDeviceRestingHrHigh,
  isDeviceSleepLow,
} from './data-quality'
import { buildCoachDayAiPayload } from './day-payload'
import { listReportedPains } from './reported-pain'

/**
 * Further missing labels are dropped from the text without a hint that there are more.
 */
const MAX_MISSING_LABELS = 5
/**
 * The two fixed actions use up half of this, so at most two specific ones remain.
 */
const MAX_ACTIONS = 4

/**
 * Reviews a day on the phone by simple rules, for use without a server review. The texts say that this review
 * is limited.
 */
export function buildOfflineCoachDayAiReview(
  dayData: CoachDayData,
): CoachAiReview & { dayPayload: CoachDayAiPayload } {
  // The payload is kept with the review so that a later comparison with the current day can show
  // whether the review is outdated.
  return {
    athleteId: dayData.athleteId,
    dayPayload: buildCoachDayAiPayload(dayData),
    entryDate: dayData.date,
    generatedAt: new Date().toISOString(),
    observation: buildOfflineCoachAiObservation(dayData),
    riskNotes: buildOfflineCoachAiRiskNotes(dayData),
    source: 'local-rules',
    tomorrowActions: buildOfflineCoachAiTomorrowActions(dayData),
  }
}

/**
 * Without a plan there is nothing to compare, so the text stops there and leaves out the device
 * data too.
 */
export function buildOfflineCoachAiObservation({
  deviceHealthSummary,
  summary,
}: Pick<CoachDayData, 'deviceHealthSummary' | 'summary'>): string {
  if (summary.planCount === 0) {
    return 'Локальный разбор: на выбранный день нет назначенного плана. Для полной рекомендации нужен серверный разбор.'
  }
  // Exercises are the finer measure and are preferred. A day whose blocks have no exercises falls
  // back to blocks, as in "1/1 блоков".
  const done =
    summary.exerciseCount > 0
      ? `${summary.completedExerciseCount}/${summary.exerciseCount} упражнений`
      : `${summary.completedBlockCount}/${summary.blockCount} блоков`
  const load = `${formatLoadValue(summary.actualLoad)} из ${formatLoadValue(summary.plannedLoad)}`
  // The label is put in lower case because it stands in the middle of a sentence.
  const day = `день отмечен как «${summary.statusLabel.toLowerCase()}», выполнено ${done}, нагрузка ${load}.`
  return `Локальный разбор: ${day} ${formatOfflineCoachAiDeviceObservation(deviceHealthSummary)}`
}

/**
 * Tells two cases apart: null means that nothing was synchronized, while a summary without any of
 * the three numbers is reported as incomplete.
 */
export function formatOfflineCoachAiDeviceObservation(summary: DeviceHealthDailySummary | null): string {
  if (!summary) return 'Данные устройства за этот день не синхронизированы.'
  const sleepMinutes = summary.sleep?.durationMinutes
  const restingBpm = summary.heartRate?.restingBpm
  const workoutCount = summary.workout?.count
  // The type checks keep a real zero, so a count of 0 is still shown. A missing value becomes
  // false and is filtered out. For example, 450 minutes, 52 and 2 give "сон 7.5 ч, пульс покоя 52,
  // тренировки устройства: 2".
  const parts = [
    typeof sleepMinutes === 'number' && `сон ${formatDurationHours(sleepMinutes)}`,
    typeof restingBpm === 'number' && `пульс покоя ${formatLoadValue(restingBpm)}`,
    typeof workoutCount === 'number' && `тренировки устройства: ${workoutCount}`,
  ].filter(Boolean)
  return parts.length > 0 ? `По устройству: ${parts.join(', ')}.` : 'Данные устройства пришли неполностью.'
}

/**
 * Reported pains come directly after the fixed notice, ahead of notes on the plan, data quality,
 * execution, readiness and device.
 */
export function buildOfflineCoachAiRiskNotes(dayData: CoachDayData): string[] {
  const { readinessEntry, summary } = dayData
  const risks = [
    'Серверный разбор недоступен, поэтому это только ограниченная подсказка по данным на устройстве.',
    ...listReportedPains(dayData).map(pain => `Боль или ограничение: ${pain}.`),
  ]
  if (summary.planCount === 0) {
    risks.push(
      'Нет плановой нагрузки: проверьте выбранную дату или назначение плана после восстановления сети.',
    )
  }
  addOfflineCoachAiDataQualityRisks(risks, dayData)
  if (summary.status === 'missed') {
    risks.push('День не выполнен: не переносите весь объём автоматически без серверной проверки.')
  } else if (summary.status === 'partial') {
    risks.push('Есть частичное выполнение: проверьте список отмеченных и пропущенных упражнений вручную.')
  }
  // A green or absent entry adds nothing here.
  if (readinessEntry?.status === 'red') {
    risks.push('Готовность в красной зоне: перед нагрузкой нужна ручная проверка самочувствия.')
  } else if (readinessEntry?.status === 'yellow') {
    risks.push('Готовность требует внимания: тяжёлую работу лучше не добавлять до серверного разбора.')
  }
  addOfflineCoachAiDeviceRisks(risks, dayData)
  return risks
}

/**
 * Appends up to two notes to the given array: one that names the missing data and one for the
 * overall status. With the status "insufficient" both contain the same labels.
 */
export function addOfflineCoachAiDataQualityRisks(risks: string[], dayData: CoachDayData): void {
  const { missing, status } = buildCoachDayDataQuality(dayData)
  const labels = missing.slice(0, MAX_MISSING_LABELS).join(', ')
  if (missing.length > 0) risks.push(`Вывод ограничен, потому что не хватает ${labels}.`)
  if (status === 'partial') {
    risks.push('Данные частичные: не делайте уверенный вывод только по общей нагрузке.')
  } else if (status === 'insufficient') {
    risks.push(`Данных мало для анализа: не хватает ${labels}.`)
  }
}

export function addOfflineCoachAiDeviceRisks(
  risks: string[],
  { deviceHealthSummary, summary }: Pick<CoachDayData, 'deviceHealthSummary' | 'summary'>,
): void {
  if (!deviceHealthSummary) {
    risks.push(
      'Нет данных устройства: сон, пульс покоя и внешние тренировки не учитываются в локальном разборе.',
    )
    // The checks below need a summary, so a day without one gets just this note.
    return
  }
  if (isDeviceSleepLow(deviceHealthSummary)) {
    risks.push(
      'По устройству сон выглядит низким: перед тяжёлой работой стоит уточнить восстановление спортсмена.',
    )
  }
  if (isDeviceRestingHrHigh(deviceHealthSummary)) {
    risks.push(
      'Пульс покоя по устройству высокий: это повод проверить самочувствие и не повышать нагрузку автоматически.',
    )
  }
  // A missing count is treated as zero. Two device workouts on a partly completed day add the
  // note, while the same two on a completed day don't.
  if ((deviceHealthSummary.workout?.count ?? 0) > 0 && summary.status !== 'completed') {
    risks.push(
      'Устройство показывает тренировочную активность, но выполнение в плане отмечено не полностью: проверьте, не была ли работа сделана вне отметок.',
    )
  }
}

export function buildOfflineCoachAiTomorrowActions(dayData: CoachDayData): string[] {
  const { deviceHealthSummary, summary } = dayData
  const actions = [
    'Повторите разбор после восстановления сети, чтобы получить серверную рекомендацию.',
    'План и дневник не менялись.',
  ]
  // These actions come before those for the plan and the device, so they win when there are more
  // than four. On a day without data they take both free places.
  addOfflineCoachAiDataQualityActions(actions, dayData)
  if (summary.planCount === 0) {
    actions.push('Выберите день с назначенным планом или назначьте план перед повторным разбором.')
  } else if (summary.status === 'partial') {
    actions.push('До серверного разбора смотрите по упражнениям, что именно было пропущено.')
  } else if (summary.status === 'missed') {
    actions.push('Не переносите пропущенный день целиком без проверки готовности.')
  }
  addOfflineCoachAiDeviceActions(actions, deviceHealthSummary)
  // Duplicates are removed before the cut, so that a repeated text doesn't take the place of
  // another action. The set keeps the first occurrence and the order.
  return [...new Set(actions)].slice(0, MAX_ACTIONS)
}

/**
 * Adds one action at most: a request to synchronize if there is no summary, or a single shared
 * text for low sleep, a high pulse or both.
 */
export function addOfflineCoachAiDeviceActions(
  actions: string[],
  summary: DeviceHealthDailySummary | null,
): void {
  if (!summary) {
    actions.push(
      'Попросите спортсмена синхронизировать часы или приложение здоровья перед повторным разбором дня.',
    )
  } else if (isDeviceSleepLow(summary) || isDeviceRestingHrHigh(summary)) {
    actions.push(
      'Сверьте сон и пульс покоя с самочувствием, прежде чем оставлять тяжёлую работу на следующий день.',
    )
  }
}
