export const clearNutritionWeekWorkspaces = (_ownerUserId: string): void => {}
