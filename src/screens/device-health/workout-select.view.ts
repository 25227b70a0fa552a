import { isSameWorkout } from '../../lib/device-health/workouts/device-workout-display'
import type { DeviceWorkoutLinkGroup } from '../../lib/device-health/workouts/device-workout-links'
import { formatDeviceWorkoutOptionLabel } from '../../lib/device-health/workouts/device-workout-texts'
import { html, type Markup } from '../../lib/markup'
import type { DeviceWorkout } from '../../types/device-health'
import { lockWhileBusy } from '../common/busy-controls'

interface WorkoutSelect {
  label: string
  /** What the choice of no workout is called. */
  noneLabel: string
  assignedPlanId: string
  assignedBlockIds: readonly string[]
  assignedExerciseId?: string | null
  /** The links that the part of the plan has now. */
  group: DeviceWorkoutLinkGroup
  workouts: readonly DeviceWorkout[]
  isBusy?: boolean
  isLocked: boolean
}

/** Chooses the workout that confirms a part of the plan. The operation that links the two reads all of it here. */
export function renderDeviceWorkoutSelect(select: WorkoutSelect): Markup {
  const { assignedBlockIds, assignedExerciseId, assignedPlanId, group, label, noneLabel } = select
  // What is tied in part is an entry of its own, so that the whole as well as none can be chosen.
  const linkedWorkout = group.isFullyLinked ? group.linkedWorkout : null
  // Two parts of a day may be tied to the records that two sources have of one training.
  const chosen =
    linkedWorkout &&
    (select.workouts.find(({ id }) => id === group.links[0]?.deviceWorkoutId) ??
      select.workouts.find(workout => isSameWorkout(workout, linkedWorkout)))
  return html`<select aria-label="${label}" ${lockWhileBusy(select.isBusy ?? false, select.isLocked)} data-device-workout-link
    data-device-workout-plan-id="${assignedPlanId}"
    data-device-workout-block-ids="${assignedBlockIds.join(',')}"
    data-device-workout-link-ids="${group.links.map(({ id }) => id).join(',')}"
    ${assignedExerciseId && html`data-device-workout-exercise-id="${assignedExerciseId}"`}
  >
    ${group.isPartiallyLinked && html`<option value="partial" selected disabled>Частично</option>`}
    <option value="">${noneLabel}</option>
    ${select.workouts.map(
      workout =>
        html`<option value="${workout.id}" ${workout === chosen && 'selected'}>${formatDeviceWorkoutOptionLabel(workout)}</option>`,
    )}
  </select>`
}
