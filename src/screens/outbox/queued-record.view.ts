import { parseAthleteSessionDiary } from '../../lib/diary/athlete-session-diary'
import { getCoachDiaryDisplayText } from '../../lib/diary/coach-diary-response'
import { isRecord } from '../../lib/guards'
import { html, type Markup } from '../../lib/markup'
import type { AthleteSessionDiary, DiaryCompletion } from '../../types/diary'
import type { PendingSyncAction } from '../../types/sync'

/** What an athlete or a coach has entered, in the order in which it is shown. */
const TERMS = Object.entries({
  entryDate: 'Дата',
  trainingDate: 'Дата тренировки',
  bodyWeight: 'Вес тела, кг',
  sleepHours: 'Сон, ч',
  sleepQuality: 'Качество сна',
  restingHr: 'Пульс покоя',
  fatigueLevel: 'Усталость',
  muscleSoreness: 'Болезненность мышц',
  motivationLevel: 'Мотивация',
  painLevel: 'Боль',
  completed: 'Выполнено',
  setsCompleted: 'Подходы',
  repsCompleted: 'Повторения',
  weightKg: 'Вес, кг',
  durationMinutes: 'Время, мин',
  rpe: 'Усилие RPE',
})

const COMPLETIONS: Record<DiaryCompletion, string> = {
  completed: 'По плану',
  modified: 'С изменениями',
  partial: 'Частично',
  missed: 'Не выполнено',
}

/** What the write says; null for one that holds nothing to read, such as an acknowledgement. */
export function renderQueuedRecordData({ body, id }: PendingSyncAction): Markup | null {
  const { notes, exercises, exerciseResults } = body
  const rows = Array.isArray(exercises) ? exercises : exerciseResults
  const parts = [
    renderValues(body),
    ...(typeof notes === 'string' ? renderNotes(notes) : []),
    ...(Array.isArray(rows) ? rows.map(renderExercise) : []),
  ].filter(part => part !== null)
  if (parts.length === 0) return null
  return html`<details class="queued-record-data" data-keep="queued ${id}">
    <summary>Данные неотправленной записи</summary>
    <div class="stack">${parts}</div>
  </details>`
}

function renderValues(record: Record<string, unknown>): Markup | null {
  const known = TERMS.filter(([field]) => record[field] !== null && record[field] !== undefined)
  if (known.length === 0) return null
  return html`<dl class="rows">
    ${known.map(([field, term]) => html`<div class="row"><dt>${term}</dt> <dd>${formatValue(record[field])}</dd></div>`)}
  </dl>`
}

function renderNotes(notes: string): (Markup | null)[] {
  const diary = parseAthleteSessionDiary(notes)
  const comment = diary ? diary.comment : getCoachDiaryDisplayText(notes)
  return [diary && html`<p>${describeDiary(diary)}</p>`, renderComment(comment)]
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

function formatValue(value: unknown): string {
  if (typeof value === 'boolean') return value ? 'Да' : 'Нет'
  return String(value)
}
