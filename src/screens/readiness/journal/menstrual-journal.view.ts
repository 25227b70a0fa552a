import { compareText } from '../../../lib/compare-text'
import type { CopyLanguage } from '../../../lib/copy-language'
import { todayValue } from '../../../lib/dates'
import { isOneOf } from '../../../lib/guards'
import { html, type Markup } from '../../../lib/markup'
import { numberInput } from '../../../lib/number-fields'
import type {
  MenstrualConsent,
  MenstrualEpisode,
  MenstrualJournalState,
} from '../../../types/menstrual-journal'
import { type EpisodeDraft, IMPACTS, journalDuration } from './episodes'
import { type JournalCopy, journalCopy } from './menstrual-journal.copy'

export interface JournalView {
  /** The journal that the server has returned last. Null until the athlete loads it. */
  state: MenstrualJournalState | null
  busy: boolean
  online: boolean
  locale: CopyLanguage
  error: string
  /** The episode that is being edited, with the version that was opened. Null for a new episode. */
  editing: Pick<MenstrualEpisode, 'id' | 'version'> | null
  draft: EpisodeDraft
  /** The changed checkboxes of the consent form, or null if they are saved or unchanged. */
  consentDraft: Pick<MenstrualConsent, 'enabled' | 'shareWithCoach'> | null
  /** The version of the consent that the last request should replace. Null if that consent was saved. */
  unansweredConsentVersion: number | null
  /** The id of the episode whose deletion must be confirmed with a second tap. */
  deleting: string | null
}

/** True if the form differs from the saved consent, or if the server has not confirmed a sent consent. */
export function isConsentUnsaved(view: JournalView): boolean {
  const { consentDraft, state } = view
  return (
    isConsentUnconfirmed(view) ||
    (consentDraft !== null &&
      (consentDraft.enabled !== state?.consent.enabled ||
        consentDraft.shareWithCoach !== state.consent.shareWithCoach))
  )
}

/**
 * True if a request to replace the loaded consent has got no response. It can still reach the server minutes
 * later: the server refuses it only if the consent has a newer version by then.
 */
export function isConsentUnconfirmed({ state, unansweredConsentVersion }: JournalView): boolean {
  return state !== null && state.consent.version === unansweredConsentVersion
}

export function renderMenstrualJournal(view: JournalView): Markup {
  const { busy, error, locale, online, state } = view
  const copy = journalCopy[locale]
  return html`<section
    class="card menstrual-journal ${state?.consent.enabled && 'is-kept'}"
    aria-label="${copy.title}"
    data-menstrual-private
  >
    <h3>${copy.title}</h3>
    <p class="muted">${copy.privacy}</p>
    <small>${copy.memory}</small>
    ${error && html`<p class="note is-error" role="alert">${error}</p>`}
    ${!online && html`<p class="note is-warning" role="status">${copy.offline}</p>`}
    <button class="secondary-action" type="button" data-journal-load ${disableIfUnavailable(view)}>${
      busy ? copy.busy : state ? copy.reload : copy.load
    }</button>
    ${
      state &&
      html`
      ${renderConsentForm(view, state.consent, copy)}
      ${state.consent.enabled ? renderEpisodeForm(view, copy) : html`<p class="note">${copy.disabled}</p>`}
      ${renderEpisodes(view, state, copy)}`
    }
  </section>`
}

function renderConsentForm(view: JournalView, saved: MenstrualConsent, copy: JournalCopy): Markup {
  const { enabled, shareWithCoach } = view.consentDraft ?? saved
  return html`<form class="stack" autocomplete="off" data-journal-consent>
    <div>
      <label class="check">
        <input type="checkbox" name="enabled" ${enabled && 'checked'} ${disableIfUnavailable(view)}>
        ${copy.enabled}
      </label>
      <label class="check">
        <input type="checkbox" name="shareWithCoach" ${enabled && shareWithCoach && 'checked'} ${disableIfUnavailable(view, !enabled)}>
        ${copy.share}
      </label>
    </div>
    <p class="note is-warning" role="status" data-journal-unsaved ${!isConsentUnsaved(view) && 'hidden'}>${copy.unsavedConsent}</p>
    <button class="secondary-action" ${disableIfUnavailable(view)}>${copy.saveConsent}</button>
  </form>`
}

