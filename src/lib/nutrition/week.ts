/**
 * Identifies a week by athlete, canteen and start date; the key is a JSON array, so different
 * triples can't give the same text.
 */
export interface NutritionWeekWorkspace {
  athleteId: string
  canteenId: string
  startDate: string
}

export const nutritionWeekKey = (week: NutritionWeekWorkspace): string =>
  JSON.stringify([week.athleteId, week.canteenId, week.startDate])
