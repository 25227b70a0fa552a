/*
 * Turns the forms of a session card into report payloads, one for each block. The block forms are
 * read first, then the diary of the card is read once, completed with acknowledged coach responses
 * from stored results, and applied to each payload together with that block's share of the
 * duration. The order of the forms links a payload to its share, so it must not change in between.
 */
import { addAcknowledgedCoachResponses } from '../../../lib/diary/athlete-session-diary'
import {
  applyAthleteSessionDiaryToExecutionPayload,
  splitAthleteSessionDurationMinutes,
} from '../../../lib/diary/athlete-session-diary-report'
import { readCheckbox, readOptionalNumber, readString } from '../../../lib/forms'
import { parseCapturedSessionStatusRevision } from '../../../lib/training/session-cancellation'
import { readReportedDiary } from '../../../lib/training/session-notes'
import { getExecutionResultForBlock, type HasExecutionResults } from '../../../lib/training/training-records'
import type { ExecutionExercisePayload, ExecutionPayload } from '../../../types/training'
import { readAthleteSessionDiaryFromElement } from './diary-reading'

/** One report for each block of the session card; the diary of the session goes out with every one. */
export function readSessionPayloads(state: HasExecutionResults, card: HTMLElement): ExecutionPayload[] {
  const forms = card.querySelectorAll<HTMLFormElement>('[data-execution-form]')
  const payloads = [...forms].map(readExecutionPayload)
  const report = readAthleteSessionDiaryFromElement(card)
  // Without a diary the payloads keep exactly what the block forms contain.
  if (!report) return payloads

  // Collects the ids from the stored result of each block. A block without a result or a reported
  // diary adds nothing, and the same id can occur once for each block.
  const acknowledged = payloads
    .map(({ assignedPlanId, assignedBlockId }) =>
      getExecutionResultForBlock(state, assignedPlanId, assignedBlockId),
    )
    .flatMap(result => (result && readReportedDiary(result)?.acknowledgedCoachResponseIds) ?? [])
  // The coach's answer may have been acknowledged after the diary was begun.
  const diary = addAcknowledgedCoachResponses(report, acknowledged)
  // The athlete gives one duration for the whole session. It is divided among the blocks, so that
  // it is not reported in full for each one.
  const minutes = splitAthleteSessionDurationMinutes(diary.actualDurationMinutes, payloads.length)
  const editor = card.querySelector<HTMLElement>('[data-athlete-session-diary]')
  // The revision that the editor wrote into its markup, not the current one from the state.
  const revision = parseCapturedSessionStatusRevision(editor?.dataset['diarySessionStatusRevision'])
  return payloads.map((payload, index) =>
    applyAthleteSessionDiaryToExecutionPayload(payload, diary, minutes[index] ?? null, revision),
  )
}

function readExecutionPayload(form: HTMLFormElement): ExecutionPayload {
  const exercises = readExercises(form)
  // Null leaves the field out of the payload. The check against null keeps a revision of 0.
  const revision = parseCapturedSessionStatusRevision(readString(form, 'expectedSessionStatusRevision'))
  // With exercises, the block is completed only if all of them are: two of three checked gives
  // false. The length check is needed because `every` returns true for an empty list; such a block
  // uses its own checkbox.
  return {
    assignedBlockId: readString(form, 'assignedBlockId'),
    assignedPlanId: readString(form, 'assignedPlanId'),
    ...(revision !== null && { expectedSessionStatusRevision: revision }),
    completed:
      exercises.length > 0 ? exercises.every(({ completed }) => completed) : readCheckbox(form, 'completed'),
    durationMinutes: readOptionalNumber(form, 'durationMinutes'),
    notes: '',
    repsCompleted: readOptionalNumber(form, 'repsCompleted'),
    rpe: readOptionalNumber(form, 'rpe'),
    setsCompleted: readOptionalNumber(form, 'setsCompleted'),
    weightKg: readOptionalNumber(form, 'weightKg'),
    ...(exercises.length > 0 && { exercises }),
  }
}

function readExercises(form: HTMLFormElement): ExecutionExercisePayload[] {
  const rows = [...form.querySelectorAll<HTMLElement>('[data-execution-exercise][data-exercise-id]')]
  // The values are looked up in the form by names that contain the exercise id, not within the
  // row. The prefix `exerciseCompleted:` is also used to find the completion checkboxes, so both
  // must change together.
  return rows.map(({ dataset }) => {
    const { exerciseId: id = '' } = dataset
    return {
      assignedExerciseId: id,
      completed: readCheckbox(form, `exerciseCompleted:${id}`),
      durationMinutes: readOptionalNumber(form, `exerciseDuration:${id}`),
      notes: '',
      repsCompleted: readOptionalNumber(form, `exerciseReps:${id}`),
      rpe: readOptionalNumber(form, `exerciseRpe:${id}`),
      setsCompleted: readOptionalNumber(form, `exerciseSets:${id}`),
      weightKg: readOptionalNumber(form, `exerciseWeight:${id}`),
    }
  })
}
