import { getMatchingNutritionDay } from '../../../lib/nutrition/day/day-rules'
import { listNutritionCanteens } from '../../../lib/nutrition/day/personal-plan'
import type { AppState } from '../../common/state'
import type { NutritionUiState } from '../nutrition-ui'

/**
 * Returns the ID of the canteen whose recipes are shown: the selected one if it is available, otherwise the
 * first.
 */
export function getShownRecipeCanteenId(
  { data, selectedDayDate, session }: Pick<AppState, 'data' | 'selectedDayDate' | 'session'>,
  { selectedCanteenId }: Pick<NutritionUiState, 'selectedCanteenId'>,
): string | null {
  const role = session.user?.role ?? 'athlete'
  const day = getMatchingNutritionDay(data.nutrition, role, selectedDayDate)
  const canteens = listNutritionCanteens(day?.facilities)
  const shown = canteens.find(({ id }) => id === selectedCanteenId) ?? canteens[0]
  return shown?.id ?? null
}
