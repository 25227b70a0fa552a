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

/** What a select says: which workout is to confirm which part of the plan. */
interface LinkChoice {
  assignedPlanId: string
  blockIds: string[]
  /** Empty for blocks as a whole. */
  exerciseId: string
  /** Empty when the part is to be confirmed by none. */
  workoutId: string
  /** The links of that part, as the page shows them. */
  linkIds: string[]
}

interface LinkRequests {
  link: (payload: DeviceWorkoutLinkPayload) => Promise<{ link: DeviceWorkoutLink }>
  unlink: (linkId: string) => Promise<unknown>
}

/** Ties the workouts that devices recorded to the plan, which counts as done by them. */
export class WorkoutLinkActions {
  /** Choices are carried out one after another: each replaces what the one before it has left. */
  private lastChange: Promise<void> = Promise.resolve()

  constructor(private readonly app: MobileApp) {}

  async linkDeviceWorkoutToBlock(select: HTMLSelectElement): Promise<void> {
    const { app } = this
    const { role } = app.state.session.user ?? {}
    if (role !== 'athlete' && !isCoachRole(role)) return
    const choice = readChoice(select)
    const athleteId = getActiveAthleteId(app.state)
    if (!athleteId || !choice.assignedPlanId || choice.blockIds.length === 0) {
      return app.update({ error: 'Не выбран спортсмен или блок плана' })
    }
    if (!navigator.onLine) {
      return app.update({
        error: 'Связь с тренировкой устройства можно сохранить только при наличии интернета.',
      })
    }

    const write = beginConfirmedWrite(app, 'linkDeviceWorkoutToBlock', {
      subject: describeSubject(app.state, choice.assignedPlanId, choice.blockIds[0]),
    })
    const requests = getRequests(write.operation.owner.api, isCoachRole(role) ? athleteId : null)
    const carryOut = () => this.replaceLinks(write, choice, requests)
    this.lastChange = this.lastChange.then(carryOut, carryOut)
    await this.lastChange
  }

  private async replaceLinks(
    write: ConfirmedWrite,
    choice: LinkChoice,
    { link, unlink }: LinkRequests,
  ): Promise<void> {
    const { app } = this
    if (!write.operation.owner.isCurrent()) return
    const replacedIds = findReplacedIds(app.state.data.deviceWorkoutLinks, choice)
    if (!choice.workoutId && replacedIds.length === 0) return write.operation.end()
    try {
      // A part of the plan has one workout: the old one goes before the new one comes.
      await withTimeout(Promise.all(replacedIds.map(id => unlink(id).catch(ignoreMissing))))
      const answers = await withTimeout(Promise.all(getPayloads(choice).map(link)))
      if (!write.outdateReads()) return
      const links = answers.map(answer => answer.link)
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
        choice.workoutId ? 'Тренировка часов связана с планом.' : 'Связь с тренировкой устройства удалена.',
      )
    } catch (error) {
      const isAnswer = error instanceof MobileApiError
      write.fail(isAnswer ? toFriendlyError(error) : 'Не удалось сохранить связь с тренировкой устройства.')
    }
  }
}

function readChoice({ dataset, value }: HTMLSelectElement): LinkChoice {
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

/** The page names links that the choice before this one may have replaced by now. */
function findReplacedIds(links: readonly DeviceWorkoutLink[], choice: LinkChoice): string[] {
  const { assignedPlanId, blockIds, exerciseId, linkIds } = choice
  const ofPlan = links.filter(link => link.assignedPlanId === assignedPlanId)
  const { links: present } = getDeviceWorkoutLinkGroupForTarget(ofPlan, blockIds, exerciseId)
  return links.filter(link => linkIds.includes(link.id) || present.includes(link)).map(({ id }) => id)
}

/** A change that broke off half-way has taken the old link away already; its repeat must not fail on that. */
function ignoreMissing(error: unknown): void {
  if (!(error instanceof MobileApiError && error.statusCode === 404)) throw error
}

/** Coaches link for an athlete, who is named in the address; athletes link their own workouts. */
function getRequests(api: MobileApiClient, coachedAthleteId: string | null): LinkRequests {
  return coachedAthleteId === null
    ? { link: payload => api.linkOwnDeviceWorkout(payload), unlink: id => api.unlinkOwnDeviceWorkout(id) }
    : {
        link: payload => api.linkDeviceWorkout(coachedAthleteId, payload),
        unlink: id => api.unlinkDeviceWorkout(coachedAthleteId, id),
      }
}

/** One link a block; an exercise can only be named together with its own block. */
function getPayloads(choice: LinkChoice): DeviceWorkoutLinkPayload[] {
  const { assignedPlanId, blockIds, exerciseId, workoutId } = choice
  if (!workoutId) return []
  return blockIds.map(assignedBlockId => ({
    assignedBlockId,
    assignedPlanId,
    deviceWorkoutId: workoutId,
    ...(exerciseId && blockIds.length === 1 && { assignedExerciseId: exerciseId }),
  }))
}
