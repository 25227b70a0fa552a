/** For whoever has agreed on a phone where another athlete had answered before; nobody else sees any of it. */
import { html, type Markup } from '../../lib/markup'
import { getHealthDataConsentCopy } from '../../privacy/consent.copy'
import { isHealthDataConsentGranted, isPhoneOwnerUnknown } from '../../privacy/health-data-consent'
import type { PhoneOwnership } from '../../types/session'
import { lockWhileBusy } from '../common/busy-controls'
import type { AppState } from '../common/state'

const terms = getHealthDataConsentCopy('ru')

/** Right after the consent, and at the next start as long as it waits. */
export function renderPhoneQuestionScreen({ isBusy }: AppState): Markup {
  return html`<header class="screen-head onboarding-head">
      <p class="kicker">${terms.title}</p>
      <h1>${terms.phoneQuestion}</h1>
      <p>${terms.phoneReason}</p>
    </header>
    <div class="card actions">${renderAnswers(isBusy)}</div>`
}

/** Among the settings, where the answer can be changed. */
export function renderPhoneQuestion({ healthDataConsent, isBusy }: AppState): Markup | null {
  const { phone } = healthDataConsent
  if (isPhoneOwnerUnknown(healthDataConsent)) {
    return html`<div class="note is-warning">
      <strong>${terms.phoneQuestion}</strong>
      <p>${terms.phoneReason}</p>
      <div class="actions">${renderAnswers(isBusy)}</div>
    </div>`
  }
  const isAnswered = phone === 'own' || phone === 'borrowed'
  if (!isAnswered || !isHealthDataConsentGranted(healthDataConsent)) return null
  return html`<div class="note">
    <p>${phone === 'own' ? terms.phoneOwn : terms.phoneBorrowed}</p>
    ${renderAnswer('unanswered', terms.phoneAskAgain, isBusy)}
  </div>`
}

const renderAnswers = (isBusy: boolean): Markup =>
  html`${renderAnswer('own', terms.phoneYes, isBusy)} ${renderAnswer('borrowed', terms.phoneNo, isBusy)}`

const renderAnswer = (answer: PhoneOwnership, label: string, isBusy: boolean): Markup =>
  html`<button class="secondary-action" type="button" data-health-phone="${answer}" ${lockWhileBusy(isBusy)}>${label}</button>`
