import { readCheckbox, readOptionalNumber, readString } from '../../../lib/forms'
import { toFriendlyError } from '../../../lib/friendly-error'
import { isCoachRole } from '../../../lib/selection'
import { upsertExecutionResult } from '../../../lib/training/training-records'
import { isExecutionResult } from '../../../storage/sound-snapshot'
import { endInTime } from '../../../sync/send-action'
import type { ExecutionCorrectionPayload, ExecutionExercisePayload } from '../../../types/training'
import type { MobileApp } from '../../app/mobile-app'
import { beginConfirmedWrite } from '../../common/confirmed-write'
import { captureKeptForm } from '../../common/kept-parts'
import { nameCorrection } from '../correction-form.view'

const SHORTEST_REASON = 3

/** Sets right what an athlete has reported. The plan stays as it is, and the report keeps its history. */
export class ExecutionCorrectionActions {
  constructor(private readonly app: MobileApp) {}

  async submitCoachExecutionCorrection(form: HTMLFormElement): Promise<void> {
    const { app } = this
    const { data, isBusy, selectedDayDate, session } = app.state
    if (isBusy) return
    if (!isCoachRole(session.user?.role)) {
      return this.refuse('Исправлять факт выполнения может только тренер.')
    }
    if (!navigator.onLine) {
      return this.refuse('Для исправления факта нужен интернет: изменение должно попасть в журнал истории.')
    }
    const athleteId = readString(form, 'athleteId')
    const resultId = readString(form, 'executionResultId')
    const reported = data.executionResults.find(({ id }) => id === resultId)
    // Without the report its notes are not at hand, and the correction would delete them.
    if (!athleteId || !reported) {
      return this.refuse('Не найден сохранённый факт выполнения. Обновите данные.')
    }
    const correction = readCorrection(form, reported.notes)
    if (correction.correctionReason.length < SHORTEST_REASON) {
      return this.refuse('Укажите короткую причину исправления.')
    }

    const forget = captureKeptForm(app.root, form)
    const write = beginConfirmedWrite(app)
    try {
      const { api } = write.operation.owner
      const { result } = await endInTime(api.correctExecutionResult(athleteId, resultId, correction))
      if (!write.outdateReads()) return
      if (!isExecutionResult(result) || result.assignedBlockId !== reported.assignedBlockId) {
        throw new Error('The answer lacks the report of this block')
      }
      forget(nameCorrection(result))
      write.succeed(
        data => ({
          ...data,
          executionResults: upsertExecutionResult(data.executionResults, result),
          savedAt: new Date().toISOString(),
        }),
        'Факт исправлен. Исходный план не изменён, запись добавлена в историю.',
      )
    } catch (error) {
      return write.fail(toFriendlyError(error))
    }
    if (!write.operation.isInView()) return
    const entryDate = reported.trainingDate ?? selectedDayDate
    app.reads.refreshTrainingData({ athleteId, entryDate, domains: ['execution', 'diary'], force: true })
  }

  private refuse(error: string): void {
    this.app.update({ error, message: null })
  }
}

function readCorrection(form: HTMLFormElement, notes: string): ExecutionCorrectionPayload {
  const exercises = readExercises(form)
  return {
    completed: readCheckbox(form, 'completed'),
    correctionReason: readString(form, 'correctionReason'),
    durationMinutes: readOptionalNumber(form, 'durationMinutes'),
    ...(exercises.length > 0 && { exercises }),
    notes,
    repsCompleted: readOptionalNumber(form, 'repsCompleted'),
    rpe: readOptionalNumber(form, 'rpe'),
    setsCompleted: readOptionalNumber(form, 'setsCompleted'),
    weightKg: readOptionalNumber(form, 'weightKg'),
  }
}

function readExercises(form: HTMLFormElement): ExecutionExercisePayload[] {
  const rows = form.querySelectorAll<HTMLElement>('[data-coach-correction-exercise]')
  const ids = [...rows].map(({ dataset }) => dataset['coachCorrectionExercise'] ?? '').filter(Boolean)
  return ids.map(id => ({
    assignedExerciseId: id,
    completed: readCheckbox(form, `correctionExerciseCompleted:${id}`),
    durationMinutes: readOptionalNumber(form, `correctionExerciseDuration:${id}`),
    notes: readString(form, `correctionExerciseNotes:${id}`),
    repsCompleted: readOptionalNumber(form, `correctionExerciseReps:${id}`),
    rpe: readOptionalNumber(form, `correctionExerciseRpe:${id}`),
    setsCompleted: readOptionalNumber(form, `correctionExerciseSets:${id}`),
    weightKg: readOptionalNumber(form, `correctionExerciseWeight:${id}`),
  }))
}
