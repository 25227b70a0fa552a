import { html, type Markup } from '../../lib/markup'
import type { AppState } from './state'

export function renderMobileConnectionStatus(_state: AppState): Markup {
  return html``
}
