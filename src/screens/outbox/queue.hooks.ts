import { blurActiveControl } from '../../lib/forms'
import { toFriendlyError } from '../../lib/friendly-error'
import { onEach } from '../../lib/hooks'
import { loadQueue } from '../../storage/local-store'
import { discardInvalidQueuedAction, retryQueuedAction } from '../../sync/queue-changes'
import type { MobileApp } from '../app/mobile-app'
import { deleteDraftsOfWrite, openQueuedWrite } from './queued-write'

/** Binds the buttons of the queue. Their data attributes contain the id of the write. */
export function bindQueueHooks(app: MobileApp, root: HTMLElement): void {
  onEach(root, 'data-queue-retry', 'click', button => retry(app, button.dataset['queueRetry'] ?? ''))
  onEach(root, 'data-queue-discard', 'click', button => discard(app, button.dataset['queueDiscard'] ?? ''))
  onEach(root, 'data-queue-open', 'click', button => openQueuedWrite(app, button.dataset['queueOpen'] ?? ''))
}

function retry(app: MobileApp, id: string): void {
  const { isOnline, isSyncing, session } = app.state
  if (!session.user || isSyncing || !isOnline) return
  if (app.syncQueueFlushInFlight) {
    app.update({
      message: 'Отправка уже выполняется. Дождитесь её завершения и повторите при необходимости.',
    })
    return
  }
  const { id: ownerId, role } = session.user
  if (!changeQueue(app, () => retryQueuedAction(id, ownerId, role))) return
  // Removes the focus from the button, because it would delay the next render.
  blurActiveControl()
  app.queue.tryFlushQueue()
}

function discard(app: MobileApp, id: string): void {
  const { isSyncing, session } = app.state
  const ownerId = session.user?.id
  if (!ownerId || isSyncing || app.syncQueueFlushInFlight) return
  const isConfirmed = confirm(
    'Удалить эту неотправленную запись с телефона? Сервер её не принял. Введённые в ней данные будут удалены.',
  )
  const action = app.state.queue.find(queued => queued.id === id)
  if (!isConfirmed || !changeQueue(app, () => discardInvalidQueuedAction(id, ownerId))) return
  if (action) deleteDraftsOfWrite(app.state, action)
  app.update({ queue: loadQueue(), message: 'Неотправленная запись удалена с телефона.' })
}

/**
 * Calls `change` and returns true if it has changed the queue. If the storage is full, shows an error and
 * returns false.
 */
function changeQueue(app: MobileApp, change: () => boolean): boolean {
  try {
    return change()
  } catch (error) {
    app.update({ error: toFriendlyError(error) })
    return false
  }
}
