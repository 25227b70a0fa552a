/*
 * Renders empty markup, whatever state it is given.
 */
import { html, type Markup } from '../../lib/markup'
import type { AppState } from './state'

export function renderHealthDataOnboardingScreen(_state: AppState): Markup {
  return html``
}
