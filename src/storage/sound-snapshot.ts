/*
 * Rebuilds a snapshot field by field so that later code can find and sort its records without
 * meeting a wrong type. `keepSoundRecords` copies the snapshot and then overrides the fields it
 * checks: lists lose the records that lack a required text, and single values that fail become
 * null. Plans are also checked down to the blocks of their sessions. The keyed coverage objects
 * lose only the entries that fail. The input is left as it is, and each call starts from nothing,
 * with no shared state.
 */
import { isRecord } from '../lib/guards'
import type { HistoryCoverage, MobileDataSnapshot } from '../types/snapshot'
import type { AssignedPlan, AssignedSession } from '../types/training'

/**
 * The snapshot without what no screen could read. It may come from the phone's storage, written by another
 * version of the application or damaged since; a record that lacks what it is found and sorted by is left
 * out and comes back with the next read.
 */
export function keepSoundRecords(snapshot: MobileDataSnapshot): MobileDataSnapshot {
  // The spread comes first, so fields without a check of their own pass through unchanged and the
  // checked ones replace what it copied. `hasReadableDay` has to follow `keepSound`: it
  // destructures each plan and would throw on a null that is still in the list. A link is judged
  // by its workout too, which is wrapped in a list of one to reuse the same check.
  const { adaptedPlan, nutrition, readinessEntry, savedAt } = snapshot
  const sound: MobileDataSnapshot = {
    ...snapshot,
    savedAt: typeof savedAt === 'string' ? savedAt : null,
    adaptedPlan: isRecord(adaptedPlan) && Array.isArray(adaptedPlan.sessions) ? adaptedPlan : null,
    athletes: keepSound(snapshot.athletes, ['athleteId']),
    assignedPlans: keepSound(snapshot.assignedPlans, ['id', 'athleteId']).filter(hasReadableDay),
    assignedPlanHistory: keepSound(snapshot.assignedPlanHistory, ['id', 'athleteId']).filter(hasReadableDay),
    coachAiReviews: keepSound(snapshot.coachAiReviews, ['athleteId', 'entryDate', 'generatedAt']),
    coachDiaryEntries: keepSound(snapshot.coachDiaryEntries, ['id', 'entryDate', 'updatedAt']),
    competitions: keepSound(snapshot.competitions, ['id']),
    competitionPlans: keepSound(snapshot.competitionPlans, ['id']),
    deviceHealthSummaries: keepSound(snapshot.deviceHealthSummaries, ['entryDate', 'provider']),
    deviceHealthSamples: keepSound(snapshot.deviceHealthSamples, ['metric', 'sampledAt']),
    deviceWorkoutLinks: keepSound(snapshot.deviceWorkoutLinks, ['id', 'assignedBlockId']).filter(
      link => keepSound([link.workout], ['entryDate', 'startTime']).length > 0,
    ),
    deviceWorkouts: keepSound(snapshot.deviceWorkouts, ['entryDate', 'startTime']),
    readinessEntry: isRecord(readinessEntry) ? readinessEntry : null,
    readinessHistory: keepSound(snapshot.readinessHistory, ['athleteId', 'entryDate']),
    executionResults: keepSound(snapshot.executionResults, ['id', 'assignedPlanId', 'assignedBlockId']),
    nutrition:
      isRecord(nutrition) && Array.isArray(nutrition.facilities) && Array.isArray(nutrition.orders)
        ? nutrition
        : null,
  }
  // The optional fields are set only when present, so that a missing one stays missing and does
  // not turn into an empty object or list.
  if (snapshot.trainingCoverage) {
    sound.trainingCoverage = keepEntries(snapshot.trainingCoverage, time => typeof time === 'string')
  }
  if (snapshot.historyCoverage) {
    sound.historyCoverage = keepEntries(snapshot.historyCoverage, isHistoryCoverage)
  }
  if (snapshot.prescriptionChanges) {
    sound.prescriptionChanges = keepSound(snapshot.prescriptionChanges, ['id', 'athleteId', 'entryDate'])
  }
  return sound
}

/** The same items when all of them are records with these texts. */
function keepSound<Item extends object>(
  items: readonly Item[],
  texts: readonly (keyof Item & string)[],
): Item[] {
  // Damaged storage can hold anything here despite the declared type. Without this line, `filter`
  // would throw on null or an object and the whole snapshot would be lost, not one list.
  if (!Array.isArray(items)) return []
  return items.filter(item => isRecord(item) && texts.every(text => typeof item[text] === 'string'))
}

/**
 * One bad session costs the whole plan: if two sessions have a `blocks` array and a third has
 * none, the plan is left out.
 */
function hasReadableDay({ day }: AssignedPlan): boolean {
  return (
    isRecord(day) &&
    typeof day.dayDate === 'string' &&
    hasReadableSessions(day.sessions) &&
    hasReadableSessions(day.cancelledSessions)
  )
}

/** A list may be missing, but not be something else. */
function hasReadableSessions(sessions: readonly AssignedSession[] | null | undefined): boolean {
  if (sessions === null || sessions === undefined) return true
  return (
    Array.isArray(sessions) && sessions.every(session => isRecord(session) && Array.isArray(session.blocks))
  )
}

/**
 * An empty `pages` list passes. The `?.` makes a null page fail the check where it would otherwise
 * throw, and one failing page removes the entire entry.
 */
function isHistoryCoverage(coverage: HistoryCoverage): boolean {
  return (
    isRecord(coverage) &&
    Array.isArray(coverage.pages) &&
    coverage.pages.every(page => Array.isArray(page?.ids))
  )
}

function keepEntries<Value>(
  entries: Record<string, Value>,
  isSound: (value: Value) => boolean,
): Record<string, Value> {
  // Judges values alone, never keys: `{ a: '2025-03-10', b: 5 }` checked for strings becomes `{ a:
  // '2025-03-10' }`.
  return Object.fromEntries(Object.entries(entries).filter(([, value]) => isSound(value)))
}
