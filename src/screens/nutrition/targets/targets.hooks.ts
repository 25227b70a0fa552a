import type { MobileApp } from '../../app/mobile-app'

export function bindTargetHooks(_app: MobileApp, _root: HTMLElement): void {}
