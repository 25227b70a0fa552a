/*
 * Renders the form in which a coach enters a daily target by hand: the context of the day, one
 * number for each nutrient, an optional reference weight and a private note. The visible values
 * come from `version`, while the attributes of the form come from `target` and from the athlete
 * and day. The save action reads the target's id and expected version from these attributes:
 * without an id it creates a target, otherwise it revises the existing one. The number fields and
 * option lists share small helpers, so that limits and preselected values are handled in one
 * place.
 */
import { html, type Markup } from '../../../lib/markup'
import { numberInput } from '../../../lib/number-fields'
import { formatNutritionInputNumber } from '../../../lib/nutrition/order/order-draft'
import { getDailyTargetFormKey } from '../../../lib/nutrition/targets/daily-target-form'
import {
  MAX_PRIVATE_NOTE_LENGTH,
  MAX_REFERENCE_KG,
  MIN_REFERENCE_KG,
  NUTRITION_DAILY_TARGET_NUTRIENTS,
} from '../../../lib/nutrition/targets/daily-targets'
import {
  NUTRITION_DAILY_TARGET_CONTEXT_OPTIONS,
  NUTRITION_DAILY_TARGET_REFERENCE_SOURCE_OPTIONS,
} from '../../../lib/nutrition/vocabulary'
import type {
  NutritionDailyTargetProjection,
  NutritionDailyTargetVersion,
  NutritionNutrientKey,
  NutritionReferenceBodyMass,
} from '../../../types/nutrition'
import { disableWhileBusy } from '../../common/busy-controls'
import type { AppState } from '../../common/state'

/** Renders the form for a daily target. `version` contains the initial values. */
export function renderNutritionDailyTargetForm(
  { isBusy, isOnline, selectedDayDate }: Pick<AppState, 'isBusy' | 'isOnline' | 'selectedDayDate'>,
  { athleteId, capabilities, target }: NutritionDailyTargetProjection,
  version: NutritionDailyTargetVersion | null,
): Markup {
  // Creating the first target and revising an existing one are separate permissions. If the one
  // that applies is missing, this is passed on to `disableWhileBusy` for the whole fieldset.
  const isAllowed = target ? capabilities.canRevise : capabilities.canCreate
  // Part of the `data-keep` name of the weight section, so that the name differs between athletes
  // and between days.
  const subject = `${athleteId} ${selectedDayDate}`
  // Highlights the save button as the next step, unless a saved draft can be published. Then the publish
  // button is highlighted.
  const isNextStep = version?.status !== 'draft' || !capabilities.canPublish
  // `data-keep-version` and the expected version are rendered with the same number, or with 0 if
  // there is no target. `updateUnsavedState` in `targets.hooks.ts` compares them later: the notice
  // about a newer version appears only if the form has changes and the two numbers differ, for
  // example 2 and 3.
  return html`<form
    data-keep="${getDailyTargetFormKey(athleteId, selectedDayDate)}"
    data-keep-version="${target?.currentVersion ?? 0}"
    data-nutrition-daily-target-form
    data-nutrition-daily-target-id="${target?.id}"
    data-nutrition-daily-target-expected-version="${target?.currentVersion ?? 0}"
    data-nutrition-daily-target-athlete-id="${athleteId}"
    data-nutrition-daily-target-date="${selectedDayDate}"
  >
    <fieldset class="stack" ${disableWhileBusy(isBusy, !isAllowed, isOnline)}>
      <label>Контекст дня
        <select name="dayContext" data-nutrition-daily-target-field="dayContext" required>
          ${renderOptions(NUTRITION_DAILY_TARGET_CONTEXT_OPTIONS, version?.dayContext ?? 'single_session')}
        </select>
      </label>
      <div class="fields">${NUTRITION_DAILY_TARGET_NUTRIENTS.map(({ isRequired, key, label, max, unit }) =>
        renderNutritionDailyTargetNumberInput(
          key,
          `${label}, ${unit}${isRequired ? '' : ' · необязательно'}`,
          version?.values[key],
          max,
          isRequired,
        ),
      )}</div>
      ${renderBodyMass(version?.referenceBodyMass ?? null, selectedDayDate, subject)}
      <label>Личная заметка тренера · необязательно
        <textarea
          name="privateCoachNote"
          rows="3"
          maxlength="${MAX_PRIVATE_NOTE_LENGTH}"
          placeholder="Столовая и спортсмен эту заметку не видят"
          data-nutrition-daily-target-field="privateCoachNote"
        >${version?.privateCoachNote}</textarea>
      </label>
      <p class="muted">Это ручная рабочая цель, а не медицинское назначение и не автоматический расчёт.</p>
      <div class="note is-warning" role="alert" data-nutrition-daily-target-outdated hidden>
        <span>Пока вы заполняли форму, появилась версия ${target?.currentVersion}. Ваши значения остались, остальные взяты из неё. Проверьте все перед сохранением.</span>
        <button class="secondary-action" type="button" data-nutrition-daily-target-reset>Взять все значения версии ${target?.currentVersion}</button>
      </div>
      <button class="${isNextStep ? 'primary-action' : 'secondary-action'}">
        ${target ? 'Сохранить черновик цели' : 'Создать черновик цели'}
      </button>
    </fieldset>
  </form>`
}

