import type { CoachAiReview } from '../../types/coach-review'
import { compareText } from '../compare-text'
import { readReviewedDay } from './reviewed-day'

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
