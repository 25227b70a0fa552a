/*
 * Builds the markup of the sign-in screen, the invitation form and the notice for a signed-in user
 * who holds an invitation, all from `AppState`. The session hooks find the controls by their data
 * attributes, and the session actions read the inputs by their `name`, so both must change
 * together with this markup. Whether `session.user` is set decides which of the parts appear.
 */
import { html, type Markup } from '../../lib/markup'
import { formatCount } from '../../lib/text'
import { isHealthDataSyncAction } from '../../privacy/health-data-consent'
import { KALDRIN_SUPPORT_EMAIL } from '../../settings'
import { disableWhileBusy } from '../common/busy-controls'
import type { AppState } from '../common/state'
import { renderStatus } from '../common/status.view'

/**
 * Both submit buttons show this label while `isBusy` is set, whichever operation set it.
 */
const BUSY_LABEL = 'Подключение...'

/**
 * Renders the sign-in screen. It is also shown to a user whose login session the server has ended. Email and
 * password are never prefilled.
 */
export function renderLogin(state: AppState): Markup {
  // An expired user is still in `session.user` and gets the button that leads back. The invitation
  // form appears only without a user, because the invitation action refuses to run while one is
  // set. The two sign-in inputs come before the invitation inputs: `rememberSignIn` carries values
  // over by position, so these two must stay first. `data-password-input` marks the one field that
  // the toggle changes.
  return html`<main class="mobile-shell mobile-shell-auth">
    <section class="login-panel">
      <header class="login-brand">
        <img src="./assets/kaldrin-qev-logo.png" alt="KALDRIN QEV">
        <h1>Мобильная работа тренера и спортсмена</h1>
        <p class="visually-hidden">Введите данные для входа.</p>
      </header>
      ${renderStatus(state)}
      ${renderUnsentRecordsNotice(state)}
      <form data-keep="sign-in" data-login-form>
        <label>Логин
          <input type="email" name="email" autocomplete="username" required>
        </label>
        <div class="password-field">
          <label>Пароль
            <input type="password" name="password" autocomplete="current-password" required data-password-input>
          </label>
          <button type="button" aria-pressed="false" data-toggle-password>Показать</button>
        </div>
        <button class="primary-action" type="submit" ${disableWhileBusy(state.isBusy)}>
          ${state.isBusy ? BUSY_LABEL : 'Войти'}
        </button>
      </form>
      <p class="muted">
        Не удаётся войти? Напишите в поддержку:
        <a href="mailto:${KALDRIN_SUPPORT_EMAIL}">${KALDRIN_SUPPORT_EMAIL}</a>
      </p>
      ${
        state.session.user
          ? html`<button class="secondary-action" type="button" data-sign-in-close>Вернуться без входа</button>`
          : renderNutritionInvitationAcceptance(state)
      }
    </section>
  </main>`
}

/**
 * Shows how many unsent records this phone contains. They exist on no other device and are sent only after
 * their author signs in here.
 */
function renderUnsentRecordsNotice({ queue }: AppState): Markup | null {
  // Health data sync actions don't count as records here. With three queued actions, one of them
  // such a sync, the count is 2. If only syncs are queued, no notice appears.
  const count = queue.filter(({ kind }) => !isHealthDataSyncAction(kind)).length
  if (count === 0) return null
  const records = formatCount(count, 'запись', 'записи', 'записей')
  return html`<p class="note">Не отправлено с этого телефона: ${records}. Для отправки автор должен войти здесь.</p>`
}

/** Renders the form in which canteen employees create their account with a one-time code from a coach. */
export function renderNutritionInvitationAcceptance(state: AppState): Markup {
  // The draft is null until something is typed or received. Only a code opens the section: a draft
  // with just a name leaves it closed.
  const { isBusy, isOnline, nutritionInvitationAcceptanceDraft: draft } = state
  // `minlength="8"` repeats `MIN_PASSWORD_LENGTH` of the session actions, which check the length
  // again, so change both together. The draft refills the code and the name, but never the
  // passwords. Unlike the sign-in button, this one also depends on `isOnline`.
  return html`<details data-keep="invitation" ${draft?.token && 'open'}>
    <summary>Войти как сотрудник столовой по приглашению</summary>
    <form data-keep="invitation-form" data-nutrition-invitation-accept-form>
      <p class="muted">Самостоятельная регистрация роли столовой закрыта. Введите одноразовый код, который создал тренер или администратор.</p>
      <label>Одноразовый код
        <input
          name="invitationToken"
          value="${draft?.token}"
          autocomplete="off"
          autocapitalize="none"
          spellcheck="false"
          required
        >
      </label>
      <label>Имя сотрудника
        <input name="fullName" value="${draft?.fullName}" autocomplete="name" required>
      </label>
      <label>Новый пароль
        <input type="password" name="password" autocomplete="new-password" minlength="8" required>
      </label>
      <label>Повторите пароль
        <input type="password" name="passwordConfirmation" autocomplete="new-password" minlength="8" required>
      </label>
      <button class="primary-action" type="submit" ${disableWhileBusy(isBusy, false, isOnline)}>
        ${isBusy ? BUSY_LABEL : 'Принять приглашение и войти'}
      </button>
    </form>
  </details>`
}

/** Asks a signed-in user to sign out before accepting an invitation. */
export function renderNutritionInvitationSwitchNotice(state: AppState): Markup {
  // Both a user and a code are needed. Without a user, the sign-in screen offers the form itself.
  if (!state.session.user || !state.nutritionInvitationAcceptanceDraft?.token) return html``
  return html`<section class="card invitation-notice" role="status" aria-label="Приглашение столовой">
    <p>Получено приглашение сотрудника столовой. Чтобы принять его, выйдите из текущего аккаунта.</p>
    <button class="secondary-action" type="button" data-nutrition-invitation-switch-account>
      Выйти и принять приглашение
    </button>
  </section>`
}
