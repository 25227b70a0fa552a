import { loadHealthSyncReliabilityState } from '../../integrations/health-sync-reliability-store'
import { getDefaultScreenForRole, isCoachRole } from '../../lib/selection'
import { loadHealthDataConsent, shouldShowHealthDataOnboarding } from '../../privacy/health-data-consent'
import { loadNutritionCoachDrafts } from '../../storage/nutrition/order-drafts'
import type { HealthDataConsent, MobileUser } from '../../types/session'
import type { AppState, ScreenId } from '../common/state'

type UserState = Pick<AppState, 'healthDataConsent' | 'healthSyncReliability' | 'nutritionDrafts'>

/** What the phone keeps of a user from one sign-in to the next; the defaults when nobody is signed in. */
export function loadUserState(user: MobileUser | null): UserState {
  return {
    healthDataConsent: loadHealthDataConsent(user?.id),
    healthSyncReliability: loadHealthSyncReliabilityState(user?.id ?? null),
    nutritionDrafts: user && isCoachRole(user.role) ? loadNutritionCoachDrafts(user.id) : {},
  }
}

/** Where a user begins, after a start as after a sign-in. */
export function getFirstScreen(user: MobileUser | null, consent: HealthDataConsent): ScreenId {
  return shouldShowHealthDataOnboarding(user?.role, consent)
    ? 'health-onboarding'
    : getDefaultScreenForRole(user?.role)
}
