import { compareText } from '../lib/compare-text'
import { addDays, todayValue } from '../lib/dates'
import { areWorkoutsUnread, noteUnreadWorkouts } from '../lib/device-health/day/unread-workouts'
import {
  takeNewestDeviceHealthSamples,
  takeNewestDeviceWorkouts,
} from '../lib/device-health/merge/device-health-upserts'
import { keepOnePerId } from '../lib/lists'
import { normalizeAssignedSessionProjection } from '../lib/training/plans/session-cancellation'
import { compactDeviceWorkoutLinkForRuntime } from '../lib/training/training-records'
import type { CoachAiReview } from '../types/coach-review'
import type { DeviceHealthDailySummary, RawHealthPayload } from '../types/device-health'
import type { AppDataLoadResult, MobileDataSnapshot } from '../types/snapshot'
import { mergeScopedBootstrapData } from './app-data'
import { describeLoadCoverage, forgetLeavers } from './load-coverage'
import { compactNutritionSnapshotForStorage } from './nutrition/compact-nutrition'
import { keepEntries, keepSoundRecords } from './sound-snapshot'
import { keepPointsLeftOut } from './waiting-points'

const MOST_REVIEWS = 300
const MOST_STORED_SAMPLES = 6000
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

/** The snapshot after everything was read. What could not be read, or does not speak of, stays. */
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
      ...forgetLeavers(current, merged),
      ...describeLoadCoverage(fields, loadScope, savedAt),
    },
    nutrition: nutritionLoadState === 'unavailable' ? current.nutrition : nutrition,
    savedAt,
  }
}

/** Brings a stored or merged snapshot into the one form that the screens rely on, whatever it holds. */
export function normalizeMobileDataSnapshot(snapshot: MobileDataSnapshot): MobileDataSnapshot {
  const sound = keepSoundRecords({ ...createEmptySnapshot(), ...snapshot })
  const assignedPlans = sound.assignedPlans.map(normalizeAssignedSessionProjection)
  const currentIds = new Set(assignedPlans.map(plan => plan.id))
  const elapsedPlans = sound.assignedPlanHistory.filter(plan => !currentIds.has(plan.id))
  return {
    ...sound,
    assignedPlans,
    assignedPlanHistory: keepOnePerId(elapsedPlans).map(normalizeAssignedSessionProjection),
    coachAiReviews: takeNewestCoachAiReviews(sound.coachAiReviews),
    deviceWorkoutLinks: sound.deviceWorkoutLinks.map(compactDeviceWorkoutLinkForRuntime),
    deviceWorkouts: takeNewestDeviceWorkouts(sound.deviceWorkouts),
    ...(sound.trainingCoverage && { trainingCoverage: dropOldCoverage(sound.trainingCoverage) }),
  }
}

/** Enters a review of the server. The phone's own drafts are never kept. */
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
    .slice(0, MOST_REVIEWS)
}

/**
 * The copy that is stored. The phone's storage is small: raw records and workout samples, the bulk of all
 * data, stay out of it and come back with the next read.
 */
export function compactSnapshotForStorage(snapshot: MobileDataSnapshot): MobileDataSnapshot {
  const samples = snapshot.deviceHealthSamples.filter(sample => STORED_METRICS.has(sample.metric))
  return {
    ...snapshot,
    nutrition: compactNutritionSnapshotForStorage(snapshot.nutrition),
    todaysNutrition: compactNutritionSnapshotForStorage(snapshot.todaysNutrition),
    deviceHealthSummaries: snapshot.deviceHealthSummaries.map(day => ({
      ...day,
      rawPayload: keepShownFacts(day),
    })),
    deviceHealthSamples: takeNewestDeviceHealthSamples(samples, MOST_STORED_SAMPLES).map(withoutRawPayload),
    deviceWorkouts: snapshot.deviceWorkouts.map(workout => ({
      ...workout,
      rawPayload: keepPointsLeftOut(workout),
      samples: [],
    })),
    deviceWorkoutLinks: snapshot.deviceWorkoutLinks.map(compactDeviceWorkoutLinkForRuntime),
  }
}

/** Of the raw record of a day, what the screens show and no field holds. What is still to be read of it is kept too. */
const SHOWN_FACTS = [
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

function keepShownFacts(day: DeviceHealthDailySummary): RawHealthPayload | null {
  const facts = SHOWN_FACTS.flatMap(name => {
    const fact = day.rawPayload?.[name]
    return typeof fact === 'number' || typeof fact === 'string' ? [[name, fact] as const] : []
  })
  const kept = { rawPayload: facts.length > 0 ? Object.fromEntries(facts) : null }
  return (areWorkoutsUnread(day) ? noteUnreadWorkouts(kept) : kept).rawPayload
}

function withoutRawPayload<Item extends object>(item: Item): Item & { rawPayload: null } {
  return { ...item, rawPayload: null }
}

/** Every athlete, kind of data and day that was ever opened leaves a key. */
function dropOldCoverage(coverage: Record<string, string>): Record<string, string> {
  const oldest = addDays(todayValue(), -COVERAGE_DAYS)
  return keepEntries(coverage, loadedAt => loadedAt >= oldest)
}
