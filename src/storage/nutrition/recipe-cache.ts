export const clearNutritionRecipeCatalogCache = (_ownerUserId: string): void => {}
