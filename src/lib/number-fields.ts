import { type CopyLanguage, readinessLocale } from './copy-language'
import { parseNumber } from './forms'
import { html, type Markup } from './markup'

export interface NumberRange {
  min: number
  max?: number | undefined
  /** 1 by default: only whole numbers are valid. */
  step?: number | 'any' | undefined
}

/**
 * Returns the attributes of a field for a number. Doesn't use `type="number"`: on some phones, this ignores a
 * decimal comma or point, and 72,5 becomes 725. Autocomplete is off, because it would show an athlete's
 * weight to the next user of a shared tablet.
 */
export function numberInput({ max, min, step = 1 }: NumberRange): Markup {
  const keyboard = step === 1 ? 'numeric' : 'decimal'
  return html`data-number autocomplete="off" inputmode="${keyboard}" min="${min}" ${max !== undefined && html`max="${max}"`} step="${step}"`
}

/**
 * Sets the validation message of each number field. Call this before checking whether a form is valid,
 * because the browser itself doesn't validate these fields.
 */
export function validateNumberFields(scope: ParentNode): void {
  for (const field of scope.querySelectorAll<HTMLInputElement>('[data-number]')) checkNumberField(field)
}

/**
 * Validates a number field while the user types, and all fields of a form when one of its buttons is pressed.
 */
export function bindNumberFieldValidation(page: Document): void {
  const listen = (event: string, check: (target: HTMLElement) => void): void =>
    page.addEventListener(event, ({ target }) => target instanceof HTMLElement && check(target), {
      capture: true,
    })
  listen('input', target => {
    if (!(target instanceof HTMLInputElement && 'number' in target.dataset)) return
    checkNumberField(target)
    if (target.validity.valid) target.removeAttribute('aria-invalid')
  })
  // Marks an invalid field, so that users find it even if the form shows no message next to it.
  listen('invalid', target => {
    if ('number' in target.dataset) target.setAttribute('aria-invalid', 'true')
  })
  // Pressing Enter in a field also causes a click on the submit button.
  listen('click', target => {
    const form = target.closest('button')?.form
    if (form) validateNumberFields(form)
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
  // Allows for rounding errors: 23.33 / 0.01 isn't exactly a whole number.
  return step === 'any' || Math.abs(steps - Math.round(steps)) < 1e-6
}

const WORDS: Record<CopyLanguage, { whole: string; any: string; from: string; to: string; step: string }> = {
  ru: { whole: 'Целое число', any: 'Число', from: 'от', to: 'до', step: 'с шагом' },
  bg: { whole: 'Цяло число', any: 'Число', from: 'от', to: 'до', step: 'със стъпка' },
  en: { whole: 'A whole number', any: 'A number', from: 'from', to: 'to', step: 'in steps of' },
}

/**
 * Returns for example "Число от 0 до 1000 с шагом 0,5" (a number from 0 to 1000 in steps of 0.5). Leaves out
 * steps below 0.01, because nobody types so many decimals.
 */
function describeRange({ max, min, step }: HTMLInputElement): string {
  const language = readinessLocale()
  const words = WORDS[language]
  const parts = [step === '1' ? words.whole : words.any, words.from, min]
  if (max !== '') parts.push(words.to, max)
  if (step !== '1' && Number(step) >= 0.01) parts.push(words.step, step)
  const text = parts.join(' ')
  return language === 'en' ? text : text.replaceAll('.', ',')
}
