// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { linkOf } from '../../../tests/records'
import { ATHLETE, COACH, openSignedInApp, type SignedInApp, settle } from '../../../tests/signed-in-app'
import { createEmptySnapshot } from '../../storage/snapshot'
import type { MobileUser } from '../../types/session'

/**
 * The link that the app has at the start. It belongs to the block "warm-up", while the link that
 * the server answers with belongs to "squat", so the tests can tell the two apart by block and by
 * id.
 */
const stored = { ...linkOf('warm-up'), id: 'old' }
const created = { ...linkOf('squat'), id: 'new' }

function open(user: MobileUser): SignedInApp {
  const data = { ...createEmptySnapshot(), deviceWorkoutLinks: [stored] }
  const signedIn = openSignedInApp(user, { data, selectedAthleteId: 'anna' })
  // Sets the answers by path. Athletes and coaches use different paths, so a request to the wrong
  // one shows up in the recorded names.
  Object.assign(signedIn.records, {
    '/device-health/workout-links': { link: created },
    '/device-health/workout-links/old': {},
    '/coach/athletes/anna/device-workout-links': { link: created },
  })
  return signedIn
}

/** Selects a workout for a part of the plan, or removes the link if `workoutId` is empty. */
async function selectWorkout(
  { app, server }: SignedInApp,
  workoutId: string,
  target: DOMStringMap,
): Promise<void> {
  // Builds the select by hand with a single option, which makes `workoutId` its value. The action
  // reads only this value and the data attributes.
  const select = document.createElement('select')
  const option = document.createElement('option')
  option.value = workoutId
  select.append(option)
  Object.assign(select.dataset, { deviceWorkoutPlanId: 'plan', ...target })
  // Starts the change without awaiting it, because the server has to be settled before the change
  // can end.
  const end = app.workoutLinks.linkDeviceWorkoutToBlock(select)
  await settle(server)
  await end
}

const requests = ({ server }: SignedInApp) => server.requests.map(({ body, name }) => [name, body])
const linkIds = ({ app }: SignedInApp) => app.state.data.deviceWorkoutLinks.map(({ id }) => id)

it('replaces the workout that is linked to an exercise', async () => {
  const signedIn = open(ATHLETE)
  // "old" belongs to another block, but it is deleted all the same because the select names it in
  // its link ids.
  await selectWorkout(signedIn, 'workout', {
    deviceWorkoutBlockIds: 'squat',
    deviceWorkoutExerciseId: 'back squat',
    deviceWorkoutLinkIds: 'old',
  })
  const link = {
    assignedBlockId: 'squat',
    assignedPlanId: 'plan',
    deviceWorkoutId: 'workout',
    assignedExerciseId: 'back squat',
  }
  // The order matters: the old link has to be gone before the new one is sent.
  expect(requests(signedIn)).toEqual([
    ['DELETE /device-health/workout-links/old', null],
    ['POST /device-health/workout-links', link],
  ])
  expect(linkIds(signedIn)).toEqual(['new'])
  // The workout comes from the answer to the link request, as the snapshot had none.
  expect(signedIn.app.state.data.deviceWorkouts).toHaveLength(1)
  expect(signedIn.app.state).toMatchObject({ isBusy: false, message: 'Тренировка часов связана с планом.' })
})

it('links a workout to each block of a training session if the user is a coach', async () => {
  const signedIn = open(COACH)
  // Two blocks give two requests. The exercise "x" is left out of both, since it is sent only with
  // a single block, and the space after the comma is trimmed.
  await selectWorkout(signedIn, 'workout', {
    deviceWorkoutBlockIds: 'run, squat',
    deviceWorkoutExerciseId: 'x',
  })
  const links = ['run', 'squat'].map(assignedBlockId => ({
    assignedBlockId,
    assignedPlanId: 'plan',
    deviceWorkoutId: 'workout',
  }))
  const name = 'POST /coach/athletes/anna/device-workout-links'
  expect(requests(signedIn)).toEqual(links.map(link => [name, link]))
})

it('deletes the links if no workout is selected, and sends nothing if there are none', async () => {
  const signedIn = open(ATHLETE)
  // "squat" has no link yet and the select names none, so the action ends before it sends
  // anything.
  await selectWorkout(signedIn, '', { deviceWorkoutBlockIds: 'squat' })
  expect(requests(signedIn)).toEqual([])
  await selectWorkout(signedIn, '', { deviceWorkoutBlockIds: 'warm-up', deviceWorkoutLinkIds: 'old' })
  expect(linkIds(signedIn)).toEqual([])
  expect(signedIn.app.state.message).toBe('Связь с тренировкой устройства удалена.')
})

it('applies a second selection after the first one has finished', async () => {
  const signedIn = open(ATHLETE)
  signedIn.records['/device-health/workout-links/new'] = {}
  // Holds back the answer to the first change, so that the second one is selected while the first
  // is still running.
  const response = signedIn.server.hold('POST /device-health/workout-links')
  const first = selectWorkout(signedIn, 'workout', { deviceWorkoutBlockIds: 'squat' })
  // This select names no link ids. The second change finds "new" only because it looks at the
  // app's links after the first has stored its result. "old" stays, as it belongs to "warm-up".
  const second = selectWorkout(signedIn, '', { deviceWorkoutBlockIds: 'squat' })
  response.release()
  await Promise.all([first, second])
  expect(signedIn.server.requests.map(({ name }) => name)).toEqual([
    'POST /device-health/workout-links',
    'DELETE /device-health/workout-links/new',
  ])
  expect(linkIds(signedIn)).toEqual(['old'])
  expect(signedIn.app.state).toMatchObject({
    isBusy: false,
    message: 'Связь с тренировкой устройства удалена.',
  })
})

it('keeps the local links if the server refuses the change', async () => {
  const signedIn = open(ATHLETE)
  signedIn.server.refuse('DELETE /device-health/workout-links/old', 403, 'Нет доступа')
  await selectWorkout(signedIn, 'workout', { deviceWorkoutBlockIds: 'squat', deviceWorkoutLinkIds: 'old' })
  // Only a 404 is ignored when deleting. The 403 ends the change before the new link is sent, so
  // the local links still match the server.
  expect(requests(signedIn)).toHaveLength(1)
  expect(linkIds(signedIn)).toEqual(['old'])
  expect(signedIn.app.state).toMatchObject({ error: 'Нет доступа', isBusy: false, message: null })
})
