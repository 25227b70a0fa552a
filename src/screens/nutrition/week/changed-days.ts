import type { NutritionWeekWorkspace } from '../../../types/nutrition-week'

/** Returns for example "Изменено дней: 2" (changed days: 2). */
export function describeChangedDays({ drafts }: Pick<NutritionWeekWorkspace, 'drafts'>): string {
  return `Изменено дней: ${Object.keys(drafts).length}`
}
