import { randomUUID } from 'node:crypto'
import type { AssignedPlan } from '../src/types/training'
import type { Notification } from './records'
import type { Server } from './server'

type NotificationEvent = Pick<Notification['target'], 'kind' | 'sourceId'>

/** Notifies the athlete to whom the plan belongs. */
export function notifyAthlete(server: Server, plan: AssignedPlan, event: NotificationEvent): void {
  notify(server, plan, event, user => user.athleteId === plan.athleteId)
}

/** Notifies all coaches, but no admins. */
export function notifyCoaches(server: Server, plan: AssignedPlan, event: NotificationEvent): void {
  notify(server, plan, event, user => user.role === 'coach')
}

/**
 * Stores a notification for each recipient with a registered phone. The local server can't send push
 * messages. Instead it logs a command for the browser console that simulates a tap on the notification.
 */
function notify(
  { accounts, records, log }: Server,
  plan: AssignedPlan,
  event: NotificationEvent,
  isRecipient: (user: { role: string; athleteId: string | null }) => boolean,
): void {
  const devices = records.list('push-device')
  const { athleteId, day } = plan
  const target = { athleteId, assignedPlanId: plan.id, entryDate: day.dayDate, ...event }
  for (const user of accounts.list().filter(isRecipient)) {
    if (!devices.some(({ accountId }) => accountId === user.id)) continue
    const { id } = records.save('notification', { id: randomUUID(), accountId: user.id, target })
    log(`Notification for ${user.email}: phone.push.tap({ notificationId: '${id}' })`)
  }
}
