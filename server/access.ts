import type { Context, MiddlewareHandler } from 'hono'
import { getCookie, setCookie } from 'hono/cookie'
import type { MobileUser } from '../src/types/session'
import type { AssignedPlan } from '../src/types/training'
import { type Accounts, SESSION_DAYS } from './accounts'
import type { Records } from './records'
import { Refusal } from './refusal'

export const SESSION_COOKIE = 'kaldrin_session'

/** Where the native shell says its page comes from. */
const SHELL_ORIGINS = ['capacitor://localhost', 'https://localhost', 'http://localhost']

export type SignedIn = { Variables: { user: MobileUser } }

/** The page's own requests carry an origin of ours; a foreign page learns nothing and changes nothing. */
export function isOwnOrigin(origin: string, c: Context): boolean {
  if (origin === new URL(c.req.url).origin || SHELL_ORIGINS.includes(origin)) return true
  // Behind a proxy such as hot reload the addresses differ, but the browser knows.
  return c.req.header('Sec-Fetch-Site') === 'same-origin'
}

export const refuseForeignPages: MiddlewareHandler = async (c, next) => {
  const origin = c.req.header('Origin')
  if (origin && !isOwnOrigin(origin, c)) throw new Refusal(403, 'Requests from this page are not served')

  // A browser adds the cookie by itself, even to a form that another page sends. It cannot add this header.
  const isChange = !['GET', 'HEAD', 'OPTIONS'].includes(c.req.method)
  if (isChange && !readBearerToken(c) && !c.req.header('X-Kaldrin-Mobile')) {
    throw new Refusal(403, 'Only the application can make this request')
  }
  await next()
}

/** The bearer's token first: it says who is meant when the browser still holds another's cookie. */
export function readSessionTokens(c: Context): string[] {
  return [readBearerToken(c), getCookie(c, SESSION_COOKIE)].filter(token => token !== undefined)
}

/** A plain browser keeps its session in this cookie across a reload, out of every script's reach. */
export function rememberSession(c: Context, token: string): void {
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

export function requireSession(accounts: Accounts): MiddlewareHandler<SignedIn> {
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

export function requireAthlete(c: Context<SignedIn>, refusal: string): string {
  const { role, athleteId } = c.get('user')
  if (role !== 'athlete' || !athleteId) throw new Refusal(403, refusal)
  return athleteId
}

export function requireCoach(
  c: Context<SignedIn>,
  refusal = 'Only coach or admin accounts can do this',
): MobileUser {
  const user = c.get('user')
  if (user.role !== 'coach' && user.role !== 'admin') throw new Refusal(403, refusal)
  return user
}

/** The athlete that a coach's path names. */
export function requireCoachedAthlete(c: Context<SignedIn>, records: Records): string {
  requireCoach(c)
  return requireTeamAthlete(c.req.param('athleteId') ?? '', records)
}

export function requireTeamAthlete(athleteId: string, records: Records): string {
  if (!records.find('athlete', athleteId)) throw new Refusal(403, 'Athlete is not assigned to this coach')
  return athleteId
}

/** The canteen that the signed-in account cooks for. */
export function requireKitchen(c: Context<SignedIn>, records: Records): string {
  const { id, role } = c.get('user')
  const staff = role === 'canteen' ? records.find('canteen-staff', id) : null
  if (!staff) throw new Refusal(403, 'Only canteen accounts can do this')
  return staff.canteenId
}

/** Whom a read is about: athletes see themselves, a coach whom they ask for, or with null the whole team. */
export function athleteInScope(c: Context<SignedIn>, records: Records): string | null {
  const asked = c.req.query('athleteId')
  if (c.get('user').role !== 'athlete') {
    requireCoach(c)
    return asked ? requireTeamAthlete(asked, records) : null
  }
  const refusal = 'Athlete can only access their own competition context'
  const athleteId = requireAthlete(c, refusal)
  if (asked && asked !== athleteId) throw new Refusal(403, refusal)
  return athleteId
}

export function requireOwnPlan(records: Records, athleteId: string, planId: string): AssignedPlan {
  const plan = records.find('plan', planId)
  if (plan?.athleteId !== athleteId) throw new Refusal(404, 'Assigned plan was not found for this athlete')
  return plan
}
