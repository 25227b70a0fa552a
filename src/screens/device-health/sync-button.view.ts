/*
 * Renders the sync button for one date: the date goes into a data attribute, while the shared busy
 * helpers derive the disabled state and the label from the same two flags.
 */
import { html, type Markup } from '../../lib/markup'
import { disableDuringDeviceRead, renderDeviceReadLabel } from '../common/busy-controls'
import type { AppState } from '../common/state'

export function renderDeviceHealthSyncActionButton(
  state: Pick<AppState, 'isBusy' | 'isReadingDevice'>,
  date: string,
  label = 'Синхронизировать часы',
  buttonClass = 'secondary-action',
): Markup {
  return html`<button class="${buttonClass}" type="button" data-device-health-sync data-device-health-date="${date}" ${disableDuringDeviceRead(state)}>${renderDeviceReadLabel(state, label)}</button>`
}
