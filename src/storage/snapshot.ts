import { compareText } from '../lib/compare-text'
import { addDays, todayValue } from '../lib/dates'
import { areWorkoutsMissing, markWorkoutsMissing } from '../lib/device-health/day/missing-workouts'
import {
  takeNewestDeviceHealthSamples,
  takeNewestDeviceWorkouts,
} from '../lib/device-health/merge/device-health-upserts'
import { uniqueById } from '../lib/lists'
import { normalizeAssignedSessionProjection } from '../lib/training/plans/session-cancellation'
import { compactDeviceWorkoutLinkForRuntime } from '../lib/training/training-records'
import type { CoachAiReview } from '../types/coach-review'
import type { DeviceHealthDailySummary, RawHealthPayload } from '../types/device-health'
import type { AppDataLoadResult, MobileDataSnapshot } from '../types/snapshot'
import { mergeScopedBootstrapData } from './app-data'
import { getCoverageOfRemainingTeam, getLoadCoverage } from './load-coverage'
import { compactNutritionSnapshotForStorage } from './nutrition/compact-nutrition'
import { pickMissingSamplesMark } from './queued-samples'
import { filterEntries, removeInvalidRecords } from './valid-snapshot'

const MAX_REVIEWS = 300
const MAX_STORED_SAMPLES = 6000
const STORED_METRICS = new Set(['heart_rate', 'oxygen_saturation', 'stress'])
const COVERAGE_DAYS = 30

export function createEmptySnapshot(): MobileDataSnapshot {
  return {
    savedAt: null,
    adaptedPlan: null,
    athletes: [],
    assignedPlans: [],
    assignedPlanHistory: [],
    coachAiReviews: [],
    coachDiaryEntries: [],
    competitions: [],
    competitionPlans: [],
    deviceHealthSummaries: [],
    deviceHealthSamples: [],
    deviceWorkoutLinks: [],
    deviceWorkouts: [],
    readinessEntry: null,
    readinessHistory: [],
    executionResults: [],
    nutrition: null,
    todaysNutrition: null,
  }
}

/**
 * Merges the response to a full refresh into the snapshot. Keeps the stored data that could not be fetched,
 * or that the refresh didn't request, such as other athletes and days.
 */
export function mergeMobileAppDataLoadResult(
  current: MobileDataSnapshot,
  loaded: AppDataLoadResult,
  savedAt: string,
): MobileDataSnapshot {
  const { nutrition, nutritionLoadState, loadScope, ...fields } = loaded
  const merged = mergeScopedBootstrapData(current, fields, loadScope)
  return {
    ...merged,
    trainingCoverage: {
      ...getCoverageOfRemainingTeam(current, merged),
      ...getLoadCoverage(fields, loadScope, savedAt),
    },
    nutrition: nutritionLoadState === 'unavailable' ? current.nutrition : nutrition,
    savedAt,
  }
}

/**
 * Returns the snapshot without invalid and duplicate records. Also limits the number of reviews and workouts.
 * All screens rely on this.
 */
export function normalizeMobileDataSnapshot(snapshot: MobileDataSnapshot): MobileDataSnapshot {
  const valid = removeInvalidRecords({ ...createEmptySnapshot(), ...snapshot })
  const assignedPlans = valid.assignedPlans.map(normalizeAssignedSessionProjection)
  const currentIds = new Set(assignedPlans.map(plan => plan.id))
  const elapsedPlans = valid.assignedPlanHistory.filter(plan => !currentIds.has(plan.id))
  return {
    ...valid,
    assignedPlans,
    assignedPlanHistory: uniqueById(elapsedPlans).map(normalizeAssignedSessionProjection),
    coachAiReviews: takeNewestCoachAiReviews(valid.coachAiReviews),
    deviceWorkoutLinks: valid.deviceWorkoutLinks.map(compactDeviceWorkoutLinkForRuntime),
    deviceWorkouts: takeNewestDeviceWorkouts(valid.deviceWorkouts),
    ...(valid.trainingCoverage && { trainingCoverage: dropOldCoverage(valid.trainingCoverage) }),
  }
}

/**
 * Adds a review from the server to the list, or replaces the stored one. Also removes reviews that the app
 * has created itself.
 */
export function upsertCoachAiReviewHistory(
  items: readonly CoachAiReview[],
  review: CoachAiReview,
): CoachAiReview[] {
  const isReplaced = (item: CoachAiReview): boolean =>
    review.id
      ? item.id === review.id
      : item.athleteId === review.athleteId &&
        item.entryDate === review.entryDate &&
        item.generatedAt === review.generatedAt
  return takeNewestCoachAiReviews([review, ...items.filter(item => !isReplaced(item))])
}

function takeNewestCoachAiReviews(reviews: readonly CoachAiReview[]): CoachAiReview[] {
  return reviews
    .filter(item => item.source !== 'local-rules')
    .sort((left, right) => compareText(right.generatedAt, left.generatedAt))
    .slice(0, MAX_REVIEWS)
}

/**
 * Returns the part of the snapshot that is stored. Leaves out raw data and workout samples: they are most of
 * the data, and the next load returns them.
 */
export function compactSnapshotForStorage(snapshot: MobileDataSnapshot): MobileDataSnapshot {
  const samples = snapshot.deviceHealthSamples.filter(sample => STORED_METRICS.has(sample.metric))
  return {
    ...snapshot,
    nutrition: compactNutritionSnapshotForStorage(snapshot.nutrition),
    todaysNutrition: compactNutritionSnapshotForStorage(snapshot.todaysNutrition),
    deviceHealthSummaries: snapshot.deviceHealthSummaries.map(day => ({
      ...day,
      rawPayload: pickShownRawFields(day),
    })),
    deviceHealthSamples: takeNewestDeviceHealthSamples(samples, MAX_STORED_SAMPLES).map(withoutRawPayload),
    deviceWorkouts: snapshot.deviceWorkouts.map(workout => ({
      ...workout,
      rawPayload: pickMissingSamplesMark(workout),
      samples: [],
    })),
    deviceWorkoutLinks: snapshot.deviceWorkoutLinks.map(compactDeviceWorkoutLinkForRuntime),
  }
}

/** The values of a day's `rawPayload` that screens show. There are no fields for them. */
const SHOWN_RAW_FIELDS = [
  'steps',
  'stepCount',
  'totalSteps',
  'calories',
  'stressAvg',
  'stressMin',
  'stressMax',
  'trainingLoadDay',
  'vitality',
  'restingHeartRateSource',
  'workoutCanonicalizationVersion',
]

function pickShownRawFields(day: DeviceHealthDailySummary): RawHealthPayload | null {
  const facts = SHOWN_RAW_FIELDS.flatMap(name => {
    const fact = day.rawPayload?.[name]
    return typeof fact === 'number' || typeof fact === 'string' ? [[name, fact] as const] : []
  })
  const kept = { rawPayload: facts.length > 0 ? Object.fromEntries(facts) : null }
  return (areWorkoutsMissing(day) ? markWorkoutsMissing(kept) : kept).rawPayload
}

function withoutRawPayload<Item extends object>(item: Item): Item & { rawPayload: null } {
  return { ...item, rawPayload: null }
}

/** Removes old entries. Otherwise every day that is opened would leave an entry forever. */
function dropOldCoverage(coverage: Record<string, string>): Record<string, string> {
  const oldest = addDays(todayValue(), -COVERAGE_DAYS)
  return filterEntries(coverage, loadedAt => loadedAt >= oldest)
}
