import { withTimeout } from '../../../api/request'
import { readCheckbox, readString } from '../../../lib/forms'
import { toFriendlyError } from '../../../lib/friendly-error'
import { isCoachRole } from '../../../lib/selection'
import { getExerciseResult, upsertExecutionResult } from '../../../lib/training/training-records'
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
import { readBlockFigures, readExerciseFigures } from '../actual-figures'

const SHORTEST_REASON = 3
const REPORT_CHANGED =
  'Пока вы заполняли форму, появился более новый отчёт спортсмена. Ваши исправления остались: сверьте их с новым отчётом и сохраните ещё раз.'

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
    const correction = readCorrection(form, reported)
    if (correction.correctionReason.length < SHORTEST_REASON) {
      return this.refuse('Укажите короткую причину исправления.')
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
      // A correction holds every figure of the block, also those that the athlete has put right meanwhile.
      const reports = await new ServerDayRecords(api).fetchReports(reported.athleteId, entryDate)
      // When the server no longer lists it, the correction itself will be answered.
      const present = reports.find(({ id }) => id === resultId)
      const isNoted = present !== undefined && isNotedAlready(correction, present)
      if (present && !isNoted && reportVersion !== (present.updatedAt ?? '')) {
        if (write.operation.owner.isCurrent()) {
          app.changeData(data => ({
            ...data,
            executionResults: upsertExecutionResult(data.executionResults, present),
          }))
        }
        return write.fail(REPORT_CHANGED)
      }
      const { result } = isNoted
        ? { result: present }
        : await withTimeout(api.correctExecutionResult(athleteId, resultId, correction))
      if (!write.outdateReads()) return
      if (!isExecutionResult(result) || result.assignedBlockId !== reported.assignedBlockId) {
        throw new Error('The answer lacks the report of this block')
      }
      clearDraft()
      this.renewVersion(result)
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
    app.reads.refreshTrainingData({ athleteId, entryDate, domains: ['execution', 'diary'], force: true })
  }

  /** A field in use may keep the form on the page: whatever is typed there goes on from the corrected report. */
  private renewVersion({ id, updatedAt }: ExecutionResult): void {
    for (const form of this.app.root.querySelectorAll<HTMLFormElement>('[data-report-version]')) {
      if (readString(form, 'executionResultId') === id) form.dataset['reportVersion'] = updatedAt
    }
  }

  private refuse(error: string): void {
    this.app.update({ error, message: null })
  }
}

/** The answer to it was lost, and it was pressed again: sent anew, it would stand in the history twice. */
function isNotedAlready(
  { correctionReason, exercises = [], ...block }: ExecutionCorrectionPayload,
  present: ExecutionResult,
): boolean {
  const findRow = (id: string) => getExerciseResult(present, id) ?? undefined
  const hasReason = present.corrections?.some(noted => noted.correctionReason === correctionReason) ?? false
  return (
    hasReason &&
    (exercises.length > 0
      ? exercises.every(exercise => hasSameValues({ ...exercise }, findRow(exercise.assignedExerciseId)))
      : hasSameValues(block, present))
  )
}

function readCorrection(form: HTMLFormElement, reported: ExecutionResult): ExecutionCorrectionPayload {
  const exercises = readExercises(form, reported)
  const block = { completed: readCheckbox(form, 'completed'), ...readBlockFigures(form) }
  return {
    ...withoutRefutedFigures(block, reported),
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
      ...readExerciseFigures(form, 'correctionExercise', id),
    }
    return withoutRefutedFigures(exercise, getExerciseResult(reported, id))
  })
}

type Fact = ActualValues & { completed: boolean }

/** A tick that is taken away says "not done": the athlete's figures go with it, those that the coach entered stay. */
function withoutRefutedFigures<Entered extends Fact>(entered: Entered, reported: Fact | null): Entered {
  const isRefuted =
    !entered.completed &&
    reported?.completed === true &&
    ACTUAL_FIELDS.every(({ figure }) => entered[figure] === reported[figure])
  if (!isRefuted) return entered
  return { ...entered, ...Object.fromEntries(ACTUAL_FIELDS.map(({ figure }) => [figure, null])) }
}
