/*
 * Handles the canteen forms of coaches: creating a canteen, inviting a staff member, and copying
 * or hiding the invitation code. Each form is checked locally first, and then the request goes
 * through the shared runner for nutrition changes, whose falsy result means that nothing may be
 * cleared. Creating a canteen relies on a stored key that outlives a failed attempt. An invitation
 * instead leaves a receipt in the app state, which the copy and hide actions work on until it is
 * set to null.
 */
import { readNumber, readString } from '../../../lib/forms'
import { isRecord } from '../../../lib/guards'
import { createNutritionMutationId, getOrCreateNutritionIntent } from '../../../lib/nutrition/mutations'
import { isCoachRole } from '../../../lib/selection'
import {
  clearNutritionCanteenCreateIntent,
  loadNutritionCanteenCreateIntent,
  saveNutritionCanteenCreateIntent,
} from '../../../storage/nutrition/canteen-intent'
import type { MobileApp } from '../../app/mobile-app'
import { createFormReset } from '../../common/element-state'
import { MAX_INVITATION_HOURS } from './canteens.view'

const DEFAULT_TIME_ZONE = 'Europe/Sofia'
const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/
const DEFAULT_HOURS = 48

/** Creates canteens, and invitations for their staff. */
export class CanteenActions {
  constructor(private readonly app: MobileApp) {}

  /**
   * Creates a canteen. Stores the idempotency key before the request, so that a second attempt doesn't create
   * a second canteen if the response is lost, even after a restart of the app.
   */
  async createNutritionCanteen(form: HTMLFormElement): Promise<void> {
    const { app } = this
    if (app.state.isBusy) return
    const user = app.state.session.user
    if (!user || !isCoachRole(user.role)) {
      return app.refuse('Создать столовую может только тренер или администратор.')
    }
    const input = {
      name: readString(form, 'name'),
      timeZone: readString(form, 'timeZone') || DEFAULT_TIME_ZONE,
    }
    if (!input.name) return app.refuse('Укажите название столовой.')
    if (!isTimeZone(input.timeZone)) {
      return app.refuse('Такого часового пояса нет. Укажите его в виде «Europe/Sofia».')
    }

    const previousIntent = loadNutritionCanteenCreateIntent(user.id)
    // The earlier intent is passed in together with the current input, so that a repeated attempt
    // can go on with the key it already has.
    const intent = getOrCreateNutritionIntent(previousIntent, { input, mode: 'create-canteen' }, 'canteen')
    // Stops before the request if the key can't be stored, because after a restart nothing would
    // connect a second attempt with the first.
    if (!saveNutritionCanteenCreateIntent(intent, user.id)) {
      return app.refuse(
        'Не удалось безопасно сохранить ключ создания столовой на устройстве. Освободите место и повторите.',
      )
    }
    const clearForm = createFormReset(app.root, form)
    const isCreated = await app.nutrition.writes.runNutritionMutation(
      'Столовая создана. Теперь можно подготовить рацион.',
      async api => {
        await api.createNutritionCanteen(input, intent.idempotencyKey)
        // The runner passes this value on, so `true` marks success.
        return true
      },
    )
    // After a failure, the key and the form's contents stay, ready for the next attempt.
    if (!isCreated) return
    clearNutritionCanteenCreateIntent(user.id)
    clearForm()
    app.nutrition.unsavedForms.delete('canteen')
  }

  async createNutritionCanteenInvitation(form: HTMLFormElement): Promise<void> {
    const { app } = this
    if (!isCoachRole(app.state.session.user?.role)) {
      return app.refuse('Создать приглашение может только тренер или администратор.')
    }
    const canteenId = readString(form, 'canteenId')
    const email = readString(form, 'email').toLowerCase()
    const expiresInHours = readNumber(form, 'expiresInHours', DEFAULT_HOURS)
    if (!canteenId || !EMAIL.test(email)) {
      return app.refuse('Выберите столовую и укажите корректный email сотрудника.')
    }
    // `isInteger` also rejects NaN and fractions such as 1.5, which the two range checks alone
    // would let through.
    if (!Number.isInteger(expiresInHours) || expiresInHours < 1 || expiresInHours > MAX_INVITATION_HOURS) {
      return app.refuse('Срок действия приглашения должен быть от 1 до 168 часов.')
    }

    const clearForm = createFormReset(app.root, form)
    const receipt = await app.nutrition.writes.runNutritionMutation('Одноразовое приглашение создано.', api =>
      api.createNutritionCanteenInvitation(
        canteenId,
        { email, expiresInHours },
        createNutritionMutationId('invitation'),
      ),
    )
    if (!receipt) return
    // The request has succeeded here, but without a code there is nothing to hand over. The form
    // keeps its contents so that the user can send it again.
    if (!isRecord(receipt.invitation) || typeof receipt.invitationToken !== 'string') {
      return app.refuse('Сервер не прислал код приглашения. Создайте новое приглашение.')
    }
    clearForm()
    app.nutrition.unsavedForms.delete('canteen-invitation')
    // Shows the code even if the day could not be refreshed, because the server returns it only once.
    const message = app.state.error
      ? 'Одноразовый код создан, но список данных не обновлён. Передайте код сотруднику и повторите обновление.'
      : 'Одноразовое приглашение создано. Передайте код сотруднику безопасным способом.'
    app.update({ message, nutritionInvitationReceipt: receipt })
    this.findCodeField()?.scrollIntoView({ block: 'center' })
  }

  async copyNutritionInvitation(): Promise<void> {
    const { app } = this
    const receipt = app.state.nutritionInvitationReceipt
    if (!receipt) return app.refuse('Код приглашения уже скрыт. Создайте новый код при необходимости.')
    const isCopied = await copyText(receipt.invitationToken)
    // The code may have been hidden or replaced while the clipboard was busy. A message about the
    // old one would then be wrong.
    if (app.state.nutritionInvitationReceipt !== receipt) return
    if (isCopied) {
      app.update({ error: null, message: 'Одноразовый код скопирован.' })
      return
    }
    app.refuse('Автоматическое копирование недоступно. Код выделен — скопируйте его вручную.')
    // Focuses and selects the field so that the user can copy at once, as the message says. The
    // field may be absent, hence the optional calls.
    const field = this.findCodeField()
    field?.focus()
    field?.select()
  }

  hideNutritionInvitation(): void {
    // Removes the receipt itself and not just its display, so a later copy is refused.
    this.app.update({
      error: null,
      message: 'Одноразовый код скрыт на этом устройстве.',
      nutritionInvitationReceipt: null,
    })
  }

  private findCodeField(): HTMLInputElement | null {
    return this.app.root.querySelector('[data-nutrition-invitation-token]')
  }
}

function isTimeZone(timeZone: string): boolean {
  try {
    // The constructor throws a RangeError for a time zone it doesn't know. The created formatter
    // serves only as proof that the name is valid.
    return Boolean(new Intl.DateTimeFormat('en', { timeZone }))
  } catch {
    return false
  }
}

/** Returns false if the clipboard is not available, for example without HTTPS. */
async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    return false
  }
}
