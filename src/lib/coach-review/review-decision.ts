/*
 * Rates a stored review for display: how far it can be relied on, and what it means for the next
 * load. Both functions read the day through readReviewedDay, and the confidence level must be
 * computed first because the decision takes it as an argument. Reported pain overrides the other
 * signals in the decision.
 */
import type { CoachAiReview } from '../../types/coach-review'
import { readReviewedDay } from './reviewed-day'

export interface CoachAiReviewConfidence {
  label: string
  level: 'high' | 'medium' | 'low'
  reason: string
}

export interface CoachAiReviewDecision {
  detail: string
  label: string
  text: string
  tone: 'normal' | 'caution' | 'risk'
}

const MAX_MISSING_FOR_MEDIUM = 5
const MAX_MISSING_LABELS = 6
/**
 * An absolute difference in load units, not a share of the plan.
 */
const MAX_LOAD_DIFFERENCE = 0.1

/**
 * Both patterns are lower case and have no "i" flag, so the texts must be lowercased before the
 * test. They match word stems, which means that rewording a note or action can change the tone.
 */
const SERIOUS_RISK = /красн|критич|травм|боль|не\s+усиливать|снизить|снижен|risk|critical/
/**
 * The first fixed action of an offline review contains "восстановления", so such a review never
 * gets the tone "normal".
 */
const NEEDS_CHECK = /провер|данн|восстанов|готов/

const DECISION_LABELS: Record<CoachAiReviewDecision['tone'], string> = {
  normal: 'Норма',
  caution: 'Осторожно',
  risk: 'Риск',
}

/** Returns how reliable a review is. This depends on the data that was missing when it was made. */
export function buildCoachAiReviewConfidence(
  review: Pick<CoachAiReview, 'dayPayload'>,
): CoachAiReviewConfidence {
  const { missing, pains } = readReviewedDay(review)
  // Pain lowers the confidence only when the data is complete. Otherwise the number of missing
  // labels decides: four give medium, six give low.
  if (missing.length === 0 && pains.length > 0) {
    const reason = 'Боль или ограничение по данным не оценить: решает разговор со спортсменом.'
    return { label: 'Средняя', level: 'medium', reason }
  }
  if (missing.length === 0) {
    const reason = 'План, выполнение и контекст восстановления достаточны для уверенного разбора.'
    return { label: 'Высокая', level: 'high', reason }
  }
  const reason = `Не хватает: ${missing.slice(0, MAX_MISSING_LABELS).join(', ')}.`
  return missing.length <= MAX_MISSING_FOR_MEDIUM
    ? { label: 'Средняя', level: 'medium', reason }
    : { label: 'Низкая', level: 'low', reason }
}

export function buildCoachAiReviewDecision(
  review: CoachAiReview,
  confidenceLevel: CoachAiReviewConfidence['level'],
): CoachAiReviewDecision {
  const { executionStatus, load, missing, pains, readinessStatus } = readReviewedDay(review)
  if (pains.length > 0) {
    return {
      label: DECISION_LABELS.risk,
      tone: 'risk',
      detail: 'Сначала разговор со спортсменом',
      text: 'Спортсмен сообщил о боли или ограничении: следующую нагрузку решайте после разговора с ним.',
    }
  }
  // Found by the label's text, so this must stay in step with the wording of the missing data.
  const isEstimated = missing.some(label => label.toLowerCase().includes('фактические значения нагрузки'))
  const isAsPlanned =
    executionStatus === 'completed' && load.delta !== null && Math.abs(load.delta) < MAX_LOAD_DIFFERENCE
  const isHardRisk = SERIOUS_RISK.test(review.riskNotes.join(' ').toLowerCase())
  // Stricter than the check for a day as planned: a difference of 0.05 still counts as planned but
  // already gives caution, and so does an unknown difference.
  const isCaution =
    confidenceLevel !== 'high' ||
    load.delta !== 0 ||
    NEEDS_CHECK.test(review.tomorrowActions.join(' ').toLowerCase())
  const tone = isHardRisk || confidenceLevel === 'low' ? 'risk' : isCaution ? 'caution' : 'normal'
  const decision = { label: DECISION_LABELS[tone], tone } as const

  // Must come before the next check, because a completed day can have a difference of 0 without
  // entered load values.
  if (isEstimated) {
    return {
      ...decision,
      detail: 'Фактическая нагрузка расчётная · запросите подходы, повторы, вес или длительность',
      text: 'Выполнение отмечено, но точное совпадение с планом не подтверждено фактическими значениями.',
    }
  }
  // Confidence is checked before readiness, so the text about the red zone appears only with high
  // confidence.
  if (isAsPlanned) {
    return {
      ...decision,
      detail: 'День зачтён · следующий день решать по восстановлению',
      text:
        confidenceLevel !== 'high'
          ? 'Факт совпал с планом, но без данных восстановления следующий день нельзя усиливать автоматически.'
          : readinessStatus === 'red'
            ? 'Факт совпал с планом, но готовность в красной зоне: следующую нагрузку решайте, когда увидите спортсмена.'
            : 'Факт совпал с планом; следующий день можно вести по плановой логике.',
    }
  }
  return {
    ...decision,
    detail:
      executionStatus === 'partial'
        ? 'Частичное выполнение · проверьте, почему план не закрыт полностью'
        : 'Разберите день перед изменением следующей нагрузки',
    text: review.observation,
  }
}
