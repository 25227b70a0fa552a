import { Hono } from 'hono'
import { isUuid } from '../../src/lib/ids'
import type { SignedIn } from '../access'
import { readInput } from '../input'
import { Refusal } from '../refusal'
import type { Server } from '../server'

export function notificationRoutes({ records }: Server): Hono<SignedIn> {
  const routes = new Hono<SignedIn>()

  routes.get('/notifications/capabilities', c => c.json({ platforms: { ios: true, android: true } }))

  // A phone belongs to whoever registered it last.
  routes.post('/notifications/devices', async c => {
    const input = await readInput(c)
    const id = input.text('installationId')
    if (!isUuid(id)) throw new Refusal(400, 'installationId must be a UUID')
    const platform = input.oneOf('platform', ['ios', 'android'])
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
    if (records.find('push-device', id)?.accountId === c.get('user').id) records.remove('push-device', id)
    return c.body(null, 204)
  })

  routes.get('/notifications/:id/target', c => {
    const notification = records.find('notification', c.req.param('id'))
    if (notification?.accountId !== c.get('user').id) throw new Refusal(404, 'Notification not found')
    return c.json({ target: notification.target })
  })

  return routes
}
