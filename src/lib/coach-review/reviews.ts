/**
 * Reviews: an automatic assessment of one athlete's day for the coach. The server makes them with a model or by
 * rules. Without a connection, the phone makes a simpler one by rules of its own.
 */
import type { CoachAiReview } from '../../types/coach-review'
import { compareText } from '../compare-text'
import { readReviewedDay } from './reviewed-day'

export function getCoachDayAiReviewKey(athleteId: string, entryDate: string): string {
  return `${athleteId}::${entryDate}`
}

/** Returns the server's reviews of one day, newest first. Leaves out reviews that were made on the phone. */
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

/** Returns the newest server review of each day. The keys are those of `getCoachDayAiReviewKey`. */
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
  const version = readReviewedDay(review).context?.frameworkVersion
  return version ? `${label} · ${version}` : label
}

export function buildCoachAiReviewMissingItems(review: Pick<CoachAiReview, 'dayPayload'>): string[] {
  const { missing } = readReviewedDay(review)
  return missing.length > 0 ? missing : ['Для текущего разбора данных достаточно.']
}
