import type { NutritionCanteenOrderView } from '../../../types/nutrition'
import { getNutritionKitchenRestrictionLabel } from '../formats'

/**
 * Returns the restrictions that a newer version of the order adds to the active one. The canteen has not
 * accepted the newer version yet. Returns an empty list if the given version isn't the active one.
 */
export function listRestrictionsAddedByUpdate(
  orders: readonly NutritionCanteenOrderView[],
  { isPublished, kitchenRestrictionCodes, orderId }: NutritionCanteenOrderView,
): string[] {
  const update = isPublished && orders.find(order => order.orderId === orderId && !order.isPublished)
  if (!update) return []
  return update.kitchenRestrictionCodes.filter(code => !kitchenRestrictionCodes.includes(code))
}

/** For example "Тренер добавил ограничение: Без рыбы." (The coach has added a restriction: no fish.) */
export function describeRestrictionsAddedByUpdate(codes: readonly string[]): string {
  const labels = codes.map(getNutritionKitchenRestrictionLabel).join('; ')
  return `Тренер добавил ${codes.length > 1 ? 'ограничения' : 'ограничение'}: ${labels}.`
}
