import type { FormDraftScope } from '../../types/form-draft'
import type { MobileSession } from '../../types/session'

/** Returns where the unsent readiness form of a day is stored, or null for users who are not athletes. */
export function getReadinessDraftScope(
  { apiBaseUrl, user }: Pick<MobileSession, 'apiBaseUrl' | 'user'>,
  day: string,
): FormDraftScope | null {
  if (!user?.athleteId) return null
  return { apiBaseUrl, ownerUserId: user.id, athleteId: user.athleteId, kind: 'readiness', day }
}
