import type { MobileApp } from '../../app/mobile-app'

export function bindOrderHooks(_app: MobileApp, _root: HTMLElement): void {}
