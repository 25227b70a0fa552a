/**
 * Handles the links between device workouts and the blocks of a training plan, and lists what a coach can
 * link.
 */
import type { DeviceWorkout, DeviceWorkoutLink } from '../../../types/device-health'
import type { CoachDayBlockRow } from '../../../types/training-day'
import { groupBy } from '../../lists'
import { getSessionWorkoutBlocks, isDeviceWorkoutLinkablePlanBlock } from '../../training/plans/plan-rows'

/** The links of one target: a block, an exercise or a whole training session. */
export interface DeviceWorkoutLinkGroup {
  links: DeviceWorkoutLink[]
  /** Null unless all links name the same workout. */
  linkedWorkout: DeviceWorkout | null
  hasMixedWorkouts: boolean
  isFullyLinked: boolean
  isPartiallyLinked: boolean
}

type LinkableRow = Pick<
  CoachDayBlockRow,
  | 'assignedPlanId'
  | 'assignedBlockId'
  | 'name'
  | 'notes'
  | 'rowKind'
  | 'sessionName'
  | 'sessionDeviceLinkMode'
> &
  Partial<Pick<CoachDayBlockRow, 'sessionId'>>

export interface DeviceWorkoutLinkTarget<Row extends LinkableRow = CoachDayBlockRow> {
  id: string
  label: string
  description: string
  assignedPlanId: string
  /** The blocks that are linked when the coach selects a workout for this target. */
  assignedBlockIds: string[]
  /** The rows shown with the target. */
  blocks: Row[]
}

/** Returns the links of whole blocks. Ignores links to a single exercise. */
export function getDeviceWorkoutLinkGroupForBlocks(
  links: readonly DeviceWorkoutLink[],
  assignedBlockIds: readonly string[],
): DeviceWorkoutLinkGroup {
  return getDeviceWorkoutLinkGroupForTarget(links, assignedBlockIds, null)
}

export function getDeviceWorkoutLinkGroupForTarget(
  links: readonly DeviceWorkoutLink[],
  assignedBlockIds: readonly string[],
  assignedExerciseId: string | null | undefined,
): DeviceWorkoutLinkGroup {
  const blockIds = new Set(assignedBlockIds)
  const groupLinks = links.filter(
    link =>
      blockIds.has(link.assignedBlockId) &&
      (link.assignedExerciseId || null) === (assignedExerciseId || null),
  )
  const workoutCount = new Set(groupLinks.map(link => link.deviceWorkoutId)).size
  const linkedBlockCount = new Set(groupLinks.map(link => link.assignedBlockId)).size
  const isFullyLinked = workoutCount === 1 && linkedBlockCount === blockIds.size
  return {
    links: groupLinks,
    linkedWorkout: workoutCount === 1 ? (groupLinks[0]?.workout ?? null) : null,
    hasMixedWorkouts: workoutCount > 1,
    isFullyLinked,
    isPartiallyLinked: groupLinks.length > 0 && !isFullyLinked,
  }
}

export function getDeviceWorkoutLinkedExerciseIdsByBlock(
  links: readonly DeviceWorkoutLink[],
): Map<string, Set<string>> {
  const exerciseIds = new Map<string, Set<string>>()
  for (const { assignedBlockId, assignedExerciseId } of links) {
    if (!assignedExerciseId) continue
    exerciseIds.set(assignedBlockId, (exerciseIds.get(assignedBlockId) ?? new Set()).add(assignedExerciseId))
  }
  return exerciseIds
}

/**
 * Returns one target for each training session. Depending on its `sessionDeviceLinkMode`, a session has one
 * target for each block instead, or none.
 */
export function getCoachDeviceWorkoutLinkGroups<Row extends LinkableRow>(
  blocks: readonly Row[],
): DeviceWorkoutLinkTarget<Row>[] {
  const sessions = groupBy(blocks, row => `${row.assignedPlanId}:${row.sessionId ?? row.sessionName}`)
  return [...sessions].flatMap(([id, rows]) => {
    const linkable = rows.filter(isDeviceWorkoutLinkablePlanBlock)
    const [first] = rows
    if (!first || first.sessionDeviceLinkMode === 'none') return []
    if (first.sessionDeviceLinkMode === 'block') return linkable.map(toBlockTarget)

    const covered = getSessionWorkoutBlocks(rows)
    if (covered.length === 0) return []
    return {
      id,
      label: first.sessionName,
      description: rows.map(row => row.name).join(' · '),
      assignedPlanId: first.assignedPlanId,
      assignedBlockIds: covered.map(row => row.assignedBlockId),
      blocks: rows,
    }
  })
}

function toBlockTarget<Row extends LinkableRow>(row: Row): DeviceWorkoutLinkTarget<Row> {
  return {
    id: `${row.assignedPlanId}:${row.assignedBlockId}`,
    label: row.name,
    description: row.sessionName,
    assignedPlanId: row.assignedPlanId,
    assignedBlockIds: [row.assignedBlockId],
    blocks: [row],
  }
}
