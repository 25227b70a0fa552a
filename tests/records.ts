import { createEmptySnapshot } from '../src/storage/snapshot'
import type { DeviceWorkoutLink } from '../src/types/device-health'
import type { HasSnapshot, MobileDataSnapshot } from '../src/types/snapshot'
import type {
  ActualFigures,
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

/** Records with nothing in them but what a test is about. */

const NO_TARGETS: PrescriptionTargets = {
  targetSets: null,
  targetReps: null,
  targetWeightKg: null,
  targetDurationMinutes: null,
  targetRpe: null,
}

const NO_FIGURES: ActualFigures = {
  setsCompleted: null,
  repsCompleted: null,
  weightKg: null,
  durationMinutes: null,
  rpe: null,
}

export function stateOf(data: Partial<MobileDataSnapshot> = {}): HasSnapshot {
  return { data: { ...createEmptySnapshot(), ...data } }
}

/** The plan "plan" of the athlete "athlete"; each block is a session of its own. */
export function planOf(
  content: AssignedBlock[] | Partial<AssignedPlanDay>,
  fields: Partial<AssignedPlan> = {},
): AssignedPlan {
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

export function sessionOf(blocks: AssignedBlock[], fields: Partial<AssignedSession> = {}): AssignedSession {
  const id = `session of ${blocks.map(block => block.id).join(', ')}`
  return { id, name: 'Утро', orderIndex: 0, status: 'scheduled', blocks, ...fields }
}

export function blockOf(id: string, fields: Partial<AssignedBlock> = {}): AssignedBlock {
  return { id, name: id, ...NO_TARGETS, ...fields }
}

export function exerciseOf(id: string, fields: Partial<AssignedExercise> = {}): AssignedExercise {
  return { id, name: id, orderIndex: 0, notes: '', ...NO_TARGETS, ...fields }
}

/** The report of a block of the plan "plan". */
export function resultOf(assignedBlockId: string, fields: Partial<ExecutionResult> = {}): ExecutionResult {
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

/** What a coach says of blocks of the plan "plan". */
export function diaryEntryOf(
  notes: string,
  assignedBlockIds: string[],
  fields: Partial<CoachDiaryEntry> = {},
): CoachDiaryEntry {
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

/** A workout of the plan's day, tied to a whole block or to one exercise of it. */
export function linkOf(assignedBlockId: string, assignedExerciseId: string | null = null): DeviceWorkoutLink {
  return {
    id: `link of ${assignedBlockId} ${assignedExerciseId}`,
    athleteId: 'athlete',
    assignedPlanId: 'plan',
    assignedBlockId,
    assignedExerciseId,
    deviceWorkoutId: 'workout',
    workout: {
      activeCalories: null,
      averageHeartRateBpm: null,
      distanceMeters: null,
      durationMinutes: 40,
      endTime: '2026-03-11T08:40:00.000Z',
      entryDate: '2026-03-11',
      maxHeartRateBpm: null,
      minHeartRateBpm: null,
      provider: 'direct-watch',
      rawPayload: null,
      samples: [],
      sourceDevice: 'watch',
      sourceWorkoutId: 'workout',
      startTime: '2026-03-11T08:00:00.000Z',
      syncedAt: '2026-03-11T09:00:00.000Z',
      workoutType: 'running',
    },
  }
}
