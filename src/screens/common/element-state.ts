import type { UnsavedFormInput } from '../../types/form-draft'

/**
 * Element state: what the user has changed in an element, for example an open section, a scroll position or
 * input. A render replaces all elements, so the state of elements with a `data-keep` attribute is captured
 * before and restored afterwards. The value of `data-keep` usually contains the version of the record: state
 * is not restored for another version.
 */
export type ElementStates = ReadonlyMap<string, ElementState>

interface ElementState {
  isFocused: boolean
  isOpen: boolean | null
  scroll: { left: number; top: number } | null
  controls: ReadonlyMap<string, ControlValue> | null
  /** Only for a text field or select that has its own `data-keep` attribute. */
  value: string | null
  /** The version of the record when the user began to fill in the form, from `data-keep-version`. */
  version: string | null
}

/** The text of a field, or true for a checked checkbox. */
type ControlValue = string | boolean
type Control = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

/** Returns the element states of the page. Call this before a render, and `restoreElementStates` after it. */
export function captureElementStates(root: ParentNode): ElementStates {
  return new Map(findKeptElements(root).map(element => [getElementKey(element), readElementState(element)]))
}

export function restoreElementStates(root: ParentNode, states: ElementStates): void {
  for (const element of states.size > 0 ? findKeptElements(root) : []) {
    const state = states.get(getElementKey(element))
    if (!state) continue
    if (state.isFocused) element.focus({ preventScroll: true })
    if (state.isOpen !== null && element instanceof HTMLDetailsElement) element.open = state.isOpen
    if (state.scroll) element.scrollTo({ ...state.scroll, behavior: 'instant' })
    if (state.controls && element instanceof HTMLFormElement)
      restoreForm(element, state.controls, state.version)
    if (state.value !== null && isInputOrSelect(element)) element.value = state.value
  }
}

/** Returns the user's input in the form, for local storage. Returns null if the user has changed nothing. */
export function captureUnsavedFormInput(form: HTMLFormElement): UnsavedFormInput | null {
  const fields = readChanges(form)
  if (fields.size === 0) return null
  return { fields: Object.fromEntries(fields), version: form.dataset['keepVersion'] ?? null }
}

/** Restores input in the form. Opens collapsed sections that contain it. */
export function restoreUnsavedFormInput(form: HTMLFormElement, { fields, version }: UnsavedFormInput): void {
  restoreForm(form, new Map(Object.entries(fields)), version)
  for (const control of findControls(form)) {
    const section =
      getKey(control) in fields && !(control instanceof HTMLSelectElement) && control.closest('details')
    if (section) section.open = true
  }
}

/** The events after which `hasFormChanges` may return a different result. */
export const FORM_CHANGE_EVENTS = ['input', 'change', 'restore']

/** True if the user has changed a control since the form was rendered. */
export function hasFormChanges(form: HTMLFormElement): boolean {
  return readChanges(form).size > 0
}

/**
 * Captures the input of a form when it is sent. Returns a function that resets the form: call it after the
 * server has accepted the input. If the user has typed more in the meantime, this function keeps the input
 * and sets `data-keep` to `nextKey`, so that the form of the saved record shows it.
 */
export function createFormReset(root: ParentNode, form: HTMLFormElement): (nextKey?: string) => void {
  const key = getElementKey(form)
  const sentChanges = serializeChanges(form)
  return (nextKey = key) => {
    const current = findKeptElements(root).find(element => getElementKey(element) === key)
    if (!(current instanceof HTMLFormElement)) return
    if (serializeChanges(current) === sentChanges) current.reset()
    else current.dataset['keep'] = nextKey
  }
}

function findKeptElements(root: ParentNode): HTMLElement[] {
  return [...root.querySelectorAll<HTMLElement>('[data-keep]')]
}

function getElementKey(element: HTMLElement): string {
  return element.dataset['keep'] ?? ''
}

function readElementState(element: HTMLElement): ElementState {
  const state: ElementState = {
    isFocused: element === document.activeElement,
    isOpen: null,
    scroll: null,
    controls: null,
    value: null,
    version: element.dataset['keepVersion'] ?? null,
  }
  if (element instanceof HTMLButtonElement) return state
  if (isInputOrSelect(element)) return { ...state, isFocused: false, value: element.value }
  if (element instanceof HTMLDetailsElement) return { ...state, isOpen: element.open }
  if (element instanceof HTMLFormElement) return { ...state, controls: readChanges(element) }
  return { ...state, scroll: { left: element.scrollLeft, top: element.scrollTop } }
}

function isInputOrSelect(element: HTMLElement): element is HTMLInputElement | HTMLSelectElement {
  return element instanceof HTMLInputElement || element instanceof HTMLSelectElement
}

function serializeChanges(form: HTMLFormElement): string {
  return JSON.stringify([...readChanges(form)])
}

/**
 * Returns the values of the controls that the user has changed. Unchanged controls are left out, so that they
 * show the newest data after a render.
 */
function readChanges(form: HTMLFormElement): Map<string, ControlValue> {
  const changes = new Map<string, ControlValue>()
  const controls = findControls(form)
  for (const control of controls) {
    if (isCheckable(control)) {
      if (control.checked !== control.defaultChecked) changes.set(getKey(control), control.checked)
    } else if (control instanceof HTMLSelectElement) {
      if (control.selectedIndex !== getDefaultIndex(control)) changes.set(getKey(control), control.value)
    } else if (control.value !== control.defaultValue) {
      changes.set(getKey(control), control.value)
    }
  }
  if (changes.size === 0) return changes
  // Also returns unchanged selects. Otherwise a select without a default would show another option if the list
  // of options begins differently after the render.
  for (const control of controls) {
    if (control instanceof HTMLSelectElement) changes.set(getKey(control), control.value)
  }
  return changes
}

function restoreForm(
  form: HTMLFormElement,
  changes: ReadonlyMap<string, ControlValue>,
  version: string | null,
): void {
  if (changes.size === 0) return
  if (version !== null) form.dataset['keepVersion'] = version
  for (const control of findControls(form)) {
    const value = changes.get(getKey(control))
    if (value === undefined) continue
    // Selects nothing if the option no longer exists. Otherwise the first option would look like the user's
    // choice.
    if (isCheckable(control)) control.checked = value === true
    else if (control instanceof HTMLSelectElement)
      control.selectedIndex = findOptionIndex(control, String(value))
    else control.value = String(value)
  }
  form.dispatchEvent(new Event('restore'))
}

function findControls(form: HTMLFormElement): Control[] {
  return [...form.querySelectorAll<Control>('input:not([type="hidden"]), textarea, select')].filter(
    ({ name }) => name,
  )
}

/**
 * Returns the name of the control. For checkboxes and radio buttons, which can share a name, adds the value.
 */
function getKey(control: Control): string {
  return isCheckable(control) ? `${control.name} ${control.value}` : control.name
}

function isCheckable(control: Control): control is HTMLInputElement {
  return control.type === 'checkbox' || control.type === 'radio'
}

/** Returns 0 if no option is selected by default, because browsers then select the first one. */
function getDefaultIndex({ options }: HTMLSelectElement): number {
  return Math.max(
    0,
    [...options].findIndex(option => option.defaultSelected),
  )
}

function findOptionIndex({ options }: HTMLSelectElement, value: string): number {
  return [...options].findIndex(option => option.value === value)
}
