// @vitest-environment happy-dom
import { expect, it, onTestFinished, vi } from 'vitest'
import { COACH, openSignedInApp, type SignedInApp, settle } from '../../../tests/signed-in-app'
import { SESSION_EXPIRED_MESSAGE } from '../../lib/server-messages'
import { SESSION_KEY } from '../../storage/signed-in-user'
import type { MobileConnectionState } from '../../types/session'

/**
 * Differs from `COACH` in nothing but the id, so a test with this user passes only if the ids are
 * compared.
 */
const OTHER = { ...COACH, id: 'other' }

/** Opens the app as after a reload in a browser: without a token, so that only the cookie identifies the user. */
function openReloadedPage(session: MobileConnectionState['session']): SignedInApp {
  const coach = openSignedInApp(COACH)
  const { state } = coach.app
  // The missing token together with `unverified` makes a write wait for `/auth/me`. The error text
  // is set for `expired` because a successful confirmation must also remove it.
  coach.app.update({
    connection: { session, failedReads: [] },
    error: session === 'expired' ? SESSION_EXPIRED_MESSAGE : null,
    session: { ...state.session, sessionToken: null },
  })
  coach.records['/coach/diary'] = {}
  return coach
}

/**
 * Creates a new client for each call, so the client belongs to the user at that moment. The method
 * is POST because a GET would not wait while the session is `unverified`.
 */
const write = ({ app }: SignedInApp) => app.connection.client().request('/coach/diary', { method: 'POST' })

// The columns are the case, the session state before, the user that `/auth/me` returns, and the
// session state after.
it.each([
  ['after a reload', 'unverified', COACH, 'verified'],
  ['after the same user has signed in again in another tab', 'expired', COACH, 'verified'],
  ['if the cookie belongs to another user', 'unverified', OTHER, 'expired'],
] as const)(
  'sends writes only after the server has confirmed the user: %s',
  async (_case, before, user, after) => {
    const coach = openReloadedPage(before)
    coach.records['/auth/me'] = { user }
    const isOwn = user === COACH
    // Starts both writes at once, so they share one confirmation and `/auth/me` is requested one
    // time. For `OTHER` the writes reject, and the empty handler lets the checks below run.
    await Promise.all([write(coach), write(coach)]).catch(() => {})
    const requests = coach.server.requests.map(({ name }) => name)
    expect(requests).toEqual(['GET /auth/me', ...(isOwn ? ['POST /coach/diary', 'POST /coach/diary'] : [])])
    expect(coach.app.state.connection.session).toBe(after)
    const error = coach.app.root.querySelector('[data-status-error]')?.textContent
    expect(error).toBe(isOwn ? '' : SESSION_EXPIRED_MESSAGE)
  },
)

it('after the login session has expired, checks the user with one request, and sends the other requests only if the session is valid again', async () => {
  const coach = openSignedInApp(COACH)
  // With `expired`, reads must wait for the confirmation too, not just writes.
  coach.app.update({ connection: { session: 'expired', failedReads: [] }, error: SESSION_EXPIRED_MESSAGE })
  coach.records['/coach/diary'] = {}
  const readAll = () => {
    const client = coach.app.connection.client()
    return Promise.allSettled([client.request('/coach/diary'), client.request('/coach/diary')])
  }
  coach.server.refuse('GET /auth/me', 401)
  expect(await readAll()).toMatchObject([{ reason: { statusCode: 401 } }, { reason: { statusCode: 401 } }])
  expect(coach.server.requests.map(({ name }) => name)).toEqual(['GET /auth/me'])

  // The session is still `expired` here, so this asks the server again. That works because the
  // failed confirmation was cleared when it ended.
  await readAll()
  expect(coach.server.seen('GET /coach/diary')).toHaveLength(2)
  expect(coach.app.state).toMatchObject({ connection: { session: 'verified' }, error: null })
})

it('rejects a write without sending it if another user has signed in and only a cookie identifies the user', async () => {
  // Starts as `verified`, so no confirmation runs and the check of the user id alone must stop the
  // write.
  const coach = openReloadedPage('verified')
  // Must be created before the user changes, because the client keeps the id of the user it was
  // created for.
  const client = coach.app.connection.client()
  coach.app.update({ session: { ...coach.app.state.session, user: OTHER } })
  localStorage.setItem(SESSION_KEY, JSON.stringify({ user: OTHER }))
  await expect(client.request('/coach/diary', { method: 'POST' })).rejects.toMatchObject({ statusCode: null })
  expect(coach.server.requests).toEqual([])
})

it.each([
  ['refuses the request for the user', () => new Response(null, { status: 403 })],
  ['is too busy for it', () => new Response(null, { status: 429 })],
  ['responds with a web page', () => new Response('<html>')],
  ['never finishes its response', () => new Response(new ReadableStream())],
])(
  'does not send a write if the server %s, so that it can be queued, and sends the next write',
  async (_case, answer) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    onTestFinished(() => {
      vi.useRealTimers()
    })
    const coach = openReloadedPage('unverified')
    const { fetch } = globalThis
    // These answers bypass the test server, so its list of requests stays empty until the original
    // `fetch` is back.
    vi.stubGlobal('fetch', async () => answer())
    const outcome = write(coach).catch((error: unknown) => error)
    // Lets the timeout of the confirmation pass, which is the only way out for the response that
    // never finishes.
    await vi.advanceTimersByTimeAsync(60_000)
    // If the write is still pending, the race yields `nothing` and the check fails at once instead
    // of hanging. Statuses 403 and 429 also arrive as null, because they concern the request for
    // the user, not the write.
    expect(await Promise.race([outcome, 'nothing'])).toMatchObject({ statusCode: null })

    vi.stubGlobal('fetch', fetch)
    await write(coach)
    expect(coach.server.requests.map(({ name }) => name)).toEqual(['GET /auth/me', 'POST /coach/diary'])
  },
)

it.each([
  ['sent if the same user has signed in again', COACH, COACH, true],
  ['not sent if the user has signed out and the cookie belongs to another user', OTHER, null, false],
] as const)(
  'a write that waits until the server has confirmed the user is %s',
  async (_case, named, next, isSent) => {
    // `named` is the user in the response of `/auth/me`; `next` is the user in the app by the time
    // it arrives.
    const coach = openReloadedPage('unverified')
    coach.records['/auth/me'] = { user: named }
    const answer = coach.server.hold('GET /auth/me')
    const outcome = write(coach).catch(() => {})
    await settle(coach.server)
    // For a sign-out, `next` is null, so the token becomes null as well.
    const session = { ...coach.app.state.session, sessionToken: next && 'new', user: next }
    coach.app.sessionGeneration += 1
    coach.app.setQuietly({ session })
    answer.release()
    // In the first case the id still matches, so the write goes out. In the second, the id `other`
    // makes the confirmation fail with 401 before anything is sent.
    await outcome
    expect(coach.server.seen('POST /coach/diary')).toHaveLength(isSent ? 1 : 0)
  },
)
