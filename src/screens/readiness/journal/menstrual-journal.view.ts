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
  /** The last answer of the server; null until the athlete has opened the journal. */
  state: MenstrualJournalState | null
  busy: boolean
  online: boolean
  locale: CopyLanguage
  error: string
  /** The episode that is open in the form, in the version that was opened. */
  editing: Pick<MenstrualEpisode, 'id' | 'version'> | null
  draft: EpisodeDraft
  /** The boxes as changed and not yet saved. */
  consentDraft: Pick<MenstrualConsent, 'enabled' | 'shareWithCoach'> | null
  /** The episode whose next press deletes it. */
  deleting: string | null
}

/** Whether the boxes say anything else than what holds. */
export function isConsentChanged({ consentDraft, state }: JournalView): boolean {
  return (
    consentDraft !== null &&
    (consentDraft.enabled !== state?.consent.enabled ||
      consentDraft.shareWithCoach !== state.consent.shareWithCoach)
  )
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
    <button class="secondary-action" type="button" data-journal-load ${lock(view)}>${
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
        <input type="checkbox" name="enabled" ${enabled && 'checked'} ${lock(view)}>
        ${copy.enabled}
      </label>
      <label class="check">
        <input type="checkbox" name="shareWithCoach" ${enabled && shareWithCoach && 'checked'} ${lock(view, !enabled)}>
        ${copy.share}
      </label>
    </div>
    <p class="note is-warning" role="status" data-journal-unsaved ${!isConsentChanged(view) && 'hidden'}>${copy.unsavedConsent}</p>
    <button class="secondary-action" ${lock(view)}>${copy.saveConsent}</button>
  </form>`
}

/** Without `autocomplete` the browser would keep what was typed, and offer it to whoever holds the phone next. */
function renderEpisodeForm(view: JournalView, copy: JournalCopy): Markup {
  const { draft, editing } = view
  const today = todayValue()
  return html`<form class="stack" autocomplete="off" data-journal-episode>
    <h4 tabindex="-1">${editing ? copy.edit : copy.newEntry}</h4>
    <div class="fields">
      <label>
        ${copy.start}
        <input type="date" name="startDate" value="${draft.startDate}" max="${today}" required ${lock(view)}>
      </label>
      <label>
        ${copy.end}
        <input type="date" name="endDate" value="${draft.endDate}" min="${draft.startDate}" max="${today}" ${lock(view)}>
      </label>
      <label>
        ${copy.pain}
        <input name="painLevel" value="${draft.painLevel}" ${numberInput({ min: 0, max: 10 })} ${lock(view)}>
      </label>
      <label>
        ${copy.impact}
        <select name="impact" ${lock(view)}>${IMPACTS.map(
          impact =>
            html`<option value="${impact}" ${impact === draft.impact && 'selected'}>${copy[impact]}</option>`,
        )}</select>
      </label>
    </div>
    <div class="actions">
      <button class="primary-action" ${lock(view)}>${copy.save}</button>
      ${
        editing &&
        html`<button class="secondary-action" type="button" data-journal-cancel ${lock(view)}>${copy.cancel}</button>`
      }
    </div>
  </form>`
}

/** Newest first, each with the days since the one before it. */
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
        html`<button class="text-action" type="button" data-journal-edit="${id}" ${lock(view)}>${copy.edit}</button>`
      }
      <button
        class="${isDeleting ? 'danger-action' : 'text-action is-danger'}"
        type="button"
        data-journal-delete="${id}"
        ${lock(view)}
      >${isDeleting ? copy.confirm : copy.remove}</button>
      ${
        isDeleting &&
        html`<button class="secondary-action" type="button" data-journal-cancel-delete ${lock(view)}>${copy.cancel}</button>`
      }
    </div>
  </li>`
}

/** Every change is one call to the server, one at a time. */
function lock({ busy, online }: JournalView, isLocked = false): 'disabled' | false {
  return (busy || !online || isLocked) && 'disabled'
}
