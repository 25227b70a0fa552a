import { formatShortDate, todayValue } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import { getNutritionKitchenRestrictionLabel } from '../../lib/nutrition/formats'
import {
  listRestrictionCodes,
  matchKnownRestrictions,
  type RestrictionsWeek,
} from '../../lib/nutrition/safety/known-restrictions'
import type { NutritionWeekUi } from './nutrition-ui'

/**
 * Stands once on each page with an athlete's menus, and names the week whose restrictions it needs. A menu that was made
 * before a restriction does not get it by itself.
 */
export function renderRestrictionGaps(
  { restrictions }: Pick<NutritionWeekUi, 'restrictions'>,
  week: RestrictionsWeek,
): Markup {
  const { marks = [], gaps = [] } = matchKnownRestrictions(restrictions, week) ?? {}
  const days = gaps.filter(date => date >= todayValue()).map(formatShortDate)
  const labels = listRestrictionCodes(marks).map(getNutritionKitchenRestrictionLabel).join('; ')
  return html`<p class="note is-warning" role="alert" data-nutrition-restrictions-of="${week.athleteId}" data-nutrition-restrictions-from="${week.startDate}" ${days.length === 0 && 'hidden'}>
    ${days.length > 0 && html`<span><strong>Ограничения спортсмена: ${labels}.</strong> Отмечены не во всех меню: ${days.join(', ')}. Ещё действуют? Тогда отметьте их и там.</span>`}
  </p>`
}
