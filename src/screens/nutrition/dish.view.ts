import { html, type Markup } from '../../lib/markup'
import { formatNutritionPortion } from '../../lib/nutrition/formats'
import type { NutritionMenuItem } from '../../types/nutrition'

/** A dish as a coach and an athlete see it; `details` are further lines below its name. */
export function renderNutritionMenuItem(item: NutritionMenuItem, details: readonly string[] = []): Markup {
  const { allergens, name, note, portionGrams } = item
  const lines = [
    ...details,
    ...(allergens.length > 0 ? [`Аллергены: ${allergens.join(', ')}`] : []),
    ...(note ? [note] : []),
  ]
  return html`<li class="dish">
    <strong>${name}</strong> <span class="portion">${formatNutritionPortion(portionGrams)}</span>
    ${lines.map(line => html`<small>${line}</small>`)}
  </li>`
}
