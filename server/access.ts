import type { Context, MiddlewareHandler } from 'hono'
import { getCookie, setCookie } from 'hono/cookie'
import type { MobileUser } from '../src/types/session'
import type { AssignedPlan } from '../src/types/training'
import { type Accounts, SESSION_DAYS } from './accounts'
import { Refusal } from './http-error'
import type { Records } from './records'

export const SESSION_COOKIE = 'kaldrin_session'

/** The possible `Origin` headers of requests from the native app shell. */
const SHELL_ORIGINS = ['capacitor://localhost', 'https://localhost', 'http://localhost']

/** The variables that `requireSession` sets for the routes behind it. */
export type AuthenticatedEnv = { Variables: { user: MobileUser } }

/** Returns true if the request comes from a page of this server or from the native app shell. */
export function isAllowedOrigin(origin: string, c: Context): boolean {
  if (origin === new URL(c.req.url).origin || SHELL_ORIGINS.includes(origin)) return true
  // Behind a proxy, such as the hot-reload server, the page has another origin than the API. The browser
  // still marks its requests as same-origin.
  return c.req.header('Sec-Fetch-Site') === 'same-origin'
}

/** Answers 403 to requests from pages of other websites. This protects against cross-site request forgery. */
export const rejectCrossSiteRequests: MiddlewareHandler = async (c, next) => {
  const origin = c.req.header('Origin')
  if (origin && !isAllowedOrigin(origin, c)) throw new Refusal(403, 'Requests from this page are not served')

  // Requires a header that only scripts of the app can set. A cookie isn't enough, because a browser also
  // adds it if another website submits a form to this server.
  const isChange = !['GET', 'HEAD', 'OPTIONS'].includes(c.req.method)
  if (isChange && !readBearerToken(c) && !c.req.header('X-Kaldrin-Mobile')) {
    throw new Refusal(403, 'Only the application can make this request')
  }
  await next()
}

/**
 * Returns the session tokens of the request. The bearer token comes first, because the cookie may belong to
 * another user who has signed in with the same browser.
 */
export function readSessionTokens(c: Context): string[] {
  return [readBearerToken(c), getCookie(c, SESSION_COOKIE)].filter(token => token !== undefined)
}

/** Keeps the user of a plain browser signed in after a reload. Scripts can't read this cookie. */
export function setSessionCookie(c: Context, token: string): void {
  setCookie(c, SESSION_COOKIE, token, {
    path: '/api/v1',
    httpOnly: true,
    sameSite: 'Strict',
    secure: new URL(c.req.url).protocol === 'https:',
    maxAge: SESSION_DAYS * 86_400,
  })
}

function readBearerToken(c: Context): string | undefined {
  return c.req.header('Authorization')?.match(/^Bearer (.+)$/)?.[1]
}

/**
 * Identifies the user by the session token. Answers 401 without a valid session, and 403 if the header
 * `X-Expected-Athlete-Id` names another athlete.
 */
export function requireSession(accounts: Accounts): MiddlewareHandler<AuthenticatedEnv> {
  return async (c, next) => {
    const [token] = readSessionTokens(c)
    const user = token ? accounts.findBySession(token) : null
    if (!user) throw new Refusal(401, 'Session expired or invalid')

    const expectedAthlete = c.req.header('X-Expected-Athlete-Id')
    if (expectedAthlete && expectedAthlete !== user.athleteId) {
      throw new Refusal(403, 'Only the expected athlete account can make this request')
    }
    c.set('user', user)
    await next()
  }
}

/** Returns the athlete ID of the signed-in user. Throws a 403 with the given message for other roles. */
export function requireAthleteId(c: Context<AuthenticatedEnv>, message: string): string {
  const { role, athleteId } = c.get('user')
  if (role !== 'athlete' || !athleteId) throw new Refusal(403, message)
  return athleteId
}

/** Returns the signed-in user if their role is coach or admin, otherwise throws a 403. */
export function requireCoach(
  c: Context<AuthenticatedEnv>,
  message = 'Only coach or admin accounts can do this',
): MobileUser {
  const user = c.get('user')
  if (user.role !== 'coach' && user.role !== 'admin') throw new Refusal(403, message)
  return user
}

/**
 * Returns the athlete ID from the URL path. Throws a 403 unless the user is a coach or admin and the athlete
 * is in the team.
 */
export function requireCoachedAthleteId(c: Context<AuthenticatedEnv>, records: Records): string {
  requireCoach(c)
  return requireTeamAthleteId(c.req.param('athleteId') ?? '', records)
}

export function requireTeamAthleteId(athleteId: string, records: Records): string {
  if (!records.find('athlete', athleteId)) throw new Refusal(403, 'Athlete is not assigned to this coach')
  return athleteId
}

/** Returns the ID of the canteen for which the signed-in user works. Throws a 403 if there is none. */
export function requireOwnCanteenId(c: Context<AuthenticatedEnv>, records: Records): string {
  const { id, role } = c.get('user')
  const staff = role === 'canteen' ? records.find('canteen-staff', id) : null
  if (!staff) throw new Refusal(403, 'Only canteen accounts can do this')
  return staff.canteenId
}

/**
 * Returns the ID of the athlete whose records are requested, or null for the whole team. Athletes may only
 * read their own records. Coaches select an athlete with the query parameter `athleteId`.
 */
export function readAthleteFilter(c: Context<AuthenticatedEnv>, records: Records): string | null {
  const requestedId = c.req.query('athleteId')
  if (c.get('user').role !== 'athlete') {
    requireCoach(c)
    return requestedId ? requireTeamAthleteId(requestedId, records) : null
  }
  const message = 'Athlete can only access their own competition context'
  const athleteId = requireAthleteId(c, message)
  if (requestedId && requestedId !== athleteId) throw new Refusal(403, message)
  return athleteId
}

export function requireAthletePlan(records: Records, athleteId: string, planId: string): AssignedPlan {
  const plan = records.find('plan', planId)
  if (plan?.athleteId !== athleteId) throw new Refusal(404, 'Assigned plan was not found for this athlete')
  return plan
}
