import type { MobileApp } from '../../app/mobile-app'

/** The athlete as a coach sees them: the charts and their settings. */
export function bindCoachAthleteHooks(_app: MobileApp, _root: HTMLElement): void {}
