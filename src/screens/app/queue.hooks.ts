/*
 * Accepts the app and a root element but binds nothing.
 */
import type { MobileApp } from './mobile-app'

export function bindQueueHooks(_app: MobileApp, _root: HTMLElement): void {}
