import { getCoachDiaryInboxSignals } from '../../lib/coach-review/inbox'
import { normalizeDateValue } from '../../lib/dates'
import { parseCoachDiaryResponse } from '../../lib/diary/coach-diary-response'
import { isCoachRole } from '../../lib/selection'
import { findExecutionSessionKey } from '../../lib/training/report/execution-session-key'
import { getAssignedPlanById } from '../../lib/training/training-records'
import { clearFormDraft, saveFormDraft } from '../../storage/form-drafts'
import { clearAthleteSessionDiaryDraft } from '../../storage/session-diary-drafts'
import { getQueueItemsForOwner } from '../../sync/queue-owner'
import type { PendingSyncAction } from '../../types/sync'
import type { MobileApp } from '../app/mobile-app'
import { buildReadinessDatePatch } from '../common/readiness-date'
import { scrollToOpenSession } from '../common/scroll-to-session'
import type { AppState } from '../common/state'
import { createDraftsFromWrite, findChangedDrafts, type RestoredDraft } from './queued-draft'

const RESTORED_MESSAGE =
  'Данные неотправленной записи восстановлены в черновик. Исходная версия остаётся в списке отправки.'
const OPENED_MESSAGE =
  'Открыт день на сервере. Исходные неотправленные данные доступны в списке отправки; они не заменяются автоматически.'

/**
 * Opens the day to which a queued write belongs, and restores the input in its form if it can be corrected
 * there. The write stays in the queue until the server has accepted a newer one.
 */
export function openQueuedWrite(app: MobileApp, id: string): void {
  const { state } = app
  const { user } = state.session
  const ownWrites = getQueueItemsForOwner(state.queue, user?.id ?? null, user?.role ?? null)
  const action = ownWrites.find(queued => queued.id === id)
  if (!action) return
  const day = findDay(state, action)
  if (!day) return

  const drafts = canRestore(action) ? createDraftsFromWrite(state, action, day) : []
  if (!confirmAndSaveDrafts(app, drafts)) return
  const isRestored = drafts.length > 0
  const formPatch = buildFormPatch(state, action, day, isRestored)
  // Closes the queue, because the user wants to see the day now.
  app.root.querySelector('details.queue-panel')?.removeAttribute('open')
  app.update({
    coachDeviceWorkoutDetailId: null,
    error: null,
    executionDateFilter: day,
    message: isRestored ? RESTORED_MESSAGE : OPENED_MESSAGE,
    readinessEditMode: action.kind === 'readiness',
    selectedDayDate: day,
    ...formPatch,
  })
  scrollToOpenSession(app)
}

/** Deletes the drafts of a write that the user has deleted. Keeps drafts that the user has changed since. */
export function deleteDraftsOfWrite(state: AppState, action: PendingSyncAction): void {
  const day = findDay(state, action)
  const drafts = day ? createDraftsFromWrite(state, action, day) : []
  const changedDrafts = findChangedDrafts(drafts)
  // Keeps all drafts if the diary was changed, because the checked exercises belong to the changed diary.
  if (changedDrafts.some(({ scope }) => scope.kind === 'session-diary')) return
  for (const { scope } of drafts.filter(draft => !changedDrafts.includes(draft))) {
    if (scope.kind === 'session-diary') clearAthleteSessionDiaryDraft(scope)
    else clearFormDraft(scope)
  }
}

function findDay(state: AppState, { body, known }: PendingSyncAction): string | null {
  const plan = getAssignedPlanById(state, String(body['assignedPlanId']))
  return normalizeDateValue(plan?.day.dayDate ?? known?.day ?? String(body['entryDate']))
}

/**
 * True if the input of a write can be restored in its form. Readiness entries can be changed at any time,
 * other writes only after the server has refused them.
 */
function canRestore({ kind, status }: PendingSyncAction): boolean {
  return kind === 'readiness' || status === 'invalid'
}

/**
 * Saves the drafts. If this would overwrite different input, asks the user first. Returns false if the user
 * declines or the storage is full.
 */
function confirmAndSaveDrafts(app: MobileApp, drafts: readonly RestoredDraft[]): boolean {
  const isConfirmed =
    findChangedDrafts(drafts).length === 0 ||
    confirm('Заменить локальный черновик этого дня данными неотправленной записи?')
  if (!isConfirmed) return false
  const isStored = drafts.every(({ scope, fields }) => saveFormDraft(scope, fields))
  if (!isStored) {
    app.update({ error: 'Не удалось восстановить черновик. Не удаляйте неотправленную запись.' })
  }
  return isStored
}

/** Returns the change of the state that opens the form in which the write was entered. */
function buildFormPatch(
  state: AppState,
  { body, kind }: PendingSyncAction,
  day: string,
  isRestored: boolean,
): Partial<AppState> {
  if (kind === 'readiness') return { selectedScreen: 'readiness', ...buildReadinessDatePatch(day) }
  const planId = String(body['assignedPlanId'])
  if (!isCoachRole(state.session.user?.role)) {
    const key = findExecutionSessionKey(state, planId, [body['assignedBlockId']])
    return {
      selectedScreen: 'results',
      executionOpenSessionKey: key,
      ...(isRestored && { executionEditSessionKey: key }),
    }
  }
  const athleteId = getAssignedPlanById(state, planId)?.athleteId ?? body['athleteId']
  const selectedAthleteId = typeof athleteId === 'string' ? athleteId : state.selectedAthleteId
  if (!isRestored) return { selectedScreen: 'athletes', selectedAthleteId }

  const response = parseCoachDiaryResponse(body['notes'])
  if (!response) return { selectedScreen: 'results', selectedAthleteId }
  const { decision, message, sourceExecutionResultId } = response
  const report = getCoachDiaryInboxSignals(state).find(({ executionResultIds }) =>
    executionResultIds.includes(sourceExecutionResultId),
  )
  return {
    selectedScreen: 'inbox',
    selectedAthleteId,
    coachDiaryInboxSignalId: report?.id ?? null,
    coachDiaryResponseDraft: { decision, message, sourceExecutionResultId },
  }
}
