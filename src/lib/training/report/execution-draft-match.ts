import type { FormDraftFields } from '../../../types/form-draft'
import type { ExecutionExercisePayload } from '../../../types/training'
import { isSameSessionNote, parseAthleteSessionDiary } from '../../diary/athlete-session-diary'
import { parseNumber } from '../../forms'
import { isRecord } from '../../guards'

/** The body of a queued report, as it is stored in the queue. */
type SentReport = Readonly<Record<string, unknown>>

/**
 * The controls of an exercise, and the fields of the report to which they belong. Each control has the id of
 * its exercise in its name: `exerciseReps:squat`.
 */
const EXERCISE_CONTROLS = new Map<string, keyof ExecutionExercisePayload>([
  ['exerciseCompleted', 'completed'],
  ['exerciseDuration', 'durationMinutes'],
  ['exerciseNotes', 'notes'],
  ['exerciseReps', 'repsCompleted'],
  ['exerciseRpe', 'rpe'],
  ['exerciseSets', 'setsCompleted'],
  ['exerciseWeight', 'weightKg'],
])

/** In a block without exercises, each control has the name of its field. */
const BLOCK_CONTROLS: ReadonlySet<string> = new Set(EXERCISE_CONTROLS.values())

/** True if the draft of a block form contains the same values as the report. */
export function matchesSentReport(draft: FormDraftFields, report: SentReport): boolean {
  return Object.entries(draft).every(([name, value]) => {
    if (name === 'expectedSessionStatusRevision') return value === String(report[name] ?? '')
    if (name === 'knownVersion') return true
    if (isTakenFromDiary(name, value, report)) return true
    // Splits at the first colon only, because ids can contain colons.
    const [control = '', exerciseId] = name.split(/:(.*)/s)
    if (exerciseId === undefined) return BLOCK_CONTROLS.has(name) && isSame(value, name, report[name])
    const field = EXERCISE_CONTROLS.get(control)
    const row = findExerciseRow(report, exerciseId)
    return field !== undefined && row !== undefined && isSame(value, field, row[field])
  })
}

/** True if the draft of a session diary says the same as the notes of a report. */
export function matchesSentDiary(draft: FormDraftFields, notes: string): boolean {
  return !draft['invalidMinutes'] && isSameSessionNote(String(draft['diary']), notes)
}

/** Restores the input of a block form from the report that was made of it. */
export function createDraftFromReport(report: SentReport): FormDraftFields {
  const fields: FormDraftFields = {}
  const write = (name: string, field: string, values: SentReport) => {
    const value = values[field]
    if (typeof value === 'boolean') fields[name] = value
    else fields[name] = typeof value === 'number' || typeof value === 'string' ? String(value) : ''
  }
  for (const name of BLOCK_CONTROLS) write(name, name, report)
  for (const exercise of Array.isArray(report['exercises']) ? report['exercises'].filter(isRecord) : []) {
    for (const [control, field] of EXERCISE_CONTROLS) {
      write(`${control}:${exercise['assignedExerciseId']}`, field, exercise)
    }
  }
  // Leaves out the values that come from the session diary.
  for (const name of ['notes', 'durationMinutes', 'rpe']) {
    if (name === 'notes' || isTakenFromDiary(name, '', report)) fields[name] = ''
  }
  return fields
}

/**
 * True if this value of the report came from the session diary and not from the form. The diary provides
 * minutes and RPE if the form contains none. If the session was done with changes, the diary also marks every
 * block as done.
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

function isSame(value: string | boolean, field: string, sent: unknown): boolean {
  if (typeof value === 'boolean') return value === sent
  const text = value.trim()
  if (field === 'notes') return text === (sent ?? '')
  if (text === '') return sent === null || sent === undefined
  // Returns false for text that is not a number, because such text is never sent.
  const number = parseNumber(text)
  return number !== null && number === sent
}
