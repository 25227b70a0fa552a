import { randomUUID } from 'node:crypto'
import type { AssignedPlan } from '../src/types/training'
import type { Notification } from './records'
import type { Server } from './server'

type Occasion = Pick<Notification['target'], 'kind' | 'sourceId'>

export function notifyAthlete(server: Server, plan: AssignedPlan, occasion: Occasion): void {
  notify(server, plan, occasion, user => user.athleteId === plan.athleteId)
}

export function notifyCoaches(server: Server, plan: AssignedPlan, occasion: Occasion): void {
  notify(server, plan, occasion, user => user.role === 'coach')
}

/**
 * No push service is in reach of a local server. Whoever runs it gets the line that makes the simulated
 * phone behave as if the notification had been tapped.
 */
function notify(
  { accounts, records, log }: Server,
  plan: AssignedPlan,
  occasion: Occasion,
  isMeant: (user: { role: string; athleteId: string | null }) => boolean,
): void {
  const devices = records.list('push-device')
  const { athleteId, day } = plan
  const target = { athleteId, assignedPlanId: plan.id, entryDate: day.dayDate, ...occasion }
  for (const user of accounts.list().filter(isMeant)) {
    if (!devices.some(({ accountId }) => accountId === user.id)) continue
    const { id } = records.save('notification', { id: randomUUID(), accountId: user.id, target })
    log(`Notification for ${user.email}: phone.push.tap({ notificationId: '${id}' })`)
  }
}
