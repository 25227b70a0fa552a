import type { DeviceWorkoutLink } from '../../../types/device-health'
import type { AssignedBlock } from '../../../types/training'
import { getSessionWorkoutBlocks } from '../../training/plans/plan-rows'
import { getDeviceWorkoutLinkedExerciseIdsByBlock } from './device-workout-links'

/** The blocks and exercises of one date that count as done because device workouts are linked to them. */
export interface DeviceEvidence {
  wholeBlockIds: ReadonlySet<string>
  exerciseIdsByBlock: ReadonlyMap<string, ReadonlySet<string>>
}

export function readDeviceEvidence(links: readonly DeviceWorkoutLink[]): DeviceEvidence {
  const wholeBlockLinks = links.filter(link => !link.assignedExerciseId)
  return {
    wholeBlockIds: new Set(wholeBlockLinks.map(link => link.assignedBlockId)),
    exerciseIdsByBlock: getDeviceWorkoutLinkedExerciseIdsByBlock(links),
  }
}

/**
 * True if device workouts confirm all the work of a training session. Its talks, notes and cool-down then
 * count as done too.
 */
export function isSessionDoneByDevice(evidence: DeviceEvidence, blocks: readonly AssignedBlock[]): boolean {
  const workoutBlocks = getSessionWorkoutBlocks(blocks)
  return workoutBlocks.length > 0 && workoutBlocks.every(block => getShareDoneByDevice(evidence, block) === 1)
}

export function isExerciseDoneByDevice(
  evidence: DeviceEvidence,
  assignedBlockId: string,
  assignedExerciseId: string,
): boolean {
  return (
    evidence.wholeBlockIds.has(assignedBlockId) ||
    evidence.exerciseIdsByBlock.get(assignedBlockId)?.has(assignedExerciseId) === true
  )
}

/** Returns the share of the block that device workouts confirm, from 0 to 1. */
export function getShareDoneByDevice(evidence: DeviceEvidence, { id, exercises }: AssignedBlock): number {
  if (evidence.wholeBlockIds.has(id)) return 1
  if (!exercises?.length) return 0
  const linkedCount = exercises.filter(exercise => isExerciseDoneByDevice(evidence, id, exercise.id)).length
  return linkedCount / exercises.length
}
