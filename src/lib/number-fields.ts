import { type CopyLanguage, readinessLocale } from './copy-language'
import { parseNumber } from './forms'
import { html, type Markup } from './markup'

export interface NumberRange {
  min: number
  max?: number | undefined
  /** Without a step a field takes whole numbers only. */
  step?: number | 'any' | undefined
}

/**
 * The attributes of an input that takes a number. It is a text field to the browser: `type="number"` drops a comma
 * or a point without a word where the phone's language writes the other one, and 72,5 becomes 725. Nor may the browser
 * keep what is typed: it would offer an athlete's weight and pulse to the next one on a shared tablet.
 */
export function numberInput({ max, min, step = 1 }: NumberRange): Markup {
  const keyboard = step === 1 ? 'numeric' : 'decimal'
  return html`data-number autocomplete="off" inputmode="${keyboard}" min="${min}" ${max !== undefined && html`max="${max}"`} step="${step}"`
}

/** The browser looks at the bounds of its own number fields only: call it before a form is asked for its faults. */
export function checkNumberFields(scope: ParentNode): void {
  for (const field of scope.querySelectorAll<HTMLInputElement>('[data-number]')) checkNumberField(field)
}

/** Keeps the fields checked: each as it is typed into, and all of a form at the press that sends it. */
export function listenToNumberFields(page: Document): void {
  const listen = (event: string, check: (target: HTMLElement) => void): void =>
    page.addEventListener(event, ({ target }) => target instanceof HTMLElement && check(target), {
      capture: true,
    })
  listen('input', target => {
    if (!(target instanceof HTMLInputElement && 'number' in target.dataset)) return
    checkNumberField(target)
    if (target.validity.valid) target.removeAttribute('aria-invalid')
  })
  // The eye finds a refused figure by its frame, also where the form says nothing beside it.
  listen('invalid', target => {
    if ('number' in target.dataset) target.setAttribute('aria-invalid', 'true')
  })
  // Enter in a field is such a press too.
  listen('click', target => {
    const form = target.closest('button')?.form
    if (form) checkNumberFields(form)
  })
}

function checkNumberField(field: HTMLInputElement): void {
  field.setCustomValidity(isAccepted(field) ? '' : describeRange(field))
}

function isAccepted({ max, min, required, step, value }: HTMLInputElement): boolean {
  if (value.trim() === '') return !required
  const number = parseNumber(value)
  if (number === null || number < Number(min) || (max !== '' && number > Number(max))) return false
  const steps = (number - Number(min)) / Number(step)
  // 23.33 is not a whole number of hundredths to a computer, but nearly.
  return step === 'any' || Math.abs(steps - Math.round(steps)) < 1e-6
}

const WORDS: Record<CopyLanguage, { whole: string; any: string; from: string; to: string; step: string }> = {
  ru: { whole: 'Целое число', any: 'Число', from: 'от', to: 'до', step: 'с шагом' },
  bg: { whole: 'Цяло число', any: 'Число', from: 'от', to: 'до', step: 'със стъпка' },
  en: { whole: 'A whole number', any: 'A number', from: 'from', to: 'to', step: 'in steps of' },
}

/** "Число от 0 до 1000 с шагом 0,5". Nobody types so many digits that thousandths need a word. */
function describeRange({ max, min, step }: HTMLInputElement): string {
  const language = readinessLocale()
  const words = WORDS[language]
  const parts = [step === '1' ? words.whole : words.any, words.from, min]
  if (max !== '') parts.push(words.to, max)
  if (step !== '1' && Number(step) >= 0.01) parts.push(words.step, step)
  const text = parts.join(' ')
  return language === 'en' ? text : text.replaceAll('.', ',')
}
