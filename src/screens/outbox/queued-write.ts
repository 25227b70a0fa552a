import { normalizeDateValue } from '../../lib/dates'
import { isRecord } from '../../lib/guards'
import { getReadinessDraftScope } from '../../lib/readiness/draft-scope'
import { isoToLocalDateTime } from '../../lib/reported-time'
import { isCoachRole } from '../../lib/selection'
import { findExecutionSessionKey } from '../../lib/training/execution-session-key'
import { getAssignedPlanById } from '../../lib/training/training-records'
import { loadFormDraft, saveFormDraft } from '../../storage/form-drafts'
import { getQueueItemsForOwner } from '../../sync/queue-owner'
import type { FormDraftFields } from '../../types/form-draft'
import type { PendingSyncAction } from '../../types/sync'
import type { MobileApp } from '../app/mobile-app'
import { scrollToOpenSession } from '../common/open-session'
import { chooseReadinessDate } from '../common/readiness-date'
import type { AppState } from '../common/state'

/** Leads to the day that a write in the queue is about. The write itself stays there as it is. */
export function openQueuedWrite(app: MobileApp, id: string): void {
  const { state } = app
  const { user } = state.session
  const own = getQueueItemsForOwner(state.queue, user?.id ?? null, user?.role ?? null)
  const action = own.find(queued => queued.id === id)
  if (!action) return
  const { assignedBlockId, assignedPlanId, athleteId, entryDate } = action.body
  const plan = getAssignedPlanById(state, String(assignedPlanId))
  const day = normalizeDateValue(plan?.day.dayDate ?? String(entryDate))
  if (!day) return

  const isReadiness = action.kind === 'readiness'
  if (isReadiness && !restoreReadinessDraft(app, action, day)) return
  const chosenAthleteId = plan?.athleteId ?? (typeof athleteId === 'string' ? athleteId : null)
  const target: Partial<AppState> = isCoachRole(user?.role)
    ? { selectedScreen: 'athletes', selectedAthleteId: chosenAthleteId ?? state.selectedAthleteId }
    : {
        selectedScreen: 'results',
        executionOpenSessionKey: findExecutionSessionKey(state, String(assignedPlanId), [assignedBlockId]),
      }
  // From here on the page is about the day, not about the queue.
  app.root.querySelector('details.queue-panel')?.removeAttribute('open')
  app.update({
    ...(isReadiness ? { selectedScreen: 'readiness', ...chooseReadinessDate(day) } : target),
    coachDeviceWorkoutDetailId: null,
    error: null,
    executionDateFilter: day,
    message: isReadiness
      ? 'Данные неотправленной записи восстановлены в черновик. Исходная версия остаётся в списке отправки.'
      : 'Открыт день на сервере. Исходные неотправленные данные доступны в списке отправки; они не заменяются автоматически.',
    readinessEditMode: isReadiness,
    selectedDayDate: day,
  })
  scrollToOpenSession(app)
}

/** False when the day's draft is still what it was: the user keeps it, or the phone has no room. */
function restoreReadinessDraft(app: MobileApp, { body }: PendingSyncAction, day: string): boolean {
  const scope = getReadinessDraftScope(app.state.session, day)
  if (!scope) return false
  const isWanted =
    !loadFormDraft(scope) || confirm('Заменить локальный черновик этого дня данными неотправленной записи?')
  if (!isWanted) return false
  const isStored = saveFormDraft(scope, toDraftFields(body))
  if (!isStored) {
    app.update({ error: 'Не удалось восстановить черновик. Не удаляйте неотправленную запись.' })
  }
  return isStored
}

/** The questionnaire as it was filled in. Its lists of choices take text only, also for yes and no. */
function toDraftFields(body: PendingSyncAction['body']): FormDraftFields {
  const { observationContext, ...answers } = body
  if (isRecord(observationContext)) {
    const { observedAt, trainingRelation } = observationContext
    Object.assign(answers, { observedAt: isoToLocalDateTime(observedAt), trainingRelation })
  }
  const fields: FormDraftFields = {}
  for (const [name, value] of Object.entries(answers)) {
    if (value === null) fields[name] = ''
    else if (['string', 'number', 'boolean'].includes(typeof value)) fields[name] = String(value)
  }
  return fields
}
