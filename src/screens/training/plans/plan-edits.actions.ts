import type { MobileApiClient } from '../../../api/client'
import { MobileApiError, withTimeout } from '../../../api/request'
import { readinessLocale } from '../../../lib/copy-language'
import { formatDate } from '../../../lib/dates'
import { blurActiveControl, readNumber, readOptionalNumber, readString } from '../../../lib/forms'
import { toFriendlyError } from '../../../lib/friendly-error'
import { isCoachRole } from '../../../lib/selection'
import {
  getPlanSessionsWithHistory,
  mergeSessionStatusSnapshot,
  normalizeAssignedSessionProjection,
  replaceAssignedPlan,
} from '../../../lib/training/plans/session-cancellation'
import { sessionCancellationCopy } from '../../../lib/training/plans/session-cancellation.copy'
import { getAssignedPlanById } from '../../../lib/training/training-records'
import { createDraftCleanup } from '../../../storage/form-draft-binding'
import { normalizeMobileDataSnapshot } from '../../../storage/snapshot'
import { isPlan } from '../../../storage/valid-snapshot'
import { ServerDayRecords } from '../../../sync/server-day-records'
import type { FormDraftScope } from '../../../types/form-draft'
import type { MobileDataSnapshot, TrainingDomain } from '../../../types/snapshot'
import type {
  AssignedPlan,
  AssignedSession,
  AssignedSessionStatusPayload,
  ExercisePrescription,
} from '../../../types/training'
import type { MobileApp } from '../../app/mobile-app'
import { beginConfirmedWrite, describeSubject } from '../../common/confirmed-write'
import { isOnline } from '../../common/online'
import type { AppState } from '../../common/state'
import {
  assignedExerciseBaseline,
  assignedExerciseSaveKey,
  findActiveExercise,
  getAssignedExerciseEditContext,
  hasPendingAssignedExerciseSave,
  renewAssignedExerciseBaseline,
  updateAssignedExercisePendingControls,
} from '../assigned-exercise-edit'
import { REASON_LENGTH } from './session-status-form.view'

const EXERCISE_CHANGED =
  'Задание изменилось после начала редактирования. Ваш черновик сохранён. Проверьте актуальные параметры; сбросьте черновик, чтобы начать с них.'
const EXERCISE_NOT_CONFIRMED = 'Не удалось подтвердить сохранение задания. Черновик сохранён.'

/** What a coach changes in an athlete's assigned day. The template of the plan stays as it is. */
export class PlanEditActions {
  /** By save key: the figures whose answer has not come. The server may have them. */
  private readonly sentExercises = new Map<string, string>()

  constructor(private readonly app: MobileApp) {}

  async removeAssignedPlan(assignedPlanId: string): Promise<void> {
    const { app } = this
    if (app.state.isBusy) return
    if (!this.isCoach()) return this.refuse('Снимать назначения может только тренер или администратор.')
    const plan = app.state.data.assignedPlans.find(({ id }) => id === assignedPlanId)
    if (!plan) return this.refuse('Назначение уже отсутствует в текущем расписании.')
    if (!isOnline(this.app.state)) return this.refuse('Для снятия назначения нужно подключение к серверу.')
    const question = `Снять назначение на ${formatDate(plan.day.dayDate)} из плана «${plan.templateName}»? Выполненные и подтверждённые данные останутся в истории.`
    if (!confirm(question)) return

    const write = beginConfirmedWrite(app, 'removeAssignedPlan', {
      describeView: getSelectedAthleteId,
      subject: describeSubject(app.state, plan.id),
    })
    try {
      const answer = await withTimeout(write.operation.owner.api.removeAssignedPlan(plan.id))
      if (!write.outdateReads()) return
      const isKept = answer?.historyPreserved === true
      write.succeed(
        data => withoutPlan(data, plan, isKept),
        isKept ? 'Назначение снято с расписания и сохранено в истории.' : 'Назначение снято с расписания.',
      )
    } catch (error) {
      return write.fail(toFriendlyError(error))
    }
    if (!write.operation.isInView()) return
    this.readDayAgain(plan, ['plans', 'execution', 'prescriptionChanges'])
    app.nutrition.day.refreshNutritionData(true)
  }

