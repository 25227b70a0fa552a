/*
 * Connects clicks inside `root` to the app. The buttons carry dates and ids in data attributes,
 * and the two open handlers look up the record in `app.state` at the time of the click. A message
 * leads to its day in the results, a prescription change to the day it concerns.
 */
import { onEach } from '../../../lib/hooks'
import { isCoachRole } from '../../../lib/selection'
import { findExecutionSessionKey } from '../../../lib/training/report/execution-session-key'
import type { MobileApp } from '../../app/mobile-app'
import { scrollToOpenSession } from '../../common/scroll-to-session'

export function bindCoachMessageHooks(app: MobileApp, root: HTMLElement): void {
  onEach(root, 'data-athlete-coach-message-open-date', 'click', ({ dataset }) =>
    openMessageDay(app, dataset['athleteCoachMessageOpenDate'], dataset['athleteCoachMessageEntry']),
  )
  onEach(root, 'data-prescription-ack', 'click', ({ dataset }) =>
    app.prescriptionChanges.acknowledgePrescriptionChange(dataset['prescriptionAck'] ?? ''),
  )
  onEach(root, 'data-prescription-open', 'click', ({ dataset }) =>
    openPrescriptionDay(app, dataset['prescriptionOpen']),
  )
}

/** Opens the day of a message and expands the session to which the message belongs. */
function openMessageDay(app: MobileApp, day: string | undefined, entryId: string | undefined): void {
  if (!day) return
  const { state } = app
  const entry = state.data.coachDiaryEntries.find(({ id }) => id === entryId)
  // An entry id that is missing or unknown gives no key. The null stored below then replaces the
  // key of a session opened earlier.
  const key = entry && findExecutionSessionKey(state, entry.assignedPlanId, entry.assignedBlockIds)
  app.setQuietly({ executionOpenSessionKey: key ?? null })
  app.dayChoice.updateSelectedDayDate(day, 'results')
  scrollToOpenSession(app)
}

function openPrescriptionDay(app: MobileApp, changeId: string | undefined): void {
  const { data, session } = app.state
  const change = data.prescriptionChanges?.find(({ id }) => id === changeId)
  // An id that is no longer in the data leaves the screen and the selection as they are.
  if (!change) return
  const { athleteId, entryDate } = change
  // Both date filters and the selected day get the same date, so they can't disagree.
  app.update({
    error: null,
    executionDateFilter: entryDate,
    message: null,
    planDateFilter: entryDate,
    selectedAthleteId: athleteId,
    selectedDayDate: entryDate,
    selectedScreen: isCoachRole(session.user?.role) ? 'athletes' : 'results',
  })
}
