/*
 * Turns a correction of a report into one line of Russian text for display. Each changed field is
 * labelled, and its old and new values are formatted by the same rules, so the two sides can be
 * compared directly.
 */
import type { ExecutionCorrection } from '../../../types/training'
import { formatAthleteSessionDiaryForCoach } from '../../diary/diary-texts'
import { formatInputValue } from '../day/execution-texts'

/** Fields that are not listed here are shown by their name. */
const FIELD_LABELS = new Map([
  ['completed', 'статус'],
  ['durationMinutes', 'минуты'],
  ['notes', 'комментарий'],
  ['repsCompleted', 'повторы'],
  ['rpe', 'RPE'],
  ['setsCompleted', 'подходы'],
  ['weightKg', 'вес'],
])

/**
 * Returns for example "статус: не выполнено → выполнено · вес: не указано → 60 кг". Any part of a damaged
 * record may be missing.
 */
export function formatExecutionCorrectionChanges(entry: Partial<ExecutionCorrection>): string {
  const changes = (entry.changedFields ?? []).map(field => {
    // A damaged record may lack either side, and the value is then formatted as undefined.
    const before = formatExecutionCorrectionValue(field, entry.before?.[field])
    const after = formatExecutionCorrectionValue(field, entry.after?.[field])
    return `${formatExecutionCorrectionFields([field])}: ${before} → ${after}`
  })
  // An empty list of changes joins to empty text, so the fallback says that the values were
  // confirmed unchanged.
  return changes.join(' · ') || 'Значения подтверждены без изменения'
}

export function formatExecutionCorrectionFields(fields: readonly string[]): string {
  return fields.map(field => FIELD_LABELS.get(field) ?? field).join(', ') || 'без изменения значений'
}

export function formatExecutionCorrectionValue(field: string, value: unknown): string {
  // Anything but true counts as not done, including a missing value.
  if (field === 'completed') return value === true ? 'выполнено' : 'не выполнено'
  const text =
    field === 'notes' && typeof value === 'string'
      ? formatAthleteSessionDiaryForCoach(value)
      : formatInputValue(value)
  // Must come before the units, otherwise a missing weight would read as a bare "кг".
  if (text === '') return 'не указано'
  if (field === 'durationMinutes') return `${text} мин`
  return field === 'weightKg' ? `${text} кг` : text
}