/**
 * `autocomplete="off"` prevents the browser from storing the input and suggesting it to the next user of the
 * phone.
 */
function renderEpisodeForm(view: JournalView, copy: JournalCopy): Markup {
  const { draft, editing } = view
  const today = todayValue()
  return html`<form class="stack" autocomplete="off" data-journal-episode>
    <h4 tabindex="-1">${editing ? copy.edit : copy.newEntry}</h4>
    <div class="fields">
      <label>
        ${copy.start}
        <input type="date" name="startDate" value="${draft.startDate}" max="${today}" required ${disableIfUnavailable(view)}>
      </label>
      <label>
        ${copy.end}
        <input type="date" name="endDate" value="${draft.endDate}" min="${draft.startDate}" max="${today}" ${disableIfUnavailable(view)}>
      </label>
      <label>
        ${copy.pain}
        <input name="painLevel" value="${draft.painLevel}" ${numberInput({ min: 0, max: 10 })} ${disableIfUnavailable(view)}>
      </label>
      <label>
        ${copy.impact}
        <select name="impact" ${disableIfUnavailable(view)}>${IMPACTS.map(
          impact =>
            html`<option value="${impact}" ${impact === draft.impact && 'selected'}>${copy[impact]}</option>`,
        )}</select>
      </label>
    </div>
    <div class="actions">
      <button class="primary-action" ${disableIfUnavailable(view)}>${copy.save}</button>
      ${
        editing &&
        html`<button class="secondary-action" type="button" data-journal-cancel ${disableIfUnavailable(view)}>${copy.cancel}</button>`
      }
    </div>
  </form>`
}

/**
 * Renders the episodes, newest first. Each one shows the number of days since the start of the previous one.
 */
function renderEpisodes(
  view: JournalView,
  { consent, episodes }: MenstrualJournalState,
  copy: JournalCopy,
): Markup {
  if (episodes.length === 0) return html`<p class="muted">${copy.empty}</p>`
  const sorted = [...episodes].sort((left, right) => compareText(left.startDate, right.startDate))
  const rows = sorted.map((episode, index) =>
    renderEpisode(view, episode, sorted[index - 1] ?? null, consent.enabled, copy),
  )
  return html`<ul class="rows">${rows.reverse()}</ul>`
}

function renderEpisode(
  view: JournalView,
  { endDate, id, impact, painLevel, startDate }: MenstrualEpisode,
  previous: MenstrualEpisode | null,
  isEditable: boolean,
  copy: JournalCopy,
): Markup {
  const duration = journalDuration(startDate, endDate)
  const interval = previous && journalDuration(previous.startDate, startDate)
  const isDeleting = view.deleting === id
  return html`<li>
    <strong id="episode-${id}">${startDate} — ${endDate || copy.noEnd}</strong>
    <p class="muted">${copy.duration}: ${duration === null ? copy.unknown : `${duration} ${copy.days}`}</p>
    ${interval && html`<p class="muted">${copy.interval}: ${interval - 1} ${copy.days}</p>`}
    <p class="muted">${copy.pain}: ${painLevel ?? copy.unknown} · ${copy.impact}: ${
      copy[isOneOf(IMPACTS, impact) ? impact : 'unknown']
    }</p>
    <div class="actions" role="group" aria-labelledby="episode-${id}">
      ${
        isEditable &&
        html`<button class="text-action" type="button" data-journal-edit="${id}" ${disableIfUnavailable(view)}>${copy.edit}</button>`
      }
      <button
        class="${isDeleting ? 'danger-action' : 'text-action is-danger'}"
        type="button"
        data-journal-delete="${id}"
        ${disableIfUnavailable(view)}
      >${isDeleting ? copy.confirm : copy.remove}</button>
      ${
        isDeleting &&
        html`<button class="secondary-action" type="button" data-journal-cancel-delete ${disableIfUnavailable(view)}>${copy.cancel}</button>`
      }
    </div>
  </li>`
}

/** Disables a control while a request is running and while the phone is offline. */
function disableIfUnavailable({ busy, online }: JournalView, isDisabled = false): 'disabled' | false {
  return (busy || !online || isDisabled) && 'disabled'
}
