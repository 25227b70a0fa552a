/** Readers of a form as it would be submitted: disabled controls and unticked boxes take no part. */

export function readString(form: HTMLFormElement, name: string): string {
  return readIdentity(form, name) ?? toText(new FormData(form).get(name))
}

export function readStringList(form: HTMLFormElement, name: string): string[] {
  return new FormData(form).getAll(name).map(toText).filter(Boolean)
}

/** An empty or absent field reads as 0; only a text that is no number gives the fallback. */
export function readNumber(form: HTMLFormElement, name: string, fallback: number): number {
  const text = readString(form, name)
  return text ? (parseNumber(text) ?? fallback) : 0
}

export function readOptionalNumber(form: HTMLFormElement, name: string): number | null {
  return parseNumber(readString(form, name))
}

/** What somebody typed as a number. Null for anything else. */
export function parseNumber(text: string): number | null {
  const typed = toDecimalText(text)
  return DECIMAL.test(typed) ? Number(typed) : null
}

const DECIMAL = /^[+-]?(\d+\.?\d*|\.\d+)$/

/**
 * A comma and a point are both the decimal sign, and "2 450" is written as the page itself writes it: with a blank
 * before each group of three digits. Any other blank stays, and makes the text no number.
 */
export function toDecimalText(text: string): string {
  const typed = text.trim()
  return (GROUPS.test(typed) ? typed.replace(BLANKS, '') : typed).replace(',', '.')
}

const GROUPS = /^[+-]?[1-9]\d{0,2}([ \u00a0\u202f]\d{3})+([.,]\d*)?$/
const BLANKS = /[ \u00a0\u202f]/g

/** True for a ticked box without a value of its own. */
export function readCheckbox(form: HTMLFormElement, name: string): boolean {
  return new FormData(form).get(name) === 'on'
}

/** A render waits while a field is in use; call this before an update that must be drawn at once. */
export function blurActiveControl(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
}

/**
 * A button counts as well: replacing it would cost a keyboard user the place on the page, unless it has a name by
 * which the next page gives the focus back.
 */
export function hasActiveEditableControl(): boolean {
  const focused = document.activeElement
  if (!(focused instanceof HTMLElement)) return false
  return focused.matches('input, textarea, select, button:not([data-keep])') || focused.isContentEditable
}

/**
 * The fields that say what a form is about are read of every form after every render. `FormData` would lay out
 * the whole page each time: a text area can only be read that way.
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
