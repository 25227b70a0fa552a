import { SESSION_COOKIE } from '../server/access'
import type { ServerApp } from '../server/app'
import { declineHealthDataConsent, grantHealthDataConsent } from '../src/privacy/health-data-consent'
import type { MobileUser, UserRole } from '../src/types/session'

/** The first of a role, or the owner of an address. */
export type DemoUser = UserRole | `${string}@kaldrin.example`

/** Both answers skip the screen that asks for the consent. */
export type HealthConsent = 'granted' | 'declined' | 'not asked'

export interface DemoSession {
  user: MobileUser
  token: string
  cookie: { name: string; value: string }
  /** What the application finds in the web view's storage. */
  records: Record<string, unknown>
}

/** All that a sign-in of an earlier day has left on the phone and on the server. */
export function openDemoSession(
  { signIns, openSession }: ServerApp,
  who: DemoUser,
  healthConsent: HealthConsent = 'declined',
): DemoSession {
  const user = signIns.find(({ role, email }) => role === who || email === who)?.user
  if (!user) throw new Error(`The demo team has no ${who}`)
  const token = openSession(user)
  const records: Record<string, unknown> = {
    'kaldrin.mobile.session': { apiBaseUrl: '', sessionToken: null, user },
  }
  if (healthConsent !== 'not asked') {
    records[`kaldrin.mobile.healthDataConsent.${user.id}`] =
      healthConsent === 'granted' ? grantHealthDataConsent() : declineHealthDataConsent()
  }
  return { user, token, cookie: { name: SESSION_COOKIE, value: token }, records }
}
