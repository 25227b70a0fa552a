/*
 * Builds the markup of the form in which a coach writes one menu for the canteen, either as a new
 * order or as a new version of an existing one. `renderNutritionCoachEditor` derives the lock, the
 * unsaved state and the known restrictions once, then hands them to the smaller functions that
 * render the sections. Nothing here changes state: buttons and fields carry data attributes, and
 * the hooks act on those. A value without a field must be in the attributes of the form, or it is
 * lost when the draft is created from the form again.
 */
import { html, type Markup } from '../../../lib/markup'
import { hasActiveNutritionVersion } from '../../../lib/nutrition/day/day-rules'
import { getNutritionKitchenRestrictionLabel } from '../../../lib/nutrition/formats'
import { NUTRITION_RESTRICTIONS_UNREAD, NUTRITION_UNSAVED_CHANGES } from '../../../lib/nutrition/messages'
import {
  findRestrictionsWeek,
  type KnownRestrictions,
  matchKnownRestrictions,
} from '../../../lib/nutrition/safety/known-restrictions'
import {
  isNutritionKitchenRestrictionCode,
  NUTRITION_KITCHEN_RESTRICTION_CODES,
  NUTRITION_KITCHEN_RESTRICTION_LABELS,
  NUTRITION_MEAL_KIND_LABELS,
} from '../../../lib/nutrition/vocabulary'
import { isNutritionWeekDraftKey } from '../../../lib/nutrition/week/week'
import {
  MOBILE_NUTRITION_MAX_MEAL_LABEL_LENGTH,
  MOBILE_NUTRITION_MAX_RESTRICTION_NOTES_INPUT_LENGTH,
  type NutritionCoachDay,
  type NutritionOrder,
} from '../../../types/nutrition'
import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import { disableWhileBusy } from '../../common/busy-controls'
import type { AppState } from '../../common/state'
import type { NutritionUiState } from '../nutrition-ui'
import { renderNutritionCoachMealEditor } from './meal-editor.view'

/** The canteens to select from, and the existing orders of the day. */
type EditorDay = Pick<NutritionCoachDay, 'facilities'> & { orders?: readonly { order: NutritionOrder }[] }
/**
 * These narrow types list the only parts of the state that the form reads. `catalogs` is merely
 * passed on to the meal editor, while `week` supplies the saving flag and the restrictions from
 * other menus.
 */
type EditorUi = Pick<NutritionUiState, 'catalogs' | 'week'>
type EditorState = Pick<AppState, 'isBusy' | 'isOnline' | 'nutritionDrafts'>

/**
 * Renders the form for a menu. The form contains everything that the draft contains, because
 * `captureNutritionCoachDraft` creates the draft from the form at every keystroke.
 */
