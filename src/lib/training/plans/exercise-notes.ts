/**
 * Coaches write work volumes into free notes, often copied from a table: "5x30 / сек / пульс до 180".
 * These functions read such notes.
 */

/** A number of sets, a multiplication sign in any spelling, and the work of one set. */
const SET_STRUCTURE = /(\d+)\s*[xх×*]\s*(\d+(?:[.,]\d+)?)/i
const VOLUME_UNIT = /сек|sec|мин|min|км|km|кг|kg|подх|повт|reps|sets|[sm](?![a-z0-9_])/i
const METRES = /м(?![\p{L}\p{N}_])/iu
const WRITTEN_DURATION_UNIT = /сек|sec|мин|min|[sm](?![a-z0-9_])/
const TIMED_IN_SECONDS = /ускор|спринт|скорост|рывок|отрез|прыж|shuttle|sprint|speed/
const TIMED_IN_MINUTES = /схват|раунд|спарр|борьб|round|sparring/
const IMPORT_REMARK = /^(?:imported from|импорт(?:ировано)?\s+(?:из|от)\s+файла)/i

export type DurationUnit = 'сек' | 'мин'

/** Splits at every slash; line breaks are ordinary white space here. */
export function splitExerciseNoteParts(notes: string | null | undefined): string[] {
  return cleanParts((notes ?? '').split('/'))
}

/** Splits at line breaks and at slashes that stand free, so that "1/2" stays whole. */
export function splitPlanNoteLines(notes: string | null | undefined): string[] {
  return cleanParts((notes ?? '').split(/\s\/(?=\s)|[\r\n]/)).filter(line => !isImportRemark(line))
}

export function isImportRemark(notePart: string): boolean {
  return IMPORT_REMARK.test(notePart)
}

export function isExerciseVolumeNote(value: string): boolean {
  if (!/\d/.test(value)) return false
  return SET_STRUCTURE.test(value) || VOLUME_UNIT.test(value) || METRES.test(value)
}

/** The unit that "5x30" leaves out, told by what the exercise is; null when none is missing. */
export function inferExerciseWorkDisplayUnit(name: string, value: string): DurationUnit | null {
  const text = `${name} ${value}`.toLowerCase()
  if (!SET_STRUCTURE.test(text) || WRITTEN_DURATION_UNIT.test(text)) return null
  if (TIMED_IN_SECONDS.test(text)) return 'сек'
  return TIMED_IN_MINUTES.test(text) ? 'мин' : null
}

export function normalizeExerciseWorkDisplay(name: string, value: string): string {
  const unit = inferExerciseWorkDisplayUnit(name, value)
  return unit ? value.replace(SET_STRUCTURE, `$1×$2 ${unit}`) : value
}

export function getExerciseWorkNotePart(
  exercise: { name: string },
  noteParts: readonly string[],
): string | null {
  const first = noteParts[0]
  if (first === undefined || !isExerciseVolumeNote(first)) return null
  return normalizeExerciseWorkDisplay(exercise.name, first)
}

/** A note part that is nothing but a unit, left over from a table's own column. */
export function getExerciseStandaloneDurationUnit(value: string): DurationUnit | null {
  const text = value.trim().toLowerCase()
  if (/^(?:сек|s|sec)\.?$/.test(text)) return 'сек'
  return /^(?:мин|m|min)\.?$/.test(text) ? 'мин' : null
}

function cleanParts(parts: readonly string[]): string[] {
  return parts.map(part => part.replace(/\s+/g, ' ').trim()).filter(Boolean)
}
