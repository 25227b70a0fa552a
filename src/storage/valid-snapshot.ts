/*
 * Reduces a snapshot to the records whose checked fields have the expected types, so that a
 * damaged record does not cost the whole snapshot. removeInvalidRecords sends lists through
 * filterValid and replaces a single record that fails with null. The validators are built from the
 * innermost record outwards, and each must stand after those it uses, because hasFields reads them
 * while the module loads. They must stay constants: filterValid remembers passed records per
 * validator function, so one built on every call would find nothing remembered.
 */
import { isRecord } from '../lib/guards'
import type { CoachAiReview, CoachAthlete } from '../types/coach-review'
import type {
  DeviceHealthDailySummary,
  DeviceHealthSample,
  DeviceWorkout,
  DeviceWorkoutLink,
} from '../types/device-health'
import type { ReadinessAppliedPolicy, ReadinessAssessment, ReadinessEntry } from '../types/readiness'
import type { HistoryCoverage, MobileDataSnapshot } from '../types/snapshot'
import type {
  AdaptedPlan,
  AssignedBlock,
  AssignedExercise,
  AssignedPlan,
  AssignedPlanDay,
  AssignedSession,
  CoachDiaryEntry,
  Competition,
  ExecutionResult,
  ExerciseResult,
  PrescriptionChange,
  TrainingLoadEstimate,
} from '../types/training'
import { removeInvalidNutrition } from './nutrition/valid-day'
import { filterValid, hasFields, isListOf, isMissingOr, isText } from './valid-fields'

/**
 * Returns the snapshot without invalid records. Stored records may be damaged or come from another app
 * version. They come back with the next load.
 */
export function removeInvalidRecords(snapshot: MobileDataSnapshot): MobileDataSnapshot {
  const { savedAt, adaptedPlan, nutrition, readinessEntry, todaysNutrition } = snapshot
  // These fields are optional in the result. A value of the wrong type makes the spread below
  // receive false, which adds no key, so a missing field stays missing and does not turn into an
  // empty object or list.
  const { trainingCoverage, historyCoverage, prescriptionChanges, prescriptionChangesUnavailable } = snapshot
  // The result is built only from the properties named here, so any other property of the snapshot
  // is lost. A list that is not an array comes back as [].
  return {
    savedAt: isText(savedAt) ? savedAt : null,
    adaptedPlan: isAdaptedPlan(adaptedPlan) ? adaptedPlan : null,
    athletes: filterValid(snapshot.athletes, isAthlete),
    assignedPlans: filterValid(snapshot.assignedPlans, isPlan),
    assignedPlanHistory: filterValid(snapshot.assignedPlanHistory, isPlan),
    coachAiReviews: filterValid(snapshot.coachAiReviews, isReview),
    coachDiaryEntries: filterValid(snapshot.coachDiaryEntries, isDiaryEntry),
    competitions: filterValid(snapshot.competitions, isCompetition),
    competitionPlans: filterValid(snapshot.competitionPlans, isCompetition),
    deviceHealthSummaries: filterValid(snapshot.deviceHealthSummaries, isSummary),
    deviceHealthSamples: filterValid(snapshot.deviceHealthSamples, isSample),
    deviceWorkoutLinks: filterValid(snapshot.deviceWorkoutLinks, isWorkoutLink),
    deviceWorkouts: filterValid(snapshot.deviceWorkouts, isWorkout),
    readinessEntry: isReadinessEntry(readinessEntry) ? readinessEntry : null,
    readinessHistory: filterValid(snapshot.readinessHistory, isReadinessEntry),
    executionResults: filterValid(snapshot.executionResults, isExecutionResult),
    nutrition: removeInvalidNutrition(nutrition),
    todaysNutrition: removeInvalidNutrition(todaysNutrition),
    ...(isRecord(trainingCoverage) && { trainingCoverage: filterEntries(trainingCoverage, isText) }),
    ...(isRecord(historyCoverage) && { historyCoverage: filterEntries(historyCoverage, isHistoryCoverage) }),
    ...(Array.isArray(prescriptionChanges) && {
      prescriptionChanges: filterValid(prescriptionChanges, isPrescriptionChange),
    }),
    ...(typeof prescriptionChangesUnavailable === 'boolean' && { prescriptionChangesUnavailable }),
  }
}

const isAthlete = hasFields<CoachAthlete>({ athleteId: isText, fullName: isMissingOr(isText) })
const isCompetition = hasFields<Competition>({ id: isText })

/**
 * A failure inside a nested list rejects everything around it. If one exercise has the id 7
 * instead of '7', isListOf fails for its block, then for the session and the day, and the whole
 * plan is removed.
 */
const isExercise = hasFields<AssignedExercise>({ id: isText, name: isText, notes: isMissingOr(isText) })
const isBlock = hasFields<AssignedBlock>({
  id: isText,
  name: isText,
  notes: isMissingOr(isText),
  exercises: isMissingOr(isListOf(isExercise)),
})
/**
 * Blocks are required here, unlike the exercises of a block: an empty list passes, but null or a
 * missing list rejects the session.
 */
