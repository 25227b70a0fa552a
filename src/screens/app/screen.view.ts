/*
 * Picks the markup for the content area of the selected screen. `renderScreen` first decides
 * whether a coach's open workout details take the place of the screen, and otherwise looks up the
 * screen in `SCREENS`. The entries of that table pass on just the input that their view takes.
 * Both the full render of the shell and the faster render of the watch panel come through here,
 * and `RenderCycle` puts the returned markup into the page.
 */
import type { Markup } from '../../lib/markup'
import { isCoachRole } from '../../lib/selection'
import { renderHealthDataOnboardingScreen } from '../account/onboarding.view'
import { renderPrivacyScreen } from '../account/privacy.view'
import { renderCoachDiaryInboxScreen } from '../coach-review/inbox.view'
import { renderCoachTeamDashboardScreen } from '../coach-review/team-day.view'
import type { AppState, ScreenId } from '../common/state'
import { renderNutritionScreen } from '../nutrition/nutrition.view'
import type { NutritionUiState } from '../nutrition/nutrition-ui'
import { renderAthletesScreen } from '../readiness/coach/athlete.view'
import { renderReadinessScreen } from '../readiness/readiness.view'
import { renderCalendarScreen } from '../training/competitions/calendar.view'
import { renderAthleteHomeScreen } from '../training/home/athlete-home.view'
import { renderAthleteCoachMessagesScreen } from '../training/home/coach-messages.view'
import { renderPlansScreen } from '../training/plans/plans.view'
import { createMobilePlansUiState, type PlansUiState } from '../training/plans-ui-state'
import { renderResultsScreen } from '../training/results/results.view'
import { renderWatchesScreen } from '../watch/watch.view'
import { renderCoachDeviceWorkoutDetailScreen } from '../watch/workouts/coach-workout.view'

/**
 * One object for all entries of `SCREENS`, so that the lookup can call them the same way. A null
 * `athleteId` is passed on unchanged, so the views that take it must accept null.
 */
interface ScreenInput {
  state: AppState
  athleteId: string | null
  nutritionUi: NutritionUiState
  plansUi: PlansUiState
}

/**
 * The `Record` type demands an entry for each `ScreenId`, so a new screen without one doesn't
 * compile.
 */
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

/** Renders the first screen: the team for a coach, the athlete's own day for an athlete. */
function renderDashboardScreen(state: AppState, athleteId: string | null): Markup {
  // A role that `isCoachRole` rejects gets the athlete's day.
  return isCoachRole(state.session.user?.role)
    ? renderCoachTeamDashboardScreen(state, state.selectedDayDate)
    : renderAthleteHomeScreen(state, athleteId)
}

/**
 * The screens that stay visible while the details of a workout are open. On all other screens, a coach sees
 * the details instead of the screen until they are closed.
 */
const NEVER_COVERED: ReadonlySet<ScreenId> = new Set(['nutrition', 'privacy', 'health-onboarding'])

/** Renders the content of the selected screen, which must be one of the user's role. */
export function renderScreen(
  state: AppState,
  athleteId: string | null,
  nutritionUi: NutritionUiState,
  plansUi = createMobilePlansUiState(),
): Markup {
  const { coachDeviceWorkoutDetailId, selectedScreen, session } = state
  // For example, a coach with open details sees them on `plans`, but still sees the privacy screen
  // on `privacy`. For other roles a stored details id has no effect.
  const isCovered = isCoachRole(session.user?.role) && !NEVER_COVERED.has(selectedScreen)
  if (isCovered && coachDeviceWorkoutDetailId) {
    return renderCoachDeviceWorkoutDetailScreen(state, athleteId, coachDeviceWorkoutDetailId)
  }
  // `renderWatchPanel` passes no `plansUi`. The default is enough there, because the `watches`
  // entry doesn't read it.
  return SCREENS[selectedScreen]({ state, athleteId, nutritionUi, plansUi })
}
