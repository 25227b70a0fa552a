import type { AssignedBlock, AssignedExercise, AssignedSession } from '../../../types/training'
import { formatCount } from '../../text'
import { formatAssignedPlanBlockVolume, formatAssignedPlanExerciseVolume } from './assigned-plan-display'

const ROW_KINDS_WITHOUT_TRAINING = new Set(['instruction', 'control', 'note', 'recovery'])

/**
 * Some imported rows of the kind "instruction" are really workouts. They contain one of these words in their
 * name or this marker in their notes.
 */
const DEVICE_WORKOUT_LINK_NAME_PATTERN = /кросс|поход|бег|пано|кругов|трениров|спринт|ускор|отрез|интервал/iu
const DEVICE_WORKOUT_IMPORT_MARKER_PATTERN = /(?:тип|type)\s*:\s*(?:exercise)?workout|exerciseworkout/iu

type RowKind = Pick<AssignedBlock, 'rowKind'>

export function isMobileLoadBearingPlanBlock(block: RowKind): boolean {
  return !ROW_KINDS_WITHOUT_TRAINING.has(getRowKind(block))
}

/** True if a whole device workout can be linked to this row. */
export function isDeviceWorkoutLinkablePlanBlock(
  block: Pick<AssignedBlock, 'rowKind' | 'name' | 'notes'>,
): boolean {
  const rowKind = getRowKind(block)
  if (rowKind !== 'instruction') return rowKind === 'workout'
  return (
    DEVICE_WORKOUT_LINK_NAME_PATTERN.test(block.name ?? '') ||
    DEVICE_WORKOUT_IMPORT_MARKER_PATTERN.test(block.notes ?? '')
  )
}

/**
 * Returns the rows that are done if a device workout is linked to the whole session. Leaves out talks, notes
 * and the cool-down.
 */
export function getSessionWorkoutBlocks<Row extends Pick<AssignedBlock, 'rowKind' | 'name' | 'notes'>>(
  rows: readonly Row[],
): Row[] {
  return rows.filter(row => isMobileLoadBearingPlanBlock(row) || isDeviceWorkoutLinkablePlanBlock(row))
}

/**
 * True if the athlete can link a device workout to this row. Unlike `isDeviceWorkoutLinkablePlanBlock`, also
 * true for ordinary exercises.
 */
export function canRenderAthleteDeviceWorkoutLinkForBlock(block: AssignedBlock): boolean {
  return getRowKind(block) === 'exercise' || isDeviceWorkoutLinkablePlanBlock(block)
}

/** True if the session is reported as a whole, not block by block. */
export function isSessionLevelPlanUnit(session: AssignedSession): boolean {
  return session.executionMode ? session.executionMode === 'whole_session' : session.blocks.length > 1
}

export function countExercises(blocks: readonly AssignedBlock[]): number {
  return blocks.reduce((count, block) => count + (block.exercises?.length ?? 0), 0)
}

export function getSortedBlockExercises(block: AssignedBlock): AssignedExercise[] {
  return [...(block.exercises ?? [])].sort((left, right) => left.orderIndex - right.orderIndex)
}

/**
 * Returns the only exercise of a block if it has the same name as the block, otherwise null. The two are then
 * shown as one row.
 */
export function getRepeatedSingleExerciseBlock(block: AssignedBlock): AssignedExercise | null {
  const [exercise, ...others] = block.exercises ?? []
  if (!exercise || others.length > 0) return null
  const name = normalizeRepeatedExerciseName(block.name)
  return name !== '' && name === normalizeRepeatedExerciseName(exercise.name) ? exercise : null
}

export function normalizeRepeatedExerciseName(name: string): string {
  return name.replace(/\s+/g, ' ').trim().toLowerCase()
}

export function formatAssignedPlanDisplayVolume(block: AssignedBlock): string {
  const exercises = getSortedBlockExercises(block)
  const [only] = exercises
  if (only && exercises.length === 1) return formatAssignedPlanExerciseVolume(only)
  const blockName = normalizeRepeatedExerciseName(block.name)
  const volumes = exercises.flatMap(exercise => {
    const volume = formatAssignedPlanExerciseVolume(exercise)
    if (volume === '' || volume === '-') return []
    const isNamed = blockName !== '' && blockName !== normalizeRepeatedExerciseName(exercise.name)
    return isNamed ? `${exercise.name}: ${volume}` : volume
  })
  return volumes.join('; ') || formatAssignedPlanBlockVolume(block)
}

/** Returns for example "9 упражнений" (exercises), or "2 блока" (blocks) if the blocks have no exercises. */
export function formatWorkCount(blocks: readonly AssignedBlock[]): string {
  const count = countExercises(blocks)
  if (count > 0) return formatCount(count, 'упражнение', 'упражнения', 'упражнений')
  if (blocks.length === 0) return 'нет заданий'
  return formatCount(blocks.length, 'блок', 'блока', 'блоков')
}

export function formatSessionCount(count: number): string {
  return formatCount(count, 'сессия', 'сессии', 'сессий')
}

function getRowKind(block: RowKind): string {
  return block.rowKind ?? 'exercise'
}
