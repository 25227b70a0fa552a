import { loadHealthSyncReliabilityState } from '../../integrations/health-sync-reliability-store'
import { getDefaultScreenForRole, isCoachRole } from '../../lib/selection'
import { loadHealthDataConsent, shouldShowHealthDataOnboarding } from '../../privacy/health-data-consent'
import { loadNutritionCoachDrafts } from '../../storage/nutrition/order-drafts'
import type { HealthDataConsent, MobileUser } from '../../types/session'
import type { AppState, ScreenId } from '../common/state'

type UserState = Pick<AppState, 'healthDataConsent' | 'healthSyncReliability' | 'nutritionDrafts'>

/**
 * Loads the state that stays in local storage between two sign-ins of a user. Returns default values if
 * nobody is signed in.
 */
export function loadUserState(user: MobileUser | null): UserState {
  return {
    healthDataConsent: loadHealthDataConsent(user?.id),
    healthSyncReliability: loadHealthSyncReliabilityState(user?.id ?? null),
    nutritionDrafts: user && isCoachRole(user.role) ? loadNutritionCoachDrafts(user.id) : {},
  }
}

/** Returns the screen that is shown after a start or a sign-in. */
export function getFirstScreen(user: MobileUser | null, consent: HealthDataConsent): ScreenId {
  return shouldShowHealthDataOnboarding(user?.role, consent)
    ? 'health-onboarding'
    : getDefaultScreenForRole(user?.role)
}
