/*
 * Builds training and device records in which the caller's fields are spread over the defaults, so
 * a given field replaces the default as a whole. Blocks go into sessions and sessions into plans,
 * while results, diary entries and links refer to them by id. The defaults use two athletes:
 * `athlete` for `planOf`, the results, diary entries and links, and `anna` for `makePlan`,
 * summaries and workouts. A test that combines both groups has to set `athleteId` itself.
 */
import { DAY_DATA_KINDS, getCoverageKey, TEAM_KEY } from '../src/lib/training/day-coverage'
import { createEmptySnapshot } from '../src/storage/snapshot'
import type {
  DeviceHealthDailySummary,
  DeviceWorkout,
  DeviceWorkoutLink,
  DeviceWorkoutSample,
} from '../src/types/device-health'
import type { HasSnapshot, MobileDataSnapshot } from '../src/types/snapshot'
import type {
  ActualValues,
  AssignedBlock,
  AssignedExercise,
  AssignedPlan,
  AssignedPlanDay,
  AssignedSession,
  CoachDiaryEntry,
  ExecutionResult,
  ExerciseResult,
  PrescriptionTargets,
} from '../src/types/training'

/** Creates records with empty default values, so that a test names only the fields that matter to it. */

const NO_TARGETS: PrescriptionTargets = {
  targetSets: null,
  targetReps: null,
  targetWeightKg: null,
  targetDurationMinutes: null,
  targetRpe: null,
}

/**
 * Only spread into records, never handed out itself, so a test can't change the defaults of later
 * records.
 */
const NO_FIGURES: ActualValues = {
  setsCompleted: null,
  repsCompleted: null,
  weightKg: null,
  durationMinutes: null,
  rpe: null,
}

/** The readiness answers of an athlete who feels well. */
export const GOOD_MORNING = {
  sleepHours: 8,
  sleepQuality: 4,
  generalFeeling: 4,
  fatigueLevel: 2,
  muscleSoreness: 2,
  motivationLevel: 4,
  restingHr: 52,
  bodyWeight: 74,
  painLevel: 0,
  illnessFlag: false,
  feverFlag: false,
}

/**
 * Merges only the top level: a list in `data` replaces the list of the empty snapshot.
 */
export function stateOf(data: Partial<MobileDataSnapshot> = {}): HasSnapshot {
  return { data: { ...createEmptySnapshot(), ...data } }
}

/** Returns the timestamps that mark the team and the athlete's day as loaded at 07:00 on the same date. */
export function readDay(date: string, athleteId = 'athlete'): Record<string, string> {
  // Plans are keyed by `active` instead of a date, so their mark has the same key whichever day is
  // read. Only its timestamp follows `date`.
  const keys = DAY_DATA_KINDS.map(part => getCoverageKey(athleteId, part, part === 'plans' ? 'active' : date))
  return Object.fromEntries([TEAM_KEY, ...keys].map(key => [key, `${date}T07:00:00`]))
}

/**
 * Creates the plan "plan" of the athlete "athlete". A list of blocks becomes a list of sessions with one
 * block each.
 */
export function planOf(
  content: AssignedBlock[] | Partial<AssignedPlanDay>,
  fields: Partial<AssignedPlan> = {},
): AssignedPlan {
  // Two blocks give two sessions, whereas `sessionOf` puts several blocks into one. The day is set
  // after `fields`, so a `day` in `fields` has no effect and the content has to come through the
  // first argument.
  const day = Array.isArray(content) ? { sessions: content.map(block => sessionOf([block])) } : content
  return {
    id: 'plan',
    athleteId: 'athlete',
    templateName: 'Неделя',
    status: 'active',
    createdAt: '2026-03-01T08:00:00.000Z',
    ...fields,
    day: { dayDate: '2026-03-11', label: '', notes: '', sessions: [], ...day },
  }
}

/** Creates a plan of the athlete "anna" without sessions, for tests with several plans. */
export function makePlan(id: string, dayDate: string, fields: Partial<AssignedPlan> = {}): AssignedPlan {
  // `fields` can replace the id and the athlete too, but the date comes only from `dayDate`.
  return planOf({ dayDate }, { id, athleteId: 'anna', templateName: '', ...fields })
}

export function sessionOf(blocks: AssignedBlock[], fields: Partial<AssignedSession> = {}): AssignedSession {
  // Blocks `a` and `b` give the id `session of a, b`. Two sessions with the same blocks therefore
  // need an explicit id to be told apart.
  const id = `session of ${blocks.map(block => block.id).join(', ')}`
  return { id, name: 'Утро', orderIndex: 0, status: 'scheduled', blocks, ...fields }
}

export function blockOf(id: string, fields: Partial<AssignedBlock> = {}): AssignedBlock {
  return { id, name: id, ...NO_TARGETS, ...fields }
}

export function exerciseOf(id: string, fields: Partial<AssignedExercise> = {}): AssignedExercise {
  return { id, name: id, orderIndex: 0, notes: '', ...NO_TARGETS, ...fields }
}

