/**
 * These functions read a form as the browser would submit it: without disabled controls and unchecked
 * checkboxes.
 */

export function readString(form: HTMLFormElement, name: string): string {
  return readIdentity(form, name) ?? toText(new FormData(form).get(name))
}

export function readStringList(form: HTMLFormElement, name: string): string[] {
  return new FormData(form).getAll(name).map(toText).filter(Boolean)
}

/** Returns 0 for an empty or missing field. Returns `fallback` only for text that isn't a number. */
export function readNumber(form: HTMLFormElement, name: string, fallback: number): number {
  const text = readString(form, name)
  return text ? (parseNumber(text) ?? fallback) : 0
}

export function readOptionalNumber(form: HTMLFormElement, name: string): number | null {
  return parseNumber(readString(form, name))
}

/** Parses a number that a user has typed. Returns null for anything else. */
export function parseNumber(text: string): number | null {
  const typed = toDecimalText(text)
  return DECIMAL.test(typed) ? Number(typed) : null
}

const DECIMAL = /^[+-]?(\d+\.?\d*|\.\d+)$/

/**
 * Converts typed text to the format that `Number` accepts: "2 450,5" becomes "2450.5". Removes spaces only
 * between groups of three digits. Other spaces stay, so that the text isn't a valid number.
 */
export function toDecimalText(text: string): string {
  const typed = text.trim()
  return (GROUPS.test(typed) ? typed.replace(BLANKS, '') : typed).replace(',', '.')
}

const GROUPS = /^[+-]?[1-9]\d{0,2}([ \u00a0\u202f]\d{3})+([.,]\d*)?$/
const BLANKS = /[ \u00a0\u202f]/g

/** True if the checkbox is checked. Works only for a checkbox without a `value`. */
export function readCheckbox(form: HTMLFormElement, name: string): boolean {
  return new FormData(form).get(name) === 'on'
}

/**
 * Removes the focus from the active control. Call this before an update that must be rendered at once,
 * because a render waits while a field has the focus.
 */
export function blurActiveControl(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
}

/**
 * True if the control with the focus must not be replaced by a render. This includes buttons, unless they
 * have a `data-keep` name: these get the focus back after the render.
 */
export function hasActiveEditableControl(): boolean {
  const focused = document.activeElement
  if (!(focused instanceof HTMLElement)) return false
  return focused.matches('input, textarea, select, button:not([data-keep])') || focused.isContentEditable
}

/**
 * Returns the value of a hidden field or a date field, "" for a missing field, and null for any other field.
 * Doesn't use `FormData`, which would calculate the layout of the whole page: these fields are read in every
 * form after every render.
 */
function readIdentity(form: HTMLFormElement, name: string): string | null {
  const field = form.elements.namedItem(name)
  if (!field) return ''
  const isIdentity =
    field instanceof HTMLInputElement && field.name === name && ['hidden', 'date'].includes(field.type)
  return isIdentity && !field.matches(':disabled') ? field.value.trim() : null
}

function toText(value: FormDataEntryValue | null): string {
  return typeof value === 'string' ? value.trim() : ''
}
