import type { MobileApp } from '../app/mobile-app'

/** The questionnaire of the morning. */
export function bindReadinessHooks(_app: MobileApp, _root: HTMLElement): void {}