/** Creates a report of a block of the plan "plan". */
export function resultOf(assignedBlockId: string, fields: Partial<ExecutionResult> = {}): ExecutionResult {
  // `completed` and `completedAt` are independent here, so a test of a finished block sets both if
  // it needs both.
  return {
    id: `result of ${assignedBlockId}`,
    athleteId: 'athlete',
    assignedPlanId: 'plan',
    assignedBlockId,
    completed: false,
    notes: '',
    ...NO_FIGURES,
    plannedLoad: null,
    actualLoad: null,
    loadCalculation: null,
    latestCorrection: null,
    updatedAt: '2026-03-11T18:00:00.000Z',
    completedAt: null,
    ...fields,
  }
}

export function exerciseResultOf(
  assignedExerciseId: string,
  fields: Partial<ExerciseResult> = {},
): ExerciseResult {
  // Only the exercise is known here. A test that joins this row to a block or its report passes
  // `assignedBlockId` and `executionResultId`, for example `result of strength` for the default
  // report of `strength`.
  return {
    id: `row of ${assignedExerciseId}`,
    executionResultId: '',
    athleteId: 'athlete',
    assignedPlanId: 'plan',
    assignedBlockId: '',
    assignedExerciseId,
    completed: false,
    ...NO_FIGURES,
    notes: '',
    updatedAt: '2026-03-11T18:00:00.000Z',
    ...fields,
  }
}

/** Creates a coach entry about blocks of the plan "plan". */
export function diaryEntryOf(
  notes: string,
  assignedBlockIds: string[],
  fields: Partial<CoachDiaryEntry> = {},
): CoachDiaryEntry {
  // The id is the same for each entry, so a test with several entries has to name them.
  return {
    id: 'entry',
    athleteId: 'athlete',
    assignedPlanId: 'plan',
    entryDate: '2026-03-11',
    scope: 'tasks',
    notes,
    assignedBlockIds,
    assignedExerciseIds: [],
    coachName: 'Асель',
    updatedAt: '2026-03-11T19:00:00.000Z',
    ...fields,
  }
}

/** Creates a link between a workout and a block, or one exercise of the block. */
export function linkOf(assignedBlockId: string, assignedExerciseId: string | null = null): DeviceWorkoutLink {
  // `deviceWorkoutId` must equal the id of the nested workout. The workout's athlete is set
  // because `makeWorkout` would otherwise use `anna`.
  return {
    id: `link of ${assignedBlockId} ${assignedExerciseId}`,
    athleteId: 'athlete',
    assignedPlanId: 'plan',
    assignedBlockId,
    assignedExerciseId,
    deviceWorkoutId: 'workout',
    workout: makeWorkout({ id: 'workout', athleteId: 'athlete', entryDate: '2026-03-11' }),
  }
}

export function makeSummary(fields: Partial<DeviceHealthDailySummary> = {}): DeviceHealthDailySummary {
  // Read before the record is built because the id and `syncedAt` derive from them: the date
  // `2025-03-11` alone gives the id `health-connect 2025-03-11` and a sync at 20:00 UTC that day.
  const { entryDate = '2025-03-10', provider = 'health-connect' } = fields
  return {
    id: `${provider} ${entryDate}`,
    athleteId: 'anna',
    entryDate,
    provider,
    sourceDevice: 'Watch',
    sleep: null,
    heartRate: null,
    oxygenSaturation: null,
    workout: null,
    rawPayload: null,
    syncedAt: `${entryDate}T20:00:00Z`,
    ...fields,
  }
}

/** Creates a run from 10:00 to 11:00 UTC. */
export function makeWorkout(fields: Partial<DeviceWorkout> = {}): DeviceWorkout {
  // The id also becomes `sourceWorkoutId`, and the date moves start, end and sync together.
  // `durationMinutes` stays 60 if a test changes only the start or end time.
  const { entryDate = '2025-03-10', id = 'run' } = fields
  return {
    id,
    athleteId: 'anna',
    entryDate,
    provider: 'health-connect',
    sourceDevice: 'Watch',
    sourceWorkoutId: id,
    workoutType: 'running',
    startTime: `${entryDate}T10:00:00Z`,
    endTime: `${entryDate}T11:00:00Z`,
    durationMinutes: 60,
    distanceMeters: null,
    activeCalories: null,
    averageHeartRateBpm: null,
    maxHeartRateBpm: null,
    minHeartRateBpm: null,
    rawPayload: null,
    samples: [],
    syncedAt: `${entryDate}T20:00:00Z`,
    ...fields,
  }
}

export function makeWorkoutSamples(count: number): DeviceWorkoutSample[] {
  // One sample per second from 10:00 UTC, the default start of `makeWorkout`. `Date.UTC` counts
  // months from 0, so 2 is March, and carries seconds over: index 60 becomes 10:01:00.
  return Array.from({ length: count }, (_, second) => ({
    sampleTime: new Date(Date.UTC(2025, 2, 10, 10, 0, second)).toISOString(),
    heartRateBpm: 140,
    distanceMeters: null,
    oxygenSaturationPercent: null,
    paceSecondsPerKm: null,
    rawPayload: null,
    speedMetersPerSecond: null,
  }))
}
