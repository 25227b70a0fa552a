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
import { isConsentChanged, type JournalView, renderMenstrualJournal } from './menstrual-journal.view'

/** The confirming button appears under the finger: the second tap of a double tap must not be the confirmation. */
const CONFIRMATION_DELAY_MS = 500

type EpisodeForm = Pick<JournalView, 'editing' | 'draft'>

const EMPTY_FORM: EpisodeForm = { editing: null, draft: {} }

/** The form that an answer ends. What is open in the other one stays as it is. */
type JournalForm = 'consent' | 'episode'
type JournalRequest = (client: MobileApiClient, athleteId: string) => Promise<unknown>

/**
 * The private journal of the cycle, a section that draws itself. What the server has answered and what is typed stay
 * in this object alone, through every render, until the athlete signs out or closes the application.
 */
export class MenstrualJournalController {
  private owner: string | null = null
  private athleteId: string | null = null
  private client: MobileApiClient | null = null
  private host: HTMLElement | null = null
  private view = createView()
  /** Raised by every clear: an answer to what was asked before is dropped. */
  private generation = 0
  /** Every attempt to save a new episode bears one id: after a lost reply there is still one episode. */
  private pendingCreateId: string | null = null
  /** The new entry that gave way to an edit. */
  private newDraft: EpisodeDraft = {}
  private deletingSince = 0

