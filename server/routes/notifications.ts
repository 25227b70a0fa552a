/*
 * Registers and removes phones for push messages and tells the app what a notification points to.
 * Phones and notifications carry the account ID of their owner, which is compared with the current
 * user before a phone is removed or a target is returned.
 */
import { Hono } from 'hono'
import { isUuid } from '../../src/lib/ids'
import type { AuthenticatedEnv } from '../access'
import { Refusal } from '../http-error'
import { readInput } from '../input'
import type { Server } from '../server'

export function notificationRoutes({ records }: Server): Hono<AuthenticatedEnv> {
  const routes = new Hono<AuthenticatedEnv>()

  routes.get('/notifications/capabilities', c => c.json({ platforms: { ios: true, android: true } }))

  // Registers a phone for push messages. If another user has registered the same phone before, it now belongs
  // to the current user.
  routes.post('/notifications/devices', async c => {
    const input = await readInput(c)
    const id = input.text('installationId')
    if (!isUuid(id)) throw new Refusal(400, 'installationId must be a UUID')
    const platform = input.oneOf('platform', ['ios', 'android'])
    // The installation ID is the key of the record, so registering again replaces the account and
    // the token instead of adding a second phone.
    records.save('push-device', {
      id,
      accountId: c.get('user').id,
      platform,
      token: input.text('token', 4096),
    })
    return c.body(null, 204)
  })

  routes.delete('/notifications/devices/:installationId', c => {
    const id = c.req.param('installationId')
    // A phone that is unknown or belongs to someone else stays untouched, and the response is 204
    // all the same.
    if (records.find('push-device', id)?.accountId === c.get('user').id) records.delete('push-device', id)
    return c.body(null, 204)
  })

  routes.get('/notifications/:id/target', c => {
    const notification = records.find('notification', c.req.param('id'))
    // A missing notification gives `undefined`, so it can't be told from one of another user.
    if (notification?.accountId !== c.get('user').id) throw new Refusal(404, 'Notification not found')
    return c.json({ target: notification.target })
  })

  return routes
}
