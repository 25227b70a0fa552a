import { onEach } from '../../../lib/hooks'
import { isCoachRole } from '../../../lib/selection'
import { athleteExecutionSessionKey } from '../../../lib/training/execution-session-key'
import { getAssignedPlanById } from '../../../lib/training/training-records'
import type { MobileApp } from '../../app/mobile-app'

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

/** The session that the message is about stands open on its day. */
function openMessageDay(app: MobileApp, day: string | undefined, entryId: string | undefined): void {
  if (!day) return
  app.setQuietly({ executionOpenSessionKey: findSessionKey(app, entryId) })
  app.refresh.updateSelectedDayDate(day, 'results')
  app.scrollToScreenTop()
}

function findSessionKey({ state }: MobileApp, entryId: string | undefined): string | null {
  const entry = state.data.coachDiaryEntries.find(({ id }) => id === entryId)
  const plan = entry && getAssignedPlanById(state, entry.assignedPlanId)
  const session = plan?.day.sessions.find(({ blocks }) =>
    blocks.some(({ id }) => entry?.assignedBlockIds.includes(id)),
  )
  return plan && session ? athleteExecutionSessionKey(state, plan, session) : null
}

function openPrescriptionDay(app: MobileApp, changeId: string | undefined): void {
  const { data, session } = app.state
  const change = data.prescriptionChanges?.find(({ id }) => id === changeId)
  if (!change) return
  const { athleteId, entryDate } = change
  app.update({
    error: null,
    executionDateFilter: entryDate,
    message: null,
    planDateFilter: entryDate,
    selectedAthleteId: athleteId,
    selectedDayDate: entryDate,
    selectedScreen: isCoachRole(session.user?.role) ? 'athletes' : 'results',
  })
  app.scrollToScreenTop()
}
