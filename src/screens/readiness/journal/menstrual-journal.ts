import type { MobileApiClient } from '../../../api/client'
import { isAccessRefusal, MobileApiError } from '../../../api/request'
import { readinessLocale } from '../../../lib/copy-language'
import { onEach, onFirst, onSubmit } from '../../../lib/hooks'
import { createUuid } from '../../../lib/ids'
import { setMarkup } from '../../../lib/markup'
import type { MenstrualEpisode, MenstrualJournalState } from '../../../types/menstrual-journal'
import {
  type EpisodeDraft,
  isSameEpisode,
  readEpisodeDraft,
  readMenstrualJournal,
  toEpisodeDraft,
} from './episodes'
import { journalCopy } from './menstrual-journal.copy'
import {
  isConsentUnconfirmed,
  isConsentUnsaved,
  type JournalView,
  renderMenstrualJournal,
} from './menstrual-journal.view'

/**
 * The button that confirms a deletion appears where the athlete has just tapped. It ignores taps for this
 * time, so that a double tap doesn't delete anything.
 */
const CONFIRMATION_DELAY_MS = 500

type EpisodeForm = Pick<JournalView, 'editing' | 'draft'>

const EMPTY_FORM: EpisodeForm = { editing: null, draft: {} }

/**
 * The form whose input a request saves. When the request succeeds, the unsaved input of this form is
 * discarded. The input of the other form stays.
 */
type JournalForm = 'consent' | 'episode'
type JournalRequest = (client: MobileApiClient, athleteId: string) => Promise<unknown>

/**
 * The private menstrual journal, a section that renders itself. The loaded journal and unsaved input are kept
 * only in this object, never in local storage or the app's state. They are deleted when the athlete signs out
 * or closes the app.
 */
export class MenstrualJournalController {
  private owner: string | null = null
  private athleteId: string | null = null
  private client: MobileApiClient | null = null
  private host: HTMLElement | null = null
  private view = createView()
  /** Raised by `clear`, so that responses to earlier requests are discarded. */
  private generation = 0
  /**
   * The id of a new episode that the server has not confirmed yet. Every attempt uses the same id, so that a
   * retry after a lost response doesn't create a second episode.
   */
  private pendingCreateId: string | null = null
  /** The unsaved input for a new episode, while the form is used to edit an existing one. */
  private newEpisodeDraft: EpisodeDraft = {}
  private deleteTappedAt = 0

  /**
   * Renders the journal into `host`. If the user has changed, deletes the content first. Call this after
   * every render of the app, without a host if the journal is not visible.
   */
  mount(
    host: HTMLElement | null,
    owner: string | null,
    athleteId: string | null,
    client: MobileApiClient,
    online: boolean,
    locale = readinessLocale(),
  ): void {
    if (owner !== this.owner || athleteId !== this.athleteId) this.clear()
    this.owner = owner
    this.athleteId = athleteId
    this.client = client
    this.host = owner && athleteId ? host : null
    this.updateView({ online, locale })
  }

  /** True if the athlete has typed or changed something that is not saved on the server. */
  hasUnsavedInput(): boolean {
    const { draft, editing } = this.view
    const episode = editing && this.findEpisode(editing.id)
    const isEdited = episode ? !isSameEpisode(draft, episode) : Boolean(draft.startDate)
    return isEdited || isConsentUnsaved(this.view) || Boolean(this.newEpisodeDraft.startDate)
  }

  clear(): void {
    this.generation += 1
    this.owner = null
    this.athleteId = null
    this.discardNewEpisode()
    this.view = { ...createView(), online: this.view.online, locale: this.view.locale }
    this.host?.replaceChildren()
    this.host = null
  }

  /**
   * Sends a request and shows the journal that the server returns. Does nothing while another request is
   * running. Returns true if the response was applied.
   */
  private async sendRequest(request: JournalRequest, form: JournalForm | null = null): Promise<boolean> {
    const { athleteId, client, generation, view } = this
    if (view.busy || !athleteId || !client) return false
    if (!view.online) {
      this.updateView({ error: journalCopy[view.locale].offline })
      return false
    }
    this.updateView({ busy: true, error: '' })

    let patch: Partial<JournalView>
    try {
      const journal = readMenstrualJournal(await request(client, athleteId))
      if (!journal) throw new Error('The answer is no journal')
      if (generation !== this.generation) return false
      patch = this.handleJournalResponse(journal, form)
    } catch (error) {
      if (generation !== this.generation) return false
      patch = this.buildErrorPatch(error)
    }
    this.updateView({ ...patch, busy: false })
    if (patch.error) this.showError()
    return !patch.error
  }

