import { html, type Markup } from '../../lib/markup'
import type { AppState } from './state'

const SAVING = 'Сохранение...'
/** What the value of the attribute says that a control needs besides. */
const NETWORK = 'network'
const READING = 'Синхронизация...'

/**
 * The attributes of a control that takes no press while an operation runs; `isLocked` says that it must wait for
 * another reason as well. `showBusyState` finds it after every render and on a page that is not drawn anew, so a
 * view without the state needs no `isBusy`. What only the server can do names `isOnline`, and is free again as soon as
 * the network is back.
 */
export function lockWhileBusy(isBusy = false, isLocked = false, isOnline?: boolean): Markup {
  if (isLocked) return html`disabled`
  const need = isOnline === undefined ? '' : NETWORK
  return html`data-locked-while-busy="${need}" ${(isBusy || isOnline === false) && 'disabled'}`
}

/** For what starts a reading of a watch or of the phone's health store: one goes on at a time. */
export function lockWhileReading(state: Pick<AppState, 'isBusy' | 'isReadingDevice'>): Markup {
  return html`data-locked-while-reading ${isReadingLocked(state) && 'disabled'}`
}

function isReadingLocked({ isBusy, isReadingDevice }: Pick<AppState, 'isBusy' | 'isReadingDevice'>): boolean {
  return isBusy || isReadingDevice
}

/** The label of a button that starts one. */
export function renderReadingLabel(
  { isReadingDevice }: Pick<AppState, 'isReadingDevice'>,
  label: string,
): Markup {
  return html`<span data-reading-label="${label}">${isReadingDevice ? READING : label}</span>`
}

/**
 * The label of a button that starts an operation under this `savingKey`: it tells of that one alone, and of no other
 * that locks it. `showBusyState` puts the present text in.
 */
export function renderSaveLabel(key: string, label: string, meanwhile = SAVING): Markup {
  return html`<span data-save-key="${key}" data-save-label="${label}" data-saving-label="${meanwhile}">${label}</span>`
}

/** Puts right what depends on a running operation, also while a field in use keeps the page from being drawn. */
export function showBusyState(
  root: ParentNode,
  state: Pick<AppState, 'isBusy' | 'isOnline' | 'isReadingDevice' | 'savingKey'>,
): void {
  const { isBusy, isOnline, isReadingDevice, savingKey } = state
  for (const control of root.querySelectorAll<HTMLButtonElement>('[data-locked-while-busy]')) {
    control.disabled = isBusy || (control.dataset['lockedWhileBusy'] === NETWORK && !isOnline)
  }
  for (const control of root.querySelectorAll<HTMLButtonElement>('[data-locked-while-reading]')) {
    control.disabled = isReadingLocked(state)
  }
  for (const label of root.querySelectorAll<HTMLElement>('[data-save-key]')) {
    showText(label, label.dataset[label.dataset['saveKey'] === savingKey ? 'savingLabel' : 'saveLabel'])
  }
  for (const label of root.querySelectorAll<HTMLElement>('[data-reading-label]')) {
    showText(label, isReadingDevice ? READING : label.dataset['readingLabel'])
  }
}

function showText(label: HTMLElement, text: string | undefined): void {
  if (text !== undefined && label.textContent !== text) label.textContent = text
}
