import type { MobileApp } from '../app/mobile-app'
import { bindCatalogChoiceHooks } from './order/catalog-choice.hooks'

/** Orders, targets, recipes and the week of food. */
export function bindNutritionHooks(app: MobileApp, root: HTMLElement): void {
  bindCatalogChoiceHooks(app, root)
}