  /** Calls one session off, or on again. */
  async updateAssignedSessionStatus(form: HTMLFormElement): Promise<void> {
    const { app } = this
    const copy = sessionCancellationCopy[readinessLocale()]
    if (!this.isCoach()) return this.refuse(copy.forbidden)
    if (app.state.isBusy) return
    if (!isOnline(this.app.state)) return this.refuse(copy.online)

    const sessionId = readString(form, 'assignedSessionId')
    const status = readString(form, 'sessionStatus')
    const expectedRevision = readNumber(form, 'expectedRevision', -1)
    const reason = readString(form, 'reason')
    const plan = getAssignedPlanById(app.state, readString(form, 'assignedPlanId'))
    const session = plan && findSession(plan, sessionId)
    const isCurrent = session && expectedRevision === (session.statusRevision ?? 0)
    if (!isCurrent || (status !== 'scheduled' && status !== 'cancelled')) return this.refuse(copy.stale)
    if (reason.length > REASON_LENGTH) return this.refuse(copy.tooLong)

    const write = beginConfirmedWrite(app, 'updateAssignedSessionStatus', {
      describeView: getSelectedAthleteId,
      subject: describeSubject(app.state, plan.id, session.blocks[0]?.id),
    })
    try {
      const change: AssignedSessionStatusPayload = { status, expectedRevision, ...(reason && { reason }) }
      const answer = await withTimeout(
        write.operation.owner.api.updateAssignedSessionStatus(plan.id, sessionId, change),
      )
      if (!write.outdateReads()) return
      const changed = readChangedPlan(answer, plan)
      const confirmed = findSession(changed, sessionId)
      if (confirmed?.status !== status || (confirmed.statusRevision ?? -1) < expectedRevision) {
        throw new Error('The answer does not confirm the status')
      }
      write.succeed(
        data => mergeSessionStatusSnapshot(data, changed),
        status === 'cancelled' ? copy.savedCancel : copy.savedRestore,
      )
    } catch (error) {
      const isStale = error instanceof MobileApiError && error.statusCode === 409
      write.fail(isStale ? copy.stale : copy.failed)
      if (isStale && write.operation.isInView()) this.readDayAgain(plan, ['plans', 'execution'])
      return
    }
    if (write.operation.isInView()) this.readDayAgain(plan, ['plans', 'execution', 'prescriptionChanges'])
  }

  /** One exercise at a time: a second save would start from figures that the first is about to replace. */
  async updateAssignedExercise(form: HTMLFormElement): Promise<void> {
    const { app } = this
    // What follows has to be drawn, and that waits for as long as a field of an editor is in use.
    blurActiveControl()
    if (!this.isCoach()) {
      return this.refuse('Изменять назначенное задание может только тренер или администратор.')
    }
    if (!isOnline(this.app.state)) return this.refuse('Для изменения задания нужно подключение к серверу.')
    const id = readString(form, 'assignedPlanId')
    if (!id || !readString(form, 'assignedExerciseId')) {
      return this.refuse('Не удалось определить назначенное упражнение.')
    }
    const context = getAssignedExerciseEditContext(app.state, form)
    if (!context) return this.refuse(EXERCISE_CHANGED)
    if (hasPendingAssignedExerciseSave(app)) return

    const { exercise, scope } = context
    const { athleteId } = scope
    const baseline = readString(form, 'assignedPrescriptionBaseline')
    const prescription = readPrescription(form)
    const typed = assignedExerciseBaseline(prescription)
    const clearDraft = createDraftCleanup(form)
    const saveKey = assignedExerciseSaveKey(app, scope)
    app.assignedExerciseSavesInFlight.set(saveKey, app.sessionGeneration)
    const write = beginConfirmedWrite(app, 'updateAssignedExercise', {
      describeView: () => null,
      subject: describeSubject(app.state, id),
    })
    const { api } = write.operation.owner
    try {
      // While a field was in use the page was not refreshed, and the answer to the last attempt may have been lost.
      const present = await readPresentPlan(api, scope, id)
      const shown = present && findActiveExercise(present, exercise.id)
      const before = shown && assignedExerciseBaseline(shown)
      const isOwn = before && [typed, baseline, this.sentExercises.get(saveKey)].includes(before)
      this.sentExercises.delete(saveKey)
      if (!isOwn) {
        if (present && write.operation.owner.isCurrent()) {
          app.changeData(data => normalizeMobileDataSnapshot(replaceAssignedPlan(data, present)))
        }
        write.fail(EXERCISE_CHANGED)
        return
      }
      this.sentExercises.set(saveKey, typed)
      const answer =
        before === typed
          ? { assignedPlan: present }
          : await withTimeout(api.updateAssignedExercisePrescription(id, exercise.id, prescription))
      if (!write.outdateReads()) return
      const changed = readChangedPlan(answer, { id, athleteId })
      const saved = findActiveExercise(changed, exercise.id)
      if (!saved) throw new Error('The answer lacks the exercise')
      this.sentExercises.delete(saveKey)
      // The draft takes the renewed baseline for its start, should the next one be discarded.
      renewAssignedExerciseBaseline(app, id, saved)
      clearDraft()
      write.succeed(
        data => normalizeMobileDataSnapshot(replaceAssignedPlan(data, changed)),
        'Задание спортсмена обновлено. Исходный шаблон не изменён.',
      )
    } catch (error) {
      write.fail(error instanceof MobileApiError ? toFriendlyError(error) : EXERCISE_NOT_CONFIRMED)
    } finally {
      app.assignedExerciseSavesInFlight.delete(saveKey)
      updateAssignedExercisePendingControls(app)
    }
  }

