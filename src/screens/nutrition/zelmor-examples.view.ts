/*
 * Builds a collapsible card from the example dishes of the catalog, with a nested collapsible
 * entry for each dish. Catalog values go straight into the markup: nothing is calculated, and most
 * gaps in the published data become visible placeholders instead of blanks.
 */
import { html, type Markup } from '../../lib/markup'
import {
  ZELMOR_NUTRITION_BASIS_LABELS,
  ZELMOR_TREVOSSA_DISH_EXAMPLES,
  type ZelmorDishExample,
} from '../../lib/nutrition/order/zelmor-catalog'

/** Renders the example dishes of a restaurant with the nutritional values that it has published. */
export function renderZelmorNutritionExamples({ isLast = false } = {}): Markup {
  return html`<details class="card ${isLast && 'is-last'}" data-nutrition-zelmor-examples data-nutrition-week-detail="zelmor" data-keep="zelmor">
    <summary><span>Zelmor Food Trevossa · предварительные примеры</span></summary>
    <div class="stack">
      <p class="muted">Публичное меню, не проверенные рецептуры. Порция ресторана — не персональная рекомендация. Данные не входят в расчёт суточных итогов.</p>
      <div class="rows">${ZELMOR_TREVOSSA_DISH_EXAMPLES.map(renderExample)}</div>
    </div>
  </details>`
}

function renderExample(example: ZelmorDishExample): Markup {
  const { id, name, observedAt, portionGrams, publishedAllergens, publishedIngredients, sourceUrl } = example
  const ingredients = publishedIngredients?.join(', ') ?? 'не опубликован'
  // Needs || instead of ??, because an empty list joins to an empty string, which ?? would let
  // through.
  const allergens = publishedAllergens.join(', ') || 'не указаны; отсутствие не подтверждено'
  return html`<details data-keep="${id}">
    <summary>${name} · ${portionGrams} г</summary>
    <div class="stack">
      <p>Наблюдение: ${observedAt} · <a href="${sourceUrl}" target="_blank" rel="noopener noreferrer">Источник меню</a></p>
      <p>${describeFigures(example)}</p>
      <p>Состав: ${ingredients}. Аллергены по меню: ${allergens}.</p>
      <p class="muted">${example.reviewNotes.join(' ')}</p>
    </div>
  </details>`
}

function describeFigures({ nutrition: { basis, facts } }: ZelmorDishExample): string {
  const { carbohydrateG, energyKcal, fatG, proteinG } = facts
  const energy = energyKcal ?? 'нет данных'
  // Because of ??, a published 0 stays 0 and only null or undefined becomes a placeholder. With
  // proteinG 0 and no fatG, the text contains "Б 0 / Ж ?".
  return `${ZELMOR_NUTRITION_BASIS_LABELS[basis]}: ${energy} ккал; Б ${proteinG ?? '?'} / Ж ${fatG ?? '?'} / У ${carbohydrateG ?? '?'} г.`
}
