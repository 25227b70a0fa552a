import type { MobileApp } from '../app/mobile-app'

/** Setting up and following the direct link to a watch. */
export function bindWatchLinkHooks(_app: MobileApp, _root: HTMLElement): void {}
