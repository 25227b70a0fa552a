import type { DirectWatchBackgroundSyncResult } from '../../integrations/direct-watch/result-records'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'

/** What a finished reading has brought, in a sentence for the athlete. */
export function formatDirectWatchDailySyncResultMessage(
  _payload: DirectWatchDailySyncPayload,
  _probe: DirectWatchBackgroundSyncResult | null = null,
): string {
  return ''
}