/**
 * Renders the number field of one nutrient. `field` is used for the name and for the data
 * attribute, so both match the key in the version's values. `value` is undefined if there is no
 * version yet.
 */
export function renderNutritionDailyTargetNumberInput(
  field: NutritionNutrientKey,
  label: string,
  value: number | null | undefined,
  max: number,
  required: boolean,
): Markup {
  // The minimum of 0.001 excludes 0 for a required nutrient, while an optional one may be 0. Both
  // minimums are multiples of the step, so the same values with three decimals fit either range:
  // 0.125 is 0.001 plus 124 steps.
  const range = { min: required ? 0.001 : 0, max, step: 0.001 }
  return html`<label>${label}
    <input
      name="${field}"
      value="${formatNutritionInputNumber(value)}"
      ${numberInput(range)}
      ${required && html`required`}
      data-nutrition-daily-target-field="${field}"
    >
  </label>`
}

/**
 * Renders the optional weight with its date and source, and opens the section only if a weight was
 * saved. `latest` is the day of the target, so the date field doesn't accept a later measurement.
 * If `mass` is null, the source is still preselected as `coach_entered`, so a source alone doesn't
 * mean that a weight was entered.
 */
function renderBodyMass(mass: NutritionReferenceBodyMass | null, latest: string, subject: string): Markup {
  const range = { min: MIN_REFERENCE_KG, max: MAX_REFERENCE_KG, step: 0.01 }
  return html`<details data-keep="daily-target weight ${subject}" ${mass && 'open'}>
    <summary>Референсный вес · необязательно</summary>
    <div class="stack">
      <p class="muted">Вес и источник видят только тренер и администратор; столовая и спортсмен их не получают.</p>
      <div class="fields">
        <label>Вес, кг
          <input
            name="referenceBodyMass.valueKg"
            value="${formatNutritionInputNumber(mass?.valueKg)}"
            ${numberInput(range)}
            data-nutrition-daily-target-field="referenceBodyMass.valueKg"
          >
        </label>
        <label class="is-wide">Дата измерения
          <input
            type="date"
            name="referenceBodyMass.observedDate"
            value="${mass?.observedDate}"
            max="${latest}"
            data-nutrition-daily-target-field="referenceBodyMass.observedDate"
          >
        </label>
        <label class="is-wide">Источник
          <select name="referenceBodyMass.source" data-nutrition-daily-target-field="referenceBodyMass.source">
            ${renderOptions(NUTRITION_DAILY_TARGET_REFERENCE_SOURCE_OPTIONS, mass?.source ?? 'coach_entered')}
          </select>
        </label>
      </div>
    </div>
  </details>`
}

function renderOptions(
  options: readonly { value: string; label: string }[],
  selectedValue: string,
): Markup[] {
  // If no option equals `selectedValue`, none is marked, and the browser preselects the first one.
  // Saving the form would then submit that first value.
  return options.map(
    ({ label, value }) =>
      html`<option value="${value}" ${value === selectedValue && 'selected'}>${label}</option>`,
  )
}
