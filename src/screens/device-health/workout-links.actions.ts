import type { MobileApiClient } from '../../api/client'
import { MobileApiError, withTimeout } from '../../api/request'
import {
  upsertDeviceWorkoutLinks,
  upsertDeviceWorkouts,
} from '../../lib/device-health/merge/device-health-upserts'
import { getDeviceWorkoutLinkGroupForTarget } from '../../lib/device-health/workouts/device-workout-links'
import { toFriendlyError } from '../../lib/friendly-error'
import { getActiveAthleteId, isCoachRole } from '../../lib/selection'
import { isWorkoutLink } from '../../storage/valid-snapshot'
import type { DeviceWorkoutLink, DeviceWorkoutLinkPayload } from '../../types/device-health'
import type { MobileApp } from '../app/mobile-app'
import { beginConfirmedWrite, type ConfirmedWrite, describeSubject } from '../common/confirmed-write'

/** What the user has selected: which recorded workout belongs to which part of a training plan. */
interface LinkSelection {
  assignedPlanId: string
  blockIds: string[]
  /** Empty if the workout belongs to the blocks as a whole. */
  exerciseId: string
  /** Empty if the existing link should be removed. */
  workoutId: string
  /** The links that this part of the plan had when the select element was rendered. */
  linkIds: string[]
}

interface LinkRequests {
  link: (payload: DeviceWorkoutLinkPayload) => Promise<{ link: DeviceWorkoutLink }>
  unlink: (linkId: string) => Promise<unknown>
}

/** Links recorded workouts to parts of the training plan, which then count as done. */
export class WorkoutLinkActions {
  /**
   * The last change of links. The next change waits for it, because it may have to delete the links that the
   * last one creates.
   */
  private lastChange: Promise<void> = Promise.resolve()

  constructor(private readonly app: MobileApp) {}

  async linkDeviceWorkoutToBlock(select: HTMLSelectElement): Promise<void> {
    const { app } = this
    const { role } = app.state.session.user ?? {}
    if (role !== 'athlete' && !isCoachRole(role)) return
    const selection = readSelection(select)
    const athleteId = getActiveAthleteId(app.state)
    if (!athleteId || !selection.assignedPlanId || selection.blockIds.length === 0) {
      return app.update({ error: 'Не выбран спортсмен или блок плана' })
    }
    if (!navigator.onLine) {
      return app.update({
        error: 'Связь с тренировкой устройства можно сохранить только при наличии интернета.',
      })
    }

    const write = beginConfirmedWrite(app, 'linkDeviceWorkoutToBlock', {
      subject: describeSubject(app.state, selection.assignedPlanId, selection.blockIds[0]),
    })
    const requests = createLinkRequests(write.operation.owner.api, isCoachRole(role) ? athleteId : null)
    const replaceLinks = () => this.replaceLinks(write, selection, requests)
    this.lastChange = this.lastChange.then(replaceLinks, replaceLinks)
    await this.lastChange
  }

  private async replaceLinks(
    write: ConfirmedWrite,
    selection: LinkSelection,
    { link, unlink }: LinkRequests,
  ): Promise<void> {
    const { app } = this
    if (!write.operation.owner.isCurrent()) return
    const replacedIds = listReplacedLinkIds(app.state.data.deviceWorkoutLinks, selection)
    if (!selection.workoutId && replacedIds.length === 0) return write.operation.end()
    try {
      // Deletes the old links first, because a part of the plan can have only one workout.
      await withTimeout(Promise.all(replacedIds.map(id => unlink(id).catch(ignoreNotFound))))
      const responses = await withTimeout(Promise.all(buildLinkPayloads(selection).map(link)))
      if (!write.invalidateReads()) return
      const links = responses.map(response => response.link)
      if (!links.every(isWorkoutLink)) throw new Error('An answer lacks the link')
      write.succeed(
        data => ({
          ...data,
          deviceWorkoutLinks: upsertDeviceWorkoutLinks(
            data.deviceWorkoutLinks.filter(({ id }) => !replacedIds.includes(id)),
            links,
          ),
          deviceWorkouts: upsertDeviceWorkouts(
            data.deviceWorkouts,
            links.map(({ workout }) => workout),
          ),
          savedAt: new Date().toISOString(),
        }),
        selection.workoutId
          ? 'Тренировка часов связана с планом.'
          : 'Связь с тренировкой устройства удалена.',
      )
    } catch (error) {
      const isServerError = error instanceof MobileApiError
      write.fail(
        isServerError ? toFriendlyError(error) : 'Не удалось сохранить связь с тренировкой устройства.',
      )
    }
  }
}

function readSelection({ dataset, value }: HTMLSelectElement): LinkSelection {
  return {
    assignedPlanId: dataset['deviceWorkoutPlanId'] ?? '',
    blockIds: readIds(dataset['deviceWorkoutBlockIds']),
    exerciseId: dataset['deviceWorkoutExerciseId']?.trim() ?? '',
    workoutId: value,
    linkIds: readIds(dataset['deviceWorkoutLinkIds']),
  }
}

function readIds(list = ''): string[] {
  return list
    .split(',')
    .map(id => id.trim())
    .filter(Boolean)
}

/**
 * Returns the ids of the links to delete: those from the select element, and those that an earlier change has
 * created since it was rendered.
 */
function listReplacedLinkIds(links: readonly DeviceWorkoutLink[], selection: LinkSelection): string[] {
  const { assignedPlanId, blockIds, exerciseId, linkIds } = selection
  const ofPlan = links.filter(link => link.assignedPlanId === assignedPlanId)
  const { links: currentLinks } = getDeviceWorkoutLinkGroupForTarget(ofPlan, blockIds, exerciseId)
  return links.filter(link => linkIds.includes(link.id) || currentLinks.includes(link)).map(({ id }) => id)
}

/**
 * Ignores the error if the link no longer exists, because an earlier, interrupted change may have deleted it.
 */
function ignoreNotFound(error: unknown): void {
  if (!(error instanceof MobileApiError && error.statusCode === 404)) throw error
}

/**
 * Returns the functions that send the changes. Coaches link workouts of an athlete, and athletes link their
 * own.
 */
function createLinkRequests(api: MobileApiClient, coachedAthleteId: string | null): LinkRequests {
  return coachedAthleteId === null
    ? { link: payload => api.linkOwnDeviceWorkout(payload), unlink: id => api.unlinkOwnDeviceWorkout(id) }
    : {
        link: payload => api.linkDeviceWorkout(coachedAthleteId, payload),
        unlink: id => api.unlinkDeviceWorkout(coachedAthleteId, id),
      }
}

/**
 * Returns one link for each block. Includes the exercise only if there is a single block, because an exercise
 * belongs to one block.
 */
function buildLinkPayloads(selection: LinkSelection): DeviceWorkoutLinkPayload[] {
  const { assignedPlanId, blockIds, exerciseId, workoutId } = selection
  if (!workoutId) return []
  return blockIds.map(assignedBlockId => ({
    assignedBlockId,
    assignedPlanId,
    deviceWorkoutId: workoutId,
    ...(exerciseId && blockIds.length === 1 && { assignedExerciseId: exerciseId }),
  }))
}
