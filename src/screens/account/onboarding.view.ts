/*
 * Builds the first-run screen for health data from the state it is given, and changes nothing
 * itself. The decision shown comes from `state.healthDataConsent`, the texts from two copy
 * sources: one for the steps and buttons, one for the consent terms. The buttons carry data
 * attributes as hooks for click handlers and are passed through `disableWhileBusy`.
 */
import { html, type Markup } from '../../lib/markup'
import { getHealthDataConsentCopy } from '../../privacy/consent.copy'
import { isHealthDataConsentGranted, isPhoneOwnerUnknown } from '../../privacy/health-data-consent'
import { getHealthDataOnboardingCopy } from '../../privacy/onboarding.copy'
import { renderBullets } from '../common/bullets.view'
import { disableWhileBusy } from '../common/busy-controls'
import type { AppState } from '../common/state'
import { renderPhoneQuestionScreen } from './phone-question.view'

/**
 * Renders the first screen of an athlete who still has to decide about health data or to say whose phone this
 * is. It has no tab bar: only its buttons lead to other screens.
 */
export function renderHealthDataOnboardingScreen(state: AppState): Markup {
  // Comes first, so while the owner of the phone is unknown, the question about it replaces the
  // whole screen, whatever the consent says.
  if (isPhoneOwnerUnknown(state.healthDataConsent)) return renderPhoneQuestionScreen(state)
  const copy = getHealthDataOnboardingCopy('ru')
  const terms = getHealthDataConsentCopy('ru')
  // Consent may already be granted here. The main button then gets the label for opening the
  // permissions but keeps `data-health-consent-grant`, so the handler behind that attribute has to
  // serve both cases.
  const isGranted = isHealthDataConsentGranted(state.healthDataConsent)
  const steps = [copy.consentStep, copy.permissionStep, copy.dataStep]
  return html`<header class="screen-head onboarding-head">
      <p class="kicker">${copy.eyebrow}</p>
      <h1>${copy.title}</h1>
      <p>${copy.summary}</p>
    </header>
    <section class="card">
      <p class="muted">${copy.explicitAction}</p>
      <div class="actions">
        <button class="primary-action" type="button" data-health-consent-grant ${disableWhileBusy(state.isBusy)}>
          ${isGranted ? copy.openPermissions : copy.grantAndContinue}
        </button>
        <button class="secondary-action" type="button" data-health-onboarding-skip ${disableWhileBusy(state.isBusy)}>
          ${copy.continueWithoutSync}
        </button>
      </div>
    </section>
    <section class="card">
      <ol class="bullets">${steps.map(step => html`<li>${step}</li>`)}</ol>
    </section>
    <section class="card">
      <h2>${terms.dataHeading}</h2>
      ${renderBullets(terms.dataItems)}
    </section>
    <div class="stack onboarding-bounds muted">
      <p>${terms.disclosure}</p>
      <p>${terms.noAi}</p>
    </div>`
}
