/**
 * Reads the notes of coaches. They often contain the volume of the work, copied from a table: "5x30 / сек /
 * пульс до 180" (5×30 / seconds / heart rate up to 180).
 */

/** Matches the number of sets and the work of one set, as in "5x30" or "3 × 2,5". */
const SET_STRUCTURE = /(\d+)\s*[xх×*]\s*(\d+(?:[.,]\d+)?)/i
const VOLUME_UNIT = /сек|sec|мин|min|км|km|кг|kg|подх|повт|reps|sets|[sm](?![a-z0-9_])/i
const METRES = /м(?![\p{L}\p{N}_])/iu
const WRITTEN_DURATION_UNIT = /сек|sec|мин|min|[sm](?![a-z0-9_])/
const TIMED_IN_SECONDS = /ускор|спринт|скорост|рывок|отрез|прыж|shuttle|sprint|speed/
const TIMED_IN_MINUTES = /схват|раунд|спарр|борьб|round|sparring/
const IMPORT_REMARK = /^(?:imported from|импорт(?:ировано)?\s+(?:из|от)\s+файла)/i

export type DurationUnit = 'сек' | 'мин'

/** Splits the notes at every slash. Line breaks count as spaces. */
export function splitExerciseNoteParts(notes: string | null | undefined): string[] {
  return cleanParts((notes ?? '').split('/'))
}

/**
 * Splits the notes at line breaks and at slashes between spaces, so that "1/2" stays together. Leaves out
 * import remarks.
 */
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

/**
 * Returns the unit that is missing after a volume such as "5x30": seconds for a sprint, minutes for a bout.
 * Returns null if the volume has a unit, or if the name of the exercise doesn't show which unit is meant.
 */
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

/**
 * Returns the unit if this part of the notes is only a unit, such as "сек", otherwise null. Such parts come
 * from a table with a column for the unit.
 */
export function getExerciseStandaloneDurationUnit(value: string): DurationUnit | null {
  const text = value.trim().toLowerCase()
  if (/^(?:сек|s|sec)\.?$/.test(text)) return 'сек'
  return /^(?:мин|m|min)\.?$/.test(text) ? 'мин' : null
}

function cleanParts(parts: readonly string[]): string[] {
  return parts.map(part => part.replace(/\s+/g, ' ').trim()).filter(Boolean)
}
