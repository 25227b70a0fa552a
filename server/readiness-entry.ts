import { calculateReadinessPolicy } from '../src/lib/readiness/policy'
import type { ReadinessAnswers, ReadinessObservationContext } from '../src/types/readiness'
import type { RecordTypes } from './records'

export interface ReadinessSubmission {
  entryDate: string
  answers: ReadinessAnswers
  observationContext: ReadinessObservationContext
  calculatedAt: string
}

/** Calculates the readiness from the athlete's answers and returns the entry to store. */
export function createReadinessEntry(
  { athleteId, baselineRestingHr }: { athleteId: string; baselineRestingHr: number | null },
  { entryDate, answers, observationContext, calculatedAt }: ReadinessSubmission,
): RecordTypes['readiness'] {
  const { score, status, explanation, formulaVersion, flags } = calculateReadinessPolicy({
    values: answers,
    baseline: { baselineRestingHr },
    entryDate,
    calculatedAt,
    observationContext,
  })
  return {
    id: getReadinessEntryId(athleteId, entryDate),
    athleteId,
    entryDate,
    ...answers,
    score,
    status,
    explanation,
    assessment: { observationContext, calculatedAt, applied: { formulaVersion, flags } },
  }
}

/**
 * Returns the same ID for all entries of an athlete and day, so that a new entry replaces the earlier one.
 */
export function getReadinessEntryId(athleteId: string, day: string): string {
  return `${athleteId}:${day}`
}
