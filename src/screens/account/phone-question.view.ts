/**
 * Asks athletes whose phone this is, because its health store may contain data of another person. The
 * question appears only if another athlete has answered the consent question on this phone before.
 */
import { html, type Markup } from '../../lib/markup'
import { getHealthDataConsentCopy } from '../../privacy/consent.copy'
import { isHealthDataConsentGranted, isPhoneOwnerUnknown } from '../../privacy/health-data-consent'
import type { PhoneOwnership } from '../../types/session'
import { disableWhileBusy } from '../common/busy-controls'
import type { AppState } from '../common/state'

const copy = getHealthDataConsentCopy('ru')

/** Renders the question as a screen, after the consent and at every start until it is answered. */
export function renderPhoneQuestionScreen({ isBusy }: AppState): Markup {
  return html`<header class="screen-head onboarding-head">
      <p class="kicker">${copy.title}</p>
      <h1>${copy.phoneQuestion}</h1>
      <p>${copy.phoneReason}</p>
    </header>
    <div class="card actions">${renderAnswerButtons(isBusy)}</div>`
}

/**
 * Renders the question in the privacy settings, or the answer with a button to change it. Returns null if the
 * athlete was never asked or has given no consent.
 */
export function renderPhoneOwnershipSettings({ healthDataConsent, isBusy }: AppState): Markup | null {
  const { phone } = healthDataConsent
  if (isPhoneOwnerUnknown(healthDataConsent)) {
    return html`<div class="note is-warning">
      <strong>${copy.phoneQuestion}</strong>
      <p>${copy.phoneReason}</p>
      <div class="actions">${renderAnswerButtons(isBusy)}</div>
    </div>`
  }
  const isAnswered = phone === 'own' || phone === 'borrowed'
  if (!isAnswered || !isHealthDataConsentGranted(healthDataConsent)) return null
  return html`<div class="note">
    <p>${phone === 'own' ? copy.phoneOwn : copy.phoneBorrowed}</p>
    ${renderAnswerButton('unanswered', copy.phoneAskAgain, isBusy)}
  </div>`
}

const renderAnswerButtons = (isBusy: boolean): Markup =>
  html`${renderAnswerButton('own', copy.phoneYes, isBusy)} ${renderAnswerButton('borrowed', copy.phoneNo, isBusy)}`

const renderAnswerButton = (answer: PhoneOwnership, label: string, isBusy: boolean): Markup =>
  html`<button class="secondary-action" type="button" data-health-phone="${answer}" ${disableWhileBusy(isBusy)}>${label}</button>`
