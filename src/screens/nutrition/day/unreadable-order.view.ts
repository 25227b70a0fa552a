import type { Markup } from '../../../lib/markup'
import { renderEmpty } from '../../common/empty.view'

/** In the place of an order that came damaged: who is left out here would be left without a meal. */
export function renderUnreadableNutritionOrder(): Markup {
  return renderEmpty(
    'Заказ не удалось прочитать',
    'Обновите данные. Если он не появится, уточните, для кого этот заказ и что в нём.',
  )
}
