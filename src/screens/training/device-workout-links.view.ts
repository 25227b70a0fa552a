import {
  type DeviceWorkoutLinkGroup,
  getDeviceWorkoutLinkGroupForTarget,
} from '../../lib/device-health/workouts/device-workout-links'
import {
  formatDeviceWorkoutSummary,
  formatDeviceWorkoutTitle,
  formatDeviceWorkoutTypeLabel,
} from '../../lib/device-health/workouts/device-workout-texts'
import { html, type Markup } from '../../lib/markup'
import { formatAssignedPlanExerciseVolume } from '../../lib/training/plans/assigned-plan-display'
import {
  canRenderAthleteDeviceWorkoutLinkForBlock,
  formatAssignedPlanDisplayVolume,
  getSessionWorkoutBlocks,
  getSortedBlockExercises,
} from '../../lib/training/plans/plan-rows'
import type { DeviceWorkout, DeviceWorkoutLink } from '../../types/device-health'
import type { AssignedBlock, AssignedExercise, AssignedPlan, AssignedSession } from '../../types/training'
import { renderDeviceWorkoutSelect } from '../device-health/workout-select.view'

/** The workouts that the athlete's devices recorded on one day, and their links to the plan. */
export interface DeviceWorkoutsOfDay {
  deviceWorkouts: readonly DeviceWorkout[]
  deviceWorkoutLinks: readonly DeviceWorkoutLink[]
}

interface LinkOptions extends DeviceWorkoutsOfDay {
  isLocked: boolean
}

/** A part of the plan that can be linked to a recorded workout. The link confirms that this part was done. */
export interface DeviceWorkoutTarget {
  targetType: 'block' | 'exercise' | 'session'
  label: string
  hint: string
  assignedPlanId: string
  assignedBlockIds: readonly string[]
  assignedExerciseId: string | null
  /**
   * True if the target covers a whole session. The select is then visible until a workout is linked, because
   * most athletes record a session as one workout. Otherwise it is collapsed.
   */
  isWholeSession: boolean
  /**
   * True if the select of the whole session shows the same workout. This select is then hidden, unless the
   * athlete can select another workout. In this case, only its status is hidden.
   */
  isRepeated?: boolean
}

export function renderAthleteDeviceWorkoutLinkForBlock(
  plan: AssignedPlan,
  block: AssignedBlock,
  options: LinkOptions,
): Markup | null {
  if (!canRenderAthleteDeviceWorkoutLinkForBlock(block)) return null
  const { exercise, hint, label } = getAthleteBlockDeviceWorkoutTarget(block)
  const session = plan.day.sessions.find(({ blocks }) => blocks.some(({ id }) => id === block.id))
  const target: DeviceWorkoutTarget = {
    targetType: exercise ? 'exercise' : 'block',
    label,
    hint,
    assignedPlanId: plan.id,
    assignedBlockIds: [block.id],
    assignedExerciseId: exercise?.id ?? null,
    isWholeSession: session?.blocks.length === 1,
    isRepeated: session !== undefined && isShownBySession(session, block, options),
  }
  return renderAthleteDeviceWorkoutLinkSelect(target, options)
}

/**
 * True if one workout is linked to all blocks of the session, and no other workout to this block. In a locked
 * report, also true if no workout is linked to the session.
 */
function isShownBySession(
  session: AssignedSession,
  { id }: AssignedBlock,
  { deviceWorkoutLinks, isLocked }: LinkOptions,
): boolean {
  const ids = getAthleteSessionDeviceWorkoutTargetBlocks(session).map(block => block.id)
  if (session.blocks.length < 2 || !ids.includes(id)) return false
  const { isFullyLinked, linkedWorkout } = getDeviceWorkoutLinkGroupForTarget(deviceWorkoutLinks, ids, null)
  const links = deviceWorkoutLinks.filter(({ assignedBlockId }) => assignedBlockId === id)
  if (isFullyLinked) return links.every(({ deviceWorkoutId }) => deviceWorkoutId === linkedWorkout?.id)
  return isLocked && !deviceWorkoutLinks.some(({ assignedBlockId }) => ids.includes(assignedBlockId))
}

/**
 * Renders the select that links one workout to all blocks of a session. Returns null if there is nothing to
 * link, or if the session has only one block, which has a select of its own.
 */
export function renderAthleteSessionDeviceWorkoutLinkSelect(
  plan: AssignedPlan,
  session: AssignedSession,
  options: LinkOptions,
): Markup | null {
  const blocks = getAthleteSessionDeviceWorkoutTargetBlocks(session)
  if (session.blocks.length < 2) return null
  const target: DeviceWorkoutTarget = {
    targetType: 'session',
    label: `Вся тренировка «${session.name}»`,
    hint: `${session.blocks.length} строк плана, если часы записали её целиком`,
    assignedPlanId: plan.id,
    assignedBlockIds: blocks.map(({ id }) => id),
    assignedExerciseId: null,
    isWholeSession: true,
  }
  return renderAthleteDeviceWorkoutLinkSelect(target, options)
}

