/*
 * Turns clicks in the coach's screens into changes of the app state. Handlers read their ids from
 * data attributes and check them against the current state where a stale button could do harm.
 * Opening a priority and opening an inbox report both end in `openSignal`, which stores the
 * athlete and selects the report in one update. A priority without a report goes to the athlete's
 * results for the day instead.
 */
import { isCoachDailyPriorityFilter } from '../../lib/coach-review/daily-priorities'
import { getCoachDiaryInboxSignals } from '../../lib/coach-review/inbox'
import { onEach } from '../../lib/hooks'
import { isCoachRole } from '../../lib/selection'
import { tryToStore } from '../../storage/json-records'
import { saveSelectedAthleteId } from '../../storage/local-store'
import type { MobileApp } from '../app/mobile-app'

/** Binds the controls of the team's day, of the inbox and of the review of a day. */
export function bindCoachReviewHooks(app: MobileApp, root: HTMLElement): void {
  onEach(root, 'data-coach-priority-filter', 'click', button => selectFilter(app, button))
  onEach(root, 'data-coach-priority-open', 'click', button => openPriority(app, button))
  onEach(root, 'data-coach-inbox-signal', 'click', ({ dataset }) =>
    openSignal(app, dataset['coachInboxSignal'] ?? null, dataset['coachInboxAthlete']),
  )
  onEach(root, 'data-coach-inbox-back', 'click', () => app.coachReview.closeReport())
  // An empty attribute counts as missing because of `||`, so the selected athlete or day takes its
  // place.
  onEach(root, 'data-generate-coach-ai-review', 'click', ({ dataset }) => {
    const { selectedAthleteId, selectedDayDate } = app.state
    app.coachReview.generateCoachAiReview(
      dataset['aiAthleteId'] || selectedAthleteId,
      dataset['aiDate'] || selectedDayDate,
    )
  })
}

function selectFilter(app: MobileApp, { dataset }: HTMLElement): void {
  const filter = dataset['coachPriorityFilter']
  // The type guard also rejects a missing attribute, so an unknown filter never reaches the state.
  if (isCoach(app) && isCoachDailyPriorityFilter(filter)) app.update({ coachDailyPriorityFilter: filter })
}

/**
 * Opens the report that needs a response, or the athlete's day if there is none. Ignores a button that no
 * longer matches the loaded data or the selected day.
 */
function openPriority(app: MobileApp, { dataset }: HTMLElement): void {
  const { data, selectedDayDate } = app.state
  const { coachPriorityDate: date, coachPriorityOpen: athleteId, coachPrioritySignal: signalId } = dataset
  const isInTeam = data.athletes.some(athlete => athlete.athleteId === athleteId)
  // A button rendered for 2026-03-11 does nothing once 2026-03-12 is selected.
  if (!isCoach(app) || !athleteId || !isInTeam || date !== selectedDayDate) return
  if (signalId === undefined) {
    tryToStore(() => saveSelectedAthleteId(athleteId))
    app.dayChoice.updateSelectedDayDate(date, 'results', athleteId)
    return
  }
  // The id, athlete and date must all match, so a signal that has since disappeared isn't opened.
  const hasSignal = getCoachDiaryInboxSignals(app.state).some(
    signal => signal.id === signalId && signal.athleteId === athleteId && signal.trainingDate === date,
  )
  if (hasSignal) openSignal(app, signalId, athleteId, { selectedScreen: 'inbox', error: null, message: null })
}

function openSignal(
  app: MobileApp,
  coachDiaryInboxSignalId: string | null,
  athleteId: string | undefined,
  patch: Parameters<MobileApp['update']>[0] = {},
): void {
  if (athleteId) tryToStore(() => saveSelectedAthleteId(athleteId))
  // The patch is spread first, so it can't override the report or the athlete. Without an athlete
  // id, the current selection stays.
  app.update({
    ...patch,
    coachDiaryInboxSignalId,
    selectedAthleteId: athleteId || app.state.selectedAthleteId,
  })
}

function isCoach({ state }: MobileApp): boolean {
  return isCoachRole(state.session.user?.role)
}
