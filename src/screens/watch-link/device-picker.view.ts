/*
 * Renders the choice of a watch from the devices in the diagnostic state. The list is ordered by
 * compareDevices, cut to its first few entries and drawn row by row, with the linked device marked
 * as selected. With no devices, a hint takes its place, worded by whether a watch is already
 * linked.
 */
import type { DirectWatchDevice } from '../../lib/direct-watch/device-records'
import { formatDirectWatchBondState, formatDirectWatchSignal } from '../../lib/direct-watch/device-texts'
import { isSameDirectWatch } from '../../lib/direct-watch/files-to-acknowledge'
import { html, type Markup } from '../../lib/markup'
import type { DirectWatchConfig } from '../../types/device-health'
import { disableWhileBusy } from '../common/busy-controls'
import type { AppState } from '../common/state'

const MAX_DEVICES = 5
/**
 * Stands in for a missing rssi, so that such a device sorts after one with a weak signal such as
 * -95.
 */
const NO_SIGNAL = -999

/** Lists the devices that the last Bluetooth search has found, with a button to link each of them. */
export function renderWatchSyncDevicePicker(
  { directWatchDiagnostic, isBusy }: AppState,
  { deviceId }: DirectWatchConfig,
): Markup {
  // Copies the array first, because sort works in place and would reorder the list in the app
  // state. Cutting after the sort keeps the best candidates.
  const devices = [...directWatchDiagnostic.devices].sort(compareDevices).slice(0, MAX_DEVICES)
  if (devices.length === 0) {
    return html`<p class="muted">${
      deviceId
        ? 'Часы уже выбраны. Если нужно заменить устройство, нажмите “Найти часы”.'
        : 'Нажмите “Найти часы”, когда Redmi Watch рядом с телефоном и Bluetooth включён.'
    }</p>`
  }
  const isLinked = ({ id }: DirectWatchDevice) => isSameDirectWatch(id, deviceId ?? '')
  return html`<ul class="rows">${devices.map(device => renderDevice(device, isLinked(device), isBusy))}</ul>`
}

function renderDevice(device: DirectWatchDevice, isSelected: boolean, isBusy: boolean): Markup {
  const { bondState, id, name, rssi } = device
  return html`<li class="row watch-device ${isSelected && 'is-selected'}">
    <div><strong>${name ?? 'Bluetooth-устройство'}</strong> <small>${formatDirectWatchBondState(bondState)} · ${formatDirectWatchSignal(rssi)}</small></div>
    <button class="secondary-action" type="button" data-direct-watch-select="${id}" ${disableWhileBusy(isBusy, isSelected)}>${isSelected ? 'Выбрано' : 'Выбрать'}</button>
  </li>`
}

/** Sorts watches before other devices, then by signal strength. */
export function compareDevices(left: DirectWatchDevice, right: DirectWatchDevice): number {
  // The signal decides only when both devices are equally likely to be a watch: a likely watch at
  // -80 comes before other devices at -40. A missing isLikelyWatch counts as false.
  return (
    Number(right.isLikelyWatch === true) - Number(left.isLikelyWatch === true) ||
    (right.rssi ?? NO_SIGNAL) - (left.rssi ?? NO_SIGNAL)
  )
}
