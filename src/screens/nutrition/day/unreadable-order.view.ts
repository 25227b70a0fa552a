import type { Markup } from '../../../lib/markup'
import { renderEmpty } from '../../common/empty.view'

/**
 * Renders a placeholder for an order with invalid data. If the order were left out, the athlete might get no
 * meal.
 */
export function renderUnreadableNutritionOrder(): Markup {
  return renderEmpty(
    'Заказ не удалось прочитать',
    'Обновите данные. Если он не появится, уточните, для кого этот заказ и что в нём.',
  )
}
