/** Escaped markup. Only `html` creates it, so no text reaches the page unescaped. */
export class Markup {
  /**
   * Private only for TypeScript. A `#` field is slow in the build for older web views, and a page has
   * thousands of these objects.
   */
  declare private readonly text: string

  constructor(strings: TemplateStringsArray, values: readonly MarkupValue[]) {
    let text = strings[0] ?? ''
    for (let index = 0; index < values.length; index += 1) {
      const value = values[index]
      const isLong =
        typeof value === 'string' && value.length > 24 && LONG_WORD.test(value) && isText(strings, index)
      text += (isLong ? breakLongWords(value) : toMarkupText(value)) + (strings[index + 1] ?? '')
    }
    this.text = text
  }

  toString(): string {
    return this.text
  }
}

/**
 * `true` is not allowed, because then `aria-pressed="${isOpen}"` would be empty for false. Write
 * `${String(isOpen)}` there.
 */
export type MarkupValue = Markup | string | number | false | null | undefined | readonly MarkupValue[]

/**
 * Creates markup from a template. Escapes every value, joins lists, and leaves out null, undefined and false.
 */
export function html(strings: TemplateStringsArray, ...values: MarkupValue[]): Markup {
  return new Markup(strings, values)
}

/**
 * Replaces the content of an element. All markup enters the page through this function. Suppresses the
 * `change` event that a focused field reports when it is removed, because its old value would overwrite the
 * new state.
 */
export function setMarkup(element: Element, markup: Markup): void {
  element.addEventListener('change', suppressEvent, { capture: true })
  element.innerHTML = markup.toString()
  element.removeEventListener('change', suppressEvent, { capture: true })
}

const suppressEvent = (event: Event): void => event.stopImmediatePropagation()

/** Converts markup to a fragment, so that event handlers can be bound before it is added to the page. */
export function toFragment(markup: Markup): DocumentFragment {
  const template = document.createElement('template')
  setMarkup(template, markup)
  return template.content
}

export function escapeHtml(value: unknown): string {
  if (value === null || value === undefined) return ''
  const text = String(value)
  return SPECIAL.test(text) ? text.replace(SPECIALS, character => ESCAPES[character] ?? character) : text
}

const SPECIAL = /[&<>"']/
const SPECIALS = /[&<>"']/g
const ESCAPES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#039;',
}

/** Matches a sequence that is too long for a real word, for example a pasted link. */
const LONG_WORD = /[^\s-]{25}/
const LONG_WORDS = /[^\s-]{25,}/g
/** Matches up to 12 characters. Doesn't separate a letter from its accents or the parts of an emoji. */
const PIECES = /(?:(?:\p{RI}{2}|.)(?:[\p{M}\p{EMod}]|\u200d.?)*){1,12}/gu

/**
 * Escapes the text and allows line breaks in long words. Without them, the screen would become wider than the
 * phone.
 */
function breakLongWords(value: string): string {
  const pieces = value.replace(LONG_WORDS, word => (word.match(PIECES) ?? []).join(BREAK))
  return escapeHtml(pieces).replaceAll(BREAK, '<wbr>')
}

const BREAK = '\u0000'

/**
 * True if the value is in normal text and not in an attribute or a text area, where markup isn't possible.
 */
function isText(strings: TemplateStringsArray, index: number): boolean {
  const before = strings.slice(0, index + 1).join('')
  return !/="[^"]*$|<textarea[^>]*>$/.test(before)
}

function toMarkupText(value: MarkupValue): string {
  if (typeof value === 'string') return escapeHtml(value)
  if (value === null || value === undefined || value === false) return ''
  if (value instanceof Markup) return value.toString()
  if (!Array.isArray(value)) return escapeHtml(value)
  let text = ''
  for (const item of value) text += toMarkupText(item)
  return text
}
