// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { COACH, openSignedInApp, type SignedInApp } from '../../../tests/signed-in-app'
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

it('does not speak for its user with the cookie of the next one', async () => {
  const coach = openReloadedPage('verified')
  const client = coach.app.connection.client()
  coach.app.update({ session: { ...coach.app.state.session, user: OTHER } })
  localStorage.setItem(SESSION_KEY, JSON.stringify({ user: OTHER }))
  await expect(client.request('/coach/diary', { method: 'POST' })).rejects.toMatchObject({ statusCode: null })
  expect(coach.server.requests).toEqual([])
})