export function renderNutritionCoachEditor(
  state: EditorState,
  draft: NutritionCoachDraft,
  nutrition: EditorDay,
  nutritionUi: EditorUi,
  warning: Markup | false | null = null,
): Markup {
  const { canteenId, key, kitchenRestrictionCodes: codes, meals, sourceOrderId } = draft
  // A draft of the week is saved together with its week, so this flag hides the save bar and
  // leaves out the choice of the canteen. The submit hook makes the same test on the key to decide
  // which save to run.
  const isOfWeek = isNutritionWeekDraftKey(key)
  const unsupported = codes.filter(code => !isNutritionKitchenRestrictionCode(code))
  // Any unknown restriction code locks the whole form, while a running save of the week locks only
  // drafts that belong to a week. A version conflict is not part of this lock: it is added for the
  // save button alone, so by itself it doesn't disable the fields.
  const isLocked = state.isBusy || unsupported.length > 0 || (isOfWeek && nutritionUi.week.saving)
  const lock = disableWhileBusy(false, isLocked)
  // Tests whether a draft is stored under the key, not whether its content differs.
  // `editNutritionOrder` stores a fresh copy of the order, so the form counts as unsaved as soon
  // as it is opened for editing. `Object.hasOwn` ignores names that every object inherits, such as
  // `constructor`.
  const hasUnsavedChanges = Object.hasOwn(state.nutritionDrafts, key)
  const { restrictions, workspace } = nutritionUi.week
  // The result can be null when nothing is known yet. `renderRestrictionsHint` then falls back on
  // the connection state.
  const knownRestrictions = matchKnownRestrictions(restrictions, findRestrictionsWeek(draft, workspace))
  // The conflict message stays outside the fieldset, because a disabled fieldset would also
  // disable its buttons, and the coach needs them to resolve the conflict. The canteen list and
  // the save button are outside too, so each of them gets the lock separately.
  return html`<form class="card" ${renderDraftAttributes(draft)}>
    <header class="card-head">
      <p class="kicker ${sourceOrderId && 'visually-hidden'}">${sourceOrderId ? 'Новая версия' : 'Новый рацион'}</p>
      <h3>Задание столовой</h3>
      <p class="visually-hidden">Укажите блюда, точные граммы и проверенную версию рецептуры.</p>
    </header>
    <p class="muted is-last">Не вводите ФИО, телефон или другие личные данные в названия блюд, аллергены и ссылки рецептур.</p>
    ${warning}
    ${sourceOrderId && !draft.hasVersionConflict && renderNewVersionHint(draft, nutrition)}
    ${!sourceOrderId && !isOfWeek && renderCanteenChoice(draft, nutrition, lock)}
    ${draft.hasVersionConflict && renderConflict(draft, nutrition, state.isBusy)}
    <fieldset class="stack" ${lock}>
      ${renderRestrictions(draft, unsupported, draft.inheritedRestrictionCodes && renderRestrictionsHint(knownRestrictions, state.isOnline))}
      ${renderPrivateNotes(draft)}
      ${meals.map(meal => renderNutritionCoachMealEditor(meal, meals.length > 1, canteenId, nutritionUi, codes))}
      ${renderNewMeal(key)}
      ${renderConfirmations(draft)}
    </fieldset>
    <p class="note is-warning is-last" data-nutrition-dirty-note ${!hasUnsavedChanges && 'hidden'}>${NUTRITION_UNSAVED_CHANGES}</p>
    <footer class="save-bar is-last ${!hasUnsavedChanges && 'is-unchanged'}" ${isOfWeek && 'hidden'}>
      <button class="primary-action" ${disableWhileBusy(false, isLocked || draft.hasVersionConflict, state.isOnline)}>${sourceOrderId ? 'Сохранить новую версию' : 'Создать черновик'}</button>
      ${hasMenuToReturnTo(draft, hasUnsavedChanges, nutrition) && html`<button class="secondary-action" type="button" data-nutrition-cancel-edit="${key}" ${disableWhileBusy(state.isBusy)}>Отменить правку</button>`}
    </footer>
  </form>`
}

/** Renders data attributes for those values of the draft that have no input field in the form. */
function renderDraftAttributes(draft: NutritionCoachDraft): Markup {
  // `hasVersionConflict` is written as the text "true" or "false", because `scrollToConflict`
  // selects forms by the value "true". The inherited codes are joined with commas, so two codes
  // `a` and `b` become "a,b". An empty list still writes the attribute, because an empty array is
  // truthy, while a missing list leaves the attribute out.
  return html`data-nutrition-draft-form="${draft.key}" data-nutrition-athlete-id="${draft.athleteId}"
    data-nutrition-canteen-id="${draft.canteenId}" data-nutrition-service-date="${draft.serviceDate}"
    data-nutrition-source-order-id="${draft.sourceOrderId}" data-nutrition-expected-version="${getShownVersion(draft)}"
    data-nutrition-conflict-server-version="${draft.conflictServerVersion}"
    data-nutrition-pending-mutation-fingerprint="${draft.pendingMutationFingerprint}"
    data-nutrition-pending-mutation-id="${draft.pendingMutationId}"
    data-nutrition-version-conflict="${String(draft.hasVersionConflict)}"
    ${draft.inheritedRestrictionCodes && html`data-nutrition-inherited-restrictions="${draft.inheritedRestrictionCodes.join()}"`}`
}

