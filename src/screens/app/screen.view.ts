import type { Markup } from '../../lib/markup'
import { isCoachRole } from '../../lib/selection'
import { renderHealthDataOnboardingScreen } from '../account/onboarding.view'
import { renderPrivacyScreen } from '../account/privacy.view'
import { renderDashboardScreen } from '../training/home/athlete-home.view'
import { renderAthleteCoachMessagesScreen } from '../training/home/coach-messages.view'
import { renderPlansScreen } from '../training/plans/plans.view'
import { createMobilePlansUiState, type PlansUiState } from '../training/plans/plans-ui-state'
import { renderResultsScreen } from '../training/results/results.view'
import { renderCalendarScreen } from '../training/starts/calendar.view'
import {
  type NutritionRecipeUiState,
  renderAthletesScreen,
  renderCoachDeviceWorkoutDetailScreen,
  renderCoachDiaryInboxScreen,
  renderNutritionScreen,
  renderReadinessScreen,
  renderWatchesScreen,
} from './not-built-yet'
import type { AppState, ScreenId } from './state'

interface ScreenInput {
  state: AppState
  athleteId: string | null
  nutritionUi: NutritionRecipeUiState
  plansUi: PlansUiState
}

const SCREENS: Record<ScreenId, (input: ScreenInput) => Markup> = {
  dashboard: ({ state, athleteId }) => renderDashboardScreen(state, athleteId),
  athletes: ({ state }) => renderAthletesScreen(state),
  inbox: ({ state }) => renderCoachDiaryInboxScreen(state),
  plans: ({ state, athleteId, plansUi }) => renderPlansScreen(state, athleteId, plansUi),
  nutrition: ({ state, nutritionUi }) => renderNutritionScreen(state, nutritionUi),
  calendar: ({ state, athleteId }) => renderCalendarScreen(state, athleteId),
  results: ({ state, athleteId, plansUi }) => renderResultsScreen(state, athleteId, plansUi),
  readiness: ({ state }) => renderReadinessScreen(state),
  watches: ({ state }) => renderWatchesScreen(state),
  messages: ({ state }) => renderAthleteCoachMessagesScreen(state),
  privacy: ({ state }) => renderPrivacyScreen(state),
  'health-onboarding': ({ state }) => renderHealthDataOnboardingScreen(state),
}

/** A workout that a coach opened covers every screen but these. */
const NEVER_COVERED: ReadonlySet<ScreenId> = new Set(['nutrition', 'privacy', 'health-onboarding'])

/** The body of the selected screen, which must be one that the role has. */
export function renderScreen(
  state: AppState,
  athleteId: string | null,
  nutritionUi: NutritionRecipeUiState,
  plansUi = createMobilePlansUiState(),
): Markup {
  const { coachDeviceWorkoutDetailId, selectedScreen, session } = state
  const isCovered = isCoachRole(session.user?.role) && !NEVER_COVERED.has(selectedScreen)
  if (isCovered && coachDeviceWorkoutDetailId) {
    return renderCoachDeviceWorkoutDetailScreen(state, athleteId, coachDeviceWorkoutDetailId)
  }
  return SCREENS[selectedScreen]({ state, athleteId, nutritionUi, plansUi })
}
