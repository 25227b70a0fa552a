/**
 * The diagnostics panel, in which engineers run each step of the connection to a watch and see the raw
 * responses.
 */

import { formatDateTime } from '../../../lib/dates'
import type { DirectWatchDevice } from '../../../lib/direct-watch/device-records'
import {
  formatDirectWatchBondState,
  formatDirectWatchDeviceId,
  formatDirectWatchSignal,
} from '../../../lib/direct-watch/device-texts'
import { isDirectWatchLinked } from '../../../lib/direct-watch/status'
import { formatDirectWatchWeatherSource } from '../../../lib/direct-watch/weather-place'
import { html, type Markup } from '../../../lib/markup'
import { loadDirectWatchConfig } from '../../../storage/direct-watch-config'
import type { DirectWatchConfig } from '../../../types/device-health'
import { disableDuringDeviceRead, disableWhileBusy } from '../../common/busy-controls'
import type { AppState } from '../../common/state'
import { compareDevices } from '../device-picker.view'
import { renderFacts } from '../facts.view'
import { renderKeyForm, renderWeatherForm } from '../setup-forms.view'
import {
  renderDirectWatchClassicProbe,
  renderDirectWatchInspection,
  renderDirectWatchSession,
} from './responses.view'
import {
  formatDirectWatchConnectable,
  formatDirectWatchDeviceType,
  formatDirectWatchSyncServiceStatus,
} from './texts'

/**
 * The cut comes after sorting, so with 11 devices found, the three that `compareDevices` puts last
 * are left out.
 */
const MAX_DEVICES = 8

/**
 * Builds the whole card from the app state and the stored config. The buttons carry no handlers,
 * only `data-direct-watch-*` attributes that name the action and, where needed, the device id or
 * the day. Renaming an attribute here therefore also means changing the code that looks it up.
 * `date` goes unchanged into the buttons that read a day.
 */
export function renderDirectWatchDiagnostics(state: AppState, date: string): Markup {
  const { classicProbe, devices, inspection, packets, scannedAt, session } = state.directWatchDiagnostic
  // Loaded from storage on each render instead of being taken from `state`, so a changed config
  // shows up with the next render.
  const config = loadDirectWatchConfig()
  const renderAction = createActionRenderer(state)
  // `session` can be null, and the comparison with `true` turns that into a plain false. The
  // refresh and disconnect buttons are then left out, not disabled.
  const isConnected = session?.connected === true
  // Copies the array first, because `sort` reorders in place and would otherwise change the list
  // held in the app state.
  const shown = [...devices].sort(compareDevices).slice(0, MAX_DEVICES)
  // Packets collected in the diagnostic state win. The session's own list is used only while that
  // one is empty, and `[]` covers a null session. A device counts as linked only if the config is
  // linked and the ids are equal, so other rows keep their read buttons disabled.
  return html`<section class="card">
    <header class="card-head">
      <span class="kicker">Прямая синхронизация</span>
      <h3>Диагностика прямого подключения</h3>
      <p>Android проверяет часы напрямую по Bluetooth: поиск, сопряжение, служебные каналы и чтение дневных файлов активности.</p>
    </header>
    <div class="actions">
      ${isConnected && renderAction('Обновить', html`data-direct-watch-session-refresh`)}
      ${isConnected && renderAction('Отключить', html`data-direct-watch-session-stop`)}
      ${renderAction('Найти часы', html`data-direct-watch-scan`)}
    </div>
    ${renderSetup(state, config, date)}
    ${scannedAt && html`<p class="muted">Последний поиск: ${formatDateTime(scannedAt)}</p>`}
    ${renderDirectWatchSession(session, packets.length > 0 ? packets : (session?.packets ?? []))}
    ${renderDirectWatchClassicProbe(classicProbe)}
    ${
      shown.length > 0
        ? html`<ul class="rows">${shown.map(device => renderDevice(device, state, date, isDirectWatchLinked(config) && device.id === config.deviceId))}</ul>`
        : html`<p class="note is-warning"><strong>Часы ещё не найдены</strong> Нажмите “Найти часы”, держите Redmi Watch 5 рядом и включите Bluetooth.</p>`
    }
    ${inspection && renderDirectWatchInspection(inspection)}
  </section>`
}

