import { SESSION_COOKIE } from '../server/access'
import type { ServerApp } from '../server/app'
import { declineHealthDataConsent, grantHealthDataConsent } from '../src/privacy/health-data-consent'
import type { MobileUser, UserRole } from '../src/types/session'

/** The first demo user with this role, or the one with this email address. */
export type DemoUser = UserRole | `${string}@kaldrin.example`

/** The athlete's earlier decision. With 'not asked', the application begins with the consent screen. */
export type HealthConsent = 'granted' | 'declined' | 'not asked'

export interface DemoSession {
  user: MobileUser
  token: string
  cookie: { name: string; value: string }
  /** The values in local storage, by key. */
  records: Record<string, unknown>
}

/** Opens a session on the server, and returns what an earlier sign-in would have left on the phone. */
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
