import type { CoachAiReview, CoachDayAiPayload } from '../../types/coach-review'
import { isRecord } from '../guards'
import { readReviewedDay } from './reviewed-day'

/** Returns the same text for the same content, whatever the order of the keys. */
export function getCoachDayAiPayloadFingerprint(payload: object): string {
  return JSON.stringify(sortJsonForFingerprint(payload))
}

export function sortJsonForFingerprint(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(sortJsonForFingerprint)
  if (!isRecord(value)) return value
  return Object.fromEntries(
    Object.keys(value)
      .sort()
      .map(key => [key, sortJsonForFingerprint(value[key])]),
  )
}

/**
 * True if the day has changed since it was reviewed. A new sync time of the watch alone doesn't count as a
 * change.
 */
export function isCoachAiReviewStale(
  { dayPayload }: Pick<CoachAiReview, 'dayPayload'>,
  currentPayload: CoachDayAiPayload,
): boolean {
  const [reviewed, current] = [dayPayload, currentPayload].map(payload =>
    getCoachDayAiPayloadFingerprint(withoutSyncTime(payload)),
  )
  return reviewed !== current
}

/**
 * True if the athlete has reported a pain that the review doesn't consider. Its advice must then not be used.
 */
export function isReviewMissingPain(
  review: Pick<CoachAiReview, 'dayPayload'>,
  currentPayload: CoachDayAiPayload,
): boolean {
  const { pains } = readReviewedDay(review)
  return readReviewedDay({ dayPayload: currentPayload }).pains.some(pain => !pains.includes(pain))
}

export function buildCoachAiReviewStaleReason(
  review: Pick<CoachAiReview, 'dayPayload'>,
  currentPayload: CoachDayAiPayload,
): string {
  if (isReviewMissingPain(review, currentPayload)) {
    return 'Разбор устарел: он не знает о боли или ограничении, о которых сообщил спортсмен. Обновите разбор.'
  }
  const { context, load, missing } = readReviewedDay(review)
  const current = readReviewedDay({ dayPayload: currentPayload })
  if (!context) return 'Разбор устарел: обновилась методика KALDRIN QEV для анализа борьбы.'
  if (load.actual !== current.load.actual || load.planned !== current.load.planned) {
    return 'Разбор устарел: изменилась нагрузка план/факт.'
  }
  if (JSON.stringify(missing) !== JSON.stringify(current.missing)) {
    return 'Разбор устарел: изменился набор доступных данных.'
  }
  return 'Разбор устарел: выбранный день обновился после последнего разбора.'
}

function withoutSyncTime(payload: object): object {
  const deviceHealth = isRecord(payload) ? payload['deviceHealth'] : null
  return isRecord(deviceHealth) ? { ...payload, deviceHealth: { ...deviceHealth, syncedAt: null } } : payload
}