/**
 * A draft without a source order has version 0, whatever `baseVersion` contains. With a source
 * order and a `baseVersion` of 3, the form and the conflict message both show 3.
 */
const getShownVersion = ({ baseVersion, sourceOrderId }: NutritionCoachDraft): number =>
  sourceOrderId ? baseVersion : 0

/**
 * Tells the coach what the canteen sees until the new version is accepted. Without an active version, it sees
 * no menu until the new version is sent.
 */
function renderNewVersionHint(
  { baseVersion, sourceOrderId }: NutritionCoachDraft,
  { orders = [] }: EditorDay,
): Markup {
  // If the order is not among those of the day, or the day has no orders at all, `order` is
  // undefined and the second text is chosen, the one that doesn't promise an active version.
  const order = orders.find(candidate => candidate.order.id === sourceOrderId)?.order
  const meanwhile =
    order && hasActiveNutritionVersion(order)
      ? 'Действующая версия останется в работе до принятия новой.'
      : 'После сохранения столовая не увидит рацион, пока вы его не отправите.'
  // The number is a forecast from the version that the draft is based on: a draft of version 3
  // announces version 4.
  return html`<p class="muted is-last">Будет создан черновик версии ${baseVersion + 1}. ${meanwhile}</p>`
}

/**
 * Renders the list of canteens. If the current canteen is not in the list, it stays selected. Otherwise the
 * browser would select the first one unnoticed.
 */
function renderCanteenChoice(
  { canteenId }: NutritionCoachDraft,
  { facilities }: EditorDay,
  lock: Markup,
): Markup {
  // With an empty list of canteens this is false as well, so the select then has a single option.
  // Its value is still the current `canteenId`, so reading the form gives back the same canteen.
  const isKnown = facilities.some(({ id }) => id === canteenId)
  return html`<label>Столовая<select data-nutrition-canteen-select ${lock}>
    ${!isKnown && html`<option value="${canteenId}" selected>Столовая сейчас недоступна</option>`}
    ${facilities.map(({ id, name }) => html`<option value="${id}" ${id === canteenId && 'selected'}>${name}</option>`)}
  </select></label>`
}

/** Renders the message of a locked draft, with the buttons that resolve the conflict. */
function renderConflict(draft: NutritionCoachDraft, { orders = [] }: EditorDay, isBusy: boolean): Markup {
  const { baseVersion, conflictServerVersion, key, sourceOrderId } = draft
  // An order that is not in the list counts as version 0, so it can't prevent the confirmation
  // below. Example: with a base of 3 and a server version of 5, the conflict is confirmed while
  // the order on the screen is at version 5, but not once it is at 6. A base of 5 and a server
  // version of 5 is not confirmed either, because the server version must be newer.
  const currentVersion = orders.find(({ order }) => order.id === sourceOrderId)?.order.currentVersion ?? 0
  // True if the latest version is on the screen. Only then can the coach decide which version to keep.
  const isConfirmed =
    sourceOrderId &&
    conflictServerVersion &&
    conflictServerVersion > baseVersion &&
    conflictServerVersion >= currentVersion
  // The two buttons that decide the conflict carry the order id, which exists here because
  // `isConfirmed` requires it. The button that loads again carries the draft key instead, because
  // a draft of a new menu has no order id.
  return html`<div class="note is-warning" role="alert">
    <strong>Обнаружена новая версия рациона</strong>
    <p>Ваши изменения основаны на версии ${getShownVersion(draft)} и сохранены отдельно. ${
      isConfirmed
        ? `Свежая версия ${conflictServerVersion} показана выше. Сравните данные перед продолжением.`
        : 'Свежая версия ещё не подтверждена сервером. Удаление черновика заблокировано.'
    }</p>
    ${
      isConfirmed
        ? html`<div class="actions">
            <button class="secondary-action" type="button" data-nutrition-continue-edit="${sourceOrderId}" ${disableWhileBusy(isBusy)}>Сохранить мои правки поверх версии ${conflictServerVersion}</button>
            <button class="secondary-action" type="button" data-nutrition-reload-edit="${sourceOrderId}" ${disableWhileBusy(isBusy)}>Отбросить мои изменения и начать со свежей версии</button>
          </div>`
        : html`<button class="secondary-action" type="button" data-nutrition-refresh-conflict="${key}" ${disableWhileBusy(isBusy)}>Повторить загрузку свежей версии</button>`
    }
  </div>`
}

