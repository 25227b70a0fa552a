import type { FormDraftFields } from '../../../types/form-draft'
import type { ExecutionExercisePayload } from '../../../types/training'
import { isSameSessionNote, parseAthleteSessionDiary } from '../../diary/athlete-session-diary'
import { parseNumber } from '../../forms'
import { isRecord } from '../../guards'

/** The body of a queued report, as the phone has stored it. */
type SentReport = Readonly<Record<string, unknown>>

/** The controls of an exercise are named by the figure and the exercise's id: `exerciseReps:squat`. */
const EXERCISE_CONTROLS = new Map<string, keyof ExecutionExercisePayload>([
  ['exerciseCompleted', 'completed'],
  ['exerciseDuration', 'durationMinutes'],
  ['exerciseNotes', 'notes'],
  ['exerciseReps', 'repsCompleted'],
  ['exerciseRpe', 'rpe'],
  ['exerciseSets', 'setsCompleted'],
  ['exerciseWeight', 'weightKg'],
])

/** Those of a block without exercises bear the names of the same figures. */
const BLOCK_CONTROLS: ReadonlySet<string> = new Set(EXERCISE_CONTROLS.values())

/** Whether every control of a block form still says what was sent. */
export function holdsSentReport(draft: FormDraftFields, report: SentReport): boolean {
  return Object.entries(draft).every(([name, value]) => {
    if (name === 'expectedSessionStatusRevision') return value === String(report[name] ?? '')
    if (name === 'knownVersion') return true
    if (isTakenFromDiary(name, value, report)) return true
    // Only the first colon parts the name: an id may have its own.
    const [control = '', exerciseId] = name.split(/:(.*)/s)
    if (exerciseId === undefined) return BLOCK_CONTROLS.has(name) && isSame(value, name, report[name])
    const figure = EXERCISE_CONTROLS.get(control)
    const row = findExerciseRow(report, exerciseId)
    return figure !== undefined && row !== undefined && isSame(value, figure, row[figure])
  })
}

/** True if the draft of a session diary says the same as the notes of a report. */
export function holdsSentDiary(draft: FormDraftFields, notes: string): boolean {
  return !draft['invalidMinutes'] && isSameSessionNote(String(draft['diary']), notes)
}

/** The form of a block as it was when the report was sent: the opposite of `holdsSentReport`. */
export function createSentDraft(report: SentReport): FormDraftFields {
  const fields: FormDraftFields = {}
  const write = (name: string, figure: string, values: SentReport) => {
    const value = values[figure]
    if (typeof value === 'boolean') fields[name] = value
    else fields[name] = typeof value === 'number' || typeof value === 'string' ? String(value) : ''
  }
  for (const name of BLOCK_CONTROLS) write(name, name, report)
  for (const exercise of Array.isArray(report['exercises']) ? report['exercises'].filter(isRecord) : []) {
    for (const [control, figure] of EXERCISE_CONTROLS) {
      write(`${control}:${exercise['assignedExerciseId']}`, figure, exercise)
    }
  }
  // These come from the diary of the session again.
  for (const name of ['notes', 'durationMinutes', 'rpe']) {
    if (name === 'notes' || isTakenFromDiary(name, '', report)) fields[name] = ''
  }
  return fields
}

/**
 * Minutes and effort that the form leaves open are filled from the diary of the session; of one done with changes all
 * is reported as done, ticked or not.
 */
function isTakenFromDiary(name: string, value: string | boolean, { notes }: SentReport): boolean {
  if (typeof value === 'string' && value !== '') return false
  const diary = parseAthleteSessionDiary(notes)
  if (typeof value === 'boolean') return diary?.completion === 'modified'
  if (name === 'durationMinutes') return typeof diary?.actualDurationMinutes === 'number'
  return name === 'rpe' && typeof diary?.actualRpe === 'number'
}

function findExerciseRow({ exercises }: SentReport, exerciseId: string): SentReport | undefined {
  const rows = Array.isArray(exercises) ? exercises.filter(isRecord) : []
  return rows.find(row => row['assignedExerciseId'] === exerciseId)
}

function isSame(value: string | boolean, figure: string, sent: unknown): boolean {
  if (typeof value === 'boolean') return value === sent
  const text = value.trim()
  if (figure === 'notes') return text === (sent ?? '')
  if (text === '') return sent === null || sent === undefined
  // `sent` is null for an empty field. Text that is not a number was never sent.
  const number = parseNumber(text)
  return number !== null && number === sent
}
