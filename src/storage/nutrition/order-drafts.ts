import type { NutritionCoachDraft } from '../../lib/nutrition/order-draft'

export const loadNutritionCoachDrafts = (_ownerUserId: string): Record<string, NutritionCoachDraft> => ({})
