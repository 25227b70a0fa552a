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

/** What coach and athlete tell each other about a training day. All of it may wait for the network. */
export class CoachDiaryActions {
  constructor(private readonly app: MobileApp) {}

  /** Sends a comment on a day, or the answer to an athlete's report. */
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
    const error = findObstacle(form)
    if (error) return app.update({ error, message: null })

    const payload = readEntry(form)
    // The page waits for whoever types, and the phone may know more than it shows.
    if (findReportWithUnreadPain(app.state.data, { ...payload })) {
      app.update({ error: REPORT_CHANGED, message: null })
      return app.coachReview.showChangedReport(openReport)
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
      if (owner.isCurrent()) this.enterEntries([entry])
    }
    const savingKey = isResponseForm(form) ? 'coach-answer' : 'coach-diary'
    const outcome = await app.outbox.submitOrQueue('coach-diary', payload, submit, { clearDraft, savingKey })
    const { state } = app
    const isLeft = state.selectedAthleteId !== selectedAthleteId || state.selectedDayDate !== selectedDayDate
    if (outcome === 'skipped') {
      // Whoever has gone on to the next report takes this one for answered.
      if (failure && isLeft && owner.isCurrent()) this.tellOfFailure(payload, failure)
      if (!isLeft && findReportWithUnreadPain(state.data, { ...payload }))
        app.coachReview.showChangedReport(openReport)
      return
    }

    // An answer that was begun in the meantime stays.
    if (JSON.stringify(state.coachDiaryResponseDraft) === JSON.stringify(coachDiaryResponseDraft)) {
      app.setQuietly({ coachDiaryResponseDraft: null })
    }
    if (isLeft) return
    app.renderInBackground()
    if (isResponseForm(form)) app.coachReview.leadOnFrom(openReport)
  }

  private tellOfFailure({ assignedBlockIds, assignedPlanId }: CoachDiaryPayload, failure: unknown): void {
    const subject = describeSubject(this.app.state, assignedPlanId, assignedBlockIds[0])
    const error = `Не отправлено: ${subject} ${toFriendlyError(failure)} Текст остался в форме.`
    this.app.updateInBackground({ error, message: null })
  }

  /** The athlete has read the coach's answer. */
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

    app.coachMessages.keepPlace(coachDiaryEntryId)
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

  /** Before the next read brings them: a report whose answer has left the queue would ask for another one. */
  enterEntries(entries: readonly CoachDiaryEntry[]): void {
    if (entries.length === 0) return
    this.app.changeData(data => ({
      ...data,
      coachDiaryEntries: entries.reduce<CoachDiaryEntry[]>(upsertById, data.coachDiaryEntries),
      savedAt: new Date().toISOString(),
    }))
  }

  /**
   * The acknowledgement stands in the athlete's own report, and shows there before the server has it. The
   * report's time stays: it tells which one of the session's blocks holds the newest answers.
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

/** What keeps the form from being sent, in words for the coach. */
function findObstacle(form: HTMLFormElement): string | null {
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
    notes: isResponseForm(form) ? writeResponse(form, text) : text,
    assignedBlockIds: readTasks('assignedBlockIds'),
    assignedExerciseIds: readTasks('assignedExerciseIds'),
  }
}

function isResponseForm(form: HTMLFormElement): boolean {
  return form.hasAttribute('data-coach-inbox-response-form')
}

function writeResponse(form: HTMLFormElement, message: string): string {
  const sourceExecutionResultId = readString(form, 'sourceExecutionResultId')
  const decision = readString(form, 'decision')
  // Advice was meant for what the report said when it was begun; a stop answers what stands there now.
  const known = isContactStop({ decision })
    ? (form.dataset['shownRestriction'] ?? '')
    : readString(form, 'knownVersion')
  const readRestriction = parseRestriction(known)
  return serializeCoachDiaryResponse({ sourceExecutionResultId, decision, message, readRestriction })
}
