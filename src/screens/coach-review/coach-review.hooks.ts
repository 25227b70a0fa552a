import type { MobileApp } from '../app/mobile-app'

/** The team's day, the inbox and the review of a day. */
export function bindCoachReviewHooks(_app: MobileApp, _root: HTMLElement): void {}
