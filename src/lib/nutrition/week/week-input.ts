import type { NutritionWeekWorkspace } from '../../../types/nutrition-week'
import { nutritionCoachDraftToUpsertInput } from '../order/order-input'

/** What the server gets of a checked week. A repeated save is recognised by its text, so the order of fields counts. */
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
