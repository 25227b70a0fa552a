import { MobileApiError } from '../../../api/request'
import { todayValue } from '../../../lib/dates'
import {
  acknowledgeCoachResponse,
  serializeAthleteSessionDiary,
} from '../../../lib/diary/athlete-session-diary'
import {
  isCoachDiaryResponseDecision,
  parseCoachDiaryResponse,
  serializeCoachDiaryResponse,
} from '../../../lib/diary/coach-diary-response'
import { isContactStop, parseRestriction } from '../../../lib/diary/reported-restriction'
import { readString, readStringList } from '../../../lib/forms'
import { toFriendlyError } from '../../../lib/friendly-error'
import { readReportedDiary } from '../../../lib/training/report/session-notes'
import { upsertById } from '../../../lib/training/training-records'
import { createDraftCleanup } from '../../../storage/form-draft-binding'
import { isDiaryEntry } from '../../../storage/valid-snapshot'
import { findReportWithUnreadPain } from '../../../sync/base-records'
import { fetchReportWithUnreadPain } from '../../../sync/conflict-check'
import type { CoachDiaryEntry, CoachDiaryPayload } from '../../../types/training'
import type { MobileApp } from '../../app/mobile-app'
import { describeSubject } from '../../common/confirmed-write'

const CONFLICT = 409
const REPORT_CHANGED =
  'Пока вы писали, спортсмен изменил отчёт о боли или ограничении. Прочитайте его и отправьте ответ ещё раз.'

/**
 * Sends the coach's comments and responses, and the athlete's acknowledgements. Queues them if the server
 * can't be reached.
 */
export class CoachDiaryActions {
  constructor(private readonly app: MobileApp) {}

  /**
   * Sends a coach's comment on a day, or the response to an athlete's report. If the athlete has reported a
   * new pain in the meantime, shows the report instead: the response would not take it into account.
   */
  async submitCoachDiary(form: HTMLFormElement): Promise<void> {
    const { app } = this
    const {
      coachDiaryInboxSignalId: openReport,
      coachDiaryResponseDraft,
      isBusy,
      selectedAthleteId,
      selectedDayDate,
    } = app.state
    if (isBusy) return
    const error = getFormError(form)
    if (error) return app.update({ error, message: null })

    const payload = readEntry(form)
    // Looks for a new report of pain in the local data. It can be newer than the screen, which is not
    // rendered while the coach is typing.
    if (findReportWithUnreadPain(app.state.data, { ...payload })) {
      app.update({ error: REPORT_CHANGED, message: null })
      return app.coachReview.showNewRestriction(openReport)
    }
    const clearDraft = createDraftCleanup(form)
    const owner = app.captureSignedInUser()
    let failure: unknown = null
    const send = async (idempotencyKey: string) => {
      const unread = await fetchReportWithUnreadPain(owner.api, payload)
      if (!unread) return owner.api.submitCoachDiary(payload, idempotencyKey)
      if (owner.isCurrent()) app.executionReports.saveExecutionResultsSnapshot([unread])
      throw new MobileApiError(REPORT_CHANGED, CONFLICT)
    }
    const submit = async (idempotencyKey: string) => {
      const { entry } = await send(idempotencyKey).catch((cause: unknown) => {
        failure = cause
        throw cause
      })
      if (!isDiaryEntry(entry) || entry.assignedPlanId !== payload.assignedPlanId) {
        throw new Error('The answer lacks the entry')
      }
      if (owner.isCurrent()) this.saveEntries([entry])
    }
    const savingKey = isResponseForm(form) ? 'coach-answer' : 'coach-diary'
    const outcome = await app.outbox.submitOrQueue('coach-diary', payload, submit, { clearDraft, savingKey })
    const { state } = app
    const hasLeft = state.selectedAthleteId !== selectedAthleteId || state.selectedDayDate !== selectedDayDate
    if (outcome === 'skipped') {
      // Shows the error also if the coach has gone to another report, because the coach assumes that the
      // response was sent.
      if (failure && hasLeft && owner.isCurrent()) this.showFailureElsewhere(payload, failure)
      if (!hasLeft && findReportWithUnreadPain(state.data, { ...payload }))
        app.coachReview.showNewRestriction(openReport)
      return
    }

    // Deletes the sent response from the state, unless the coach has begun another one in the meantime.
    if (JSON.stringify(state.coachDiaryResponseDraft) === JSON.stringify(coachDiaryResponseDraft)) {
      app.setQuietly({ coachDiaryResponseDraft: null })
    }
    if (hasLeft) return
    app.renderInBackground()
    if (isResponseForm(form)) app.coachReview.focusBackAfterResponse(openReport)
  }

  /** Shows an error that names the athlete and the day, because another report is open now. */
  private showFailureElsewhere(
    { assignedBlockIds, assignedPlanId }: CoachDiaryPayload,
    failure: unknown,
  ): void {
    const subject = describeSubject(this.app.state, assignedPlanId, assignedBlockIds[0])
    const error = `Не отправлено: ${subject} ${toFriendlyError(failure)} Текст остался в форме.`
    this.app.updateInBackground({ error, message: null })
  }

