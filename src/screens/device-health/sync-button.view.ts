import { html, type Markup } from '../../lib/markup'
import { lockWhileBusy } from '../common/busy-controls'

/** Fetches one day from the athlete's watch or health app. */
export function renderDeviceHealthSyncActionButton(
  { isBusy }: { isBusy: boolean },
  date: string,
  label = 'Синхронизировать часы',
  buttonClass = 'secondary-action',
): Markup {
  return html`<button class="${buttonClass}" type="button" data-device-health-sync data-device-health-date="${date}" ${lockWhileBusy(isBusy)}>${label}</button>`
}
