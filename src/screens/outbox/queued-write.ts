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
import { chooseReadinessDate } from '../common/readiness-date'
import { scrollToOpenSession } from '../common/scroll-to-session'
import type { AppState } from '../common/state'
import { createDrafts, findNewerDrafts, type RestoredDraft } from './queued-draft'

const RESTORED =
  'Данные неотправленной записи восстановлены в черновик. Исходная версия остаётся в списке отправки.'
const OPENED =
  'Открыт день на сервере. Исходные неотправленные данные доступны в списке отправки; они не заменяются автоматически.'

/**
 * Leads to the day that a write in the queue is about. One that has to be made anew goes back into its form; the write
 * itself stays until the server has accepted a newer one.
 */
export function openQueuedWrite(app: MobileApp, id: string): void {
  const { state } = app
  const { user } = state.session
  const own = getQueueItemsForOwner(state.queue, user?.id ?? null, user?.role ?? null)
  const action = own.find(queued => queued.id === id)
  if (!action) return
  const day = findDay(state, action)
  if (!day) return

  const drafts = canRestore(action) ? createDrafts(state, action, day) : []
  if (!restore(app, drafts)) return
  const isRestored = drafts.length > 0
  const place = findPlace(state, action, day, isRestored)
  // From here on the page is about the day, not about the queue.
  app.root.querySelector('details.queue-panel')?.removeAttribute('open')
  app.update({
    coachDeviceWorkoutDetailId: null,
    error: null,
    executionDateFilter: day,
    message: isRestored ? RESTORED : OPENED,
    readinessEditMode: action.kind === 'readiness',
    selectedDayDate: day,
    ...place,
  })
  scrollToOpenSession(app)
}

/** Goes with a write that its user has thrown away: a form would still hold what it said. */
export function clearSentDrafts(state: AppState, action: PendingSyncAction): void {
  const day = findDay(state, action)
  const drafts = day ? createDrafts(state, action, day) : []
  const newer = findNewerDrafts(drafts)
  // The ticks of the blocks belong to a diary that says something else by now.
  if (newer.some(({ scope }) => scope.kind === 'session-diary')) return
  for (const { scope } of drafts.filter(draft => !newer.includes(draft))) {
    if (scope.kind === 'session-diary') clearAthleteSessionDiaryDraft(scope)
    else clearFormDraft(scope)
  }
}

function findDay(state: AppState, { body, known }: PendingSyncAction): string | null {
  const plan = getAssignedPlanById(state, String(body['assignedPlanId']))
  return normalizeDateValue(plan?.day.dayDate ?? known?.day ?? String(body['entryDate']))
}

/** A check-in is one form, open or not; the others are sent as they wait. */
function canRestore({ kind, status }: PendingSyncAction): boolean {
  return kind === 'readiness' || status === 'invalid'
}

/** False when a draft is still what it was: the user keeps it, or the phone has no room. */
function restore(app: MobileApp, drafts: readonly RestoredDraft[]): boolean {
  const isWanted =
    findNewerDrafts(drafts).length === 0 ||
    confirm('Заменить локальный черновик этого дня данными неотправленной записи?')
  if (!isWanted) return false
  const isStored = drafts.every(({ scope, fields }) => saveFormDraft(scope, fields))
  if (!isStored) {
    app.update({ error: 'Не удалось восстановить черновик. Не удаляйте неотправленную запись.' })
  }
  return isStored
}

/** Where the form stands that the write was made in. */
function findPlace(
  state: AppState,
  { body, kind }: PendingSyncAction,
  day: string,
  isRestored: boolean,
): Partial<AppState> {
  if (kind === 'readiness') return { selectedScreen: 'readiness', ...chooseReadinessDate(day) }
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

  const answer = parseCoachDiaryResponse(body['notes'])
  if (!answer) return { selectedScreen: 'results', selectedAthleteId }
  const { decision, message, sourceExecutionResultId } = answer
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
