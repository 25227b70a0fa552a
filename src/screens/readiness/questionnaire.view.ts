/*
 * Builds the markup of the readiness questions from a draft, a day and the context of the
 * observation. The exported function passes its one form object on to the number and select
 * renderers, which look up label and value by field name, so a name has to exist in both the copy
 * and the draft. Choices travel as pairs of value and label, and the same pairs feed a select and
 * the answer scale next to it. Nothing is kept between calls.
 */
import type { CopyLanguage } from '../../lib/copy-language'
import { html, type Markup } from '../../lib/markup'
import { numberInput } from '../../lib/number-fields'
import { type ReadinessCopy, readinessCopy } from '../../lib/readiness/readiness.copy'
import {
  numericBounds,
  type ReadinessNumber,
  TRAINING_RELATIONS,
} from '../../lib/readiness/readiness-answers'
import type { ReadinessDraft } from '../../lib/readiness/readiness-form'
import { isoToLocalDateTime } from '../../lib/reported-time'
import type { ReadinessObservationContext } from '../../types/readiness'
import { type AnswerOption, renderAnswerScale } from '../common/answer-scale'

export interface ReadinessQuestionnaire {
  values: ReadinessDraft
  /** The day to which the answers belong. */
  date: string
  /**
   * Disables the visible inputs and leaves out the answer scales and the watch confirmation. The
   * browser omits disabled inputs from the form data, but the two hidden inputs stay enabled.
   */
  isReadOnly: boolean
  locale: CopyLanguage
  /** The fields whose values come from the watch. The athlete has to confirm them. */
  watchFields: readonly ReadinessNumber[]
  observationContext: ReadinessObservationContext | null
}

/**
 * Renders the fields of the readiness form. The browser doesn't submit the form until all questions are
 * answered.
 */
export function renderReadinessFields(form: ReadinessQuestionnaire): Markup {
  const { date, isReadOnly, locale, observationContext, watchFields } = form
  const copy = readinessCopy[locale]
  // A null context falls back to `{}`, so both defaults apply. A context whose `observedAt` is
  // null keeps that null, because defaults replace only undefined.
  const { observedAt = null, trainingRelation = 'unknown' } = observationContext ?? {}
  const disabled = isReadOnly && 'disabled'
  return html`
    <div class="fields is-figures">
      ${renderNumber(form, 'restingHr')}
      ${renderNumber(form, 'bodyWeight')}
      ${renderNumber(form, 'sleepHours')}
    </div>
    <div class="answers">
      ${renderSelect(form, 'sleepQuality', toScale(copy.quality))}
      ${renderSelect(form, 'generalFeeling', toScale(copy.feeling))}
      ${renderSelect(form, 'fatigueLevel', toScale(copy.load))}
      ${renderSelect(form, 'painLevel', listPainLevels(copy))}
      ${renderSelect(form, 'muscleSoreness', toScale(copy.load))}
      ${renderSelect(form, 'motivationLevel', toScale(copy.motivation))}
      ${renderSelect(form, 'illnessFlag', listYesAndNo(copy))}
      ${renderSelect(form, 'feverFlag', listYesAndNo(copy))}
      <input type="hidden" name="entryDate" value="${date}">
      <input type="hidden" name="originalObservedAt" value="${observedAt}">
      <label><span>${copy.observedAt}</span>
        <input type="datetime-local" name="observedAt" step="1" value="${isoToLocalDateTime(observedAt)}" ${disabled}>
      </label>
      <label><span>${copy.context}</span>
        <select name="trainingRelation" ${disabled}>${TRAINING_RELATIONS.map(relation =>
          renderOption(
            [relation, relation === 'unknown' ? copy.unknownContext : copy[relation]],
            trainingRelation,
          ),
        )}</select>
      </label>
    </div>
    <p class="muted">${copy.timingHint}</p>
    ${
      watchFields.length > 0 &&
      !isReadOnly &&
      html`<label class="check"><input type="checkbox" name="confirmWatch" required> ${copy.confirmWatch}</label>`
    }`
}

/**
 * Renders a number field. Weight and sleep accept any number of decimals: otherwise a value that another
 * client has saved could make the form invalid.
 */
function renderNumber(
  { isReadOnly, locale, values, watchFields }: ReadinessQuestionnaire,
  name: 'restingHr' | 'bodyWeight' | 'sleepHours',
): Markup {
  const copy = readinessCopy[locale]
  const { min, max, isWhole } = numericBounds[name]
  // Links the input to the `confirmWatch` checkbox, which renderReadinessFields adds under the
  // same list of watch fields, but not in read-only mode.
  const isFromWatch = watchFields.includes(name)
  return html`<label>
    ${copy[name]} ${isFromWatch && html`<small class="visually-hidden" data-readiness-field-source>${copy.fromWatch}</small>`}
    <input
      name="${name}"
      value="${values[name]}"
      ${numberInput({ min, max, step: isWhole ? 1 : 'any' })}
      required
      ${isFromWatch && html`data-readiness-watch-field data-confirmed-by="confirmWatch"`}
      ${isReadOnly && 'disabled'}
    >
  </label>`
}

/**
 * Puts an empty option before the choices. As the select is required, the browser treats that
 * option as no answer.
 */
function renderSelect(
  { isReadOnly, locale, values }: ReadinessQuestionnaire,
  name: keyof ReadinessDraft,
  options: readonly AnswerOption[],
): Markup {
  const copy = readinessCopy[locale]
  // Options are compared as text, so the draft value is converted first. `??` keeps 0 and false as
  // '0' and 'false', which are real choices; only null and undefined lead to the empty option.
  const selectedValue = String(values[name] ?? '')
  return html`<label class="${!isReadOnly && 'has-scale'}">
    <span>${copy[name]}</span>
    <select name="${name}" required ${isReadOnly && 'disabled'}>
      ${[['', copy.unknown] as AnswerOption, ...options].map(option => renderOption(option, selectedValue))}
    </select>
    ${!isReadOnly && renderAnswerScale(options)}
  </label>`
}

/**
 * The comparison is strict. If no option matches, none is marked and the browser shows the first
 * one, which is the empty option in renderSelect.
 */
function renderOption([value, label]: AnswerOption, selectedValue: string): Markup {
  return html`<option value="${value}" ${value === selectedValue && 'selected'}>${label}</option>`
}

/**
 * Numbers the labels from 1, so the third label gets the value '3'. Reordering the labels in the
 * copy would change what a saved number means.
 */
function toScale(labels: readonly string[]): AnswerOption[] {
  return labels.map((label, index) => [String(index + 1), label])
}

/**
 * Lists the levels from 0 to the upper bound, with words only at both ends. If the bound were 5,
 * the middle would hold four levels, '1/5' to '4/5', and the whole list six.
 */
function listPainLevels({ painMax, painNone }: ReadinessCopy): AnswerOption[] {
  const { max } = numericBounds.painLevel
  const middleLevels = Array.from(
    { length: max - 1 },
    (_, index): AnswerOption => [`${index + 1}`, `${index + 1}/${max}`],
  )
  return [['0', `0 — ${painNone}`], ...middleLevels, [`${max}`, `${max} — ${painMax}`]]
}

/**
 * The values are the texts that `String` makes of booleans, so renderSelect can preselect a
 * boolean answer.
 */
function listYesAndNo({ no, yes }: ReadinessCopy): AnswerOption[] {
  return [
    ['false', no],
    ['true', yes],
  ]
}
