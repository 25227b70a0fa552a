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
import { canRead } from '../common/not-loaded.view'
import { leadIntoMiddle } from '../common/scroll-to'
import type { AppState } from '../common/state'
import { beginOperation } from '../common/user-operation'
import { findOpenReport } from './open-report'

const DRAFT_SHOWN = 'Показан локальный черновой разбор. План и дневник не изменены.'

export class CoachReviewActions {
  /** Open, and answered a moment ago. */
  private answeredReport: string | null = null

  constructor(private readonly app: MobileApp) {}

  /** The form was the last thing on the page: the way to the next report comes to whoever has sent it. */
  leadOnFrom(report: string | null): void {
    const { root, state } = this.app
    const isStillWriting = root.querySelector('[data-coach-inbox-response-form]') !== null
    if (isStillWriting || state.coachDiaryInboxSignalId !== report) return
    this.answeredReport = report
    root.querySelector<HTMLElement>('[data-coach-inbox-back]')?.focus()
  }

  /** An answer was held back for what its report says by now: what was typed goes on from there, once that is read. */
  showChangedReport(answered: string | null): void {
    const { root, state } = this.app
    const form = root.querySelector<HTMLFormElement>('[data-coach-inbox-response-form]')
    const known = form?.elements.namedItem('knownVersion')
    const report = findOpenReport(state)
    if (!form || report?.id !== answered || !(known instanceof HTMLInputElement)) return
    known.value = serializeRestriction(report.diary.restriction)
    form.dispatchEvent(new Event('kaldrin-persist-draft'))
    leadIntoMiddle(root.querySelector<HTMLElement>('[data-reported-restriction]'))
  }

  /** An answered report goes down the list, and its coach goes on with what stands at the head of it now. */
  closeReport(): void {
    const { app, answeredReport } = this
    const isAnswered = answeredReport !== null && answeredReport === app.state.coachDiaryInboxSignalId
    this.answeredReport = null
    app.nestedViews.closeNestedView()
    if (isAnswered) app.root.querySelector<HTMLElement>('[data-coach-inbox-signal]')?.focus()
  }

  /** Has the server review an athlete's day. Without it the phone says what it can by itself. */
  async generateCoachAiReview(athleteId: string | null, entryDate: string): Promise<void> {
    const { app } = this
    if (app.state.isBusy) return
    if (!athleteId) return app.update({ error: 'Выберите спортсмена для разбора ИИ.' })
    if (canRead(app.state) && !isDayLoaded(app.state, athleteId, entryDate, ...DAY_DATA_KINDS)) {
      return app.update({ error: 'День ещё загружается. Повторите через несколько секунд.' })
    }
    const day = getCoachDayCleanSummary(app.state, athleteId, entryDate, 'ru')
    if (!isOutcomeKnown(app.state, day) || !isDayLoaded(app.state, athleteId, entryDate, 'execution')) {
      return app.update({ error: 'День загружен не полностью. Повторите, когда он загрузится.' })
    }

    const draft = buildOfflineCoachDayAiReview(day)
    if (!app.state.isOnline) {
      app.update({
        ...this.show(draft),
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
      const answer = await api.generateCoachDayAiReview(athleteId, entryDate, draft.dayPayload)
      if (!isCurrent()) return
      const review = readReview(answer?.review, draft)
      app.changeData(data => ({
        ...data,
        coachAiReviews: upsertCoachAiReviewHistory(data.coachAiReviews, review),
        savedAt: new Date().toISOString(),
      }))
      operation.end(this.show(review), {
        error: null,
        message: 'Разбор дня сформирован. План и дневник не изменены.',
      })
    } catch (error) {
      if (!isCurrent()) return
      operation.end(this.show(draft), { error: describeFailure(error), message: DRAFT_SHOWN })
    }
  }

  private show(review: CoachAiReview): Pick<AppState, 'aiReviewByDay'> {
    const key = getCoachDayAiReviewKey(review.athleteId, review.entryDate)
    return { aiReviewByDay: { ...this.app.state.aiReviewByDay, [key]: review } }
  }
}

/** A review of somebody else's day would be read as one of this. */
function readReview(review: unknown, { athleteId, entryDate }: CoachAiReview): CoachAiReview {
  if (isReview(review) && review.athleteId === athleteId && review.entryDate === entryDate) return review
  throw new Error('The answer lacks the review')
}

function describeFailure(error: unknown): string {
  return error instanceof MobileApiError
    ? `Серверный разбор недоступен: ${toFriendlyError(error)}`
    : 'Серверный разбор недоступен.'
}
