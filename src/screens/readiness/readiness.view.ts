/*
 * Turns the app state into the markup of the readiness screen. The open day is worked out first,
 * together with its saved entry, queued write and typed draft, and the header, date picker and
 * form all read that one record. A queued write goes before the saved entry, both in the header
 * and in the answers of the form. A draft overlays the two values that a watch can supply, and
 * makes the form editable. The trend card is about today, so its data is looked up separately from
 * the open day.
 */
import { readinessLocale } from '../../lib/copy-language'
import { formatDate, todayValue } from '../../lib/dates'
import { getDeviceHealthSummaryForDate } from '../../lib/device-health/day/device-health-day'
import { getActiveContactStops } from '../../lib/diary/contact-stops'
import { parseNumber } from '../../lib/forms'
import { html, type Markup } from '../../lib/markup'
import { getReadinessDraftScope } from '../../lib/readiness/draft-scope'
import { readinessCopy } from '../../lib/readiness/readiness.copy'
import {
  formatReadinessStatus,
  getReadinessEntryForDate,
  getRecentReadinessEntriesForAthlete,
} from '../../lib/readiness/readiness-day'
import { createReadinessDraft, type GivenAnswers } from '../../lib/readiness/readiness-form'
import { restrictsTraining } from '../../lib/readiness/readiness-policy-texts'
import { mobileReadinessRecommendation } from '../../lib/readiness/readiness-state'
import { formatReadinessTiming } from '../../lib/readiness/readiness-timing'
import { isDayLoaded } from '../../lib/training/day-coverage'
import { loadFormDraft } from '../../storage/form-drafts'
import { findPendingReadiness } from '../../sync/pending-readiness'
import type { FormDraftFields } from '../../types/form-draft'
import type { ReadinessEntry, ReadinessObservationContext } from '../../types/readiness'
import type { PendingSyncAction } from '../../types/sync'
import { disableWhileBusy, renderSaveLabel } from '../common/busy-controls'
import { renderEmpty } from '../common/empty.view'
import { describeNotLoaded } from '../common/not-loaded.view'
import type { AppState } from '../common/state'
import { renderReadinessFields } from './questionnaire.view'
import { READINESS_PENDING_MESSAGE, renderAthleteReadinessTrendCard } from './readiness-trend.view'
import { canShowReadinessForm, findUnsentReadinessDay, getShownReadinessDate } from './shown-day'
import { renderReadinessSyncMenu } from './sync-menu.view'
import {
  getReadinessWatchAutofill,
  getReadinessWatchFieldSources,
  renderReadinessWatchAutofillStatus,
} from './watch-autofill.view'

const MAX_TREND_ENTRIES = 10

/** The day that is open on the readiness screen, with its saved, queued and unsent answers. */
interface ShownDay {
  /**
   * Can differ from `today`: it is a selected day, or yesterday during the first hour after
   * midnight if its answers are still unsent.
   */
  date: string
  today: string
  /** The entry that the server has saved. */
  entry: ReadinessEntry | null
  /** The queued entry, which replaces the saved one as soon as it is sent. */
  pendingWrite: PendingSyncAction | null
  /** Input in the form that was neither sent nor queued. */
  draft: FormDraftFields | null
}

/**
 * Renders the readiness screen of an athlete: the result of the day, the trend, the form and, for women, the
 * menstrual journal.
 */
export function renderReadinessScreen(state: AppState): Markup {
  const { user } = state.session
  // This also catches a missing user, because `undefined` is not 'athlete'. Below this check,
  // `user` is known to be present.
  if (user?.role !== 'athlete') {
    return renderEmpty(
      'Готовность заполняет спортсмен',
      'Тренер видит готовность в карточке спортсмена и после обновления данных.',
    )
  }
  const { athleteId } = user
  const today = todayValue()
  const day = findShownDay(state, today)
  // These three lookups use today rather than `day.date`, because the trend card keeps describing
  // today while the athlete looks at an older day.
  const todayEntry = getReadinessEntryForDate(state, athleteId, today)
  const entries = getRecentReadinessEntriesForAthlete(state, athleteId, MAX_TREND_ENTRIES)
  const isTodayPending = findPendingReadiness(state, today) !== null
  const isFormAvailable = canShowReadinessForm(state, day.date, today)
  // An empty list alone does not show that there are no entries, since today may not be loaded
  // yet. The card therefore needs an entry, a queued write for today or a loaded today; otherwise
  // it is left out.
  const isTrendLoaded =
    entries.length > 0 || isTodayPending || isDayLoaded(state, athleteId, today, 'readiness')
  // The form section keeps `is-due` until today's saved result is on show, so an older day or a
  // queued entry carries it too. If the form is not available, the same section explains why the
  // day is not loaded.
  return html`
    ${renderHead(day, getActiveContactStops(state, today).length > 0)}
    ${isTrendLoaded && renderAthleteReadinessTrendCard(entries, todayEntry, isTodayPending, isOutcomeShown(day) && isReadOnly(state, day))}
    ${renderDateSelection(day)}
    <section class="${isFormAvailable ? 'card' : 'stack'} ${!isOutcomeShown(day) && 'is-due'}">
      ${renderUnsentDayLink(state, day)}
      ${isFormAvailable ? renderForm(state, day) : renderEmpty(describeNotLoaded(state), '')}
    </section>
    ${renderReadinessSyncMenu(state)}
    ${user.sex === 'female' && html`<div data-menstrual-journal></div>`}`
}

