import { html, type Markup } from '../../lib/markup'
import { formatNutritionPortion } from '../../lib/nutrition/formats'
import type { NutritionMenuItem } from '../../types/nutrition'

/** A dish as a coach and an athlete see it; `details` are further lines below its name. */
export function renderNutritionMenuItem(item: NutritionMenuItem, details: readonly string[] = []): Markup {
  const { allergens, name, note, portionGrams } = item
  return renderDish(name, portionGrams, [
    ...details,
    allergens.length > 0 && `Аллергены: ${allergens.join(', ')}`,
    note,
  ])
}

export function renderDish(
  name: string,
  portionGrams: number,
  lines: readonly (string | false | null)[],
): Markup {
  return html`<li class="dish">
    <strong>${name}</strong> <span class="portion">${formatNutritionPortion(portionGrams)}</span>
    ${lines.map(line => line && html`<small>${line}</small>`)}
  </li>`
}
