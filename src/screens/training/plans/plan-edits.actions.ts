/*
 * Sends a coach's changes to assigned plans to the server and changes the local data only after
 * the answer has confirmed them. Each action checks the role and the connection, starts a
 * confirmed write, sends the request, and then reports success or failure through that write. A
 * successful write replaces, merges or removes the plan in the snapshot. Removal and status
 * changes then refresh the day, while an exercise change first compares the server's current
 * targets with those that the coach started from. Exercise saves also share a map of saves in
 * flight and a map of unconfirmed targets.
 */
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
import { MAX_CANCELLATION_REASON_LENGTH } from '../../../lib/training/value-limits'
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
  findScheduledExercise,
  getAssignedExerciseEditContext,
  hasPendingAssignedExerciseSave,
  updateAssignedExerciseBaseline,
  updateAssignedExercisePendingControls,
} from '../assigned-exercise-edit'

/**
 * Shown in two cases: the form no longer matches the local data, or the server holds targets that
 * this form doesn't expect.
 */
const EXERCISE_CHANGED =
  'Задание изменилось после начала редактирования. Ваш черновик сохранён. Проверьте актуальные параметры; сбросьте черновик, чтобы начать с них.'
/**
 * Used for failures other than a `MobileApiError`, such as an answer that lacks the plan or the
 * exercise.
 */
const EXERCISE_NOT_CONFIRMED = 'Не удалось подтвердить сохранение задания. Черновик сохранён.'

/** The changes that a coach makes to an athlete's assigned days. The template of the plan stays unchanged. */
export class PlanEditActions {
  /** The targets that were sent but not confirmed, by save key. The server may have stored them. */
  private readonly unconfirmedPrescriptions = new Map<string, string>()

  constructor(private readonly app: MobileApp) {}

  /** Removes a plan after asking the coach for confirmation. Completed work stays in the history. */
  async removeAssignedPlan(assignedPlanId: string): Promise<void> {
    const { app } = this
    if (app.state.isBusy) return
    if (!this.isCoach()) return this.showError('Снимать назначения может только тренер или администратор.')
    // Looks only in the current schedule. A day that is already in the history is therefore
    // reported as absent.
    const plan = app.state.data.assignedPlans.find(({ id }) => id === assignedPlanId)
    if (!plan) return this.showError('Назначение уже отсутствует в текущем расписании.')
    if (!isOnline(this.app.state)) return this.showError('Для снятия назначения нужно подключение к серверу.')
    const question = `Снять назначение на ${formatDate(plan.day.dayDate)} из плана «${plan.templateName}»? Выполненные и подтверждённые данные останутся в истории.`
    // Asks before the write begins, so a refusal leaves no operation to undo.
    if (!confirm(question)) return

    // The selected athlete describes the view here, which matters for the `isSameView` check
    // before the refresh.
    const write = beginConfirmedWrite(app, 'removeAssignedPlan', {
      describeView: getSelectedAthleteId,
      subject: describeSubject(app.state, plan.id),
    })
    try {
      const response = await withTimeout(write.operation.owner.api.removeAssignedPlan(plan.id))
      // Stops without a message or a local change if the write may not continue. The other two
      // actions have the same check between the answer and the use of its data.
      if (!write.invalidateReads()) return
      // Only an explicit `true` moves the plan to the history. With an empty answer or a missing
      // field, the plan leaves both local lists.
      const isKept = response?.historyPreserved === true
      write.succeed(
        data => withoutPlan(data, plan, isKept),
        isKept ? 'Назначение снято с расписания и сохранено в истории.' : 'Назначение снято с расписания.',
      )
    } catch (error) {
      // Returns here so that a failed removal doesn't reach the refresh below.
      return write.fail(toFriendlyError(error))
    }
    if (!write.operation.isSameView()) return
    this.refreshDay(plan, ['plans', 'execution', 'prescriptionChanges'])
    // The nutrition data of the day is requested again too, in addition to the training domains.
    app.nutrition.day.refreshNutritionData(true)
  }