export function renderAthleteDeviceWorkoutLinkSelect(
  target: DeviceWorkoutTarget,
  { deviceWorkoutLinks, deviceWorkouts, isLocked }: LinkOptions,
): Markup | null {
  const { assignedBlockIds, assignedExerciseId, assignedPlanId, hint, isWholeSession, label, targetType } =
    target
  if (deviceWorkouts.length === 0 || assignedBlockIds.length === 0) return null
  const group = getDeviceWorkoutLinkGroupForTarget(deviceWorkoutLinks, assignedBlockIds, assignedExerciseId)
  const { isFullyLinked, linkedWorkout } = group
  const status = describeLinkStatus(group)
  const isOpen = isWholeSession && !isFullyLinked && !isLocked
  const isHidden = target.isRepeated && (isLocked || deviceWorkouts.length === 1)
  return html`<details class="athlete-device-workout-link is-${targetType} ${linkedWorkout && 'is-linked'} ${isHidden && 'is-repeated'}" data-keep="${isLocked && 'locked '}workout of ${targetType} ${assignedBlockIds.join(' ')}" ${isOpen && 'open'}>
    <summary><span>Тренировка часов <span class="chip ${status.tone} ${target.isRepeated && 'visually-hidden'}">${status.text}</span> <small class="${targetType !== 'session' && 'visually-hidden'}">${label}</small></span></summary>
    <p class="muted">${hint}</p>
    ${renderDeviceWorkoutSelect({
      label: `Тренировка часов · ${label}`,
      noneLabel: 'Не привязано',
      assignedPlanId,
      assignedBlockIds,
      assignedExerciseId,
      group,
      workouts: deviceWorkouts,
      isLocked,
    })}
    ${
      linkedWorkout &&
      html`<p class="athlete-device-workout-linked-summary muted">${formatDeviceWorkoutSummary(linkedWorkout) || formatDeviceWorkoutTypeLabel(linkedWorkout)}</p>`
    }
  </details>`
}

/** Renders the list of recorded workouts that are not linked to the plan. */
export function renderAthleteUnlinkedDeviceWorkouts(
  workouts: readonly DeviceWorkout[],
  links: readonly DeviceWorkoutLink[],
): Markup | null {
  if (workouts.length === 0) return null
  const linkedIds = new Set(links.map(({ deviceWorkoutId }) => deviceWorkoutId))
  const unlinked = workouts.filter(({ id }) => id === undefined || !linkedIds.has(id))
  return html`<section class="after-work">
    <header class="card-head">
      <h3>Внеплановые тренировки часов</h3>
      <p class="chip">${unlinked.length > 0 ? `${unlinked.length} без привязки` : 'всё связано с планом'}</p>
    </header>
    ${
      unlinked.length > 0
        ? html`<ul>${unlinked.map(
            workout => html`<li class="card-head">
              <span>${formatDeviceWorkoutTitle(workout)}</span>
              <small>${formatDeviceWorkoutSummary(workout) || 'Можно оставить вне плана или привязать выше.'}</small>
            </li>`,
          )}</ul>`
        : html`<p class="visually-hidden">Все тренировки часов за день уже подтверждены в плане.</p>`
    }
  </section>`
}

/**
 * Returns the part of a block to which a workout is linked: its exercise if it has only one, otherwise the
 * block itself.
 */
export function getAthleteBlockDeviceWorkoutTarget(block: AssignedBlock): {
  exercise: AssignedExercise | null
  hint: string
  label: string
} {
  const [exercise, ...others] = getSortedBlockExercises(block)
  return exercise && others.length === 0
    ? {
        exercise,
        hint: formatAssignedPlanExerciseVolume(exercise),
        label: `К упражнению: ${exercise.name}`,
      }
    : { exercise: null, hint: formatAssignedPlanDisplayVolume(block), label: `К блоку: ${block.name}` }
}

/**
 * Returns the blocks that one workout can confirm together. Returns an empty list if the plan doesn't allow
 * links to the whole session.
 */
export function getAthleteSessionDeviceWorkoutTargetBlocks(session: AssignedSession): AssignedBlock[] {
  if (session.deviceLinkMode === 'none' || session.deviceLinkMode === 'block') return []
  return getSessionWorkoutBlocks(session.blocks)
}

function describeLinkStatus(group: DeviceWorkoutLinkGroup): { text: string; tone: string } {
  if (group.linkedWorkout && group.isFullyLinked) return { text: 'привязано', tone: 'is-good' }
  return group.isPartiallyLinked || group.hasMixedWorkouts
    ? { text: 'частично', tone: 'is-partial' }
    : { text: 'не привязано', tone: '' }
}
