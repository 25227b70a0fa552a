import type { MobileApp } from '../../app/mobile-app'

export function bindWeekHooks(_app: MobileApp, _root: HTMLElement): void {}
