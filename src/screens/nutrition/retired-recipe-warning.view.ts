/*
 * Looks up the current version of an order and the catalog of its canteen, collects the dishes
 * whose recipe is retired, and puts their names into a single alert.
 */
import { html, type Markup } from '../../lib/markup'
import { getCurrentNutritionOrderVersion } from '../../lib/nutrition/day/day-rules'
import { readNutritionOrderVersion } from '../../lib/nutrition/order/order-version'
import { listDishesWithRetiredRecipe } from '../../lib/nutrition/recipes/retired-recipes'
import type { NutritionOrder } from '../../types/nutrition'
import type { NutritionUiState } from './nutrition-ui'

/**
 * Renders a warning if the menu contains a dish whose recipe was retired, because the canteen can't accept
 * such a menu.
 */
export function renderRetiredRecipeWarning(
  { catalogs }: Pick<NutritionUiState, 'catalogs'>,
  order: NutritionOrder,
): Markup | null {
  const version = getCurrentNutritionOrderVersion(order)
  const catalog = catalogs.get(order.canteenId)?.catalog
  // Without a current version there are no dishes to check, so the empty list leads to the null
  // below. `catalog` is undefined if the canteen has no entry in `catalogs`.
  const dishes = version ? listDishesWithRetiredRecipe(catalog, readNutritionOrderVersion(version)) : []
  if (dishes.length === 0) return null
  const names = dishes.map(name => `«${name}»`).join(', ')
  return html`<p class="note is-error" role="alert" data-nutrition-withdrawn><strong>Столовая не сможет принять этот рацион.</strong> Рецептура выведена из использования: ${names}. Замените её и отправьте новую версию.</p>`
}
