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

/** What the questionnaire shows; null stands for a question without an answer. */
export type ReadinessDraft = { [Field in keyof ReadinessAnswers]: ReadinessAnswers[Field] | null }

/** The text of each control by its name; a locked control yields none. */
export type ReadinessFormFields = Partial<Record<string, string>>

/** Answers that were given before, by whatever version of the application. */
export type GivenAnswers = Partial<ReadinessDraft> & { entryDate: string }

/** Only the day itself fills its questionnaire: yesterday's answers say nothing about this morning. */
export function createReadinessDraft(
  entry: GivenAnswers | null,
  date: string,
  watch: Partial<Pick<ReadinessDraft, 'restingHr' | 'sleepHours'>> | null = null,
): ReadinessDraft {
  const given: Partial<ReadinessDraft> = entry?.entryDate === date ? entry : {}
  return {
    sleepHours: given.sleepHours ?? watch?.sleepHours ?? null,
    sleepQuality: given.sleepQuality ?? null,
    generalFeeling: given.generalFeeling ?? null,
    fatigueLevel: given.fatigueLevel ?? null,
    muscleSoreness: given.muscleSoreness ?? null,
    motivationLevel: given.motivationLevel ?? null,
    restingHr: given.restingHr ?? watch?.restingHr ?? null,
    bodyWeight: given.bodyWeight ?? null,
    painLevel: given.painLevel ?? null,
    illnessFlag: given.illnessFlag ?? null,
    feverFlag: given.feverFlag ?? null,
  }
}

/** The check-in as it is sent; null while any answer is missing or impossible. */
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

/** Whether a draft holds the very answers that were saved. */
export function isSavedDraft(draft: FormDraftFields, entry: ReadinessEntry): boolean {
  const { entryDate, assessment } = entry
  const observedAt = assessment?.observationContext?.observedAt ?? ''
  const texts = Object.entries(draft).filter(
    (field): field is [string, string] => typeof field[1] === 'string',
  )
  const fields = { ...Object.fromEntries(texts), entryDate, originalObservedAt: observedAt }
  const payload = parseReadinessDraft(fields, entryDate)
  return payload !== null && isSameCheckIn({ ...payload }, entry)
}

/** Whether a check-in, as it is sent or stored for it, is the one that the server has made its entry of. */
export function isSameCheckIn(payload: Record<string, unknown>, entry: ReadinessEntry): boolean {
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

/** An unknown time is an answer too; one that has not come yet is none. */
function readObservation(fields: ReadinessFormFields): ReadinessObservationContext | null {
  const { observedAt: typed, originalObservedAt = '', trainingRelation = 'unknown' } = fields
  const observedAt = typed ? preserveReportedDateTime(typed, originalObservedAt) : null
  const isPossible = !typed || (observedAt !== null && Date.parse(observedAt) <= Date.now())
  return isPossible && isOneOf(TRAINING_RELATIONS, trainingRelation) ? { observedAt, trainingRelation } : null
}
