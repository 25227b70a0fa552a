import type { NutritionWeekWorkspace } from '../../../types/nutrition-week'
import { nutritionCoachDraftToUpsertInput } from '../order/order-input'

/**
 * Converts the changed days of a week to the request for the server. Keep the order of the fields: a repeated
 * save gets the same idempotency key only if its JSON text is the same.
 */
export function createNutritionWeekInput({
  athleteId,
  canteenId,
  drafts,
  startDate,
}: NutritionWeekWorkspace) {
  const days = Object.values(drafts).map(draft => {
    const input = nutritionCoachDraftToUpsertInput(draft)
    return {
      serviceDate: draft.serviceDate,
      expectedOrderId: draft.sourceOrderId,
      expectedVersion: draft.sourceOrderId === null ? null : draft.baseVersion,
      menu: input.menu,
      confirmations: input.confirmations,
      kitchenRestrictionCodes: input.kitchenRestrictionCodes,
      restrictionNotes: input.restrictionNotes,
    }
  })
  return { athleteId, canteenId, startDate, days }
}
