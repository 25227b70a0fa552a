/*
 * Sends requests to a demo server that all tests here share, and checks how sessions begin and
 * end, how a failed sign-in is answered and what a reported client error leaves in the log.
 */
import { describe, expect, it } from 'vitest'
import { createDemoApi } from '../../tests/demo-api'

const { log, openSession, request, server } = createDemoApi()

describe('a login session', () => {
  it.each(['coach', 'admin', 'athlete', 'canteen'])(
    'identifies the %s by token and by cookie until the user signs out',
    async role => {
      const { email, password, user } = server.signIns.find(signIn => signIn.role === role) ?? {}
      const signedIn = await request('POST /auth/login', { body: { email, password } })
      expect(signedIn.body).toMatchObject({ user })

      // Both entries carry the same session, once as a bearer token and once as a cookie. Of the
      // Set-Cookie header only the part before the first semicolon is sent back, because the rest
      // are attributes for the browser.
      const credentials = [
        { Authorization: `Bearer ${signedIn.body.sessionToken}` },
        { Cookie: signedIn.headers.get('Set-Cookie')?.split(';')[0] ?? '' },
      ]
      for (const headers of credentials)
        expect((await request('GET /auth/me', { headers })).body).toEqual({ user })
      // Signs out with the token alone. The cookie must stop working too, which shows that the
      // session ends on the server and not just in the browser.
      await request('POST /auth/logout', { headers: credentials[0] })
      for (const headers of credentials) expect((await request('GET /auth/me', { headers })).status).toBe(401)
    },
  )

  // The request carries two sessions: the athlete's in the header and the coach's in the cookie.
  // Only the one in the header may end, and without a Set-Cookie header the browser keeps the
  // coach's cookie.
  it('keeps a login session open if another user of the same browser signs out', async () => {
    const [athleteToken, coachToken] = [openSession('artyom'), openSession('trener')]
    const headers = { Authorization: `Bearer ${athleteToken}`, Cookie: `kaldrin_session=${coachToken}` }
    const response = await request('POST /auth/logout', { headers })
    expect(response.headers.get('Set-Cookie')).toBeNull()
    const fetchUser = (token: string) =>
      request('GET /auth/me', { headers: { Authorization: `Bearer ${token}` } })
    expect([(await fetchUser(athleteToken)).status, (await fetchUser(coachToken)).status]).toEqual([401, 200])
  })

  it.each([
    ['a wrong password', 'trener@kaldrin.example'],
    ['an unknown address', 'nobody@kaldrin.example'],
  ])('refuses a sign-in with %s, always with the same message', async (_case, email) => {
    // Both cases expect an identical answer, so it doesn't reveal whether an address has an
    // account.
    const response = await request('POST /auth/login', { body: { email, password: 'wrong' } })
    expect(response).toMatchObject({ status: 401, body: { message: 'Invalid credentials' } })
  })
})

it('logs errors of the app without control characters', async () => {
  const error = {
    context: 'render',
    platform: 'ios',
    message: '\u001b[2J\u009bКнопка\rпропала',
    stack: ' \n',
  }
  expect((await request('POST /client-errors', { as: 'artyom', body: error })).status).toBe(204)
  // The escape character, U+009B and the carriage return are gone. The "[2J" after the escape
  // character consists of printable characters and stays, as harmless text without it.
  expect(log.at(-1)).toBe('Error in the application (render, ios): [2JКнопкапропала\n')
})