/**
 * Collects everything known about the open day, so that the helpers below decide from the same
 * facts. The draft is looked up for the shown date, not for today; without a scope it is null.
 */
function findShownDay(state: AppState, today: string): ShownDay {
  const date = getShownReadinessDate(state, today)
  const scope = getReadinessDraftScope(state.session, date)
  return {
    date,
    today,
    entry: getReadinessEntryForDate(state, state.session.user?.athleteId, date),
    pendingWrite: findPendingReadiness(state, date),
    draft: scope && loadFormDraft(scope),
  }
}

/** True if the trend card above the form shows the score of the same day. */
function isOutcomeShown({ date, entry, today, pendingWrite }: ShownDay): boolean {
  // All three conditions count: once a changed entry for today is queued, the saved score no
  // longer stands for the day, although `entry` is still there.
  return date === today && entry !== null && pendingWrite === null
}

/** True if the form shows saved or queued answers that the athlete is not changing. */
function isReadOnly({ readinessEditMode }: AppState, { draft, entry, pendingWrite }: ShownDay): boolean {
  // A draft keeps the form editable even when edit mode is off, so answers typed earlier can be
  // continued and sent. A day with neither a saved nor a queued entry is editable as well.
  return (entry !== null || pendingWrite !== null) && !readinessEditMode && !draft
}

/**
 * Renders the title, the date with its result, the explanation and the advice. It relies on
 * `saved` being null while a write is queued: score, timing and advice then disappear together,
 * and the pending message takes their place.
 */
function renderHead(day: ShownDay, isContactStopped: boolean): Markup {
  const { date, entry, today, pendingWrite } = day
  const locale = readinessLocale()
  const copy = readinessCopy[locale]
  const saved = pendingWrite ? null : entry
  // When the trend card already shows this score, the text stays for screen readers only. A
  // missing score is written as "-/100", while a score of 0 is still printed as 0.
  const index =
    saved &&
    html`<span class="${isOutcomeShown(day) && 'visually-hidden'}">· ${copy.index} ${saved.score ?? '-'}/100 · ${formatReadinessStatus(saved.status)}</span>`
  // Hides the advice to train as planned if the coach has stopped contact training, as on the home screen.
  const isAdviceOverruled =
    isContactStopped && saved && isOutcomeShown(day) && !restrictsTraining(saved.status)
  // Only today's advice can be overruled by a contact stop. Advice for an older day stays visible,
  // but without the status class, and a status that restricts training keeps its advice in any
  // case.
  return html`<header class="screen-head has-date">
    <h2>${copy.title}</h2>
    <details class="explanation" data-keep="readiness words">
      <summary><span>${date === today ? copy.today : copy.archive}: ${formatDate(date)} ${pendingWrite ? `· ${READINESS_PENDING_MESSAGE}` : index}</span></summary>
      <div>
        <p>${copy.hint}</p>
        <p>${copy.boundary}</p>
        ${saved && html`<p>${formatReadinessTiming(saved, locale)}</p>`}
        <p>${copy.timingLimit}</p>
      </div>
    </details>
    ${saved && !isAdviceOverruled && html`<p class="${isOutcomeShown(day) && html`readiness-advice readiness-${saved.status}`}">${mobileReadinessRecommendation(saved, locale, today)}</p>`}
  </header>`
}

/**
 * `max` limits the picker, but a later date can still be typed, so `openDay` in the hooks checks
 * for future days again.
 */
function renderDateSelection({ date, today }: ShownDay): Markup {
  const copy = readinessCopy[readinessLocale()]
  return html`<label class="date-button"><span class="visually-hidden">${copy.date}</span>
      <input type="date" value="${date}" max="${today}" required data-readiness-date>
    </label>
    ${date !== today && html`<button class="text-action is-due" type="button" data-readiness-today>${copy.today}</button>`}`
}

/**
 * Renders a note if the athlete has typed answers for another day and has not sent them. Its button opens that
 * day.
 */
