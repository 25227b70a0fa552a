import type { FormDraftFields } from '../../types/form-draft'
import type {
  ReadinessAnswers,
  ReadinessEntry,
  ReadinessObservationContext,
  ReadinessPayload,
} from '../../types/readiness'
import { normalizeDateValue } from '../dates'
import { parseNumber } from '../forms'
import { isOneOf, isRecord } from '../guards'
import { preserveReportedDateTime } from '../reported-time'
import { numericBounds, type ReadinessNumber, TRAINING_RELATIONS, validNumber } from './readiness-answers'

/** The values that the readiness form shows. Null means that the question is not answered. */
export type ReadinessDraft = { [Field in keyof ReadinessAnswers]: ReadinessAnswers[Field] | null }

/** The text of each form control by its name. Disabled controls are missing. */
export type ReadinessFormFields = Partial<Record<string, string>>

/** Stored answers, possibly from another version of the app. */
export type GivenAnswers = Partial<ReadinessDraft> & { entryDate: string }

/**
 * Fills the form with the stored answers, and missing ones with values from the watch. Ignores answers of
 * another date, because they say nothing about this day.
 */
export function createReadinessDraft(
  entry: GivenAnswers | null,
  date: string,
  watch: Partial<Pick<ReadinessDraft, 'restingHr' | 'sleepHours'>> | null = null,
): ReadinessDraft {
  const storedAnswers: Partial<ReadinessDraft> = entry?.entryDate === date ? entry : {}
  return {
    sleepHours: storedAnswers.sleepHours ?? watch?.sleepHours ?? null,
    sleepQuality: storedAnswers.sleepQuality ?? null,
    generalFeeling: storedAnswers.generalFeeling ?? null,
    fatigueLevel: storedAnswers.fatigueLevel ?? null,
    muscleSoreness: storedAnswers.muscleSoreness ?? null,
    motivationLevel: storedAnswers.motivationLevel ?? null,
    restingHr: storedAnswers.restingHr ?? watch?.restingHr ?? null,
    bodyWeight: storedAnswers.bodyWeight ?? null,
    painLevel: storedAnswers.painLevel ?? null,
    illnessFlag: storedAnswers.illnessFlag ?? null,
    feverFlag: storedAnswers.feverFlag ?? null,
  }
}

/** Converts the form to the request body. Returns null if an answer is missing or invalid. */
export function parseReadinessDraft(fields: ReadinessFormFields, today: string): ReadinessPayload | null {
  const entryDate = normalizeDateValue(fields['entryDate'])
  const numbers = readNumbers(fields)
  const illnessFlag = readFlag(fields['illnessFlag'])
  const feverFlag = readFlag(fields['feverFlag'])
  const observationContext = readObservation(fields)
  if (!entryDate || entryDate > today || !numbers || !observationContext) return null
  if (illnessFlag === null || feverFlag === null) return null
  return { entryDate, ...numbers, illnessFlag, feverFlag, observationContext }
}

/** True if the draft contains exactly the answers that the server has saved. */
export function isSavedDraft(draft: FormDraftFields, entry: ReadinessEntry): boolean {
  const { entryDate, assessment } = entry
  const observedAt = assessment?.observationContext?.observedAt ?? ''
  const texts = Object.entries(draft).filter(
    (field): field is [string, string] => typeof field[1] === 'string',
  )
  const fields = { ...Object.fromEntries(texts), entryDate, originalObservedAt: observedAt }
  const payload = parseReadinessDraft(fields, entryDate)
  return payload !== null && isSameReadinessEntry({ ...payload }, entry)
}

/** True if the server has saved exactly the answers of this payload. */
export function isSameReadinessEntry(payload: Record<string, unknown>, entry: ReadinessEntry): boolean {
  const { observationContext, ...answers } = payload
  const reported = isRecord(observationContext) ? observationContext : {}
  const saved = entry.assessment?.observationContext
  return (
    (reported['observedAt'] ?? null) === (saved?.observedAt ?? null) &&
    (reported['trainingRelation'] ?? 'unknown') === (saved?.trainingRelation ?? 'unknown') &&
    Object.entries(answers).every(([name, answer]) => entry[name as keyof ReadinessEntry] === answer)
  )
}

function readNumbers(fields: ReadinessFormFields): Pick<ReadinessAnswers, ReadinessNumber> | null {
  const names = Object.keys(numericBounds) as ReadinessNumber[]
  const numbers = names.map(name => [name, parseNumber(fields[name] ?? '')] as const)
  return numbers.every(([name, value]) => validNumber(name, value))
    ? (Object.fromEntries(numbers) as Pick<ReadinessAnswers, ReadinessNumber>)
    : null
}

function readFlag(text: string | undefined): boolean | null {
  return isOneOf(['true', 'false'], text) ? text === 'true' : null
}

/** Returns null for an invalid time or a time in the future. The time may be missing. */
function readObservation(fields: ReadinessFormFields): ReadinessObservationContext | null {
  const { observedAt: enteredTime, originalObservedAt = '', trainingRelation = 'unknown' } = fields
  const observedAt = enteredTime ? preserveReportedDateTime(enteredTime, originalObservedAt) : null
  const isPossible = !enteredTime || (observedAt !== null && Date.parse(observedAt) <= Date.now())
  return isPossible && isOneOf(TRAINING_RELATIONS, trainingRelation) ? { observedAt, trainingRelation } : null
}
