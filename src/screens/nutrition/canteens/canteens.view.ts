/*
 * Renders the two forms of the canteen setup and the receipt with an invitation code, from the
 * state passed in and without changing it. The forms and buttons have no handlers here; they carry
 * data attributes by which other code finds them. A receipt in the state changes the second form:
 * its section is forced open, its submit button steps back to the secondary style, and the code
 * appears below it.
 */
import { formatDateTime } from '../../../lib/dates'
import { html, type Markup } from '../../../lib/markup'
import { numberInput } from '../../../lib/number-fields'
import type { NutritionDay, NutritionInvitationReceipt } from '../../../types/nutrition'
import { disableWhileBusy } from '../../common/busy-controls'
import type { AppState } from '../../common/state'

/**
 * Upper limit of the hours field, 7 × 24 hours. The field starts at 48, which is two days.
 */
export const MAX_INVITATION_HOURS = 168

/** Renders the form that creates the coach's first canteen. */
export function renderNutritionCanteenSetup({
  isBusy,
  isOnline,
}: Pick<AppState, 'isBusy' | 'isOnline'>): Markup {
  // The second argument of `disableWhileBusy` is a form's own reason to disable the button. It is
  // `false` here, since missing input is already caught by the `required` fields.
  return html`<form class="card" data-keep="canteen" data-nutrition-canteen-form>
    <header class="card-head">
      <p class="kicker">Первый шаг</p>
      <h3>Создайте столовую</h3>
      <p>Она будет принадлежать вашему тренерскому контуру. Сотрудник подключается по отдельному одноразовому приглашению.</p>
    </header>
    <label>Название
      <input name="name" placeholder="Например, Столовая Тревосса" maxlength="160" required>
    </label>
    <label>Часовой пояс
      <input name="timeZone" value="Europe/Sofia" autocapitalize="none" spellcheck="false" required>
    </label>
    <button class="primary-action" ${disableWhileBusy(isBusy, false, isOnline)}>Создать столовую</button>
  </form>`
}

/**
 * Renders the form that invites an employee to one of the canteens in `facilities`, and the code of the last
 * invitation.
 */
export function renderNutritionCanteenMemberSetup(
  {
    isBusy,
    isOnline,
    nutritionInvitationReceipt: receipt,
  }: Pick<AppState, 'isBusy' | 'isOnline' | 'nutritionInvitationReceipt'>,
  { facilities }: Pick<NutritionDay, 'facilities'>,
): Markup {
  // Keeps the section open while it contains an invitation code, because the code is shown only once.
  return html`<details class="card" ${receipt ? html`open` : html`data-keep="canteen staff"`}>
    <summary>Приглашение сотрудника столовой</summary>
    <div class="stack">
      <form class="stack" data-keep="canteen-invitation" data-nutrition-invitation-form>
        <p class="muted">Создайте одноразовый код. Самостоятельная регистрация роли столовой закрыта, а сотрудник увидит только заказы назначенной столовой.</p>
        <label>Столовая
          <select name="canteenId" required>${facilities.map(
            ({ id, name }) => html`<option value="${id}">${name}</option>`,
          )}</select>
        </label>
        <label>Email сотрудника
          <input type="email" name="email" autocomplete="email" placeholder="povar@example.com" required>
        </label>
        <label>Срок действия, часов
          <input name="expiresInHours" value="48" ${numberInput({ min: 1, max: MAX_INVITATION_HOURS })} required>
        </label>
        <button class="${receipt ? 'secondary-action' : 'primary-action'}" ${disableWhileBusy(isBusy, false, isOnline)}>Создать приглашение</button>
      </form>
      ${receipt && renderReceipt(receipt)}
    </div>
  </details>`
}

/**
 * Called only if there is a receipt. Its copy button takes over the primary style that the submit
 * button of the form gives up in that case, so only one action stands out.
 */
function renderReceipt({ invitation, invitationToken }: NutritionInvitationReceipt): Markup {
  // The section is a sibling of the invitation form, not a part of it. The code is therefore not a
  // field of that form, and neither submitting the form nor storing its unsaved input includes it.
  // `aria-live` lets screen readers announce a code that appears after the form was sent.
  return html`<section class="stack" aria-live="polite">
    <div>
      <p class="kicker">Код готов</p>
      <p><strong>${invitation.email}</strong></p>
      <p class="muted">Действует до ${formatDateTime(invitation.expiresAt)}.</p>
    </div>
    <label>Одноразовый код
      <input value="${invitationToken}" readonly autocomplete="off" spellcheck="false" data-nutrition-invitation-token>
    </label>
    <p class="note is-warning">Код показывается один раз. Передайте его сотруднику по защищённому каналу.</p>
    <div class="actions">
      <button class="primary-action" type="button" data-copy-nutrition-invitation>Скопировать код</button>
      <button class="secondary-action" type="button" data-hide-nutrition-invitation>Скрыть код</button>
    </div>
  </section>`
}
