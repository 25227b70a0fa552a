import type { MobileApp } from '../../app/mobile-app'

export function bindCanteenHooks(_app: MobileApp, _root: HTMLElement): void {}
