import { MobileApiError } from '../../api/request'
import { buildOfflineCoachDayAiReview } from '../../lib/coach-review/offline-review'
import { getCoachDayAiReviewKey } from '../../lib/coach-review/reviews'
import { serializeRestriction } from '../../lib/diary/reported-restriction'
import { toFriendlyError } from '../../lib/friendly-error'
import { getCoachDayCleanSummary } from '../../lib/training/day/coach-day-data'
import { DAY_DATA_KINDS, isDayLoaded, isOutcomeKnown } from '../../lib/training/day-coverage'
import { upsertCoachAiReviewHistory } from '../../storage/snapshot'
import { isReview } from '../../storage/valid-snapshot'
import type { CoachAiReview } from '../../types/coach-review'
import type { MobileApp } from '../app/mobile-app'
import { canLoad } from '../common/not-loaded.view'
import { scrollToCenterAndFocus } from '../common/scroll-to'
import type { AppState } from '../common/state'
import { beginOperation } from '../common/user-operation'
import { findOpenReport } from './open-report'

const DRAFT_MESSAGE = 'Показан локальный черновой разбор. План и дневник не изменены.'

export class CoachReviewActions {
  /** The id of the open report if the coach has just responded to it. */
  private answeredReportId: string | null = null

  constructor(private readonly app: MobileApp) {}

  /**
   * Focuses the button that leads back to the list after the coach has responded to a report. The form, which
   * had the focus, is gone. Does nothing if another report is open or a form is still shown.
   */
  focusBackAfterResponse(reportId: string | null): void {
    const { root, state } = this.app
    const isFormOpen = root.querySelector('[data-coach-inbox-response-form]') !== null
    if (isFormOpen || state.coachDiaryInboxSignalId !== reportId) return
    this.answeredReportId = reportId
    root.querySelector<HTMLElement>('[data-coach-inbox-back]')?.focus()
  }

  /**
   * Scrolls to and focuses a restriction that the athlete has reported after the coach began the response.
   * Also stores this restriction in the response form as the one that the coach has read. Otherwise the
   * response would be refused again.
   */
  showNewRestriction(reportId: string | null): void {
    const { root, state } = this.app
    const form = root.querySelector<HTMLFormElement>('[data-coach-inbox-response-form]')
    const baseVersionField = form?.elements.namedItem('knownVersion')
    const report = findOpenReport(state)
    if (!form || report?.id !== reportId || !(baseVersionField instanceof HTMLInputElement)) return
    baseVersionField.value = serializeRestriction(report.diary.restriction)
    form.dispatchEvent(new Event('kaldrin-persist-draft'))
    scrollToCenterAndFocus(root.querySelector<HTMLElement>('[data-reported-restriction]'))
  }

  /**
   * Returns from a report to the list. If the coach has just responded, focuses the first report of the list
   * instead of the answered one, which has moved down.
   */
  closeReport(): void {
    const { app, answeredReportId } = this
    const isAnswered = answeredReportId !== null && answeredReportId === app.state.coachDiaryInboxSignalId
    this.answeredReportId = null
    app.nestedViews.closeNestedView()
    if (isAnswered) app.root.querySelector<HTMLElement>('[data-coach-inbox-signal]')?.focus()
  }

  /**
   * Requests a review of an athlete's day from the server. Without a connection or after an error, shows a
   * simple review that the app creates itself.
   */
  async generateCoachAiReview(athleteId: string | null, entryDate: string): Promise<void> {
    const { app } = this
    if (app.state.isBusy) return
    if (!athleteId) return app.update({ error: 'Выберите спортсмена для разбора ИИ.' })
    if (canLoad(app.state) && !isDayLoaded(app.state, athleteId, entryDate, ...DAY_DATA_KINDS)) {
      return app.update({ error: 'День ещё загружается. Повторите через несколько секунд.' })
    }
    const day = getCoachDayCleanSummary(app.state, athleteId, entryDate, 'ru')
    if (!isOutcomeKnown(app.state, day) || !isDayLoaded(app.state, athleteId, entryDate, 'execution')) {
      return app.update({ error: 'День загружен не полностью. Повторите, когда он загрузится.' })
    }

    const draft = buildOfflineCoachDayAiReview(day)
    if (!app.state.isOnline) {
      app.update({
        ...this.buildReviewPatch(draft),
        error: null,
        message: 'Нет сети: показан локальный черновой разбор. План и дневник не изменены.',
      })
      return
    }

    const operation = beginOperation(app, 'generateCoachAiReview', {
      patch: { message: 'Формирую разбор ИИ на сервере...', savingKey: 'day-review' },
    })
    const { api, isCurrent } = operation.owner
    try {
      const response = await api.generateCoachDayAiReview(athleteId, entryDate, draft.dayPayload)
      if (!isCurrent()) return
      const review = readReviewOrThrow(response?.review, draft)
      app.changeData(data => ({
        ...data,
        coachAiReviews: upsertCoachAiReviewHistory(data.coachAiReviews, review),
        savedAt: new Date().toISOString(),
      }))
      operation.end(this.buildReviewPatch(review), {
        error: null,
        message: 'Разбор дня сформирован. План и дневник не изменены.',
      })
    } catch (error) {
      if (!isCurrent()) return
      operation.end(this.buildReviewPatch(draft), { error: describeError(error), message: DRAFT_MESSAGE })
    }
  }

  private buildReviewPatch(review: CoachAiReview): Pick<AppState, 'aiReviewByDay'> {
    const key = getCoachDayAiReviewKey(review.athleteId, review.entryDate)
    return { aiReviewByDay: { ...this.app.state.aiReviewByDay, [key]: review } }
  }
}

/** Throws if the response contains no review, or the review of another athlete or day. */
function readReviewOrThrow(review: unknown, { athleteId, entryDate }: CoachAiReview): CoachAiReview {
  if (isReview(review) && review.athleteId === athleteId && review.entryDate === entryDate) return review
  throw new Error('The answer lacks the review')
}

function describeError(error: unknown): string {
  return error instanceof MobileApiError
    ? `Серверный разбор недоступен: ${toFriendlyError(error)}`
    : 'Серверный разбор недоступен.'
}
