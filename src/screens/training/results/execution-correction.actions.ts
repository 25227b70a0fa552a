import { withTimeout } from '../../../api/request'
import { readCheckbox, readString } from '../../../lib/forms'
import { toFriendlyError } from '../../../lib/friendly-error'
import { isCoachRole } from '../../../lib/selection'
import { getExerciseResult, upsertExecutionResult } from '../../../lib/training/training-records'
import { CORRECTION_REASON_LENGTH } from '../../../lib/training/value-limits'
import { createDraftCleanup } from '../../../storage/form-draft-binding'
import { isExecutionResult } from '../../../storage/valid-snapshot'
import { hasSameValues } from '../../../sync/base-records'
import { ServerDayRecords } from '../../../sync/server-day-records'
import type {
  ActualValues,
  ExecutionCorrectionPayload,
  ExecutionExercisePayload,
  ExecutionResult,
} from '../../../types/training'
import type { MobileApp } from '../../app/mobile-app'
import { beginConfirmedWrite, describeSubject } from '../../common/confirmed-write'
import { ACTUAL_FIELDS } from '../actual-fields.view'
import { readBlockValues, readExerciseValues } from '../actual-values'

const REPORT_CHANGED =
  'Пока вы заполняли форму, появился более новый отчёт спортсмена. Ваши исправления остались: сверьте их с новым отчётом и сохраните ещё раз.'

/**
 * Sends a coach's corrections of athletes' reports. The server keeps the old values in the history of the
 * report.
 */
export class ExecutionCorrectionActions {
  constructor(private readonly app: MobileApp) {}

  /** Sends the correction of one block. Refuses it if the athlete has changed the report in the meantime. */
  async submitCoachExecutionCorrection(form: HTMLFormElement): Promise<void> {
    const { app } = this
    const { data, isBusy, selectedDayDate, session } = app.state
    if (isBusy) return
    if (!isCoachRole(session.user?.role)) {
      return this.showError('Исправлять факт выполнения может только тренер.')
    }
    if (!navigator.onLine) {
      return this.showError(
        'Для исправления факта нужен интернет: изменение должно попасть в журнал истории.',
      )
    }
    const athleteId = readString(form, 'athleteId')
    const resultId = readString(form, 'executionResultId')
    const reported = data.executionResults.find(({ id }) => id === resultId)
    // Refuses the correction if the report is not loaded: its notes would be missing, and the server would
    // delete them.
    if (!athleteId || !reported) {
      return this.showError('Не найден сохранённый факт выполнения. Обновите данные.')
    }
    const correction = readCorrection(form, reported)
    if (correction.correctionReason.length < CORRECTION_REASON_LENGTH.min) {
      return this.showError('Укажите короткую причину исправления.')
    }

    const entryDate = reported.trainingDate ?? selectedDayDate
    const { reportVersion } = form.dataset
    const clearDraft = createDraftCleanup(form)
    const write = beginConfirmedWrite(app, 'submitCoachExecutionCorrection', {
      patch: { savingKey: `correction ${resultId}` },
      subject: describeSubject(app.state, reported.assignedPlanId, reported.assignedBlockId),
    })
    try {
      const { api } = write.operation.owner
      // Fetches the current report first. A correction contains all values of a block, so it would overwrite
      // newer values from the athlete.
      const reports = await new ServerDayRecords(api).fetchReports(reported.athleteId, entryDate)
      // If the server doesn't list the report, sends the correction anyway: the response shows what is wrong.
      const currentReport = reports.find(({ id }) => id === resultId)
      const isRepeated = currentReport !== undefined && isAlreadyCorrected(correction, currentReport)
      if (currentReport && !isRepeated && reportVersion !== (currentReport.updatedAt ?? '')) {
        if (write.operation.owner.isCurrent()) {
          app.changeData(data => ({
            ...data,
            executionResults: upsertExecutionResult(data.executionResults, currentReport),
          }))
        }
        return write.fail(REPORT_CHANGED)
      }
      const { result } = isRepeated
        ? { result: currentReport }
        : await withTimeout(api.correctExecutionResult(athleteId, resultId, correction))
      if (!write.invalidateReads()) return
      if (!isExecutionResult(result) || result.assignedBlockId !== reported.assignedBlockId) {
        throw new Error('The answer lacks the report of this block')
      }
      clearDraft()
      this.updateFormVersion(result)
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
    if (!write.operation.isSameView()) return
    app.reads.refreshTrainingData({ athleteId, entryDate, domains: ['execution', 'diary'], force: true })
  }

  /**
   * Updates the version in the open form, which may stay on the screen while a field has the focus. Otherwise
   * the coach's next correction would be refused as outdated.
   */
  private updateFormVersion({ id, updatedAt }: ExecutionResult): void {
    for (const form of this.app.root.querySelectorAll<HTMLFormElement>('[data-report-version]')) {
      if (readString(form, 'executionResultId') === id) form.dataset['reportVersion'] = updatedAt
    }
  }

  private showError(error: string): void {
    this.app.update({ error, message: null })
  }
}

/**
 * True if the server already has this correction. This happens if its response was lost and the coach pressed
 * the button again. Sending it twice would add it to the history twice.
 */
function isAlreadyCorrected(
  { correctionReason, exercises = [], ...block }: ExecutionCorrectionPayload,
  currentReport: ExecutionResult,
): boolean {
  const findRow = (id: string) => getExerciseResult(currentReport, id) ?? undefined
  const hasReason =
    currentReport.corrections?.some(correction => correction.correctionReason === correctionReason) ?? false
  return (
    hasReason &&
    (exercises.length > 0
      ? exercises.every(exercise => hasSameValues({ ...exercise }, findRow(exercise.assignedExerciseId)))
      : hasSameValues(block, currentReport))
  )
}

function readCorrection(form: HTMLFormElement, reported: ExecutionResult): ExecutionCorrectionPayload {
  const exercises = readExercises(form, reported)
  const block = { completed: readCheckbox(form, 'completed'), ...readBlockValues(form) }
  return {
    ...withoutValuesOfUndoneWork(block, reported),
    correctionReason: readString(form, 'correctionReason'),
    ...(exercises.length > 0 && { exercises }),
    notes: reported.notes,
  }
}

function readExercises(form: HTMLFormElement, reported: ExecutionResult): ExecutionExercisePayload[] {
  const rows = form.querySelectorAll<HTMLElement>('[data-coach-correction-exercise]')
  const ids = [...rows].map(({ dataset }) => dataset['coachCorrectionExercise'] ?? '').filter(Boolean)
  return ids.map(id => {
    const exercise = {
      assignedExerciseId: id,
      completed: readCheckbox(form, `correctionExerciseCompleted:${id}`),
      ...readExerciseValues(form, 'correctionExercise', id),
    }
    return withoutValuesOfUndoneWork(exercise, getExerciseResult(reported, id))
  })
}

type Fact = ActualValues & { completed: boolean }

/**
 * Removes the reported values if the coach has only marked the work as not done. If the coach has also
 * changed a value, keeps all of them.
 */
function withoutValuesOfUndoneWork<Entered extends Fact>(entered: Entered, reported: Fact | null): Entered {
  const isUndone =
    !entered.completed &&
    reported?.completed === true &&
    ACTUAL_FIELDS.every(({ valueName }) => entered[valueName] === reported[valueName])
  if (!isUndone) return entered
  return { ...entered, ...Object.fromEntries(ACTUAL_FIELDS.map(({ valueName }) => [valueName, null])) }
}
