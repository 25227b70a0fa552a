import { type ConnectionStatus, getMobileConnectionStatus } from '../../lib/connection-status'
import { html, type Markup } from '../../lib/markup'
import { getInvalidQueueItems, getPendingQueueItems } from '../../sync/queue-owner'
import type { AppState } from '../common/state'

/** Renders the connection line of the header: the connection, the pending writes and the age of the data. */
export function renderMobileConnectionStatus(state: AppState): Markup {
  const { primary, detail, tone, isConfirmed } = mobileConnectionStatus(state)
  return html`<span role="status" data-connection-status data-tone="${tone}" data-confirmed="${String(isConfirmed)}">
    <span data-connection-primary>${primary}</span>
    <span data-connection-detail>${detail}</span>
  </span>`
}

export function mobileConnectionStatus(state: AppState): ConnectionStatus {
  const { connection, data, isOnline, isSyncing, queue, session } = state
  const ownerId = session.user?.id ?? null
  const ownerRole = session.user?.role ?? null
  const pending = getPendingQueueItems(queue, ownerId, ownerRole)
  const invalid = getInvalidQueueItems(queue, ownerId, ownerRole)
  return getMobileConnectionStatus({
    connection,
    isOnline,
    isSyncing,
    pendingCount: pending.length,
    // Counts a failed write that will be sent again as pending and as failed.
    failedCount: invalid.length + pending.filter(action => action.lastError).length,
    savedAt: data.savedAt,
  })
}