  /** Cancels or restores one session. */
  async updateAssignedSessionStatus(form: HTMLFormElement): Promise<void> {
    const { app } = this
    const copy = sessionCancellationCopy[readinessLocale()]
    if (!this.isCoach()) return this.showError(copy.forbidden)
    if (app.state.isBusy) return
    if (!isOnline(this.app.state)) return this.showError(copy.online)

    const sessionId = readString(form, 'assignedSessionId')
    const status = readString(form, 'sessionStatus')
    // The fallback of -1 can't equal a revision that counts from 0, so a form without a readable
    // revision ends as stale.
    const expectedRevision = readNumber(form, 'expectedRevision', -1)
    const reason = readString(form, 'reason')
    const plan = getAssignedPlanById(app.state, readString(form, 'assignedPlanId'))
    // The search includes the session history, so that a cancelled session can be found and
    // restored.
    const session = plan && findSession(plan, sessionId)
    // Catches an outdated form before any request. For example, a form with revision 2 is refused
    // if the local session is already at 3.
    const isCurrent = session && expectedRevision === (session.statusRevision ?? 0)
    // Also covers a missing plan or session, because `isCurrent` is then undefined. After this
    // line both exist and `status` has one of the two allowed values.
    if (!isCurrent || (status !== 'scheduled' && status !== 'cancelled')) return this.showError(copy.stale)
    if (reason.length > MAX_CANCELLATION_REASON_LENGTH) return this.showError(copy.tooLong)

    const write = beginConfirmedWrite(app, 'updateAssignedSessionStatus', {
      describeView: getSelectedAthleteId,
      subject: describeSubject(app.state, plan.id, session.blocks[0]?.id),
    })
    try {
      // An empty reason is left out of the request instead of being sent as an empty string.
      const change: AssignedSessionStatusPayload = { status, expectedRevision, ...(reason && { reason }) }
      const response = await withTimeout(
        write.operation.owner.api.updateAssignedSessionStatus(plan.id, sessionId, change),
      )
      if (!write.invalidateReads()) return
      const changed = readChangedPlanOrThrow(response, plan)
      const confirmed = findSession(changed, sessionId)
      // A successful request is not enough: the answer must show the requested status and a
      // revision that is not older. With an expected revision of 3, an answer with 3 or 4 passes
      // and one with 2 throws. A missing revision counts as -1 and throws even when 0 was
      // expected.
      if (confirmed?.status !== status || (confirmed.statusRevision ?? -1) < expectedRevision) {
        throw new Error('The answer does not confirm the status')
      }
      write.succeed(
        data => mergeSessionStatusSnapshot(data, changed),
        status === 'cancelled' ? copy.savedCancel : copy.savedRestore,
      )
    } catch (error) {
      // Status 409 means a conflict: the server's session differs from what the form was based on.
      // The day is then fetched again so that the coach can decide on current data. Other errors
      // get the general message and no refresh.
      const isStale = error instanceof MobileApiError && error.statusCode === 409
      write.fail(isStale ? copy.stale : copy.failed)
      if (isStale && write.operation.isSameView()) this.refreshDay(plan, ['plans', 'execution'])
      return
    }
    if (write.operation.isSameView()) this.refreshDay(plan, ['plans', 'execution', 'prescriptionChanges'])
  }

