import type { MobileApp } from '../../app/mobile-app'

export function bindRecipeHooks(_app: MobileApp, _root: HTMLElement): void {}
