import type { NutritionCanteenOrderView } from '../../../types/nutrition'
import { getNutritionKitchenRestrictionLabel } from '../formats'

/** What the version that waits to take the place of one in force forbids beyond it. */
export function listRestrictionsOfUpdate(
  orders: readonly NutritionCanteenOrderView[],
  { isPublished, kitchenRestrictionCodes, orderId }: NutritionCanteenOrderView,
): string[] {
  const update = isPublished && orders.find(order => order.orderId === orderId && !order.isPublished)
  if (!update) return []
  return update.kitchenRestrictionCodes.filter(code => !kitchenRestrictionCodes.includes(code))
}

/** "Тренер добавил ограничение: Без рыбы." */
export function describeRestrictionsOfUpdate(codes: readonly string[]): string {
  const labels = codes.map(getNutritionKitchenRestrictionLabel).join('; ')
  return `Тренер добавил ${codes.length > 1 ? 'ограничения' : 'ограничение'}: ${labels}.`
}
