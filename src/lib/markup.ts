/** Finished markup. Only `html` makes it, so no text reaches the page unescaped. */
export class Markup {
  /** Declared alone: in the script for older web views a `#` field is a look-up, and a page has thousands of these. */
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
 * `true` is left out on purpose: `aria-pressed="${isOpen}"` would lose its "false".
 * Write `${String(isOpen)}` there.
 */
export type MarkupValue = Markup | string | number | false | null | undefined | readonly MarkupValue[]

/** Escapes every value, joins lists, drops null, undefined and false. */
export function html(strings: TemplateStringsArray, ...values: MarkupValue[]): Markup {
  return new Markup(strings, values)
}

/**
 * The one place where markup enters the page. A field in use reports its text once more as it leaves: the state is ahead
 * of that page by now, and a form that kept what it says would undo the very change that is being drawn.
 */
export function setMarkup(element: Element, markup: Markup): void {
  element.addEventListener('change', silence, { capture: true })
  element.innerHTML = markup.toString()
  element.removeEventListener('change', silence, { capture: true })
}

const silence = (event: Event): void => event.stopImmediatePropagation()

/** For what joins a page that stays: its elements can be bound before they are put in. */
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

/** No word of a language is so long: a pasted address, or a key that was held down. */
const LONG_WORD = /[^\s-]{25}/
const LONG_WORDS = /[^\s-]{25,}/g
/** A letter keeps its accents, and an emoji its parts. */
const PIECES = /(?:(?:\p{RI}{2}|.)(?:[\p{M}\p{EMod}]|\u200d.?)*){1,12}/gu

/** It may be broken anywhere, or it would make the screen wider than the phone. */
function breakLongWords(value: string): string {
  const pieces = value.replace(LONG_WORDS, word => (word.match(PIECES) ?? []).join(BREAK))
  return escapeHtml(pieces).replaceAll(BREAK, '<wbr>')
}

const BREAK = '\u0000'

/** Neither an attribute nor the text of a field, which take no markup. */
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
