import { isSameWorkout } from '../../lib/device-health/workouts/device-workout-display'
import type { DeviceWorkoutLinkGroup } from '../../lib/device-health/workouts/device-workout-links'
import { formatDeviceWorkoutOptionLabel } from '../../lib/device-health/workouts/device-workout-texts'
import { html, type Markup } from '../../lib/markup'
import type { DeviceWorkout } from '../../types/device-health'
import { disableWhileBusy } from '../common/busy-controls'

interface WorkoutSelect {
  label: string
  /** The label of the option that removes the link. */
  noneLabel: string
  assignedPlanId: string
  assignedBlockIds: readonly string[]
  assignedExerciseId?: string | null
  /** The current links of this part of the plan. */
  group: DeviceWorkoutLinkGroup
  workouts: readonly DeviceWorkout[]
  isBusy?: boolean
  isLocked: boolean
}

/**
 * Renders the select element that links a recorded workout to a part of the plan. `linkDeviceWorkoutToBlock`
 * reads its data attributes.
 */
export function renderDeviceWorkoutSelect(select: WorkoutSelect): Markup {
  const { assignedBlockIds, assignedExerciseId, assignedPlanId, group, label, noneLabel } = select
  // If only some blocks are linked, the option "Частично" (partially) is selected instead of the workout. The
  // user can then select the workout to link all blocks.
  const linkedWorkout = group.isFullyLinked ? group.linkedWorkout : null
  // Searches for the same workout if the link refers to a record from another source, which is not in the
  // list.
  const selectedWorkout =
    linkedWorkout &&
    (select.workouts.find(({ id }) => id === group.links[0]?.deviceWorkoutId) ??
      select.workouts.find(workout => isSameWorkout(workout, linkedWorkout)))
  return html`<select aria-label="${label}" ${disableWhileBusy(select.isBusy ?? false, select.isLocked)} data-device-workout-link
    data-device-workout-plan-id="${assignedPlanId}"
    data-device-workout-block-ids="${assignedBlockIds.join(',')}"
    data-device-workout-link-ids="${group.links.map(({ id }) => id).join(',')}"
    ${assignedExerciseId && html`data-device-workout-exercise-id="${assignedExerciseId}"`}
  >
    ${group.isPartiallyLinked && html`<option value="partial" selected disabled>Частично</option>`}
    <option value="">${noneLabel}</option>
    ${select.workouts.map(
      workout =>
        html`<option value="${workout.id}" ${workout === selectedWorkout && 'selected'}>${formatDeviceWorkoutOptionLabel(workout)}</option>`,
    )}
  </select>`
}
