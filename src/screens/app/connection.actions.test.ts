// @vitest-environment happy-dom
import { expect, it, onTestFinished, vi } from 'vitest'
import { COACH, openSignedInApp, type SignedInApp, settle } from '../../../tests/signed-in-app'
import { SESSION_EXPIRED_MESSAGE } from '../../lib/server-messages'
import { SESSION_KEY } from '../../storage/signed-in-user'
import type { MobileConnectionState } from '../../types/session'

const OTHER = { ...COACH, id: 'other' }

/** A reloaded page in a browser has no token: the cookie says who is signed in. */
function openReloadedPage(session: MobileConnectionState['session']): SignedInApp {
  const coach = openSignedInApp(COACH)
  const { state } = coach.app
  coach.app.update({
    connection: { session, failedReads: [] },
    error: session === 'expired' ? SESSION_EXPIRED_MESSAGE : null,
    session: { ...state.session, sessionToken: null },
  })
  coach.records['/coach/diary'] = {}
  return coach
}

const write = ({ app }: SignedInApp) => app.connection.client().request('/coach/diary', { method: 'POST' })

it.each([
  ['a fresh page', 'unverified', COACH, 'verified'],
  ['a page whose user has signed in again in another tab', 'expired', COACH, 'verified'],
  ['a cookie of another user', 'unverified', OTHER, 'expired'],
] as const)('sends nothing before the server has named the user: %s', async (_case, before, user, after) => {
  const coach = openReloadedPage(before)
  coach.records['/auth/me'] = { user }
  const isOwn = user === COACH
  await Promise.all([write(coach), write(coach)]).catch(() => {})
  const requests = coach.server.requests.map(({ name }) => name)
  expect(requests).toEqual(['GET /auth/me', ...(isOwn ? ['POST /coach/diary', 'POST /coach/diary'] : [])])
  expect(coach.app.state.connection.session).toBe(after)
  const said = coach.app.root.querySelector('[data-status-error]')?.textContent
  expect(said).toBe(isOwn ? '' : SESSION_EXPIRED_MESSAGE)
})

it('asks once for all reads whether an ended session is known again, and goes on by itself once it is', async () => {
  const coach = openSignedInApp(COACH)
  coach.app.update({ connection: { session: 'expired', failedReads: [] }, error: SESSION_EXPIRED_MESSAGE })
  coach.records['/coach/diary'] = {}
  const readAll = () => {
    const client = coach.app.connection.client()
    return Promise.allSettled([client.request('/coach/diary'), client.request('/coach/diary')])
  }
  coach.server.refuse('GET /auth/me', 401)
  expect(await readAll()).toMatchObject([{ reason: { statusCode: 401 } }, { reason: { statusCode: 401 } }])
  expect(coach.server.requests.map(({ name }) => name)).toEqual(['GET /auth/me'])

  await readAll()
  expect(coach.server.seen('GET /coach/diary')).toHaveLength(2)
  expect(coach.app.state).toMatchObject({ connection: { session: 'verified' }, error: null })
})

it('does not speak for its user with the cookie of the next one', async () => {
  const coach = openReloadedPage('verified')
  const client = coach.app.connection.client()
  coach.app.update({ session: { ...coach.app.state.session, user: OTHER } })
  localStorage.setItem(SESSION_KEY, JSON.stringify({ user: OTHER }))
  await expect(client.request('/coach/diary', { method: 'POST' })).rejects.toMatchObject({ statusCode: null })
  expect(coach.server.requests).toEqual([])
})

it.each([
  ['refuses', () => new Response(null, { status: 403 })],
  ['is too busy', () => new Response(null, { status: 429 })],
  ['answers with a page', () => new Response('<html>')],
  ['begins an answer and does not end it', () => new Response(new ReadableStream())],
])(
  'has sent nothing when the server %s, so that the write can wait, and asks anew',
  async (_case, answer) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    onTestFinished(() => {
      vi.useRealTimers()
    })
    const coach = openReloadedPage('unverified')
    const { fetch } = globalThis
    vi.stubGlobal('fetch', async () => answer())
    const outcome = write(coach).catch((error: unknown) => error)
    await vi.advanceTimersByTimeAsync(60_000)
    expect(await Promise.race([outcome, 'nothing'])).toMatchObject({ statusCode: null })

    vi.stubGlobal('fetch', fetch)
    await write(coach)
    expect(coach.server.requests.map(({ name }) => name)).toEqual(['GET /auth/me', 'POST /coach/diary'])
  },
)

it.each([
  ['the same user has signed in again', COACH, COACH, true],
  ['the user has signed out, and the cookie is of another', OTHER, null, false],
] as const)(
  'sends a write that has waited for the answer with the cookie of its own user alone: %s',
  async (_case, named, next, isSent) => {
    const coach = openReloadedPage('unverified')
    coach.records['/auth/me'] = { user: named }
    const answer = coach.server.hold('GET /auth/me')
    const outcome = write(coach).catch(() => {})
    await settle(coach.server)
    const session = { ...coach.app.state.session, sessionToken: next && 'new', user: next }
    coach.app.sessionGeneration += 1
    coach.app.setQuietly({ session })
    answer.release()
    await outcome
    expect(coach.server.seen('POST /coach/diary')).toHaveLength(isSent ? 1 : 0)
  },
)
