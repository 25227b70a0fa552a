import type { UnsavedFormInput } from '../../types/form-draft'

/**
 * A full render draws the page anew. What a part of the page bears in `data-keep` names what it is about, its
 * record's version included, and whatever bears the same name on the next page is left as it was: open or closed,
 * scrolled, and in a form every typed text, tick and choice. A form with a stored draft needs no name, only a control
 * that is no part of the draft. A button with a name keeps the focus, and does not hold the page back for it.
 */
export type KeptParts = ReadonlyMap<string, KeptPart>

interface KeptPart {
  isFocused: boolean
  isOpen: boolean | null
  scroll: { left: number; top: number } | null
  controls: ReadonlyMap<string, KeptControl> | null
  /** Of a text field or a choice with a name of its own. */
  value: string | null
  /** Of the record that the form was about when somebody began to fill it in. */
  version: string | null
}

/** A text, or whether a box is ticked. */
type KeptControl = string | boolean
type Control = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

/** Looks at the page before it is drawn anew. */
export function rememberParts(root: ParentNode): KeptParts {
  return new Map(findParts(root).map(part => [getName(part), readPart(part)]))
}

export function restoreParts(root: ParentNode, kept: KeptParts): void {
  for (const part of kept.size > 0 ? findParts(root) : []) {
    const known = kept.get(getName(part))
    if (!known) continue
    if (known.isFocused) part.focus({ preventScroll: true })
    if (known.isOpen !== null && part instanceof HTMLDetailsElement) part.open = known.isOpen
    if (known.scroll) part.scrollTo({ ...known.scroll, behavior: 'instant' })
    if (known.controls && part instanceof HTMLFormElement) restoreForm(part, known.controls, known.version)
    if (known.value !== null && isTextOrChoice(part)) part.value = known.value
  }
}

/** What somebody has changed in a form, to be stored; null when they have changed nothing. */
export function readTypedForm(form: HTMLFormElement): UnsavedFormInput | null {
  const fields = readChanges(form)
  if (fields.size === 0) return null
  return { fields: Object.fromEntries(fields), version: form.dataset['keepVersion'] ?? null }
}

/** Nothing that was typed stays in a closed fold. */
export function restoreTypedForm(form: HTMLFormElement, { fields, version }: UnsavedFormInput): void {
  restoreForm(form, new Map(Object.entries(fields)), version)
  for (const control of findControls(form)) {
    const fold =
      getKey(control) in fields && !(control instanceof HTMLSelectElement) && control.closest('details')
    if (fold) fold.open = true
  }
}

/** For what depends on it beside the form: ask again whenever one of these events reaches the form. */
export const FORM_CHANGE_EVENTS = ['input', 'change', 'restore']

/** Whether the form holds anything else than the page was drawn with. */
export function hasFormChanges(form: HTMLFormElement): boolean {
  return readChanges(form).size > 0
}

/**
 * Call it as a form is read, and what it gives back once the input has arrived or waits in the queue: the form
 * begins afresh then. What was typed since stays, and goes on under the next name where the record has a new
 * version. After a refusal the form stays as it is.
 */
export function captureKeptForm(root: ParentNode, form: HTMLFormElement): (nextName?: string) => void {
  const name = getName(form)
  const sent = describe(form)
  return (nextName = name) => {
    const present = findParts(root).find(part => getName(part) === name)
    if (!(present instanceof HTMLFormElement)) return
    if (describe(present) === sent) present.reset()
    else present.dataset['keep'] = nextName
  }
}

function findParts(root: ParentNode): HTMLElement[] {
  return [...root.querySelectorAll<HTMLElement>('[data-keep]')]
}

function getName(part: HTMLElement): string {
  return part.dataset['keep'] ?? ''
}

function readPart(part: HTMLElement): KeptPart {
  const kept: KeptPart = {
    isFocused: part === document.activeElement,
    isOpen: null,
    scroll: null,
    controls: null,
    value: null,
    version: part.dataset['keepVersion'] ?? null,
  }
  if (part instanceof HTMLButtonElement) return kept
  if (isTextOrChoice(part)) return { ...kept, isFocused: false, value: part.value }
  if (part instanceof HTMLDetailsElement) return { ...kept, isOpen: part.open }
  if (part instanceof HTMLFormElement) return { ...kept, controls: readChanges(part) }
  return { ...kept, scroll: { left: part.scrollLeft, top: part.scrollTop } }
}

function isTextOrChoice(part: HTMLElement): part is HTMLInputElement | HTMLSelectElement {
  return part instanceof HTMLInputElement || part instanceof HTMLSelectElement
}

function describe(form: HTMLFormElement): string {
  return JSON.stringify([...readChanges(form)])
}

/**
 * Only what the user has changed: the rest follows the newest data. A choice that was left as offered belongs to
 * what was typed beside it all the same: the list may begin with something else by then.
 */
function readChanges(form: HTMLFormElement): Map<string, KeptControl> {
  const changes = new Map<string, KeptControl>()
  const controls = findControls(form)
  for (const control of controls) {
    if (isBox(control)) {
      if (control.checked !== control.defaultChecked) changes.set(getKey(control), control.checked)
    } else if (control instanceof HTMLSelectElement) {
      if (control.selectedIndex !== getDefaultIndex(control)) changes.set(getKey(control), control.value)
    } else if (control.value !== control.defaultValue) {
      changes.set(getKey(control), control.value)
    }
  }
  if (changes.size === 0) return changes
  for (const control of controls) {
    if (control instanceof HTMLSelectElement) changes.set(getKey(control), control.value)
  }
  return changes
}

function restoreForm(
  form: HTMLFormElement,
  changes: ReadonlyMap<string, KeptControl>,
  version: string | null,
): void {
  if (changes.size === 0) return
  if (version !== null) form.dataset['keepVersion'] = version
  for (const control of findControls(form)) {
    const value = changes.get(getKey(control))
    if (value === undefined) continue
    // A choice that is no longer offered leaves none: the first one of the list would pass for the user's own.
    if (isBox(control)) control.checked = value === true
    else if (control instanceof HTMLSelectElement) control.selectedIndex = findOption(control, String(value))
    else control.value = String(value)
  }
  form.dispatchEvent(new Event('restore'))
}

function findControls(form: HTMLFormElement): Control[] {
  return [...form.querySelectorAll<Control>('input:not([type="hidden"]), textarea, select')].filter(
    ({ name }) => name,
  )
}

/** Boxes of one name differ in their value. */
function getKey(control: Control): string {
  return isBox(control) ? `${control.name} ${control.value}` : control.name
}

function isBox(control: Control): control is HTMLInputElement {
  return control.type === 'checkbox' || control.type === 'radio'
}

/** Without a chosen option the browser shows the first. */
function getDefaultIndex({ options }: HTMLSelectElement): number {
  return Math.max(
    0,
    [...options].findIndex(option => option.defaultSelected),
  )
}

function findOption({ options }: HTMLSelectElement, value: string): number {
  return [...options].findIndex(option => option.value === value)
}