  /** Call it after every render of the page; without a host the journal waits unseen. */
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
    this.show({ online, locale })
  }

  /** Whether anything is typed or ticked that the server does not have yet. */
  hasUnsavedInput(): boolean {
    const { draft, editing } = this.view
    const edited = editing && this.findEpisode(editing.id)
    const isEdited = edited ? !isSameEpisode(draft, edited) : Boolean(draft.startDate)
    return isEdited || isConsentChanged(this.view) || Boolean(this.newDraft.startDate)
  }

  clear(): void {
    this.generation += 1
    this.owner = null
    this.athleteId = null
    this.forgetNewEntry()
    this.view = { ...createView(), online: this.view.online, locale: this.view.locale }
    this.host?.replaceChildren()
    this.host = null
  }

  /** One call at a time; each answers with the whole journal. True once its answer is in the journal. */
  private async run(request: JournalRequest, form: JournalForm | null = null): Promise<boolean> {
    const { athleteId, client, generation, view } = this
    if (view.busy || !athleteId || !client) return false
    if (!view.online) {
      this.show({ error: journalCopy[view.locale].offline })
      return false
    }
    this.show({ busy: true, error: '' })

    let patch: Partial<JournalView>
    try {
      const journal = readMenstrualJournal(await request(client, athleteId))
      if (!journal) throw new Error('The answer is no journal')
      if (generation !== this.generation) return false
      patch = this.takeAnswer(journal, form)
    } catch (error) {
      if (generation !== this.generation) return false
      patch = this.describeFailure(error)
    }
    this.show({ ...patch, busy: false })
    if (patch.error) this.showError()
    return !patch.error
  }

  /** It stands above the forms and the list, far from their buttons. Whoever has left the journal is not called back. */
  private showError(): void {
    if (!this.host || this.host.getBoundingClientRect().top >= 0) return
    this.host.querySelector('[role=alert]')?.scrollIntoView({ block: 'nearest' })
  }

  private takeAnswer(state: MenstrualJournalState, form: JournalForm | null): Partial<JournalView> {
    // Access that she has withdrawn on the page and not yet saved must not come back with an episode.
    const consentDraft = form === 'consent' ? null : this.view.consentDraft
    const answered = { state, consentDraft, deleting: null }
    if (!state.consent.enabled) {
      this.forgetNewEntry()
      return { ...answered, ...EMPTY_FORM }
    }
    if (form !== 'episode') return { ...answered, ...this.findCreated(state, this.view) }
    if (!this.view.editing) this.pendingCreateId = null
    return { ...answered, ...this.findCreated(state, this.leaveForm()) }
  }

  /** A new entry that was begun before an edit comes back after it. */
  private leaveForm(): EpisodeForm {
    const draft = this.view.editing ? this.newDraft : {}
    this.newDraft = {}
    return { editing: null, draft }
  }

  /**
   * A new episode may have arrived although its reply was lost: sent as new once more, it would be refused for ever.
   * What was typed since then corrects it.
   */
  private findCreated({ episodes }: MenstrualJournalState, { draft, editing }: EpisodeForm): EpisodeForm {
    const created = episodes.find(({ id }) => id === this.pendingCreateId)
    const isKnown = created && isSameEpisode(editing ? this.newDraft : draft, created)
    if (isKnown) this.forgetNewEntry()
    if (!created || editing) return { draft, editing }
    this.pendingCreateId = null
    return isKnown ? EMPTY_FORM : { draft, editing: draft.startDate ? created : null }
  }

  private forgetNewEntry(): void {
    this.pendingCreateId = null
    this.newDraft = {}
  }

  /** Whoever may not see the journal any more does not go on seeing it; all that is typed stays. */
  private describeFailure(error: unknown): Partial<JournalView> {
    const { conflict, failure } = journalCopy[this.view.locale]
    const isConflict = error instanceof MobileApiError && error.statusCode === 409
    return { error: isConflict ? conflict : failure, ...(isAccessRefusal(error) && { state: null }) }
  }

  private show(patch: Partial<JournalView>): void {
    this.view = { ...this.view, ...patch }
    this.draw()
  }

  private draw(): void {
    if (!this.host) return
    setMarkup(this.host, renderMenstrualJournal(this.view))
    this.bind(this.host)
  }

  private bind(host: HTMLElement): void {
    onFirst(host, 'data-journal-load', 'click', () =>
      this.run((client, athleteId) => client.getMenstrualJournal(athleteId)),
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
    onFirst(host, 'data-journal-cancel-delete', 'click', () => this.show({ deleting: null }))
  }

  /** The coach can see only what is collected. Nothing is drawn anew: the box in use keeps the focus. */
  private changeConsent(form: HTMLFormElement): void {
    const enabled = getField(form, 'enabled').checked
    const share = getField(form, 'shareWithCoach')
    share.checked &&= enabled
    share.disabled = !enabled
    this.view = { ...this.view, consentDraft: { enabled, shareWithCoach: share.checked } }
    const unsaved = form.querySelector<HTMLElement>('[data-journal-unsaved]')
    if (unsaved) unsaved.hidden = !isConsentChanged(this.view)
  }

  private saveConsent(): void {
    const { consentDraft, state } = this.view
    if (!state) return
    const input = { ...(consentDraft ?? state.consent), expectedVersion: state.consent.version }
    this.run((client, athleteId) => client.saveMenstrualConsent(input, athleteId), 'consent')
  }

  private changeEpisode(form: HTMLFormElement): void {
    const draft = readDraft(form)
    const end = getField(form, 'endDate')
    end.min = draft.startDate ?? ''
    end.setCustomValidity('')
    this.view = { ...this.view, draft }
  }

  /** An access that she has unticked ends before the entry goes out. One that she has ticked waits for its own button. */
  private async withdrawAccess(): Promise<boolean> {
    const { consentDraft, state } = this.view
    if (!state?.consent.shareWithCoach || consentDraft?.shareWithCoach !== false) return true
    const { enabled, version } = state.consent
    const input = { enabled, shareWithCoach: false, expectedVersion: version }
    return this.run((client, athleteId) => client.saveMenstrualConsent(input, athleteId))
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
    if (await this.withdrawAccess()) this.sendEpisode()
  }

  private sendEpisode(): void {
    const { draft, editing, state } = this.view
    // The last answer may have shown that the entry had arrived before.
    if (!state || !draft.startDate) return
    const episode = readEpisodeDraft(draft)
    if (!editing) this.pendingCreateId ??= createUuid()
    const id = editing?.id ?? this.pendingCreateId ?? ''
    const expected = { expectedVersion: editing?.version ?? 0, consentVersion: state.consent.version }
    this.run(
      (client, athleteId) => client.saveMenstrualEpisode(id, { ...episode, ...expected }, athleteId),
      'episode',
    )
  }

  private openEpisode(id: string | undefined): void {
    const episode = this.findEpisode(id)
    if (!episode) return
    if (!this.view.editing) this.newDraft = this.view.draft
    this.show({ editing: episode, draft: toEpisodeDraft(episode) })
    // The form stands above the list, perhaps out of sight.
    this.host?.querySelector<HTMLElement>('[data-journal-episode] h4')?.focus()
  }

  private closeEpisode(): void {
    const { state } = this.view
    if (state) this.show(this.findCreated(state, this.leaveForm()))
  }

  private deleteEpisode(id: string | undefined): void {
    const episode = this.findEpisode(id)
    if (!episode) return
    const { deleting, editing } = this.view
    if (deleting !== episode.id) {
      this.deletingSince = Date.now()
      this.show({ deleting: episode.id })
    } else if (Math.abs(Date.now() - this.deletingSince) >= CONFIRMATION_DELAY_MS) {
      this.run(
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
    deleting: null,
  }
}

function readDraft(form: HTMLFormElement): EpisodeDraft {
  return Object.fromEntries(new FormData(form)) as EpisodeDraft
}

function getField(form: HTMLFormElement, name: string): HTMLInputElement {
  return form.elements.namedItem(name) as HTMLInputElement
}