/**
 * Renders a hint if the restrictions of the athlete's other menus are not loaded, or if there are no other
 * menus.
 */
function renderRestrictionsHint(
  knownRestrictions: KnownRestrictions | null,
  isOnline: boolean,
): Markup | null {
  // A known state wins over the connection, so restrictions that were already read stay valid
  // offline. Without a known state, being online means that reading is still going on, and being
  // offline means that they are unread.
  const state = knownRestrictions?.state ?? (isOnline ? 'reading' : 'unread')
  if (state === 'reading') return html`<p class="muted">Читаю ограничения из других меню спортсмена…</p>`
  // Restrictions that were read need no hint. Any state left after this line gets a warning.
  if (state === 'read') return null
  const text =
    state === 'unread'
      ? NUTRITION_RESTRICTIONS_UNREAD
      : 'Прежних меню спортсмена не найдено. Отметьте его ограничения сами.'
  return html`<p class="note is-warning" role="status" data-nutrition-restrictions-hint>${text}</p>`
}

/** Names the checked restrictions, which stay visible while their checkboxes are collapsed. */
export function describeNutritionRestrictions(codes: readonly string[]): string {
  // Takes plain strings, because a draft can contain codes that this app doesn't know. The first
  // render and `updateDraftForm` both use this function, so the summary reads the same before and
  // after a change. An empty list gives an empty text.
  return codes.map(getNutritionKitchenRestrictionLabel).join('; ')
}

/**
 * Renders the restrictions. Unknown codes of a newer app version are hidden checkboxes, so that they are not
 * lost when the draft is created from the form.
 */
function renderRestrictions(
  { key, kitchenRestrictionCodes: codes, sourceOrderId }: NutritionCoachDraft,
  unsupported: readonly string[],
  hint: Markup | null | undefined,
): Markup {
  const label = 'Ограничения для кухни'
  // The list starts collapsed only for an existing order with at least one code. A new menu, or an
  // order without restrictions, starts open, so that the coach sees that nothing is checked.
  const isReviewed = sourceOrderId && codes.length > 0
  return html`<fieldset class="stack" aria-label="${label}">
    ${hint}
    <details data-keep="restrictions of ${key}" ${!isReviewed && 'open'}>
      <summary><span>${label} <small data-nutrition-chosen-restrictions>${describeNutritionRestrictions(codes)}</small></span></summary>
      <div class="stack">
        <p class="muted">Столовая увидит только выбранные безопасные категории, без личных данных спортсмена.</p>
        <div class="checks">${NUTRITION_KITCHEN_RESTRICTION_CODES.map(
          code =>
            html`<label class="check"><input type="checkbox" data-nutrition-kitchen-restriction="${code}" ${codes.includes(code) && 'checked'}> ${NUTRITION_KITCHEN_RESTRICTION_LABELS[code]}</label>`,
        )}</div>
      </div>
    </details>
    ${unsupported.length > 0 && html`<p class="note is-error" role="alert">Сервер вернул неподдерживаемое ограничение. Сохранение заблокировано: обновите приложение или обратитесь к администратору.</p>`}
    ${unsupported.map(code => html`<input type="checkbox" data-nutrition-kitchen-restriction="${code}" checked hidden>`)}
  </fieldset>`
}

/**
 * A note with text opens the section, and an empty one leaves it collapsed. The draft key is part
 * of `data-keep`, because several forms can be on the screen and must not share their state.
 */
function renderPrivateNotes({ key, restrictionNotes }: NutritionCoachDraft): Markup {
  const label = 'Личная заметка тренера (столовая не видит)'
  return html`<details data-keep="notes of ${key}" ${restrictionNotes && 'open'}>
    <summary>${label}</summary>
    <textarea aria-label="${label}" data-nutrition-restrictions rows="3" maxlength="${MOBILE_NUTRITION_MAX_RESTRICTION_NOTES_INPUT_LENGTH}" placeholder="Контекст только для тренера">${restrictionNotes}</textarea>
  </details>`
}

