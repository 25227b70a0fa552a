/*
 * Builds the privacy and account screen from the app state: notifications, health data, account
 * deletion and public links. The role of the user decides which health data section appears, and
 * the deletion request together with the open confirmation decides which deletion step appears.
 * The functions only read the state and return markup. What the buttons do is attached elsewhere
 * through their data attributes, so a renamed attribute cuts a button off from its handler.
 */
import { formatDateTime } from '../../lib/dates'
import { html, type Markup } from '../../lib/markup'
import { getDefaultScreenForRole } from '../../lib/selection'
import { buildPublicWebUrl } from '../../lib/text'
import { getHealthDataConsentCopy } from '../../privacy/consent.copy'
import { resolveHealthDataConsentLocale } from '../../privacy/copy-locale'
import { isHealthDataConsentGranted, isOtherUsersPhone } from '../../privacy/health-data-consent'
import { getPrivacyAccountCopy } from '../../privacy/privacy-account.copy'
import { KALDRIN_PRIVACY_EMAIL, KALDRIN_SUPPORT_EMAIL } from '../../settings'
import type { AccountDeletionRequest } from '../../types/session'
import { renderBullets } from '../common/bullets.view'
import { disableWhileBusy } from '../common/busy-controls'
import type { AppState } from '../common/state'
import { renderPhoneOwnershipSettings } from './phone-question.view'
import { renderPushSettingsContent } from './push.view'

const copy = getPrivacyAccountCopy('ru')
const consentCopy = getHealthDataConsentCopy('ru')

export function renderPrivacyScreen(state: AppState): Markup {
  const { apiBaseUrl, user } = state.session
  // `PushActions` looks up the notification block by `data-push-settings` and updates what is
  // inside it. The attribute therefore has to stay on the element around
  // `renderPushSettingsContent()`.
  return html`<header class="screen-head">
      <button class="text-action" type="button" data-screen="${getDefaultScreenForRole(user?.role)}">${copy.back}</button>
      <h2>${copy.title}</h2>
      <p class="kicker">${copy.settingsLabel}</p>
    </header>
    <section class="card" aria-label="Уведомления" data-push-settings>
      ${renderPushSettingsContent()}
    </section>
    ${renderHealthData(state)}
    ${renderAccountDeletion(state)}
    ${renderLinks(apiBaseUrl)}`
}

function renderHealthData(state: AppState): Markup {
  switch (state.session.user?.role) {
    case 'athlete':
      return renderHealthDataConsent(state)
    case 'canteen':
      return renderAccessNote(
        'Граница доступа столовой',
        'Столовая видит только код выдачи, текущую версию меню, граммы, рецепт и ограничения для кухни. Профиль и тренировочные данные спортсмена ей недоступны.',
      )
    // Also taken when there is no user, because the role is then undefined. Consent controls are
    // rendered for athletes alone.
    default:
      return renderAccessNote(copy.coachHealthTitle, copy.coachHealthNote)
  }
}

function renderAccessNote(title: string, note: string): Markup {
  return html`<section class="card">
    <header class="card-head"><h3>${title}</h3></header>
    <p>${note}</p>
  </section>`
}

function renderHealthDataConsent(state: AppState): Markup {
  const consent = state.healthDataConsent
  const isGranted = isHealthDataConsentGranted(consent)
  // Tells a withdrawn consent from one that was never given. The value is shown only while
  // `isGranted` is false.
  const statusOff = consent.status === 'revoked' ? consentCopy.statusRevoked : consentCopy.statusNotGranted
  // Both lists of terms start unfolded until consent is granted, so they are readable before the
  // button is pressed. On another person's phone a granted consent leaves only the button to
  // revoke it. Without consent the grant button appears even there, because `!(false && …)` is
  // true.
  return html`<section class="card">
    <header class="card-head">
      <p class="kicker">${copy.sourceLabel}</p>
      <h3>${consentCopy.title}</h3>
    </header>
    <span class="chip ${isGranted ? 'is-granted' : 'is-off'}">${isGranted ? consentCopy.statusGranted : statusOff}</span>
    <p>${consentCopy.summary}</p>
    <div class="rows">
      <details data-keep="consent data" ${!isGranted && 'open'}>
        <summary><h4>${consentCopy.dataHeading}</h4></summary>
        ${renderBullets(consentCopy.dataItems)}
      </details>
      <details data-keep="consent purposes" ${!isGranted && 'open'}>
        <summary><h4>${consentCopy.purposeHeading}</h4></summary>
        <div class="stack">
          ${renderBullets(consentCopy.purposeItems)}
          <p class="muted">${consentCopy.disclosure}</p>
          <p class="muted">${consentCopy.noAi}</p>
        </div>
      </details>
    </div>
    <p class="muted">${consentCopy.controls}</p>
    ${renderPhoneOwnershipSettings(state)}
    <div class="actions">
      ${
        !(isGranted && isOtherUsersPhone(consent)) &&
        html`<button class="${isGranted ? 'secondary-action' : 'primary-action'}" type="button" data-health-consent-grant>
          ${isGranted ? consentCopy.checkPermissions : consentCopy.grant}
        </button>`
      }
      ${
        isGranted &&
        html`<button class="text-action is-danger" type="button" data-health-consent-revoke>${consentCopy.revoke}</button>`
      }
    </div>
    <p class="muted">${copy.consentVersion}: ${consent.version}</p>
  </section>`
}

