import { Hono } from 'hono'
import { deleteCookie } from 'hono/cookie'
import { readSessionTokens, rememberSession, SESSION_COOKIE, type SignedIn } from '../access'
import { DAY_MS } from '../accounts'
import { readInput } from '../input'
import type { Server } from '../server'

const DAYS_UNTIL_DELETION = 30

/** The routes that need no session. */
export function signInRoutes({ accounts }: Server): Hono {
  const routes = new Hono()

  routes.post('/auth/login', async c => {
    const input = await readInput(c)
    const signedIn = accounts.signIn(input.text('email', 320), input.text('password', 1000))
    rememberSession(c, signedIn.sessionToken)
    return c.json(signedIn)
  })

  // Signing out twice, or after the session has ended, is no failure. The cookie may be that of whoever has signed in
  // since in another tab: their session goes on.
  routes.post('/auth/logout', c => {
    const [own, cookie] = readSessionTokens(c)
    const leaver = own ? accounts.findBySession(own) : null
    const isOwnCookie = !cookie || accounts.findBySession(cookie)?.id === leaver?.id
    if (own) accounts.closeSession(own)
    if (cookie && isOwnCookie) accounts.closeSession(cookie)
    if (isOwnCookie) deleteCookie(c, SESSION_COOKIE, { path: '/api/v1' })
    return c.body(null, 204)
  })

  return routes
}

export function accountRoutes({ records, now, timestamp, log }: Server): Hono<SignedIn> {
  const routes = new Hono<SignedIn>()
  const findRequest = (accountId: string) => records.find('account-deletion', accountId)

  routes.get('/auth/me', c => c.json({ user: c.get('user') }))

  routes.get('/account/deletion-request', c => c.json({ request: findRequest(c.get('user').id) }))

  routes.post('/account/deletion-request', c => {
    const { id } = c.get('user')
    const open = findRequest(id)
    if (open?.status === 'requested') return c.json({ request: open })
    const scheduledDeletionAt = new Date(now().getTime() + DAYS_UNTIL_DELETION * DAY_MS).toISOString()
    const request = { id, status: 'requested', requestedAt: timestamp(), scheduledDeletionAt } as const
    return c.json({ request: records.save('account-deletion', request) })
  })

  // Cancelling twice, after a lost answer for example, is no failure.
  routes.delete('/account/deletion-request', c => {
    const request = findRequest(c.get('user').id)
    return c.json({
      request: request && records.save('account-deletion', { ...request, status: 'cancelled' }),
    })
  })

  // Whoever runs the server reads them at the terminal.
  routes.post('/client-errors', async c => {
    const input = await readInput(c)
    const [context, message, platform] = [
      input.note('context'),
      input.note('message', 600),
      input.note('platform'),
    ]
    log(`Error in the application (${context}, ${platform}): ${message}\n${input.note('stack', 2100)}`)
    return c.body(null, 204)
  })

  return routes
}
