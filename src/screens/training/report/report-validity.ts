import { readinessLocale } from '../../../lib/copy-language'
import { validateNumberFields } from '../../../lib/number-fields'
import { readinessCopy } from '../../../lib/readiness/readiness.copy'
import { localDateTimeToIso } from '../../../lib/reported-time'
import { findUnansweredPainQuestions } from './diary-reading'

/**
 * Returns true if the report of a session card can be sent. Otherwise focuses the first invalid field and
 * shows its error.
 */
export function validateSessionCard(card: HTMLElement): boolean {
  validateNumberFields(card)
  const start = card.querySelector<HTMLInputElement>('[data-diary-start]')
  const minutes = card.querySelector<HTMLInputElement>('[data-diary-duration]')
  start?.setCustomValidity(isPast(start.value) ? '' : readinessCopy[readinessLocale()].invalidTime)
  if (start?.reportValidity() === false || minutes?.reportValidity() === false) return false
  const [openChoice] = findUnansweredPainQuestions(card)
  if (openChoice) {
    openChoice.focus()
    openChoice.reportValidity()
    return false
  }

  const forms = [...card.querySelectorAll<HTMLFormElement>('[data-execution-form]')]
  return forms.every(form => form.reportValidity())
}

/** Returns true for an empty value, because the start may be unknown. */
function isPast(localDateTime: string): boolean {
  if (!localDateTime) return true
  const instant = localDateTimeToIso(localDateTime)
  return instant !== null && Date.parse(instant) <= Date.now()
}
