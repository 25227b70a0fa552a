import { readinessLocale } from '../../../lib/copy-language'
import { validateNumberFields } from '../../../lib/number-fields'
import { readinessCopy } from '../../../lib/readiness/readiness.copy'
import { localDateTimeToIso } from '../../../lib/reported-time'
import { findOpenChoices } from './diary-reading'

/** True when every answer can be sent. Otherwise the first that cannot says why, in its own place. */
export function reportSessionValidity(card: HTMLElement): boolean {
  validateNumberFields(card)
  const start = card.querySelector<HTMLInputElement>('[data-diary-start]')
  const minutes = card.querySelector<HTMLInputElement>('[data-diary-duration]')
  start?.setCustomValidity(isPast(start.value) ? '' : readinessCopy[readinessLocale()].invalidTime)
  if (start?.reportValidity() === false || minutes?.reportValidity() === false) return false
  const [openChoice] = findOpenChoices(card)
  if (openChoice) {
    openChoice.focus()
    openChoice.reportValidity()
    return false
  }

  const forms = [...card.querySelectorAll<HTMLFormElement>('[data-execution-form]')]
  return forms.every(form => form.reportValidity())
}

/** An unknown start is an answer too. */
function isPast(localDateTime: string): boolean {
  if (!localDateTime) return true
  const instant = localDateTimeToIso(localDateTime)
  return instant !== null && Date.parse(instant) <= Date.now()
}
