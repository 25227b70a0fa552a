import type { CoachAiReview, CoachDayAiPayload } from '../../types/coach-review'
import { compareText } from '../compare-text'
import { isRecord } from '../guards'

export function getCoachDayAiReviewKey(athleteId: string, entryDate: string): string {
  return `${athleteId}::${entryDate}`
}

/** The server's reviews of one day, newest first; the phone's own drafts are left out. */
export function getCoachAiReviewsForDay(
  reviews: readonly CoachAiReview[],
  athleteId: string,
  entryDate: string,
): CoachAiReview[] {
  return reviews
    .filter(
      review =>
        review.athleteId === athleteId && review.entryDate === entryDate && review.source !== 'local-rules',
    )
    .sort(sortCoachAiReviewsNewestFirst)
}

/** By athlete and day, the newest review of the server. */
export function buildCoachAiReviewByDay(reviews: readonly CoachAiReview[]): Record<string, CoachAiReview> {
  const oldestFirst = reviews
    .filter(review => review.source !== 'local-rules')
    .sort(sortCoachAiReviewsOldestFirst)
  return Object.fromEntries(
    oldestFirst.map(review => [getCoachDayAiReviewKey(review.athleteId, review.entryDate), review]),
  )
}

type Generated = Pick<CoachAiReview, 'generatedAt'>

export function sortCoachAiReviewsNewestFirst(left: Generated, right: Generated): number {
  return compareText(right.generatedAt, left.generatedAt)
}

export function sortCoachAiReviewsOldestFirst(left: Generated, right: Generated): number {
  return compareText(left.generatedAt, right.generatedAt)
}

/** Equal for equal content in any order of members: a review is out of date when it differs. */
export function getCoachDayAiPayloadFingerprint(payload: CoachDayAiPayload): string {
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

const SOURCE_LABELS: Record<CoachAiReview['source'], string> = {
  model: 'Серверный разбор',
  'server-rules': 'Разбор по правилам',
  'local-rules': 'Локальный разбор',
}

export function formatCoachDayAiReviewSource(source: CoachAiReview['source']): string {
  return SOURCE_LABELS[source] ?? SOURCE_LABELS['local-rules']
}

export function formatCoachDayAiReviewSourceWithFramework(
  review: Pick<CoachAiReview, 'source' | 'dayPayload'>,
): string {
  const label = formatCoachDayAiReviewSource(review.source)
  const context = readRecord(review.dayPayload, 'analysisContext')
  const version = context?.['frameworkVersion']
  return typeof version === 'string' && version ? `${label} · ${version}` : label
}

export function buildCoachAiReviewMissingItems(review: Pick<CoachAiReview, 'dayPayload'>): string[] {
  const missing = readRecord(review.dayPayload, 'dataQuality')?.['missing']
  const items = Array.isArray(missing) ? missing.filter(item => typeof item === 'string') : []
  return items.length ? items : ['Для текущего разбора данных достаточно.']
}

export function normalizeCoachAiAnalysisText(value: string): string {
  return value.toLowerCase().replaceAll('ё', 'е')
}

const WEIGHT_CUT_SIGNAL = new RegExp(
  [
    'weight[_\\s-]?cut',
    'сгон',
    'весогон',
    'стартов(?:ая|ой)?\\s+масс',
    'ограничени[ея]\\s+(?:вод|соли|соль|углевод)',
    'обезвож',
    'сушк',
    'углевод',
    'гликоген',
    'жкт',
  ].join('|'),
  'iu',
)

export function hasCoachAiExplicitWeightCutSignal(text: string): boolean {
  return WEIGHT_CUT_SIGNAL.test(text)
}

export function uniqueCoachAiStrings(items: readonly string[]): string[] {
  return [...new Set(items.map(item => item.trim()).filter(Boolean))]
}

const CONTACT_INTENSITY_LABELS = new Map([
  ['high', 'высокий'],
  ['moderate', 'средний'],
  ['low', 'низкий'],
])

export function formatCoachAiContactIntensity(value: string | null | undefined): string {
  return CONTACT_INTENSITY_LABELS.get(value ?? '') ?? 'нет'
}

function readRecord(value: unknown, key: string): Record<string, unknown> | null {
  const member = isRecord(value) ? value[key] : null
  return isRecord(member) ? member : null
}