  /**
   * Scrolls up to the error message if the athlete has scrolled past the top of the journal. Otherwise
   * doesn't scroll, even if the journal is further down on the page.
   */
  private showError(): void {
    if (!this.host || this.host.getBoundingClientRect().top >= 0) return
    this.host.querySelector('[role=alert]')?.scrollIntoView({ block: 'nearest' })
  }

  /**
   * Returns the change of the view after a successful request. `form` is the form that the request has saved.
   * Discards the unsaved new episode if the server has stored it or the journal is switched off.
   */
  private handleJournalResponse(
    state: MenstrualJournalState,
    form: JournalForm | null,
  ): Partial<JournalView> {
    // Saving an episode keeps unsaved changes of the consent form. Otherwise the coach's access, which the
    // athlete has just unchecked, would be checked again.
    const consentDraft = form === 'consent' ? null : this.view.consentDraft
    const patch = { state, consentDraft, deleting: null }
    if (!state.consent.enabled) {
      this.discardNewEpisode()
      return { ...patch, ...EMPTY_FORM }
    }
    if (form !== 'episode') return { ...patch, ...this.matchCreatedEpisode(state, this.view) }
    if (!this.view.editing) this.pendingCreateId = null
    return { ...patch, ...this.matchCreatedEpisode(state, this.closeForm()) }
  }

  /**
   * Closes the episode form and returns its next content. After an edit, this is the unsaved input for a new
   * episode that was typed before.
   */
  private closeForm(): EpisodeForm {
    const draft = this.view.editing ? this.newEpisodeDraft : {}
    this.newEpisodeDraft = {}
    return { editing: null, draft }
  }

  /**
   * Checks whether the journal contains the new episode although the response to its request was lost. The
   * server would refuse to create it again. If the input has changed since then, the form now edits the
   * created episode.
   */
  private matchCreatedEpisode(
    { episodes }: MenstrualJournalState,
    { draft, editing }: EpisodeForm,
  ): EpisodeForm {
    const created = episodes.find(({ id }) => id === this.pendingCreateId)
    const isSaved = created && isSameEpisode(editing ? this.newEpisodeDraft : draft, created)
    if (isSaved) this.discardNewEpisode()
    if (!created || editing) return { draft, editing }
    this.pendingCreateId = null
    return isSaved ? EMPTY_FORM : { draft, editing: draft.startDate ? created : null }
  }

  private discardNewEpisode(): void {
    this.pendingCreateId = null
    this.newEpisodeDraft = {}
  }

  /**
   * Returns the error message. If the server denies access, also removes the loaded journal from the screen.
   * The input stays.
   */
  private buildErrorPatch(error: unknown): Partial<JournalView> {
    const { conflict, failure } = journalCopy[this.view.locale]
    const isConflict = error instanceof MobileApiError && error.statusCode === 409
    return { error: isConflict ? conflict : failure, ...(isAccessRefusal(error) && { state: null }) }
  }

  private updateView(patch: Partial<JournalView>): void {
    this.view = { ...this.view, ...patch }
    this.render()
  }

  private render(): void {
    if (!this.host) return
    setMarkup(this.host, renderMenstrualJournal(this.view))
    this.bind(this.host)
  }

  private bind(host: HTMLElement): void {
    onFirst(host, 'data-journal-load', 'click', () =>
      this.sendRequest((client, athleteId) => client.getMenstrualJournal(athleteId)),
    )
    onFirst<HTMLFormElement>(host, 'data-journal-consent', 'change', form => this.changeConsent(form))
    onSubmit(host, 'data-journal-consent', () => this.saveConsent())
    onFirst<HTMLFormElement>(host, 'data-journal-episode', 'input', form => this.changeEpisode(form))
    onFirst<HTMLFormElement>(host, 'data-journal-episode', 'change', form => this.changeEpisode(form))
    onSubmit(host, 'data-journal-episode', form => this.saveEpisode(form))
    onFirst(host, 'data-journal-cancel', 'click', () => this.closeEpisode())
    onEach(host, 'data-journal-edit', 'click', ({ dataset }) => this.openEpisode(dataset['journalEdit']))
    onEach(host, 'data-journal-delete', 'click', ({ dataset }) =>
      this.deleteEpisode(dataset['journalDelete']),
    )
    onFirst(host, 'data-journal-cancel-delete', 'click', () => this.updateView({ deleting: null }))
  }

  /**
   * Updates the unsaved consent. The journal can be shared with the coach only if it is enabled. Doesn't
   * render, so that the checkbox keeps the focus.
   */
  private changeConsent(form: HTMLFormElement): void {
    const enabled = getField(form, 'enabled').checked
    const share = getField(form, 'shareWithCoach')
    share.checked &&= enabled
    share.disabled = !enabled
    this.view = { ...this.view, consentDraft: { enabled, shareWithCoach: share.checked } }
    const unsaved = form.querySelector<HTMLElement>('[data-journal-unsaved]')
    if (unsaved) unsaved.hidden = !isConsentUnsaved(this.view)
  }

