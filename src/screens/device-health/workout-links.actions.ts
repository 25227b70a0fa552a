import type { MobileApiClient } from '../../api/client'
import { MobileApiError } from '../../api/request'
import { upsertDeviceWorkoutLinks, upsertDeviceWorkouts } from '../../lib/device-health-upserts'
import { toFriendlyError } from '../../lib/friendly-error'
import { getActiveAthleteId, isCoachRole } from '../../lib/selection'
import type { DeviceWorkoutLink, DeviceWorkoutLinkPayload } from '../../types/device-health'
import type { MobileApp } from '../app/mobile-app'
import { ConfirmedWrite } from '../training/confirmed-write'

/** What a select says: which workout is to confirm which part of the plan. */
interface LinkChoice {
  assignedPlanId: string
  blockIds: string[]
  /** Empty for blocks as a whole. */
  exerciseId: string
  /** Empty when the part is to be confirmed by none. */
  workoutId: string
  /** The links that the choice replaces. */
  linkIds: string[]
}

interface LinkRequests {
  link: (payload: DeviceWorkoutLinkPayload) => Promise<{ link: DeviceWorkoutLink }>
  unlink: (linkId: string) => Promise<unknown>
}

/** Ties the workouts that devices recorded to the plan, which counts as done by them. */
export class WorkoutLinkActions {
  constructor(private readonly app: MobileApp) {}

  async linkDeviceWorkoutToBlock(select: HTMLSelectElement): Promise<void> {
    const { app } = this
    const { role } = app.state.session.user ?? {}
    if (role !== 'athlete' && !isCoachRole(role)) return
    const choice = readChoice(select)
    const { assignedPlanId, blockIds, linkIds, workoutId } = choice
    const athleteId = getActiveAthleteId(app.state)
    if (!athleteId || !assignedPlanId || blockIds.length === 0) {
      return app.update({ error: 'Не выбран спортсмен или блок плана' })
    }
    if (!navigator.onLine) {
      return app.update({
        error: 'Связь с тренировкой устройства можно сохранить только при наличии интернета.',
      })
    }
    if (!workoutId && linkIds.length === 0) return app.update({ error: null, message: null })

    const write = new ConfirmedWrite(app)
    const { link, unlink } = getRequests(write.owner.api, isCoachRole(role) ? athleteId : null)
    try {
      // A part of the plan has one workout: the old one goes before the new one comes.
      await Promise.all(linkIds.map(unlink))
      const answers = await Promise.all(getPayloads(choice).map(link))
      if (!write.isAwaited()) return
      const links = answers.map(answer => answer.link)
      const { data } = app.state
      const kept = data.deviceWorkoutLinks.filter(({ id }) => !linkIds.includes(id))
      write.succeed(
        {
          ...data,
          deviceWorkoutLinks: upsertDeviceWorkoutLinks(kept, links),
          deviceWorkouts: upsertDeviceWorkouts(
            data.deviceWorkouts,
            links.map(({ workout }) => workout),
          ),
          savedAt: new Date().toISOString(),
        },
        workoutId ? 'Тренировка часов связана с планом.' : 'Связь с тренировкой устройства удалена.',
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
