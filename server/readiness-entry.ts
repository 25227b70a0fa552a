import { calculateReadinessPolicy } from '../src/lib/readiness/policy'
import type { ReadinessAnswers, ReadinessObservationContext } from '../src/types/readiness'
import type { RecordTypes } from './records'

export interface Morning {
  entryDate: string
  answers: ReadinessAnswers
  observationContext: ReadinessObservationContext
  calculatedAt: string
}

/** The answers of a morning with what they come to. */
export function createReadinessEntry(
  { athleteId, baselineRestingHr }: { athleteId: string; baselineRestingHr: number | null },
  { entryDate, answers, observationContext, calculatedAt }: Morning,
): RecordTypes['readiness'] {
  const { score, status, explanation, formulaVersion, flags } = calculateReadinessPolicy({
    values: answers,
    baseline: { baselineRestingHr },
    entryDate,
    calculatedAt,
    observationContext,
  })
  return {
    id: getEntryId(athleteId, entryDate),
    athleteId,
    entryDate,
    ...answers,
    score,
    status,
    explanation,
    assessment: { observationContext, calculatedAt, applied: { formulaVersion, flags } },
  }
}

/** One entry for each day of an athlete. */
export function getEntryId(athleteId: string, day: string): string {
  return `${athleteId}:${day}`
}
