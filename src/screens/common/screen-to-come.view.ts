import type { Markup } from '../../lib/markup'
import { renderEmpty } from './empty.view'

/** Stands for a screen that is still to be built, and says so. The last of them to go takes this file along. */
export function renderScreenToCome(): Markup {
  return renderEmpty('Раздел готовится', 'Он появится в одном из следующих обновлений приложения.')
}
