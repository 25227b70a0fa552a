import type { FormDraftScope } from '../../types/form-draft'
import type { MobileSession } from '../../types/session'

/** Where the unsent questionnaire of a day is kept; null for a user who fills in none. */
export function getReadinessDraftScope(
  { apiBaseUrl, user }: Pick<MobileSession, 'apiBaseUrl' | 'user'>,
  day: string,
): FormDraftScope | null {
  if (!user?.athleteId) return null
  return { apiBaseUrl, ownerUserId: user.id, athleteId: user.athleteId, kind: 'readiness', day }
}
