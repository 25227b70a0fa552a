import type { MobileApp } from '../../app/mobile-app'

export function bindPersonalWeekHooks(_app: MobileApp, _root: HTMLElement): void {}
