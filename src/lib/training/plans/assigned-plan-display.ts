import type { PrescriptionTargets } from '../../../types/training'
import { isFiniteNumber } from '../../guards'
import { isPositiveNumber } from '../../text'
import {
  getExerciseStandaloneDurationUnit,
  getExerciseWorkNotePart,
  inferExerciseWorkDisplayUnit,
  isImportRemark,
  splitExerciseNoteParts,
  splitPlanNoteLines,
} from './exercise-notes'

/** What a coach prescribes for a block or an exercise; a missing figure counts as null. */
export interface Prescription extends Partial<PrescriptionTargets> {
  notes?: string | null
}

export interface NamedPrescription extends Prescription {
  name: string
}

/** "3×10 · 60 кг · RPE 7"; empty without figures. */
export function formatAssignedPlanTargets(input: Prescription): string {
  const { targetSets: sets, targetReps: reps } = input
  const parts: string[] = []
  if (isFiniteNumber(sets) && isFiniteNumber(reps)) parts.push(`${sets}×${reps}`)
  else if (isFiniteNumber(sets)) parts.push(`${sets} подх.`)
  else if (isFiniteNumber(reps)) parts.push(`${reps} повт.`)
  if (isFiniteNumber(input.targetWeightKg)) parts.push(`${input.targetWeightKg} кг`)
  if (isFiniteNumber(input.targetDurationMinutes)) parts.push(`${input.targetDurationMinutes} мин.`)
  if (isFiniteNumber(input.targetRpe)) parts.push(`RPE ${input.targetRpe}`)
  return parts.join(' · ')
}

/**
 * The target and the notes that say something new. Only equal text is left out: a note that
 * contradicts the target has to stay in sight.
 */
export function getAssignedPlanDisplay(
  input: Prescription,
  commonNotes: readonly (string | null | undefined)[] = [],
): { target: string; notes: string[] } {
  const target = formatAssignedPlanTargets(input)
  const seen = new Set([target, ...commonNotes.flatMap(splitPlanNoteLines)])
  const notes = splitPlanNoteLines(input.notes).filter(line => {
    const isNew = !seen.has(line)
    seen.add(line)
    return isNew
  })
  return { target, notes }
}

export function formatAssignedPlanExerciseVolume(exercise: Prescription): string {
  const { target, notes } = getAssignedPlanDisplay(exercise)
  return target || notes.join(' / ') || '-'
}

export function formatAssignedPlanBlockVolume(block: Prescription): string {
  return formatAssignedPlanExerciseVolume(block)
}

export function cleanAssignedPlanNotes(notes: string | null | undefined): string {
  return getShownNoteParts(notes).join(' / ')
}

/** What the athlete has to do, from the notes when they state a volume, else from the figures. */
export function formatExerciseWorkCell(exercise: NamedPrescription): string {
  const noteParts = getShownNoteParts(exercise.notes)
  return (
    getExerciseWorkNotePart(exercise, noteParts) ??
    formatStructuredSetDurationWork(exercise) ??
    formatSetsAndReps(exercise) ??
    noteParts[0] ??
    (exercise.targetDurationMinutes == null ? '-' : `${exercise.targetDurationMinutes} мин.`)
  )
}

/** How the work is kept in check: weight, effort and the instructions that follow the volume. */
export function formatExerciseControlCell(exercise: NamedPrescription): string {
  const { targetWeightKg: weight, targetRpe: rpe, targetDurationMinutes: minutes } = exercise
  const noteParts = getShownNoteParts(exercise.notes)
  const [first = '', ...instructions] = noteParts
  const work = getExerciseWorkNotePart(exercise, noteParts)
  const addedUnit =
    work !== null && work !== first ? inferExerciseWorkDisplayUnit(exercise.name, first) : null

  const parts = instructions.filter(
    part => !addedUnit || getExerciseStandaloneDurationUnit(part) !== addedUnit,
  )
  if (weight != null) parts.unshift(`${weight} кг`)
  if (rpe != null) parts.push(`RPE ${rpe}`)
  if (parts.length === 0 && noteParts.length === 1 && minutes == null) return first
  return parts.join(' / ') || '-'
}

/** Minutes that cover several sets, given for one set: six sets in three minutes are "6×30 сек". */
export function formatStructuredSetDurationWork(exercise: NamedPrescription): string | null {
  const { targetSets: sets, targetReps: reps, targetDurationMinutes: minutes } = exercise
  if (!isPositiveNumber(sets) || reps != null || !isPositiveNumber(minutes)) return null
  const unit = inferExerciseWorkDisplayUnit(exercise.name, `${sets}×1`)
  if (!unit) return null
  const perSet = unit === 'сек' ? (minutes * 60) / sets : minutes / sets
  return `${sets}×${formatExerciseDurationValue(perSet)} ${unit}`
}

/** Halves go up as on paper: 1.45 minutes a set read "1.5", where a load of 1.45 reads "1.4". */
export function formatExerciseDurationValue(value: number): string {
  return String(Math.round(value * 10) / 10)
}

/** The coach's day record leaves zeros and the weight out. */
export function formatBlockTarget(block: Prescription): string {
  const parts: string[] = []
  if (block.targetSets) parts.push(`${block.targetSets} подх.`)
  if (block.targetReps) parts.push(`${block.targetReps} повт.`)
  if (block.targetDurationMinutes) parts.push(`${block.targetDurationMinutes} мин.`)
  if (block.targetRpe) parts.push(`RPE ${block.targetRpe}`)
  return parts.join(' · ') || 'без целевых значений'
}

function getShownNoteParts(notes: string | null | undefined): string[] {
  return splitExerciseNoteParts(notes).filter(part => !isImportRemark(part))
}

function formatSetsAndReps({ targetSets: sets, targetReps: reps }: Prescription): string | null {
  if (sets != null && reps != null) return `${sets}×${reps}`
  if (sets != null) return `${sets} подх.`
  return reps == null ? null : `${reps} повт.`
}