/**
 * Shows what is stored for the connection, together with the forms that change it. The facts tell
 * only whether a key is stored, not its value. The chosen watch appears by name, then by formatted
 * id, then as not chosen.
 */
function renderSetup(state: AppState, config: DirectWatchConfig, date: string): Markup {
  const { authKeyHex, deviceId, deviceName } = config
  const { serviceStatus } = state.directWatchDiagnostic
  const renderAction = createActionRenderer(state)
  // Both buttons that carry `deviceId` need a linked watch. Without one they are rendered
  // disabled, so they can't send a missing id.
  const isLinked = isDirectWatchLinked(config)
  // The section starts unfolded only while no key is stored. The two service buttons at the end
  // depend on `state.isBusy` and not on a device read. Stopping also needs `running` to be exactly
  // true, so an unknown (null) status counts as not running.
  return html`<details data-keep="watch-diagnostics-setup" ${!authKeyHex && html`open`}>
    <summary>Настройка прямой синхронизации</summary>
    <div class="stack">
      ${renderFacts([
        ['Ключ часов', authKeyHex ? 'сохранён на телефоне' : 'не сохранён'],
        ['Выбранные часы', deviceName ?? (deviceId ? formatDirectWatchDeviceId(deviceId) : 'не выбраны')],
        ['Погода', formatDirectWatchWeatherSource(config)],
        ['Сервис часов', formatDirectWatchSyncServiceStatus(serviceStatus)],
      ])}
      ${renderKeyForm(state, config, 'watch-diagnostics')}
      ${renderWeatherForm(state, config, 'watch-diagnostics')}
      <div class="actions">
        ${renderAction('Считать выбранный день', html`data-direct-watch-sync="${deviceId}" data-direct-watch-sync-date="${date}"`, isLinked)}
        ${renderAction('Запустить сервис часов', html`data-direct-watch-service-sync="${deviceId}"`, isLinked)}
        <button class="secondary-action" type="button" data-direct-watch-service-status ${disableWhileBusy(state.isBusy)}>Обновить статус</button>
        <button class="secondary-action" type="button" data-direct-watch-service-stop ${disableWhileBusy(state.isBusy, serviceStatus?.running !== true)}>Остановить сервис</button>
      </div>
    </div>
  </details>`
}

/**
 * Renders a found device with its actions. Data can be read only from the linked watch, because the stored
 * authentication key belongs to it.
 */
