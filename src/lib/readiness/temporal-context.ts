/*
 * Checks whether the entry date, the calculation time, the time zone and the observation of a
 * readiness entry fit together. `temporalContext` normalizes the values, collects issues as it
 * goes and derives one status from them: `invalid`, `unknown` or `reported`. Dates are compared in
 * the entry's time zone through `calendarDate`, which throws for unknown zones, so `isTimeZone`
 * has to run first. The formatters are cached for the module's lifetime.
 */
import type { ReadinessObservationContext } from '../../types/readiness'
import type {
  ReadinessAssessmentInput,
  ReadinessTemporalContext,
  ReadinessTemporalIssue,
} from '../../types/readiness-state'
import { normalizeDateValue } from '../dates'
import { isDefined, isOneOf, isRecord } from '../guards'
import { TRAINING_RELATIONS } from './readiness-answers'
import { isReadinessIsoTimestamp } from './readiness-session-evidence'

const DEFAULT_TIME_ZONE = 'Europe/Sofia'
/**
 * Two-digit months and days, with the year padded below, give dates whose string order is also
 * their time order. The comparisons with `entryDate` depend on that.
 */
const CALENDAR = { calendar: 'gregory', year: 'numeric', month: '2-digit', day: '2-digit' } as const

/** Issues that make an observation invalid, even if its own values have the right format. */
const CONTRADICTIONS = new Set<ReadinessTemporalIssue>([
  'invalid_entry_date',
  'invalid_calculated_at',
  'invalid_time_zone',
  'entry_date_after_calculation',
  'observation_after_calculation',
  'observation_date_mismatch',
])

/**
 * Compares the dates and times of an entry with each other. The result describes the quality of the data and
 * doesn't change the score.
 */
export function temporalContext(input: ReadinessAssessmentInput): ReadinessTemporalContext {
  const issues: ReadinessTemporalIssue[] = []
  const entryDate = normalizeDateValue(input.entryDate)
  // A value that was given but can't be read is a contradiction and makes the status `invalid`. An
  // absent one only keeps it from becoming `reported`.
  if (!entryDate) issues.push(isDefined(input.entryDate) ? 'invalid_entry_date' : 'entry_date_missing')
  const calculatedAt = isReadinessIsoTimestamp(input.calculatedAt) ? input.calculatedAt : null
  if (!calculatedAt) {
    issues.push(isDefined(input.calculatedAt) ? 'invalid_calculated_at' : 'calculated_at_missing')
  }

  const timeZone = input.timeZone ?? DEFAULT_TIME_ZONE
  const isKnownZone = isTimeZone(timeZone)
  if (!isKnownZone) issues.push('invalid_time_zone')
  // `isKnownZone` must come first, because `calendarDate` throws for an unknown zone. The
  // calculation time is turned into a local date: 2025-03-01T22:30:00Z is already 2025-03-02 in
  // Sofia, so an entry for 2025-03-02 is not ahead of it.
  if (isKnownZone && entryDate && calculatedAt && entryDate > calendarDate(calculatedAt, timeZone)) {
    issues.push('entry_date_after_calculation')
  }

  // `common` holds the same `issues` array, not a copy, so issues pushed further down still appear
  // in the returned result.
  const common = { entryDate, calculatedAt, timeZone, issues }
  const observation = readObservation(input.observationContext)
  if (!observation) {
    const isInvalid = isDefined(input.observationContext)
    issues.push(isInvalid ? 'invalid_observation_context' : 'observation_context_unknown')
    return {
      ...common,
      observationContext: { observedAt: null, trainingRelation: 'unknown' },
      observationStatus: isInvalid ? 'invalid' : 'unknown',
    }
  }

  const { observedAt, trainingRelation } = observation
  if (observedAt) {
    // Compares instants, not strings, because the offsets can differ: 09:00+02:00 is earlier than
    // 08:00Z on the same day, although its text sorts later.
    if (calculatedAt && Date.parse(observedAt) > Date.parse(calculatedAt)) {
      issues.push('observation_after_calculation')
    }
    if (isKnownZone && entryDate && entryDate !== calendarDate(observedAt, timeZone)) {
      issues.push('observation_date_mismatch')
    }
  } else {
    issues.push('observation_time_unknown')
  }
  if (trainingRelation === 'unknown') issues.push('training_relation_unknown')

  const result = { ...common, observationContext: observation }
  // Contradictions are checked before completeness, so an entry that has every value still becomes
  // `invalid` if two of them disagree.
  if (issues.some(issue => CONTRADICTIONS.has(issue))) return { ...result, observationStatus: 'invalid' }
  const isComplete = observedAt && trainingRelation !== 'unknown' && entryDate && calculatedAt
  return { ...result, observationStatus: isComplete ? 'reported' : 'unknown' }
}

/**
 * Accepts or rejects the observation as a whole: an unknown training relation value or a malformed
 * time discards the other part too. A time of null is accepted and reported later as
 * `observation_time_unknown`.
 */
function readObservation(value: unknown): ReadinessObservationContext | null {
  if (!isRecord(value)) return null
  const { observedAt, trainingRelation } = value
  if (!isOneOf(TRAINING_RELATIONS, trainingRelation)) return null
  return observedAt === null || isReadinessIsoTimestamp(observedAt) ? { observedAt, trainingRelation } : null
}

const formatters = new Map<string, Intl.DateTimeFormat>()

/** Returns the date of a timestamp in a time zone. Throws if the platform doesn't know the time zone. */
function calendarDate(timestamp: string, timeZone: string): string {
  // Caches the formatter, because creating one takes much longer than using it.
  const formatter = formatters.get(timeZone) ?? new Intl.DateTimeFormat('en', { ...CALENDAR, timeZone })
  // Reached only if the constructor above accepted the zone, so invalid names don't enter the
  // cache.
  formatters.set(timeZone, formatter)
  // Takes the parts by type, because the English format puts the month before the day.
  const parts = formatter.formatToParts(new Date(timestamp))
  const [year = '', month, day] = (['year', 'month', 'day'] as const).map(
    type => parts.find(part => part.type === type)?.value,
  )
  return `${year.padStart(4, '0')}-${month}-${day}`
}

/**
 * Probes the zone by formatting a fixed instant and treats the exception as a no. A successful
 * probe also leaves the formatter in the cache for the comparisons that follow.
 */
function isTimeZone(timeZone: string): boolean {
  try {
    return calendarDate('2000-01-01T00:00:00Z', timeZone) !== ''
  } catch {
    return false
  }
}
