import type { MobileApp } from '../../app/mobile-app'

export function bindMealMarkHooks(_app: MobileApp, _root: HTMLElement): void {}