  /** Reports to the server that the athlete has read a response of the coach. */
  async acknowledgeCoachDiaryResponse(coachDiaryEntryId: string): Promise<void> {
    const { app } = this
    const { data, isBusy, session } = app.state
    if (isBusy) return
    if (session.user?.role !== 'athlete') {
      return app.update({ error: 'Подтвердить ознакомление может только спортсмен.', message: null })
    }
    const entry = data.coachDiaryEntries.find(({ id }) => id === coachDiaryEntryId)
    const response = parseCoachDiaryResponse(entry?.notes)
    if (!response) {
      return app.update({ error: 'Ответ тренера не найден. Обновите данные.', message: null })
    }

    app.coachMessages.keepMessagePosition(coachDiaryEntryId)
    const { api } = app.captureSignedInUser()
    const outcome = await app.outbox.submitOrQueue(
      'coach-response-acknowledgement',
      { coachDiaryEntryId },
      async idempotencyKey => {
        await api.acknowledgeCoachDiaryResponse(coachDiaryEntryId, idempotencyKey)
      },
    )
    if (outcome === 'skipped') return
    this.markAcknowledged(response.sourceExecutionResultId, coachDiaryEntryId)
    app.updateInBackground({
      message:
        outcome === 'queued'
          ? 'Ознакомление сохранено. Отправим тренеру при появлении интернета.'
          : 'Вы подтвердили ознакомление с решением тренера.',
    })
  }

  /**
   * Stores entries that the server has confirmed. Without this, a report would look unanswered until the next
   * refresh.
   */
  saveEntries(entries: readonly CoachDiaryEntry[]): void {
    if (entries.length === 0) return
    this.app.changeData(data => ({
      ...data,
      coachDiaryEntries: entries.reduce<CoachDiaryEntry[]>(upsertById, data.coachDiaryEntries),
      savedAt: new Date().toISOString(),
    }))
  }

  /**
   * Adds the acknowledgement to the athlete's report, where it is stored. Doesn't change the time of the
   * report, because the newest report of a session determines which diary is shown.
   */
  private markAcknowledged(resultId: string, coachDiaryEntryId: string): void {
    const { data } = this.app.state
    const result = data.executionResults.find(({ id }) => id === resultId)
    const diary = result && readReportedDiary(result)
    if (!diary) return
    const notes = serializeAthleteSessionDiary(acknowledgeCoachResponse(diary, coachDiaryEntryId))
    this.app.executionReports.saveExecutionResultsSnapshot([{ ...result, notes }])
  }
}

/** Returns why the form can't be sent, as a message for the coach. Returns null if it is valid. */
function getFormError(form: HTMLFormElement): string | null {
  if (isResponseForm(form)) {
    const isDecided = isCoachDiaryResponseDecision(readString(form, 'decision'))
    if (!isDecided) return 'Выберите решение тренера.'
    if (!readString(form, 'sourceExecutionResultId')) return 'Не найден исходный отчёт спортсмена.'
  }
  const { athleteId, assignedPlanId, scope, assignedBlockIds, assignedExerciseIds } = readEntry(form)
  if (!athleteId || !assignedPlanId) return 'Выберите спортсмена и день плана.'
  if (!readString(form, 'notes')) return 'Добавьте текст записи тренера.'
  const isAboutNothing = assignedBlockIds.length + assignedExerciseIds.length === 0
  if (scope === 'tasks' && isAboutNothing) return 'Выберите задания или переключите запись на весь день.'
  return null
}

function readEntry(form: HTMLFormElement): CoachDiaryPayload {
  const scope = readString(form, 'scope') === 'tasks' ? 'tasks' : 'day'
  const readTasks = (name: string) => (scope === 'tasks' ? readStringList(form, name) : [])
  const text = readString(form, 'notes')
  return {
    athleteId: readString(form, 'athleteId'),
    assignedPlanId: readString(form, 'assignedPlanId'),
    entryDate: readString(form, 'entryDate') || todayValue(),
    scope,
    notes: isResponseForm(form) ? serializeResponse(form, text) : text,
    assignedBlockIds: readTasks('assignedBlockIds'),
    assignedExerciseIds: readTasks('assignedExerciseIds'),
  }
}

function isResponseForm(form: HTMLFormElement): boolean {
  return form.hasAttribute('data-coach-inbox-response-form')
}

function serializeResponse(form: HTMLFormElement, message: string): string {
  const sourceExecutionResultId = readString(form, 'sourceExecutionResultId')
  const decision = readString(form, 'decision')
  // Stores which reported pain the coach has read. For a contact stop (a response that forbids contact
  // training), this is the pain that the screen shows now. For other responses, it is the pain that was
  // reported when the coach began to write.
  const restriction = isContactStop({ decision })
    ? (form.dataset['shownRestriction'] ?? '')
    : readString(form, 'knownVersion')
  const readRestriction = parseRestriction(restriction)
  return serializeCoachDiaryResponse({ sourceExecutionResultId, decision, message, readRestriction })
}
