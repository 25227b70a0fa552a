import type { NutritionWeekWorkspace } from '../../../types/nutrition-week'

/** "Изменено дней: 2" */
export function describeChangedDays({ drafts }: Pick<NutritionWeekWorkspace, 'drafts'>): string {
  return `Изменено дней: ${Object.keys(drafts).length}`
}