const isSession = hasFields<AssignedSession>({ id: isText, name: isText, blocks: isListOf(isBlock) })
export const isPlan = hasFields<AssignedPlan>({
  id: isText,
  athleteId: isText,
  athleteName: isMissingOr(isText),
  day: hasFields<AssignedPlanDay>({
    dayDate: isText,
    label: isMissingOr(isText),
    notes: isMissingOr(isText),
    sessions: isMissingOr(isListOf(isSession)),
    cancelledSessions: isMissingOr(isListOf(isSession)),
  }),
})
const isAdaptedPlan = hasFields<AdaptedPlan>({
  explanation: isListOf(isText),
  sessions: isListOf(isSession),
  removedBlocks: isMissingOr(isListOf(isText)),
  reducedBlocks: isMissingOr(isListOf(isText)),
  replacedBlocks: isMissingOr(isListOf(isText)),
})

/**
 * A missing load calculation is accepted, but one without a record in `external` rejects the
 * result. Corrections must be records; their contents are not checked.
 */
export const isExecutionResult = hasFields<ExecutionResult>({
  id: isText,
  assignedPlanId: isText,
  assignedBlockId: isText,
  notes: isText,
  loadCalculation: isMissingOr(hasFields<TrainingLoadEstimate>({ external: isRecord })),
  exerciseResults: isMissingOr(isListOf(hasFields<ExerciseResult>({ assignedExerciseId: isText }))),
  corrections: isMissingOr(isListOf(isRecord)),
})
const isPrescriptionChange = hasFields<PrescriptionChange>({
  id: isText,
  athleteId: isText,
  entryDate: isText,
  before: isRecord,
  after: isRecord,
})
const hasDiaryFields = hasFields<CoachDiaryEntry>({
  id: isText,
  entryDate: isText,
  updatedAt: isText,
  notes: isText,
  assignedBlockIds: isListOf(isText),
  assignedExerciseIds: isListOf(isText),
})
/**
 * Adds a type predicate, which a plain Validator lacks, so that callers get a narrowed value.
 * filterValid remembers the entries under this function, not under hasDiaryFields.
 */
export const isDiaryEntry = (value: unknown): value is CoachDiaryEntry => hasDiaryFields(value)
const hasReviewFields = hasFields<CoachAiReview>({
  athleteId: isText,
  entryDate: isText,
  generatedAt: isText,
  observation: isText,
  riskNotes: isListOf(isText),
  tomorrowActions: isListOf(isText),
})
export const isReview = (value: unknown): value is CoachAiReview => hasReviewFields(value)

/**
 * Assessment, applied policy and flags may each be missing, but a present one must be well formed:
 * flags: ['x'] under `applied` rejects the whole entry.
 */
const hasReadinessFields = hasFields<ReadinessEntry>({
  athleteId: isText,
  entryDate: isText,
  explanation: isListOf(isRecord),
  assessment: isMissingOr(
    hasFields<ReadinessAssessment>({
      applied: isMissingOr(hasFields<ReadinessAppliedPolicy>({ flags: isMissingOr(isListOf(isRecord)) })),
    }),
  ),
})
export const isReadinessEntry = (value: unknown): value is ReadinessEntry => hasReadinessFields(value)
export const isSummary = hasFields<DeviceHealthDailySummary>({ entryDate: isText, provider: isText })
export const isSample = hasFields<DeviceHealthSample>({ metric: isText, sampledAt: isText })
export const isWorkout = hasFields<DeviceWorkout>({
  entryDate: isText,
  startTime: isText,
  workoutType: isText,
  sourceDevice: isMissingOr(isText),
  sourceWorkoutId: isMissingOr(isText),
})
export const isWorkoutLink = hasFields<DeviceWorkoutLink>({
  id: isText,
  assignedBlockId: isText,
  workout: isWorkout,
})

/**
 * One page without a list of text ids drops the coverage stored under that key; the other keys
 * stay.
 */
const isHistoryCoverage = hasFields<HistoryCoverage>({
  pages: isListOf(hasFields<HistoryCoverage['pages'][number]>({ ids: isListOf(isText) })),
})

/**
 * Returns the entries with a valid value. If all are valid, returns the same object, because copying
 * thousands of entries after every response would be slow.
 */
export function filterEntries<Value>(
  entries: Record<string, Value>,
  isValid: (value: Value) => boolean,
): Record<string, Value> {
  // Unlike filterValid, this remembers nothing, so the values are checked again on each call.
  if (Object.values(entries).every(isValid)) return entries
  // Builds a new object and leaves the input as it is: { a: 'x', b: 3 } with isText gives { a: 'x'
  // }.
  return Object.fromEntries(Object.entries(entries).filter(([, value]) => isValid(value)))
}