  private saveConsent(): void {
    const { consentDraft, state } = this.view
    if (state) this.sendConsent(consentDraft ?? state.consent, state.consent.version, 'consent')
  }

  /** Sends a consent that replaces the given version. Returns true if the server has saved the consent. */
  private async sendConsent(
    { enabled, shareWithCoach }: NonNullable<JournalView['consentDraft']>,
    expectedVersion: number,
    form: JournalForm | null = null,
  ): Promise<boolean> {
    const isSaved = await this.sendRequest((client, athleteId) => {
      this.view = { ...this.view, unansweredConsentVersion: expectedVersion }
      return client.saveMenstrualConsent({ enabled, shareWithCoach, expectedVersion }, athleteId)
    }, form)
    if (isSaved) this.updateView({ unansweredConsentVersion: null })
    return isSaved
  }

  private changeEpisode(form: HTMLFormElement): void {
    const draft = readDraft(form)
    const end = getField(form, 'endDate')
    end.min = draft.startDate ?? ''
    end.setCustomValidity('')
    this.view = { ...this.view, draft }
  }

  /**
   * Revokes the coach's access before an episode is sent, if the athlete has unchecked it without saving.
   * Returns false if this fails. Newly checked access is not sent here, only with the button of the consent
   * form.
   */
  private async revokeUncheckedAccess(): Promise<boolean> {
    const { consentDraft, state } = this.view
    const mayBeShared = state?.consent.shareWithCoach || isConsentUnconfirmed(this.view)
    if (!state || !mayBeShared || consentDraft?.shareWithCoach !== false) return true
    const { enabled, version } = state.consent
    return this.sendConsent({ enabled, shareWithCoach: false }, version)
  }

  private async saveEpisode(form: HTMLFormElement): Promise<void> {
    const { locale, state } = this.view
    if (!state?.consent.enabled) return
    this.changeEpisode(form)
    const episode = readEpisodeDraft(this.view.draft)
    if (episode.endDate && episode.endDate < episode.startDate) {
      const end = getField(form, 'endDate')
      end.setCustomValidity(journalCopy[locale].end)
      end.reportValidity()
      return
    }
    if (await this.revokeUncheckedAccess()) this.sendEpisode()
  }

  private sendEpisode(): void {
    const { draft, editing, state } = this.view
    // The form is empty if the last response contained the new episode: an earlier request has created it.
    if (!state || !draft.startDate) return
    const episode = readEpisodeDraft(draft)
    if (!editing) this.pendingCreateId ??= createUuid()
    const id = editing?.id ?? this.pendingCreateId ?? ''
    const expected = { expectedVersion: editing?.version ?? 0, consentVersion: state.consent.version }
    this.sendRequest(
      (client, athleteId) => client.saveMenstrualEpisode(id, { ...episode, ...expected }, athleteId),
      'episode',
    )
  }

  private openEpisode(id: string | undefined): void {
    const episode = this.findEpisode(id)
    if (!episode) return
    if (!this.view.editing) this.newEpisodeDraft = this.view.draft
    this.updateView({ editing: episode, draft: toEpisodeDraft(episode) })
    // Focuses the heading of the form. This also scrolls to the form, which is above the list.
    this.host?.querySelector<HTMLElement>('[data-journal-episode] h4')?.focus()
  }

  private closeEpisode(): void {
    const { state } = this.view
    if (state) this.updateView(this.matchCreatedEpisode(state, this.closeForm()))
  }

  private deleteEpisode(id: string | undefined): void {
    const episode = this.findEpisode(id)
    if (!episode) return
    const { deleting, editing } = this.view
    if (deleting !== episode.id) {
      this.deleteTappedAt = Date.now()
      this.updateView({ deleting: episode.id })
    } else if (Math.abs(Date.now() - this.deleteTappedAt) >= CONFIRMATION_DELAY_MS) {
      this.sendRequest(
        (client, athleteId) => client.deleteMenstrualEpisode(episode.id, episode.version, athleteId),
        editing?.id === episode.id ? 'episode' : null,
      )
    }
  }

  private findEpisode(id: string | undefined): MenstrualEpisode | undefined {
    return this.view.state?.episodes.find(episode => episode.id === id)
  }
}

function createView(): JournalView {
  return {
    state: null,
    busy: false,
    online: false,
    locale: 'ru',
    error: '',
    ...EMPTY_FORM,
    consentDraft: null,
    unansweredConsentVersion: null,
    deleting: null,
  }
}

function readDraft(form: HTMLFormElement): EpisodeDraft {
  return Object.fromEntries(new FormData(form)) as EpisodeDraft
}

function getField(form: HTMLFormElement, name: string): HTMLInputElement {
  return form.elements.namedItem(name) as HTMLInputElement
}
