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
 * Renders a warning if some of the athlete's menus lack a restriction that others have. The element is
 * rendered even without a warning: its data attributes tell `RestrictionActions` whose restrictions to load.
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
