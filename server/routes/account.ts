import { Hono } from 'hono'
import { deleteCookie } from 'hono/cookie'
import { type AuthenticatedEnv, readSessionTokens, SESSION_COOKIE, setSessionCookie } from '../access'
import { DAY_MS } from '../accounts'
import { readInput } from '../input'
import type { Server } from '../server'

const DAYS_UNTIL_DELETION = 30

/** The routes for signing in and out, which work without a session. */
export function signInRoutes({ accounts }: Server): Hono {
  const routes = new Hono()

  routes.post('/auth/login', async c => {
    const input = await readInput(c)
    const signedIn = accounts.signIn(input.text('email', 320), input.text('password', 1000))
    setSessionCookie(c, signedIn.sessionToken)
    return c.json(signedIn)
  })

  // Ends the session of the signed-in user. Succeeds even if the session has already ended. Another user may
  // have signed in with the same browser since: the cookie then belongs to their session, which must
  // continue.
  routes.post('/auth/logout', c => {
    const [sessionToken, cookieToken] = readSessionTokens(c)
    const user = sessionToken ? accounts.findBySession(sessionToken) : null
    const canDeleteCookie = !cookieToken || accounts.findBySession(cookieToken)?.id === user?.id
    if (sessionToken) accounts.closeSession(sessionToken)
    if (cookieToken && canDeleteCookie) accounts.closeSession(cookieToken)
    if (canDeleteCookie) deleteCookie(c, SESSION_COOKIE, { path: '/api/v1' })
    return c.body(null, 204)
  })

  return routes
}

export function accountRoutes({ records, now, timestamp, log }: Server): Hono<AuthenticatedEnv> {
  const routes = new Hono<AuthenticatedEnv>()
  const findDeletionRequest = (accountId: string) => records.find('account-deletion', accountId)

  routes.get('/auth/me', c => c.json({ user: c.get('user') }))

  routes.get('/account/deletion-request', c => c.json({ request: findDeletionRequest(c.get('user').id) }))

  routes.post('/account/deletion-request', c => {
    const { id } = c.get('user')
    const openRequest = findDeletionRequest(id)
    if (openRequest?.status === 'requested') return c.json({ request: openRequest })
    const scheduledDeletionAt = new Date(now().getTime() + DAYS_UNTIL_DELETION * DAY_MS).toISOString()
    const request = { id, status: 'requested', requestedAt: timestamp(), scheduledDeletionAt } as const
    return c.json({ request: records.save('account-deletion', request) })
  })

  // Succeeds even if the request was already cancelled, because the client may repeat it after a lost
  // response.
  routes.delete('/account/deletion-request', c => {
    const request = findDeletionRequest(c.get('user').id)
    return c.json({
      request: request && records.save('account-deletion', { ...request, status: 'cancelled' }),
    })
  })

  // Prints errors that occurred in the app in the terminal of the server.
  routes.post('/client-errors', async c => {
    const input = await readInput(c)
    const context = input.optionalText('context')
    const message = input.optionalText('message', 600)
    const platform = input.optionalText('platform')
    log(
      `Error in the application (${context}, ${platform}): ${message}\n${input.optionalText('stack', 2100)}`,
    )
    return c.body(null, 204)
  })

  return routes
}
