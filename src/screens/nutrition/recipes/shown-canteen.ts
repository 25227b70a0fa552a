import { getMatchingNutritionDay } from '../../../lib/nutrition/day-rules'
import { isPersonalNutritionId } from '../../../lib/nutrition/personal-plan'
import type { NutritionCanteen, NutritionDay } from '../../../types/nutrition'
import type { AppState } from '../../common/state'
import type { NutritionRecipeUiState } from '../nutrition-ui'

/** The kitchens of the day; a menu that a coach has given to an athlete alone comes from none. */
export function getRecipeCanteens(nutrition: NutritionDay | null): NutritionCanteen[] {
  return (nutrition?.facilities ?? []).filter(({ id }) => !isPersonalNutritionId(id))
}

/** The canteen that the recipe view shows, and that its controls are about. */
export function getShownRecipeCanteenId(
  { data, selectedDayDate, session }: Pick<AppState, 'data' | 'selectedDayDate' | 'session'>,
  { selectedCanteenId }: Pick<NutritionRecipeUiState, 'selectedCanteenId'>,
): string | null {
  const role = session.user?.role ?? 'athlete'
  const canteens = getRecipeCanteens(getMatchingNutritionDay(data.nutrition, role, selectedDayDate))
  const shown = canteens.find(({ id }) => id === selectedCanteenId) ?? canteens[0]
  return shown?.id ?? null
}
