import { html, type Markup } from '../../lib/markup'
import type { AppState } from './state'

const SAVING = 'Сохранение...'
/** The value of `data-locked-while-busy` for a control that also needs a connection. */
const NETWORK = 'network'
const READING_DEVICE = 'Синхронизация...'

/**
 * Returns the attributes that disable a control while an operation runs. Pass `isOnline` for a control that
 * needs the server: it is also disabled without a connection. With `isAlwaysDisabled`, the control stays disabled
 * after the operation.
 */
export function disableWhileBusy(isBusy = false, isAlwaysDisabled = false, isOnline?: boolean): Markup {
  if (isAlwaysDisabled) return html`disabled`
  const requirement = isOnline === undefined ? '' : NETWORK
  return html`data-locked-while-busy="${requirement}" ${(isBusy || isOnline === false) && 'disabled'}`
}

/**
 * Returns the attributes of a control that starts a device read (see `device-read.ts`). The control is
 * disabled during operations and other device reads.
 */
export function disableDuringDeviceRead(state: Pick<AppState, 'isBusy' | 'isReadingDevice'>): Markup {
  return html`data-locked-while-reading ${isDeviceReadDisabled(state) && 'disabled'}`
}

function isDeviceReadDisabled({
  isBusy,
  isReadingDevice,
}: Pick<AppState, 'isBusy' | 'isReadingDevice'>): boolean {
  return isBusy || isReadingDevice
}

/** Renders the label of a button that starts a device read. The label changes while a device read runs. */
export function renderDeviceReadLabel(
  { isReadingDevice }: Pick<AppState, 'isReadingDevice'>,
  label: string,
): Markup {
  return html`<span data-reading-label="${label}">${isReadingDevice ? READING_DEVICE : label}</span>`
}

/**
 * Renders the label of a save button. The label changes to `busyLabel` while `savingKey` in the state equals
 * `key`.
 */
export function renderSaveLabel(key: string, label: string, busyLabel = SAVING): Markup {
  return html`<span data-save-key="${key}" data-save-label="${label}" data-saving-label="${busyLabel}">${label}</span>`
}

/**
 * Disables or enables controls and changes their labels without a render, according to the running
 * operations. Replaces no element, so a field in use is not disturbed.
 */
export function updateBusyControls(
  root: ParentNode,
  state: Pick<AppState, 'isBusy' | 'isOnline' | 'isReadingDevice' | 'savingKey'>,
): void {
  const { isBusy, isOnline, isReadingDevice, savingKey } = state
  for (const control of root.querySelectorAll<HTMLButtonElement>('[data-locked-while-busy]')) {
    control.disabled = isBusy || (control.dataset['lockedWhileBusy'] === NETWORK && !isOnline)
  }
  for (const control of root.querySelectorAll<HTMLButtonElement>('[data-locked-while-reading]')) {
    control.disabled = isDeviceReadDisabled(state)
  }
  for (const label of root.querySelectorAll<HTMLElement>('[data-save-key]')) {
    setText(label, label.dataset[label.dataset['saveKey'] === savingKey ? 'savingLabel' : 'saveLabel'])
  }
  for (const label of root.querySelectorAll<HTMLElement>('[data-reading-label]')) {
    setText(label, isReadingDevice ? READING_DEVICE : label.dataset['readingLabel'])
  }
}

function setText(label: HTMLElement, text: string | undefined): void {
  if (text !== undefined && label.textContent !== text) label.textContent = text
}
