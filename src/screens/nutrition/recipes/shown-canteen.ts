import { getMatchingNutritionDay } from '../../../lib/nutrition/day-rules'
import { listNutritionCanteens } from '../../../lib/nutrition/personal-plan'
import type { AppState } from '../../common/state'
import type { NutritionRecipeUiState } from '../nutrition-ui'

/** The canteen that the recipe view shows, and that its controls are about. */
export function getShownRecipeCanteenId(
  { data, selectedDayDate, session }: Pick<AppState, 'data' | 'selectedDayDate' | 'session'>,
  { selectedCanteenId }: Pick<NutritionRecipeUiState, 'selectedCanteenId'>,
): string | null {
  const role = session.user?.role ?? 'athlete'
  const day = getMatchingNutritionDay(data.nutrition, role, selectedDayDate)
  const canteens = listNutritionCanteens(day?.facilities)
  const shown = canteens.find(({ id }) => id === selectedCanteenId) ?? canteens[0]
  return shown?.id ?? null
}
