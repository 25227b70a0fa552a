import type { MobileApp } from '../app/mobile-app'

/** Orders, targets, recipes and the week of food. */
export function bindNutritionHooks(_app: MobileApp, _root: HTMLElement): void {}
