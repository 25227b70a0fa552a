/*
 * Follows one phone and one notification through the API: two users register the phone in turn,
 * the coach changes an exercise, and the notification ID is taken from the log to ask for its
 * target.
 */
import { expect, it } from 'vitest'
import type { AssignedBlock } from '../../src/types/training'
import { createDemoApi } from '../../tests/demo-api'

const TODAY = '2026-03-11'
const { fetchTodaysPlan, log, request } = createDemoApi()

it('notifies the last user who has registered a phone, and shows the notification to nobody else', async () => {
  const installationId = '3f2b8c1e-5d4a-4b6f-9c7d-0123456789ab'
  const phone = { installationId, platform: 'android', token: 'token' }
  for (const as of ['ilya', 'artyom']) await request('POST /notifications/devices', { as, body: phone })
  // The phone already belongs to `artyom`, so this request must leave the registration in place.
  // Otherwise the notification below would have no phone to go to.
  await request(`DELETE /notifications/devices/${installationId}`, { as: 'ilya' })

  const { plan, session } = await fetchTodaysPlan('artyom')
  const [exercise] = session.blocks.flatMap((block: AssignedBlock) => block.exercises ?? [])
  await request(`PATCH /plans/assigned/${plan.id}/exercises/${exercise.id}`, {
    as: 'trener',
    body: { ...exercise, targetRpe: 3 },
  })
  // The ID appears in the last log line, so no other request may come between the change and this.
  const [, id] = log.at(-1)?.match(/^Notification for artyom@.+ notificationId: '(.+)'/) ?? []
  const { body } = await request(`GET /notifications/${id}/target`, { as: 'artyom' })
  expect(body.target).toMatchObject({ assignedPlanId: plan.id, entryDate: TODAY, kind: 'assignment_changed' })
  expect((await request(`GET /notifications/${id}/target`, { as: 'ilya' })).status).toBe(404)
})
