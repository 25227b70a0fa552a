/*
 * Collects what the athlete entered in one session card as plain data: one payload per block form,
 * plus the session's diary and the revision held on the diary element. Each form is read on its
 * own, and its exercise rows, if it has any, decide whether the block counts as completed. Both
 * kinds of revision go through the same parser.
 */
import { readCheckbox, readString } from '../../../lib/forms'
import { parseCapturedSessionStatusRevision } from '../../../lib/training/plans/session-cancellation'
import type { SessionCardInput } from '../../../lib/training/report/report-payloads'
import type { ExecutionExercisePayload, ExecutionPayload } from '../../../types/training'
import { readBlockValues, readExerciseValues } from '../actual-values'
import {
  findCompletionCheckboxes,
  readAthleteSessionDiaryFromElement,
  readPressedValues,
} from './diary-reading'

/**
 * Reads all input from a session card. The report is created only from the returned values, not from the DOM.
 */
export function readSessionCard(card: HTMLElement): SessionCardInput {
  const forms = card.querySelectorAll<HTMLFormElement>('[data-execution-form]')
  const editor = card.querySelector<HTMLElement>('[data-athlete-session-diary]')
  return {
    sessionKey: card.dataset['executionSessionKey'] ?? null,
    isAnswered:
      readPressedValues(card, 'data-diary-completion').length > 0 ||
      findCompletionCheckboxes(card).some(({ checked }) => checked),
    blocks: [...forms].map(readExecutionPayload),
    diary: readAthleteSessionDiaryFromElement(card),
    diaryRevision: parseCapturedSessionStatusRevision(editor?.dataset['diarySessionStatusRevision']),
  }
}

/**
 * With exercise rows, the block is completed only if every row is: one ticked row of two gives
 * false. The form's own checkbox counts only without rows, because `every` on an empty list would
 * return true. A null revision and an empty exercise list leave out their keys entirely.
 */
function readExecutionPayload(form: HTMLFormElement): ExecutionPayload {
  const exercises = readExercises(form)
  const revision = parseCapturedSessionStatusRevision(readString(form, 'expectedSessionStatusRevision'))
  return {
    assignedBlockId: readString(form, 'assignedBlockId'),
    assignedPlanId: readString(form, 'assignedPlanId'),
    ...(revision !== null && { expectedSessionStatusRevision: revision }),
    completed:
      exercises.length > 0 ? exercises.every(({ completed }) => completed) : readCheckbox(form, 'completed'),
    ...readBlockValues(form),
    ...(exercises.length > 0 && { exercises }),
  }
}

/**
 * Field names end in the exercise id, such as `exerciseCompleted:squat`, so rows of one form don't
 * mix.
 */
function readExercises(form: HTMLFormElement): ExecutionExercisePayload[] {
  const rows = [...form.querySelectorAll<HTMLElement>('[data-execution-exercise][data-exercise-id]')]
  return rows.map(({ dataset }) => {
    const { exerciseId: id = '' } = dataset
    return {
      assignedExerciseId: id,
      completed: readCheckbox(form, `exerciseCompleted:${id}`),
      ...readExerciseValues(form, 'exercise', id),
    }
  })
}
