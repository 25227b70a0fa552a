/** What a coach has typed of an order and not sent. */
export type NutritionCoachDraft = Record<string, unknown>
