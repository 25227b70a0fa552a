/*
 * Turns queued writes and server records into a collapsible block in which two versions can be
 * compared. `renderRecords` renders the fields and exercises of each record first and adds the
 * notes after all records. Helpers return null where they have nothing to show, and their callers
 * filter this out, so that a record without visible content leaves no empty element. Notes are
 * parsed as an athlete's diary and as a coach's response, with display text as the fallback for
 * the comment.
 */
import { formatDateTime } from '../../lib/dates'
import { parseAthleteSessionDiary } from '../../lib/diary/athlete-session-diary'
import { getCoachDiaryDisplayText, parseCoachDiaryResponse } from '../../lib/diary/coach-diary-response'
import { COACH_DIARY_RESPONSE_DECISION_LABELS } from '../../lib/diary/diary-labels'
import {
  formatAthleteDiaryBlockers,
  formatAthleteDiaryRestriction,
  formatAthleteDiarySuccesses,
} from '../../lib/diary/diary-texts'
import { isDefined, isOneOf, isRecord } from '../../lib/guards'
import { html, type Markup } from '../../lib/markup'
import { readinessCopy } from '../../lib/readiness/readiness.copy'
import { isReportedIsoTimestamp } from '../../lib/reported-time'
import type { AthleteSessionDiary, DiaryCompletion } from '../../types/diary'

/** The labels of the fields that an athlete or a coach can enter, in the order in which they are shown. */
const FIELD_LABELS = Object.entries({
  entryDate: 'Дата',
  trainingDate: 'Дата тренировки',
  bodyWeight: 'Вес тела, кг',
  sleepHours: 'Сон, ч',
  sleepQuality: 'Качество сна',
  generalFeeling: 'Самочувствие',
  restingHr: 'Пульс покоя',
  fatigueLevel: 'Усталость',
  muscleSoreness: 'Болезненность мышц',
  motivationLevel: 'Мотивация',
  painLevel: 'Боль',
  illnessFlag: 'Есть симптомы болезни',
  feverFlag: 'Есть температура',
  completed: 'Выполнено',
  setsCompleted: 'Подходы',
  repsCompleted: 'Повторения',
  weightKg: 'Вес, кг',
  durationMinutes: 'Время, мин',
  rpe: 'Усилие RPE',
  finalPlace: 'Место',
  matchesCount: 'Схваток',
  weightAtWeighIn: 'Вес на взвешивании, кг',
  weightAfter: 'Вес после, кг',
  performanceNotes: 'Выступление',
  coachNotes: 'Заметки тренера',
})

/**
 * The `Record` type makes a missing label a type error when `DiaryCompletion` gets a new value.
 */
const COMPLETION_LABELS: Record<DiaryCompletion, string> = {
  completed: 'По плану',
  modified: 'С изменениями',
  partial: 'Частично',
  missed: 'Не выполнено',
}

/**
 * The content of a queued write or of a record of the server. `name` is the name of the block to which it
 * belongs.
 */
export interface ShownRecord {
  /**
   * With null, the content is rendered without a heading and without a section around it.
   */
  name: string | null
  /**
   * The values are untyped, so each renderer checks the shape of what it reads. A labelled field
   * is shown here only if `FIELD_LABELS` lists it.
   */
  values: Record<string, unknown>
}

/**
 * Renders the content of the records, or returns null if there is none. Shows every field in which two
 * versions can differ, because the user may have to choose between them.
 */
export function renderRecords(
  title: string,
  records: readonly ShownRecord[],
  { key, isOpen }: { key: string; isOpen: boolean },
): Markup | null {
  // Shows the diary only one time, because all blocks of a report contain the same one.
  const notes = new Set(records.map(({ values }) => values['notes']))
  // The set keeps the order of first appearance. Three blocks with the same diary give one diary,
  // and two different texts give two. Notes that are not text are skipped.
  const parts = [
    ...records.map(renderRecord),
    ...[...notes].flatMap(text => (typeof text === 'string' ? renderNotes(text) : [])),
  ].filter(isDefined)
  // Checked after filtering, so that records without visible content don't produce a block with
  // only a title.
  if (parts.length === 0) return null
  return html`<details class="queued-record-data" data-keep="${key}" ${isOpen && 'open'}>
    <summary>${title}</summary>
    <div class="stack">${parts}</div>
  </details>`
}

function renderRecord({ name, values }: ShownRecord): Markup | null {
  const { exercises, exerciseResults, latestCorrection } = values
  // `exercises` wins if it is an array. Otherwise `exerciseResults` is used, which is checked
  // again before it is mapped because it can be missing.
  const rows = Array.isArray(exercises) ? exercises : exerciseResults
  const corrector = isRecord(latestCorrection) ? String(latestCorrection['actorName']) : null
  const parts = [
    renderValues(values),
    renderObservation(values),
    corrector && html`<p>Исправил тренер: ${corrector}</p>`,
    ...(Array.isArray(rows) ? rows.map(renderExercise) : []),
  ].filter(isDefined)
  if (parts.length === 0) return null
  return name ? html`<section><strong>${name}</strong>${parts}</section>` : html`${parts}`
}