  private isCoach(): boolean {
    return isCoachRole(this.app.state.session.user?.role)
  }

  private refuse(error: string): void {
    this.app.update({ error, message: null })
  }

  /** The server may have worked out more from the change than it has answered. */
  private readDayAgain({ athleteId, day }: AssignedPlan, domains: readonly TrainingDomain[]): void {
    const scope = { athleteId, entryDate: day.dayDate, planMode: 'day' } as const
    this.app.reads.refreshTrainingData({ ...scope, domains, force: true })
  }
}

/** Null when it has been taken out of the schedule. */
async function readPresentPlan(
  api: MobileApiClient,
  { athleteId, day }: FormDraftScope,
  planId: string,
): Promise<AssignedPlan | null> {
  const plans = await new ServerDayRecords(api).fetchPlans(athleteId, day)
  const plan = plans.find(({ id, status }) => id === planId && status !== 'archived')
  return plan && isPlan(plan) ? normalizeAssignedSessionProjection(plan) : null
}

function getSelectedAthleteId({ selectedAthleteId }: AppState): string | null {
  return selectedAthleteId
}

/** The next opening of the plan history reads it anew, for its pages and their count have shifted. */
function withoutPlan(snapshot: MobileDataSnapshot, plan: AssignedPlan, isKept: boolean): MobileDataSnapshot {
  const isOther = ({ id }: AssignedPlan) => id !== plan.id
  const history = snapshot.assignedPlanHistory.filter(isOther)
  const { [plan.athleteId]: _, ...historyCoverage } = snapshot.historyCoverage ?? {}
  return normalizeMobileDataSnapshot({
    ...snapshot,
    assignedPlans: snapshot.assignedPlans.filter(isOther),
    assignedPlanHistory: isKept ? [{ ...plan, status: 'archived' }, ...history] : history,
    historyCoverage,
    savedAt: new Date().toISOString(),
  })
}

function findSession(plan: AssignedPlan, sessionId: string): AssignedSession | undefined {
  return getPlanSessionsWithHistory(plan).find(({ id }) => id === sessionId)
}

/** The plan as the server has it now. An answer without it confirms nothing. */
function readChangedPlan(
  { assignedPlan }: { assignedPlan: AssignedPlan },
  { id, athleteId }: Pick<AssignedPlan, 'id' | 'athleteId'>,
): AssignedPlan {
  if (!isPlan(assignedPlan) || assignedPlan.id !== id || assignedPlan.athleteId !== athleteId) {
    throw new Error('The answer lacks the plan')
  }
  return normalizeAssignedSessionProjection(assignedPlan)
}

function readPrescription(form: HTMLFormElement): ExercisePrescription {
  return {
    targetSets: readOptionalNumber(form, 'targetSets'),
    targetReps: readOptionalNumber(form, 'targetReps'),
    targetWeightKg: readOptionalNumber(form, 'targetWeightKg'),
    targetDurationMinutes: readOptionalNumber(form, 'targetDurationMinutes'),
    targetRpe: readOptionalNumber(form, 'targetRpe'),
    notes: readString(form, 'notes'),
  }
}