  /**
   * Saves the changed targets of one exercise. Does nothing while another exercise is being saved. Refuses
   * the change if the exercise was changed on the server since the coach began to edit.
   */
  async updateAssignedExercise(form: HTMLFormElement): Promise<void> {
    const { app } = this
    // Removes the focus from the form, because the screen is not rendered while a field has the focus.
    blurActiveControl()
    if (!this.isCoach()) {
      return this.showError('Изменять назначенное задание может только тренер или администратор.')
    }
    if (!isOnline(this.app.state)) return this.showError('Для изменения задания нужно подключение к серверу.')
    const id = readString(form, 'assignedPlanId')
    if (!id || !readString(form, 'assignedExerciseId')) {
      return this.showError('Не удалось определить назначенное упражнение.')
    }
    // Without a context the exercise can't be matched to the form, so nothing is sent.
    const context = getAssignedExerciseEditContext(app.state, form)
    if (!context) return this.showError(EXERCISE_CHANGED)
    // There is no `await` between this check and the entry in `assignedExerciseSavesInFlight`
    // below. A second submit therefore can't slip in between; keep it that way when adding steps.
    if (hasPendingAssignedExerciseSave(app)) return

    const { exercise, scope } = context
    const { athleteId } = scope
    // The form is read completely before the first `await`. Input or a new render during the
    // requests then can't change what is compared and sent.
    const baseline = readString(form, 'assignedPrescriptionBaseline')
    const prescription = readPrescription(form)
    // Brings the entered values into the same text form as the baseline and the server's targets,
    // so that they can be compared as strings.
    const enteredTargets = assignedExerciseBaseline(prescription)
    // Prepared while the form is at hand, but called only after the server has confirmed the
    // targets. On every other path the draft stays.
    const clearDraft = createDraftCleanup(form)
    const saveKey = assignedExerciseSaveKey(app, scope)
    app.assignedExerciseSavesInFlight.set(saveKey, app.sessionGeneration)
    // The view is constant here, so selecting another athlete doesn't count as a change of view
    // for this write.
    const write = beginConfirmedWrite(app, 'updateAssignedExercise', {
      describeView: () => null,
      subject: describeSubject(app.state, id),
    })
    const { api } = write.operation.owner
    try {
      // Fetches the current plan first. The screen may be outdated, and the response to the last attempt may
      // have been lost.
      const currentPlan = await fetchCurrentPlan(api, scope, id)
      const currentExercise = currentPlan && findScheduledExercise(currentPlan, exercise.id)
      const currentTargets = currentExercise && assignedExerciseBaseline(currentExercise)
      // Three states of the server are accepted: the targets entered now, the ones editing began
      // with, and the ones from an unconfirmed attempt. Suppose the coach began with 3 sets, sent
      // 4 without getting an answer, and now enters 5. Then 3, 4 and 5 sets on the server all
      // pass, but 6 means that somebody else changed the exercise.
      const isExpected =
        currentTargets &&
        [enteredTargets, baseline, this.unconfirmedPrescriptions.get(saveKey)].includes(currentTargets)
      // Forgotten only after the comparison has used it. If the fetch above fails, the entry stays
      // for the next attempt.
      this.unconfirmedPrescriptions.delete(saveKey)
      if (!isExpected) {
        // Puts the server's plan on the screen although the save is refused, so that the coach can
        // compare it with the draft. The draft and its baseline are not touched.
        if (currentPlan && write.operation.owner.isCurrent()) {
          app.changeData(data => normalizeMobileDataSnapshot(replaceAssignedPlan(data, currentPlan)))
        }
        write.fail(EXERCISE_CHANGED)
        return
      }
      // Recorded before the request, because a request that fails may still have been carried out.
      // The next attempt then recognises these targets as the coach's own.
      this.unconfirmedPrescriptions.set(saveKey, enteredTargets)
      // If the server already has the entered targets, nothing is sent again and the fetched plan
      // serves as the answer. This completes an earlier save whose response was lost.
      const response =
        currentTargets === enteredTargets
          ? { assignedPlan: currentPlan }
          : await withTimeout(api.updateAssignedExercisePrescription(id, exercise.id, prescription))
      if (!write.invalidateReads()) return
      const changed = readChangedPlanOrThrow(response, { id, athleteId })
      // The plan alone doesn't confirm the save; the edited exercise must still be in it, because
      // its targets become the new baseline.
      const saved = findScheduledExercise(changed, exercise.id)
      if (!saved) throw new Error('The answer lacks the exercise')
      this.unconfirmedPrescriptions.delete(saveKey)
      // Updates the baseline before the draft is deleted, so that the form continues from the saved targets.
      updateAssignedExerciseBaseline(app, id, saved)
      clearDraft()
      write.succeed(
        data => normalizeMobileDataSnapshot(replaceAssignedPlan(data, changed)),
        'Задание спортсмена обновлено. Исходный шаблон не изменён.',
      )
    } catch (error) {
      write.fail(error instanceof MobileApiError ? toFriendlyError(error) : EXERCISE_NOT_CONFIRMED)
    } finally {
      // Runs on every exit from the `try`, including the early returns. The entry is deleted
      // before the controls are updated, so that they no longer see this save as pending.
      app.assignedExerciseSavesInFlight.delete(saveKey)
      updateAssignedExercisePendingControls(app)
    }
  }

