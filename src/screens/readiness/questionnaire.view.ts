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

export interface ReadinessQuestionnaire {
  values: ReadinessDraft
  /** The day that the answers are about. */
  date: string
  isLocked: boolean
  locale: CopyLanguage
  /** The fields that show what the watch has measured. */
  watchFields: readonly ReadinessNumber[]
  observationContext: ReadinessObservationContext | null
}

type Choice = [value: string, label: string]

/** The controls of the morning's questions. The browser holds back a form with an open one. */
export function renderReadinessFields(form: ReadinessQuestionnaire): Markup {
  const { date, isLocked, locale, observationContext, watchFields } = form
  const copy = readinessCopy[locale]
  const { observedAt = null, trainingRelation = 'unknown' } = observationContext ?? {}
  const lock = isLocked && 'disabled'
  return html`
    <div class="fields is-figures">
      ${renderNumber(form, 'restingHr')}
      ${renderNumber(form, 'bodyWeight')}
      ${renderNumber(form, 'sleepHours')}
    </div>
    <div class="answers">
      ${renderChoice(form, 'sleepQuality', toScale(copy.quality))}
      ${renderChoice(form, 'generalFeeling', toScale(copy.feeling))}
      ${renderChoice(form, 'fatigueLevel', toScale(copy.load))}
      ${renderChoice(form, 'painLevel', listPainLevels(copy))}
      ${renderChoice(form, 'muscleSoreness', toScale(copy.load))}
      ${renderChoice(form, 'motivationLevel', toScale(copy.motivation))}
      ${renderChoice(form, 'illnessFlag', listYesAndNo(copy))}
      ${renderChoice(form, 'feverFlag', listYesAndNo(copy))}
      <input type="hidden" name="entryDate" value="${date}">
      <input type="hidden" name="originalObservedAt" value="${observedAt}">
      <label><span>${copy.observedAt}</span>
        <input type="datetime-local" name="observedAt" step="1" value="${isoToLocalDateTime(observedAt)}" ${lock}>
      </label>
      <label><span>${copy.context}</span>
        <select name="trainingRelation" ${lock}>${TRAINING_RELATIONS.map(relation =>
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
      !isLocked &&
      html`<label class="check"><input type="checkbox" name="confirmWatch" required> ${copy.confirmWatch}</label>`
    }`
}

/** Weight and sleep take any fraction: what another client has saved must stay open to a correction. */
function renderNumber(
  { isLocked, locale, values, watchFields }: ReadinessQuestionnaire,
  name: 'restingHr' | 'bodyWeight' | 'sleepHours',
): Markup {
  const copy = readinessCopy[locale]
  const { min, max, isWhole } = numericBounds[name]
  const isFromWatch = watchFields.includes(name)
  return html`<label>
    ${copy[name]} ${isFromWatch && html`<small class="for-readers" data-readiness-field-source>${copy.fromWatch}</small>`}
    <input
      name="${name}"
      value="${values[name]}"
      ${numberInput({ min, max, step: isWhole ? 1 : 'any' })}
      required
      ${isFromWatch && html`data-readiness-watch-field data-confirmed-by="confirmWatch"`}
      ${isLocked && 'disabled'}
    >
  </label>`
}

function renderChoice(
  { isLocked, locale, values }: ReadinessQuestionnaire,
  name: keyof ReadinessDraft,
  choices: readonly Choice[],
): Markup {
  const copy = readinessCopy[locale]
  const chosen = String(values[name] ?? '')
  return html`<label>
    <span>${copy[name]}</span>
    <select name="${name}" required ${isLocked && 'disabled'}>
      ${[['', copy.unknown] as Choice, ...choices].map(choice => renderOption(choice, chosen))}
    </select>
  </label>`
}

function renderOption([value, label]: Choice, chosen: string): Markup {
  return html`<option value="${value}" ${value === chosen && 'selected'}>${label}</option>`
}

function toScale(labels: readonly string[]): Choice[] {
  return labels.map((label, index) => [String(index + 1), label])
}

function listPainLevels({ painMax, painNone }: ReadinessCopy): Choice[] {
  const { max } = numericBounds.painLevel
  const between = Array.from(
    { length: max - 1 },
    (_, index): Choice => [`${index + 1}`, `${index + 1}/${max}`],
  )
  return [['0', `0 — ${painNone}`], ...between, [`${max}`, `${max} — ${painMax}`]]
}

function listYesAndNo({ no, yes }: ReadinessCopy): Choice[] {
  return [
    ['false', no],
    ['true', yes],
  ]
}
