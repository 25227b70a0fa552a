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
import { buildReadinessDatePatch } from '../common/readiness-date'
import { scrollToAndFocus } from '../common/scroll-to'
import { canShowReadinessForm, getSelectedReadinessDate, getShownReadinessDate } from './shown-day'

export class ReadinessActions {
  constructor(private readonly app: MobileApp) {}

  /** Sends the readiness entry of a day, or queues it if the server can't be reached. */
  async submitReadiness(form: HTMLFormElement): Promise<void> {
    const { app } = this
    if (app.state.isBusy) return
    validateNumberFields(form)
    const payload = parseReadinessDraft(readFormFields(form), todayValue())
    if (!payload || !form.reportValidity()) return app.refuse(readinessCopy[readinessLocale()].invalid)

    const athleteId = app.state.session.user?.athleteId ?? null
    const clearDraft = createDraftCleanup(form)
    // Captures the day before the request, because midnight may pass before the response.
    const submittedDay = buildReadinessDatePatch(payload.entryDate)
    const owner = app.captureSignedInUser()
    const submit = async (idempotencyKey: string) => {
      const response = await owner.api.submitReadiness(payload, idempotencyKey, athleteId)
      if (!owner.isCurrent()) return
      const entry = response?.entry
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
      this.updateDraftBaseVersions([entry])
      this.deleteSavedDrafts()
      this.showSubmittedDay(submittedDay)
    }
    const outcome = await app.outbox.submitOrQueue('readiness', payload, submit, { clearDraft })
    if (outcome === 'queued') {
      this.showSubmittedDay(submittedDay)
      app.renderInBackground()
    }
    if (outcome === 'queued' || outcome === 'submitted') this.scrollToResult(payload.entryDate)
  }

  /**
   * Scrolls to the top of the screen, where the result of the answers is shown. Does nothing if the athlete
   * has opened another day or screen, or is using a field.
   */
  private scrollToResult(sentDate: string): void {
    const { app } = this
    const isShown =
      app.state.selectedScreen === 'readiness' && getShownReadinessDate(app.state, todayValue()) === sentDate
    if (!isShown || hasActiveEditableControl()) return
    scrollToAndFocus(app.root.querySelector<HTMLElement>('.screen-head h2'))
    app.scrollToScreenTop()
  }

  /**
   * Fetches the day that is open on the readiness screen if it is not loaded yet. Its form is shown only
   * afterwards.
   */
  fetchShownDay(): void {
    const { reads, state } = this.app
    const today = todayValue()
    const entryDate = getShownReadinessDate(state, today)
    const isShown = state.selectedScreen === 'readiness' && state.session.user?.role === 'athlete'
    if (!isShown || canShowReadinessForm(state, entryDate, today)) return
    reads.refreshTrainingData({ domains: ['readiness'], entryDate, planMode: 'day' })
  }

  /**
   * Sets the base version of the drafts to the entries that the server has just saved. Otherwise the
   * athlete's own entry would look like a change by somebody else.
   */
  updateDraftBaseVersions(saved: readonly ReadinessEntry[]): void {
    for (const { assessment, entryDate } of saved) {
      const scope = getReadinessDraftScope(this.app.state.session, entryDate)
      if (scope) setDraftBaseVersion(scope, assessment?.calculatedAt ?? '')
    }
  }

  /**
   * Deletes drafts that contain exactly what the server has saved. Such drafts remain if the app was closed
   * before the response, or if a queued entry was opened and not changed. Skips days with a queued entry,
   * whose draft may be newer.
   */
  deleteSavedDrafts(): void {
    const { data, isBusy, session } = this.app.state
    if (isBusy) return
    const queue = loadQueue()
    for (const entry of getReadinessEntriesForAthlete({ data }, session.user?.athleteId)) {
      const scope = getReadinessDraftScope(session, entry.entryDate)
      const draft = scope && loadFormDraft(scope)
      const isPending = findPendingReadiness({ queue, session }, entry.entryDate) !== null
      if (draft && !isPending && isSavedDraft(draft, entry)) clearFormDraft(scope)
    }
  }

  /** Shows the sent answers as read-only, unless the athlete has opened another day since. */
  private showSubmittedDay(submittedDay: ReturnType<typeof buildReadinessDatePatch>): void {
    const selectedDate = getSelectedReadinessDate(this.app.state, todayValue())
    const isOtherDayOpen = selectedDate !== null && selectedDate !== submittedDay.readinessSelectedDate
    if (!isOtherDayOpen) this.app.setQuietly({ readinessEditMode: false, ...submittedDay })
  }
}

function readFormFields(form: HTMLFormElement): ReadinessFormFields {
  const texts = [...new FormData(form)].filter(
    (field): field is [string, string] => typeof field[1] === 'string',
  )
  return Object.fromEntries(texts)
}
