/*
 * Creates and stores yesterday's reviews for a few demo athletes from records that are already in
 * the database. For each athlete, the stored records become a snapshot, the snapshot becomes a
 * Russian-language day summary, and the summary becomes the payload that reviewDay judges. The
 * reports, plans and workouts of that day therefore have to be saved first, or the reviews
 * describe an empty day.
 */
import { buildCoachDayAiPayload } from '../../src/lib/coach-review/day-payload'
import { addDays } from '../../src/lib/dates'
import { getCoachDayCleanSummary } from '../../src/lib/training/day/coach-day-data'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import { reviewDay } from '../day-review'
import type { Records } from '../records'
import type { Server } from '../server'
import { toTimestamp } from './calendar'

/** Yesterday's reviews of three athletes. The last one was created before the training, so it is outdated. */
const REVIEWS = [
  { athleteId: 'athlete-magomed', time: '21:30' },
  { athleteId: 'athlete-alina', time: '21:40' },
  { athleteId: 'athlete-artyom', time: '10:30' },
]

export function saveReviews({ records, today }: Server): void {
  const entryDate = addDays(today(), -1)
  for (const { athleteId, time } of REVIEWS) {
    // Serves both as the review's creation time and as the cutoff for its data, so a review from
    // 10:30 can't know about a report from the evening.
    const generatedAt = toTimestamp(entryDate, time)
    const data = buildSnapshot(records, athleteId, entryDate, generatedAt)
    const dayPayload = {
      ...buildCoachDayAiPayload(getCoachDayCleanSummary({ data }, athleteId, entryDate, 'ru')),
    }
    // The payload is stored next to the result, which keeps the input that the review was based
    // on.
    records.save('ai-review', {
      id: `review-${athleteId}-${entryDate}`,
      athleteId,
      entryDate,
      generatedAt,
      source: 'server-rules',
      ...reviewDay(dayPayload),
      dayPayload,
    })
  }
}

/**
 * Returns the data from which a coach's phone creates the review. Leaves out reports that were sent after
 * `savedAt`.
 */
function buildSnapshot(
  records: Records,
  athleteId: string,
  day: string,
  savedAt: string,
): MobileDataSnapshot {
  const dayQuery = { athleteId, day }
  // Indexed by id so that each link below finds its workout without another query.
  const workouts = new Map(records.list('device-workout', dayQuery).map(workout => [workout.id, workout]))
  return {
    savedAt,
    adaptedPlan: null,
    athletes: records.list('athlete', { athleteId }),
    assignedPlans: records.list('plan', dayQuery),
    assignedPlanHistory: [],
    coachAiReviews: [],
    coachDiaryEntries: records.list('diary', dayQuery),
    competitions: [],
    competitionPlans: [],
    deviceHealthSummaries: records.list('device-summary', dayQuery),
    deviceHealthSamples: [],
    deviceWorkoutLinks: records.list('device-workout-link', { athleteId }).flatMap(link => {
      // Links are listed for all days of the athlete, so one whose workout belongs to another day
      // finds nothing here and is dropped.
      const workout = workouts.get(link.deviceWorkoutId)
      return workout ? [{ ...link, workout: { ...workout, samples: [] } }] : []
    }),
    deviceWorkouts: [...workouts.values()].map(workout => ({ ...workout, samples: [] })),
    readinessEntry: null,
    readinessHistory: records.list('readiness', dayQuery),
    executionResults: records.list('execution', dayQuery).filter(({ updatedAt }) => updatedAt <= savedAt),
    nutrition: null,
    todaysNutrition: null,
  }
}