function renderUnsentDayLink(state: AppState, { date, today }: ShownDay): Markup | null {
  // If the newest unsent day is already open, there is no note, even when an older day has a draft
  // too.
  const unsent = findUnsentReadinessDay(state, today)
  if (!unsent || unsent === date) return null
  return html`<p class="note">Ответы за ${formatDate(unsent)} начаты и не отправлены.
    <button class="text-action" type="button" data-readiness-unsent="${unsent}">Открыть</button>
  </p>`
}

function renderForm(state: AppState, day: ShownDay): Markup {
  const { date, draft, entry, pendingWrite } = day
  const locale = readinessLocale()
  const copy = readinessCopy[locale]
  // Null means that nothing is saved or queued: the watch may then fill in fields, and the button
  // offers a first save instead of saving changes.
  const answers = pendingWrite ? (pendingWrite.body as unknown as GivenAnswers) : entry

  const summary = getDeviceHealthSummaryForDate(state, state.session.user?.athleteId, date)
  const autofill = getReadinessWatchAutofill(summary)
  // The draft must be applied before the sources are compared. With 52 from the watch and 60
  // typed, the values differ by 8, so the field is not marked as a watch value; comparing first
  // would mark it.
  const values = withDraftValues(createReadinessDraft(answers, date, autofill), draft)
  const sources = getReadinessWatchFieldSources(answers, values, autofill)
  // An empty version stands for a day without a saved assessment. If a draft holds '' and an entry
  // with a calculation time arrives later, the two differ and the warning appears. A draft without
  // a version gives no warning, nor does a day with a queued write.
  const version = entry?.assessment?.calculatedAt ?? ''
  const baseVersion = draft?.['knownVersion']
  const isOutdated =
    entry !== null && !pendingWrite && typeof baseVersion === 'string' && baseVersion !== version
  // In read-only mode the button does not submit. For a queued entry it carries the id of the
  // queued write; for a saved one it switches on edit mode through the hooks.
  return html`<form class="stack" data-readiness-form>
    <input type="hidden" name="knownVersion" value="${version}">
    ${isOutdated && html`<p class="note is-warning" role="status">Пока вы заполняли форму, появилась более новая запись этого дня. Ваши ответы остались; сохранение заменит её. Чтобы увидеть её, сбросьте черновик.</p>`}
    <details open data-keep="readiness questions">
      <summary><span>${copy.indicators} <small class="visually-hidden">${copy.hint}</small></span></summary>
      <div class="stack">
        ${renderReadinessWatchAutofillStatus(sources, autofill)}
        ${renderReadinessFields({
          values,
          date,
          isReadOnly: isReadOnly(state, day),
          locale,
          watchFields: (['restingHr', 'sleepHours'] as const).filter(field => sources[field]),
          observationContext: getObservationContext(day),
        })}
      </div>
    </details>
    ${
      isReadOnly(state, day)
        ? html`<button
            class="secondary-action"
            type="button"
            ${pendingWrite ? html`data-queue-open="${pendingWrite.id}"` : 'data-readiness-edit'}
            ${disableWhileBusy(state.isBusy)}
          >${copy.edit}</button>`
        : html`<button class="primary-action stays-visible" ${disableWhileBusy(state.isBusy)}>${renderSaveLabel('readiness', answers ? copy.saveChanges : copy.save)}</button>`
    }
  </form>`
}

/**
 * Replaces values of the watch with values that the athlete has typed. A field that is empty in the draft
 * keeps the value of the watch.
 */
function withDraftValues(
  values: ReturnType<typeof createReadinessDraft>,
  draft: FormDraftFields | null,
): ReturnType<typeof createReadinessDraft> {
  // Draft values are text, so they are parsed before they replace a number. Blank text, including
  // spaces alone, falls back to the value already in `values`, which may come from a saved entry
  // as well as from the watch.
  const getValue = (field: 'restingHr' | 'sleepHours') => {
    const draftValue = draft?.[field]
    return typeof draftValue === 'string' && draftValue.trim() ? parseNumber(draftValue) : values[field]
  }
  // Only these two fields are needed from the draft here, because they decide the watch marks. The
  // hooks bind the whole draft to the form after rendering.
  return { ...values, restingHr: getValue('restingHr'), sleepHours: getValue('sleepHours') }
}

/**
 * Takes the context from the same source as the answers. If a queued write has none, the result is
 * null, and the context of the saved entry is not used instead.
 */
function getObservationContext({ entry, pendingWrite }: ShownDay): ReadinessObservationContext | null {
  const context = pendingWrite
    ? pendingWrite.body['observationContext']
    : entry?.assessment?.observationContext
  return (context as ReadinessObservationContext | undefined) ?? null
}
