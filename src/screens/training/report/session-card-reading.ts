import { readCheckbox, readString } from '../../../lib/forms'
import { parseCapturedSessionStatusRevision } from '../../../lib/training/plans/session-cancellation'
import type { SessionCardInput } from '../../../lib/training/report/report-payloads'
import type { ExecutionExercisePayload, ExecutionPayload } from '../../../types/training'
import { readBlockFigures, readExerciseFigures } from '../actual-figures'
import { findCompletionBoxes, readAthleteSessionDiaryFromElement, readPressed } from './diary-reading'

/** All that an athlete has said in a session's card; nothing after it looks at the page. */
export function readSessionCard(card: HTMLElement): SessionCardInput {
  const forms = card.querySelectorAll<HTMLFormElement>('[data-execution-form]')
  const editor = card.querySelector<HTMLElement>('[data-athlete-session-diary]')
  return {
    sessionKey: card.dataset['executionSessionKey'] ?? null,
    isAnswered:
      readPressed(card, 'data-diary-completion').length > 0 ||
      findCompletionBoxes(card).some(({ checked }) => checked),
    blocks: [...forms].map(readExecutionPayload),
    diary: readAthleteSessionDiaryFromElement(card),
    diaryRevision: parseCapturedSessionStatusRevision(editor?.dataset['diarySessionStatusRevision']),
  }
}

function readExecutionPayload(form: HTMLFormElement): ExecutionPayload {
  const exercises = readExercises(form)
  const revision = parseCapturedSessionStatusRevision(readString(form, 'expectedSessionStatusRevision'))
  return {
    assignedBlockId: readString(form, 'assignedBlockId'),
    assignedPlanId: readString(form, 'assignedPlanId'),
    ...(revision !== null && { expectedSessionStatusRevision: revision }),
    completed:
      exercises.length > 0 ? exercises.every(({ completed }) => completed) : readCheckbox(form, 'completed'),
    ...readBlockFigures(form),
    ...(exercises.length > 0 && { exercises }),
  }
}

function readExercises(form: HTMLFormElement): ExecutionExercisePayload[] {
  const rows = [...form.querySelectorAll<HTMLElement>('[data-execution-exercise][data-exercise-id]')]
  return rows.map(({ dataset }) => {
    const { exerciseId: id = '' } = dataset
    return {
      assignedExerciseId: id,
      completed: readCheckbox(form, `exerciseCompleted:${id}`),
      ...readExerciseFigures(form, 'exercise', id),
    }
  })
}
