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

/** What an athlete or a coach has entered, in the order in which it is shown. */
const TERMS = Object.entries({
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

const COMPLETIONS: Record<DiaryCompletion, string> = {
  completed: 'По плану',
  modified: 'С изменениями',
  partial: 'Частично',
  missed: 'Не выполнено',
}

/** A write or a record of the server; one of several bears the name of what it is about. */
export interface ShownRecord {
  name: string | null
  values: Record<string, unknown>
}

/**
 * What they say; null when there is nothing to read, as in an acknowledgement. Somebody may have to choose between two
 * of them, so whatever makes two versions differ is shown.
 */
export function renderRecords(
  title: string,
  records: readonly ShownRecord[],
  { key, isOpen }: { key: string; isOpen: boolean },
): Markup | null {
  // The blocks of one report carry the same diary.
  const notes = new Set(records.map(({ values }) => values['notes']))
  const parts = [
    ...records.map(renderRecord),
    ...[...notes].flatMap(text => (typeof text === 'string' ? renderNotes(text) : [])),
  ].filter(isDefined)
  if (parts.length === 0) return null
  return html`<details class="queued-record-data" data-keep="${key}" ${isOpen && 'open'}>
    <summary>${title}</summary>
    <div class="stack">${parts}</div>
  </details>`
}

function renderRecord({ name, values }: ShownRecord): Markup | null {
  const { exercises, exerciseResults, latestCorrection } = values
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
  const known = TERMS.filter(([field]) => isDefined(record[field]) && record[field] !== '')
  if (known.length === 0) return null
  return html`<dl class="rows">
    ${known.map(([field, term]) => html`<div class="row"><dt>${term}</dt> <dd>${formatValue(record[field])}</dd></div>`)}
  </dl>`
}

/** A check-in that waits holds it itself, one of the server in its assessment. */
function renderObservation({ assessment, observationContext }: Record<string, unknown>): Markup | null {
  const context = isRecord(assessment) ? assessment['observationContext'] : observationContext
  const { observedAt, trainingRelation } = isRecord(context) ? context : {}
  const { context: relation, observedAt: time, ...copy } = readinessCopy.ru
  const parts = [
    isReportedIsoTimestamp(observedAt) && `${time} ${formatDateTime(observedAt)}`,
    isOneOf(NAMED_RELATIONS, trainingRelation) && `${relation}: ${copy[trainingRelation]}`,
  ].filter(Boolean)
  return parts.length > 0 ? html`<p>${parts.join(' · ')}</p>` : null
}

const NAMED_RELATIONS = ['before_training', 'after_training', 'rest_day'] as const

function renderNotes(notes: string): (Markup | null)[] {
  const diary = parseAthleteSessionDiary(notes)
  const answer = parseCoachDiaryResponse(notes)
  const comment = diary ? diary.comment : getCoachDiaryDisplayText(notes)
  return [
    diary && html`<p>${describeDiary(diary)}</p>`,
    diary && renderCourse(diary),
    answer && html`<p>Решение: ${COACH_DIARY_RESPONSE_DECISION_LABELS[answer.decision]}</p>`,
    renderComment(comment),
  ]
}

function renderExercise(exercise: unknown, index: number): Markup | null {
  if (!isRecord(exercise)) return null
  const { notes } = exercise
  return html`<section>
    <strong>Упражнение ${index + 1}</strong>
    ${renderValues(exercise)}
    ${typeof notes === 'string' && renderComment(notes)}
  </section>`
}

function renderComment(text: string): Markup | null {
  return text ? html`<p class="quote">${text}</p>` : null
}

function describeDiary({ completion, actualDurationMinutes, actualRpe }: AthleteSessionDiary): string {
  const minutes = actualDurationMinutes ?? 'не указано'
  return `Дневник: ${COMPLETIONS[completion]}; время: ${minutes} мин; RPE: ${actualRpe ?? 'не указан'}`
}

function renderCourse(diary: AthleteSessionDiary): Markup {
  const { actualStart, no, scheduleChanged, yes } = readinessCopy.ru
  const { actualStartedAt, restriction, scheduleChanged: isMoved } = diary
  const parts = [
    `Получилось: ${formatAthleteDiarySuccesses(diary)}`,
    `Помешало: ${formatAthleteDiaryBlockers(diary)}`,
    actualStartedAt && `${actualStart} ${formatDateTime(actualStartedAt)}`,
    isMoved !== null && `${scheduleChanged} ${isMoved ? yes : no}`,
  ]
  return html`${restriction && html`<p><strong>Ограничение: ${formatAthleteDiaryRestriction(restriction)}</strong></p>`}
    <p>${parts.filter(Boolean).join(' · ')}</p>`
}

function formatValue(value: unknown): string {
  if (typeof value === 'boolean') return value ? 'Да' : 'Нет'
  return String(value)
}