function renderValues(record: Record<string, unknown>): Markup | null {
  // Compares with the empty string instead of testing for truth, because 0 and `false` are real
  // answers: no pain is `painLevel: 0`, and no fever is `feverFlag: false`.
  const filledFields = FIELD_LABELS.filter(([field]) => isDefined(record[field]) && record[field] !== '')
  if (filledFields.length === 0) return null
  return html`<dl class="rows">
    ${filledFields.map(([field, term]) => html`<div class="row"><dt>${term}</dt> <dd>${formatValue(record[field])}</dd></div>`)}
  </dl>`
}

/**
 * Renders the time and the context of the athlete's answers. A queued readiness entry contains them itself, a
 * record of the server contains them in its assessment.
 */
function renderObservation({ assessment, observationContext }: Record<string, unknown>): Markup | null {
  // As soon as `assessment` is a record, a context at the top level is ignored, even if the
  // assessment has none.
  const context = isRecord(assessment) ? assessment['observationContext'] : observationContext
  // The empty object leaves both values undefined, so a missing context fails the checks below
  // instead of throwing.
  const { observedAt, trainingRelation } = isRecord(context) ? context : {}
  const { context: relation, observedAt: time, ...copy } = readinessCopy.ru
  const parts = [
    isReportedIsoTimestamp(observedAt) && `${time} ${formatDateTime(observedAt)}`,
    isOneOf(LABELED_RELATIONS, trainingRelation) && `${relation}: ${copy[trainingRelation]}`,
  ].filter(Boolean)
  // A relation such as `unknown` has no entry in `LABELED_RELATIONS` and adds no text. If there is
  // no valid time either, the whole paragraph is left out.
  return parts.length > 0 ? html`<p>${parts.join(' · ')}</p>` : null
}

/**
 * `as const` keeps the literal names, with which `copy` is indexed above. The functions read this
 * constant only when called, after the module has been loaded.
 */
const LABELED_RELATIONS = ['before_training', 'after_training', 'rest_day'] as const

function renderNotes(notes: string): (Markup | null)[] {
  const diary = parseAthleteSessionDiary(notes)
  const coachResponse = parseCoachDiaryResponse(notes)
  // Uses the comment of a parsed diary, because the raw notes are its serialized form. Other
  // notes, with or without a coach's decision, go through `getCoachDiaryDisplayText`.
  const comment = diary ? diary.comment : getCoachDiaryDisplayText(notes)
  return [
    diary && html`<p>${describeDiary(diary)}</p>`,
    diary && renderDiaryDetails(diary),
    coachResponse && html`<p>Решение: ${COACH_DIARY_RESPONSE_DECISION_LABELS[coachResponse.decision]}</p>`,
    renderComment(comment),
  ]
}

/**
 * Numbers an exercise by its position in the array. An entry that is not a record renders nothing
 * but still uses up its number: if the second of three is invalid, the headings are 1 and 3.
 */
function renderExercise(exercise: unknown, index: number): Markup | null {
  if (!isRecord(exercise)) return null
  const { notes } = exercise
  return html`<section>
    <strong>Упражнение ${index + 1}</strong>
    ${renderValues(exercise)}
    ${typeof notes === 'string' && renderComment(notes)}
  </section>`
}

/**
 * Empty text gives null, so that no empty quote appears.
 */
function renderComment(text: string): Markup | null {
  return text ? html`<p class="quote">${text}</p>` : null
}

function describeDiary({ completion, actualDurationMinutes, actualRpe }: AthleteSessionDiary): string {
  // `??` replaces only a missing value, so a duration of 0 would still be shown as 0. With 50
  // minutes, RPE 8 and `partial`, the result is "Дневник: Частично; время: 50 мин; RPE: 8".
  const minutes = actualDurationMinutes ?? 'не указано'
  return `Дневник: ${COMPLETION_LABELS[completion]}; время: ${minutes} мин; RPE: ${actualRpe ?? 'не указан'}`
}

function renderDiaryDetails(diary: AthleteSessionDiary): Markup {
  const { actualStart, no, scheduleChanged, yes } = readinessCopy.ru
  const { actualStartedAt, restriction, scheduleChanged: isMoved } = diary
  // `isMoved` has three states: null means no answer and adds nothing, while `false` is shown as
  // an explicit no. This is why it is compared with null.
  const parts = [
    `Получилось: ${formatAthleteDiarySuccesses(diary)}`,
    `Помешало: ${formatAthleteDiaryBlockers(diary)}`,
    actualStartedAt && `${actualStart} ${formatDateTime(actualStartedAt)}`,
    isMoved !== null && `${scheduleChanged} ${isMoved ? yes : no}`,
  ]
  return html`${restriction && html`<p><strong>Ограничение: ${formatAthleteDiaryRestriction(restriction)}</strong></p>`}
    <p>${parts.filter(Boolean).join(' · ')}</p>`
}

/**
 * Everything except a boolean is converted with `String`, so the number 7 and the text "7" look
 * the same.
 */
function formatValue(value: unknown): string {
  if (typeof value === 'boolean') return value ? 'Да' : 'Нет'
  return String(value)
}
