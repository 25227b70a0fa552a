import { MobileApiError } from '../../api/request'
import { readinessLocale } from '../../lib/copy-language'
import { todayValue } from '../../lib/dates'
import { hasActiveEditableControl } from '../../lib/forms'
import { validateNumberFields } from '../../lib/number-fields'
import { getReadinessDraftScope } from '../../lib/readiness/draft-scope'
import { readinessCopy } from '../../lib/readiness/readiness.copy'
import { getReadinessEntriesForAthlete, upsertReadinessHistory } from '../../lib/readiness/readiness-day'
import {
  isSavedDraft,
  parseReadinessDraft,
  type ReadinessFormFields,
} from '../../lib/readiness/readiness-form'
import { createDraftCleanup, setDraftBaseVersion } from '../../storage/form-draft-binding'
import { clearFormDraft, loadFormDraft } from '../../storage/form-drafts'
import { loadQueue } from '../../storage/local-store'
import { isReadinessEntry } from '../../storage/valid-snapshot'
import { findPendingReadiness } from '../../sync/pending-readiness'
import type { ReadinessEntry } from '../../types/readiness'
import type { MobileApp } from '../app/mobile-app'
import { chooseReadinessDate } from '../common/readiness-date'
import { leadTo } from '../common/scroll-to'
import { canAnswerDay, getChosenReadinessDate, getShownReadinessDate } from './shown-day'

export class ReadinessActions {
  constructor(private readonly app: MobileApp) {}

  /** Sends the check-in of a day, or keeps it until the server can be reached. */
  async submitReadiness(form: HTMLFormElement): Promise<void> {
    const { app } = this
    if (app.state.isBusy) return
    validateNumberFields(form)
    const payload = parseReadinessDraft(readFormFields(form), todayValue())
    if (!payload || !form.reportValidity()) return app.refuse(readinessCopy[readinessLocale()].invalid)

    const athleteId = app.state.session.user?.athleteId ?? null
    const clearDraft = createDraftCleanup(form)
    // Midnight may pass before the answer.
    const sentDay = chooseReadinessDate(payload.entryDate)
    const owner = app.captureSignedInUser()
    const submit = async (idempotencyKey: string) => {
      const answer = await owner.api.submitReadiness(payload, idempotencyKey, athleteId)
      if (!owner.isCurrent()) return
      const entry = answer?.entry
      if (
        !isReadinessEntry(entry) ||
        entry.athleteId !== athleteId ||
        entry.entryDate !== payload.entryDate
      ) {
        throw new MobileApiError('Readiness response does not match the submitted athlete and date', 502)
      }
      clearDraft()
      app.changeData(data => ({
        ...data,
        readinessEntry: entry,
        readinessHistory: upsertReadinessHistory(data.readinessHistory, entry),
        savedAt: new Date().toISOString(),
      }))
      this.renewDrafts([entry])
      this.dropSavedDrafts()
      this.lock(sentDay)
    }
    const outcome = await app.outbox.submitOrQueue('readiness', payload, submit, { clearDraft })
    if (outcome === 'queued') {
      this.lock(sentDay)
      app.renderInBackground()
    }
    if (outcome === 'queued' || outcome === 'submitted') this.showOutcome(payload.entryDate)
  }

  /** What the answers have come to stands at the top of the screen, a long way above the button. */
  private showOutcome(sentDate: string): void {
    const { app } = this
    const isShown =
      app.state.selectedScreen === 'readiness' && getShownReadinessDate(app.state, todayValue()) === sentDate
    if (!isShown || hasActiveEditableControl()) return
    leadTo(app.root.querySelector<HTMLElement>('.screen-head h2'))
    app.scrollToScreenTop()
  }

  /** An older day that the phone does not hold is asked for before its questions are shown. */
  readShownDay(): void {
    const { reads, state } = this.app
    const today = todayValue()
    const entryDate = getShownReadinessDate(state, today)
    const isShown = state.selectedScreen === 'readiness' && state.session.user?.role === 'athlete'
    if (!isShown || canAnswerDay(state, entryDate, today)) return
    reads.refreshTrainingData({ domains: ['readiness'], entryDate, planMode: 'day' })
  }

  /** Whatever the athlete types of these days from now on goes on from what the server has saved. */
  renewDrafts(saved: readonly ReadinessEntry[]): void {
    for (const { assessment, entryDate } of saved) {
      const scope = getReadinessDraftScope(this.app.state.session, entryDate)
      if (scope) setDraftBaseVersion(scope, assessment?.calculatedAt ?? '')
    }
  }

  /**
   * A check-in may have arrived just as the phone closed the page, or have been opened again from the queue and left
   * as it was: nothing of it is unsent any more. While another version is on its way, its draft may be the newer one.
   */
  dropSavedDrafts(): void {
    const { data, isBusy, session } = this.app.state
    if (isBusy) return
    const queue = loadQueue()
    for (const entry of getReadinessEntriesForAthlete({ data }, session.user?.athleteId)) {
      const scope = getReadinessDraftScope(session, entry.entryDate)
      const draft = scope && loadFormDraft(scope)
      const isWaiting = findPendingReadiness({ queue, session }, entry.entryDate) !== null
      if (draft && !isWaiting && isSavedDraft(draft, entry)) clearFormDraft(scope)
    }
  }

  /** The day stays on the screen as it was sent, unless the athlete has gone on to another one. */
  private lock(sentDay: ReturnType<typeof chooseReadinessDate>): void {
    const chosen = getChosenReadinessDate(this.app.state, todayValue())
    const hasGoneOn = chosen !== null && chosen !== sentDay.readinessSelectedDate
    if (!hasGoneOn) this.app.setQuietly({ readinessEditMode: false, ...sentDay })
  }
}

function readFormFields(form: HTMLFormElement): ReadinessFormFields {
  const texts = [...new FormData(form)].filter(
    (field): field is [string, string] => typeof field[1] === 'string',
  )
  return Object.fromEntries(texts)
}