function renderAccountDeletion(state: AppState): Markup {
  // Null means that there is no request. The heading then has no status chip, and
  // `renderDeletionStep` goes on to the confirmation or the button that opens it.
  const request = state.accountDeletionRequest
  return html`<section class="card">
    <header class="card-head">
      <p class="kicker">${copy.deletionLabel}</p>
      <h3>${copy.deletionTitle}</h3>
      ${
        request &&
        html`<span class="chip account-status is-${request.status}">${formatAccountDeletionStatus(request.status)}</span>`
      }
    </header>
    <p>${copy.deletionDescription}</p>
    ${renderDeletionStep(state, request)}
  </section>`
}

/**
 * Chooses one of four steps, and the order of the checks matters. A request that is pending or
 * completed wins over `accountDeletionConfirmationOpen`, so a confirmation left open cannot appear
 * beside it.
 */
function renderDeletionStep(state: AppState, request: AccountDeletionRequest | null): Markup {
  const disabled = disableWhileBusy(state.isBusy)
  if (request?.status === 'requested') {
    return html`<div class="note">
      <p>${copy.deletionRequested}: <time>${formatDateTime(request.requestedAt)}</time></p>
      <p>${copy.scheduledDeletion}: <time>${formatDateTime(request.scheduledDeletionAt)}</time></p>
      <button class="secondary-action" type="button" data-account-deletion-cancel ${disabled}>${copy.cancelRequest}</button>
    </div>`
  }
  // A completed deletion is the end: the note has no button, so no new request can be started from
  // here.
  if (request?.status === 'completed') return html`<p class="note">${copy.deletionCompleted}</p>`
  // While the app is busy, the button that confirms is disabled, but the one that keeps the
  // account still works.
  if (state.accountDeletionConfirmationOpen) {
    return html`<div class="note is-error" role="alert">
      <strong>${copy.confirmTitle}</strong>
      <p>${copy.confirmDescription}</p>
      <button class="danger-action" type="button" data-account-deletion-confirm ${disabled}>${copy.confirmDeletion}</button>
      <button class="secondary-action" type="button" data-account-deletion-close>${copy.keepAccount}</button>
    </div>`
  }
  // Reached without a request and also after a cancelled one, so an athlete or coach who has
  // changed their mind can ask again. A status unknown to this code ends here too.
  return html`<button class="text-action is-danger" type="button" data-account-deletion-open ${disabled}>
    ${copy.requestDeletion}
  </button>`
}

/**
 * The values are keys of the copy, not texts, so one table serves any language passed to
 * `formatAccountDeletionStatus`. As a `Map` it finds nothing but its own entries, whereas a plain
 * object would also answer to inherited names such as 'constructor'.
 */
const DELETION_STATUS_LABELS = new Map<string, 'statusRequested' | 'statusCancelled' | 'statusCompleted'>([
  ['requested', 'statusRequested'],
  ['cancelled', 'statusCancelled'],
  ['completed', 'statusCompleted'],
])

/**
 * For example, 'cancelled' gives `texts.statusCancelled`. An unlisted status such as 'paused'
 * finds no entry and falls back to `texts.statusNone`, so the chip still has a label.
 */
export function formatAccountDeletionStatus(status: string, texts = copy): string {
  return texts[DELETION_STATUS_LABELS.get(status) ?? 'statusNone']
}

/**
 * Renders links to public pages and contacts. The pages open in the phone's browser, which does not receive
 * the address of this app.
 */
function renderLinks(apiBaseUrl: string): Markup {
  const renderPage = (path: string, label: string) => {
    // The language is part of the path handed over: '/privacy' becomes '/privacy?lang=' followed
    // by the resolved locale. A path passed to `renderPage` must therefore not contain a query of
    // its own.
    const address = buildPublicWebUrl(apiBaseUrl, `${path}?lang=${resolveHealthDataConsentLocale('ru')}`)
    return html`<a href="${address}" target="_blank" rel="noopener noreferrer">${label}</a>`
  }
  // The address is also part of the visible text, so it can be read and copied on a phone without
  // a mail app.
  const renderMail = (label: string, address: string) =>
    html`<a href="mailto:${address}">${label}: ${address}</a>`
  return html`<nav class="links" aria-label="Документы и контакты">
    ${renderPage('/privacy', copy.privacyPolicy)}
    ${renderPage('/account-deletion', copy.deletionWithoutApp)}
    ${renderMail('Конфиденциальность', KALDRIN_PRIVACY_EMAIL)}
    ${renderMail('Поддержка', KALDRIN_SUPPORT_EMAIL)}
  </nav>`
}