/**
 * Must be one of the keys of `NUTRITION_MEAL_KIND_LABELS`. Otherwise no option would be marked as
 * selected, and the browser would show the first one. It also fits the default name and time of
 * the new meal below.
 */
const NEW_MEAL_KIND = 'afternoon_snack'

/**
 * Renders the fields for a new meal. They belong to the draft only after the button was pressed, so they keep
 * their input through `data-keep`.
 */
function renderNewMeal(key: string): Markup {
  // The add button has the type `button`, so pressing it doesn't submit the form and save the
  // menu. The limit of 12 is plain text here and doesn't come from a constant.
  return html`<details class="meal" data-keep="new meal of ${key}">
    <summary>Новый приём пищи</summary>
    <div class="stack">
      <p class="muted">Можно добавить перекус или дополнительную выдачу, максимум 12 за день.</p>
      <label>Тип<select data-nutrition-new-meal-kind data-keep="kind of a new meal of ${key}">${Object.entries(
        NUTRITION_MEAL_KIND_LABELS,
      ).map(
        ([kind, label]) =>
          html`<option value="${kind}" ${kind === NEW_MEAL_KIND && 'selected'}>${label}</option>`,
      )}</select></label>
      <div class="fields has-figure">
        <label>Название<input data-nutrition-new-meal-label data-keep="name of a new meal of ${key}" value="Перекус" maxlength="${MOBILE_NUTRITION_MAX_MEAL_LABEL_LENGTH}"></label>
        <label>Время<input type="time" data-nutrition-new-meal-time data-keep="hour of a new meal of ${key}" value="16:00"></label>
      </div>
      <button class="secondary-action" type="button" data-nutrition-add-meal>Добавить приём пищи</button>
    </div>
  </details>`
}

/**
 * These checkboxes are outside the meals, so rendering a single meal doesn't touch them.
 * `renderMealInPlace` therefore updates them in a separate step.
 */
function renderConfirmations(draft: NutritionCoachDraft): Markup {
  const { allergensConfirmed, recipesConfirmed, restrictionsConfirmed } = draft
  return html`<fieldset>
    <legend>Проверка тренера перед отправкой</legend>
    ${renderNutritionDraftCheckbox('restrictions', 'Ограничения спортсмена сверены', restrictionsConfirmed)}
    ${renderNutritionDraftCheckbox('recipes', 'Рецептуры и их версии сверены', recipesConfirmed)}
    ${renderNutritionDraftCheckbox('allergens', 'Аллергены по всем блюдам сверены', allergensConfirmed)}
  </fieldset>`
}

/**
 * The union type restricts the attribute to three values, so a misspelled field fails to compile.
 */
function renderNutritionDraftCheckbox(
  field: 'allergens' | 'recipes' | 'restrictions',
  label: string,
  isConfirmed: boolean,
): Markup {
  return html`<label class="check"><input type="checkbox" data-nutrition-confirmation="${field}" ${isConfirmed && 'checked'}> ${label}</label>`
}

/**
 * True if the screen has another menu to show after this draft is discarded: the saved version, or another
 * order of the athlete.
 */
function hasMenuToReturnTo(
  draft: NutritionCoachDraft,
  hasUnsavedChanges: boolean,
  { orders = [] }: EditorDay,
): boolean {
  // During a conflict there is no cancel button, because the conflict message has its own button
  // for discarding the changes, and shows it only after the newer version is confirmed.
  if (draft.hasVersionConflict) return false
  if (draft.sourceOrderId) return draft.baseVersion > 0
  // A new menu can be cancelled only if it is stored as a draft and the athlete has some other
  // order that day. For the athlete's first menu of the day this is false, because nothing would
  // remain to be shown.
  return hasUnsavedChanges && orders.some(({ order }) => order.athleteId === draft.athleteId)
}