function renderDevice(device: DirectWatchDevice, state: AppState, date: string, isLinked: boolean): Markup {
  const { bondState, deviceType, id, isConnectable, isLikelyWatch, name, rssi } = device
  const { session } = state.directWatchDiagnostic
  const renderAction = createActionRenderer(state)
  // This concerns a session with any device, not just the one in this row. While watch A is
  // connected, row A shows the chip, and the connect button in row B is disabled.
  const isConnected = session?.connected === true
  // Only the exact state `bonded` counts. Every other value, including a missing one, offers
  // pairing instead of removing the bond.
  const isBonded = bondState === 'bonded'
  // A watch that is paired but not linked can't be read, yet it can still be probed, because
  // `canProbe` doesn't look at `isLinked`.
  const canRead = isBonded && isLinked
  const canProbe = isBonded && !isConnected
  // `session.deviceId` needs no `?.`, because TypeScript narrows `session` through the constant
  // `isConnected`. This works only while both stay `const`. Selecting, pairing and inspecting pass
  // no condition, so only a device read can disable them.
  return html`<li class="row">
    <strong>${name ?? 'Bluetooth-устройство'}</strong>
    <small>${isLikelyWatch ? 'похоже на часы' : 'устройство рядом'} · ${formatDirectWatchSignal(rssi)}</small>
    <small>${formatDirectWatchBondState(bondState)} · ${formatDirectWatchDeviceType(deviceType)} · ${formatDirectWatchConnectable(isConnectable)}</small>
    <small>${formatDirectWatchDeviceId(id)}</small>
    ${renderDirectWatchAdvertisedData(device)}
    <div class="actions">
      ${
        isConnected && session.deviceId === id
          ? html`<span class="chip is-ok">Подключение активно</span>`
          : renderAction('Подключить Sync', html`data-direct-watch-session-start="${id}"`, !isConnected)
      }
      ${renderAction('Выбрать', html`data-direct-watch-select="${id}"`)}
      ${renderAction('Считать день', html`data-direct-watch-sync="${id}" data-direct-watch-sync-date="${date}"`, canRead)}
      ${renderAction('Обновить время', html`data-direct-watch-service-sync="${id}"`, canRead)}
      ${
        isBonded
          ? renderAction('Сбросить привязку', html`data-direct-watch-unpair="${id}"`, !isConnected)
          : renderAction('Сопрячь', html`data-direct-watch-pair="${id}"`)
      }
      ${renderAction('Проверить SPP', html`data-direct-watch-classic-probe="${id}"`, canProbe)}
      ${renderAction('Проверить Auth', html`data-direct-watch-auth-probe="${id}"`, canProbe)}
      ${renderAction('Проверить', html`data-direct-watch-inspect="${id}"`)}
    </div>
  </li>`
}

/**
 * Returns a function that renders an action button. The buttons are disabled during a device read, because
 * the watch accepts only one connection.
 */
function createActionRenderer(state: AppState) {
  // `isPossible` can only take a button away: false always disables it, while true leaves the
  // decision to `disableDuringDeviceRead`.
  return (label: string, attribute: Markup, isPossible = true): Markup =>
    html`<button class="secondary-action" type="button" ${attribute} ${isPossible ? disableDuringDeviceRead(state) : html`disabled`}>${label}</button>`
}

/** Renders the data that the device advertises over Bluetooth before a connection. */
export function renderDirectWatchAdvertisedData(device: DirectWatchDevice): Markup {
  // The defaults replace only undefined lists, not null ones.
  const { manufacturerData = [], serviceData = [], serviceUuids = [], txPowerLevel } = device
  // Serves both manufacturer and service data. A length of 6 with the preview `0a1b` gives "6 байт
  // · 0a1b", and without a preview only the size remains.
  const describe = ({ byteLength, previewHex }: (typeof serviceData)[number]) =>
    `${byteLength ?? 0} байт${previewHex ? ` · ${previewHex}` : ''}`
  // A list of pairs and not an object, because labels repeat: three service UUIDs give three rows
  // with the same label. The `typeof` check keeps a TX power of 0, which a truthiness check would
  // drop.
  const facts: [string, string | number][] = [
    ...(typeof txPowerLevel === 'number' ? ([['TX power', txPowerLevel]] as [string, number][]) : []),
    ...serviceUuids.map((uuid): [string, string] => ['Service UUID', uuid]),
    ...manufacturerData.map((data): [string, string] => [
      `Manufacturer ${data.companyId ?? '-'}`,
      describe(data),
    ]),
    ...serviceData.map((data): [string, string] => [
      'Service data',
      `${data.uuid ?? '-'} · ${describe(data)}`,
    ]),
  ]
  if (facts.length === 0) return html`<small>рекламируемых BLE-сервисов нет</small>`
  // The device id makes the `data-keep` value different for each device in the list.
  return html`<details data-keep="watch-advertised-${device.id}"><summary>Данные поиска Bluetooth</summary>${renderFacts(facts)}</details>`
}
