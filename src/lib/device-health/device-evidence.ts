import type { DeviceWorkoutLink } from '../../types/device-health'
import type { AssignedBlock } from '../../types/training'
import type { ExecutionStatus } from '../../types/training-day'
import type { BlockFact } from '../training/block-facts'
import { getExecutionExerciseStatus } from '../training/execution-status'
import { getExerciseResult } from '../training/training-records'
import { getDeviceWorkoutLinkedExerciseIdsByBlock } from './device-workout-links'

/** What the linked workouts of one date prove to be done, whatever plan their links name. */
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

/** The athlete's report decides; a device speaks only for a block without one. */
export function getCountedBlockStatus(evidence: DeviceEvidence, fact: BlockFact): ExecutionStatus {
  if (fact.result) return fact.status
  const { id } = fact.item.block
  const exercises = fact.item.block.exercises ?? []
  if (evidence.wholeBlockIds.has(id)) return 'completed'
  const linkedIds = evidence.exerciseIdsByBlock.get(id)
  if (!linkedIds) return 'missed'
  const isWhole = exercises.length > 0 && exercises.every(exercise => linkedIds.has(exercise.id))
  return isWhole ? 'completed' : 'partial'
}

/** An exercise without a row of its own takes the device's word even in a reported block. */
export function getCountedExerciseStatus(
  evidence: DeviceEvidence,
  fact: BlockFact,
  assignedExerciseId: string,
): ExecutionStatus {
  const row = getExerciseResult(fact.result, assignedExerciseId)
  if (row) return getExecutionExerciseStatus(row)
  return isExerciseDoneByDevice(evidence, fact.item.block.id, assignedExerciseId) ? 'completed' : 'missed'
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

/** The part of a block's planned load that the device confirms, from 0 to 1. */
export function getShareDoneByDevice(evidence: DeviceEvidence, { id, exercises }: AssignedBlock): number {
  if (evidence.wholeBlockIds.has(id)) return 1
  if (!exercises?.length) return 0
  return Math.min(1, (evidence.exerciseIdsByBlock.get(id)?.size ?? 0) / exercises.length)
}
