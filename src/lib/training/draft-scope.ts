import type { FormDraftKind, FormDraftScope } from '../../types/form-draft'
import type { MobileSession } from '../../types/session'
import type { AssignedPlan } from '../../types/training'

/** Returns the key under which the unsaved input of a form about a plan day is stored. */
export function getPlanDraftScope(
  { apiBaseUrl, user }: Pick<MobileSession, 'apiBaseUrl' | 'user'>,
  { athleteId, day, id }: AssignedPlan,
  kind: FormDraftKind,
): FormDraftScope {
  return { apiBaseUrl, ownerUserId: user?.id ?? '', athleteId, kind, day: day.dayDate, assignedPlanId: id }
}