  private isCoach(): boolean {
    return isCoachRole(this.app.state.session.user?.role)
  }

  /**
   * Clears the last success message, so that it doesn't stand beside the error.
   */
  private showError(error: string): void {
    this.app.update({ error, message: null })
  }

  /**
   * Refreshes the day of a plan after a change, because the response may not contain everything that the
   * server has recalculated.
   */
  private refreshDay({ athleteId, day }: AssignedPlan, domains: readonly TrainingDomain[]): void {
    // Limits the refresh to one athlete and one date; `force` is set because the data was just
    // changed.
    const scope = { athleteId, entryDate: day.dayDate, planMode: 'day' } as const
    this.app.reads.refreshTrainingData({ ...scope, domains, force: true })
  }
}

/** Fetches the current version of a plan. Returns null if it was removed from the schedule. */
async function fetchCurrentPlan(
  api: MobileApiClient,
  { athleteId, day }: FormDraftScope,
  planId: string,
): Promise<AssignedPlan | null> {
  // Reads all plans of the day and picks one. An archived plan counts as removed, and one that
  // fails validation also gives null, which the caller treats as a changed exercise.
  const plans = await new ServerDayRecords(api).fetchPlans(athleteId, day)
  const plan = plans.find(({ id, status }) => id === planId && status !== 'archived')
  return plan && isPlan(plan) ? normalizeAssignedSessionProjection(plan) : null
}

function getSelectedAthleteId({ selectedAthleteId }: AppState): string | null {
  return selectedAthleteId
}

/**
 * Returns the data without a plan, or with the plan moved to the history. Also marks the plan history as not
 * loaded, because its pages have changed.
 */
function withoutPlan(snapshot: MobileDataSnapshot, plan: AssignedPlan, isKept: boolean): MobileDataSnapshot {
  const isOther = ({ id }: AssignedPlan) => id !== plan.id
  // Drops an older history entry with the same id first, so that adding the archived copy below
  // can't create a duplicate.
  const history = snapshot.assignedPlanHistory.filter(isOther)
  // Leaves out the coverage of this athlete only; the loaded history of other athletes stays
  // valid.
  const { [plan.athleteId]: _, ...historyCoverage } = snapshot.historyCoverage ?? {}
  return normalizeMobileDataSnapshot({
    ...snapshot,
    assignedPlans: snapshot.assignedPlans.filter(isOther),
    assignedPlanHistory: isKept ? [{ ...plan, status: 'archived' }, ...history] : history,
    historyCoverage,
    savedAt: new Date().toISOString(),
  })
}

/**
 * Searches cancelled sessions as well, which both the check before a status change and the check
 * of the answer need.
 */
function findSession(plan: AssignedPlan, sessionId: string): AssignedSession | undefined {
  return getPlanSessionsWithHistory(plan).find(({ id }) => id === sessionId)
}

/**
 * Returns the changed plan from a response. Throws if the response doesn't contain this plan, because then
 * the change is not confirmed.
 */
function readChangedPlanOrThrow(
  { assignedPlan }: { assignedPlan: AssignedPlan },
  { id, athleteId }: Pick<AssignedPlan, 'id' | 'athleteId'>,
): AssignedPlan {
  // The athlete is compared as well as the id, so that an answer for somebody else is never merged
  // into this plan.
  if (!isPlan(assignedPlan) || assignedPlan.id !== id || assignedPlan.athleteId !== athleteId) {
    throw new Error('The answer lacks the plan')
  }
  return normalizeAssignedSessionProjection(assignedPlan)
}

/**
 * The same object is used for the comparison and for the request, so a new target field must be
 * added here to take part in either.
 */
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
