import { isCoachDailyPriorityFilter } from '../../lib/coach-review/daily-priorities'
import { getCoachDiaryInboxSignals } from '../../lib/coach-review/inbox'
import { onEach } from '../../lib/hooks'
import { isCoachRole } from '../../lib/selection'
import { tryToStore } from '../../storage/json-records'
import { saveSelectedAthleteId } from '../../storage/local-store'
import type { MobileApp } from '../app/mobile-app'

/** The team's day, the inbox and the review of a day. */
export function bindCoachReviewHooks(app: MobileApp, root: HTMLElement): void {
  onEach(root, 'data-coach-priority-filter', 'click', button => chooseFilter(app, button))
  onEach(root, 'data-coach-priority-open', 'click', button => openPriority(app, button))
  onEach(root, 'data-coach-inbox-signal', 'click', ({ dataset }) =>
    openSignal(app, dataset['coachInboxSignal'] ?? null, dataset['coachInboxAthlete']),
  )
  onEach(root, 'data-coach-inbox-back', 'click', () => app.coachReview.closeReport())
  onEach(root, 'data-generate-coach-ai-review', 'click', ({ dataset }) => {
    const { selectedAthleteId, selectedDayDate } = app.state
    app.coachReview.generateCoachAiReview(
      dataset['aiAthleteId'] || selectedAthleteId,
      dataset['aiDate'] || selectedDayDate,
    )
  })
}

function chooseFilter(app: MobileApp, { dataset }: HTMLElement): void {
  const filter = dataset['coachPriorityFilter']
  if (isCoach(app) && isCoachDailyPriorityFilter(filter)) app.update({ coachDailyPriorityFilter: filter })
}

/** The report that waits for an answer, or else the athlete's day. */
function openPriority(app: MobileApp, { dataset }: HTMLElement): void {
  const { data, selectedDayDate } = app.state
  const { coachPriorityDate: date, coachPriorityOpen: athleteId, coachPrioritySignal: signalId } = dataset
  const isKnown = data.athletes.some(athlete => athlete.athleteId === athleteId)
  if (!isCoach(app) || !athleteId || !isKnown || date !== selectedDayDate) return
  if (signalId === undefined) {
    tryToStore(() => saveSelectedAthleteId(athleteId))
    app.dayChoice.updateSelectedDayDate(date, 'results', athleteId)
    return
  }
  const isThere = getCoachDiaryInboxSignals(app.state).some(
    signal => signal.id === signalId && signal.athleteId === athleteId && signal.trainingDate === date,
  )
  if (isThere) openSignal(app, signalId, athleteId, { selectedScreen: 'inbox', error: null, message: null })
}

function openSignal(
  app: MobileApp,
  coachDiaryInboxSignalId: string | null,
  athleteId: string | undefined,
  patch: Parameters<MobileApp['update']>[0] = {},
): void {
  if (athleteId) tryToStore(() => saveSelectedAthleteId(athleteId))
  app.update({
    ...patch,
    coachDiaryInboxSignalId,
    selectedAthleteId: athleteId || app.state.selectedAthleteId,
  })
}

function isCoach({ state }: MobileApp): boolean {
  return isCoachRole(state.session.user?.role)
}
