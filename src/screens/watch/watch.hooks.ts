import type { MobileApp } from '../app/mobile-app'

/** The day, the history and the workouts of the watch. */
export function bindWatchHooks(_app: MobileApp, _root: HTMLElement): void {}
