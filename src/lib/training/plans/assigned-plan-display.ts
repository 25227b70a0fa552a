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

/** The work that a coach prescribes in a block or an exercise. A missing value counts as null. */
export interface Prescription extends Partial<PrescriptionTargets> {
  notes?: string | null
}

export interface NamedPrescription extends Prescription {
  name: string
}

/** Returns for example "3×10 · 60 кг · RPE 7", or "" if the plan contains no values. */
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
 * Returns the target and the notes. Leaves out notes that only repeat the target, another note or
 * `commonNotes` word for word. A note that contradicts the target stays visible.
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

/**
 * Describes the work of an exercise for a table cell, for example "3×10". Uses the first note if it contains
 * a volume, otherwise the target values.
 */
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

/** Describes how to do the exercise, for the cell next to the work: weight, RPE and the other notes. */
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

/**
 * Divides the total duration by the sets: six sets in three minutes become "6×30 сек". Returns null without
 * sets or a duration, or if the name of the exercise doesn't tell whether to show seconds or minutes.
 */
export function formatStructuredSetDurationWork(exercise: NamedPrescription): string | null {
  const { targetSets: sets, targetReps: reps, targetDurationMinutes: minutes } = exercise
  if (!isPositiveNumber(sets) || reps != null || !isPositiveNumber(minutes)) return null
  const unit = inferExerciseWorkDisplayUnit(exercise.name, `${sets}×1`)
  if (!unit) return null
  const perSet = unit === 'сек' ? (minutes * 60) / sets : minutes / sets
  return `${sets}×${formatExerciseDurationValue(perSet)} ${unit}`
}

/** Rounds to one decimal. Unlike `roundLoad`, rounds halves up: 1.45 becomes "1.5", not "1.4". */
export function formatExerciseDurationValue(value: number): string {
  return String(Math.round(value * 10) / 10)
}

/** Describes the target in the coach's day record, without the weight and without values of 0. */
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
