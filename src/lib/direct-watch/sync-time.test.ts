/*
 * Checks which timestamps count as a successful sync, first from the stored configuration alone
 * and then together with the status of the service and the coordinator.
 */
import { expect, it } from 'vitest'
import type { DirectWatchConfig } from '../../types/device-health'
import { getLatestDirectWatchConfigSyncAt, getLatestDirectWatchSyncAt } from './sync-time'

const [EARLY, LATE, LATEST] = ['2025-03-10T08:00:00Z', '2025-03-10T09:00:00Z', '2025-03-10T10:00:00Z']

it('ignores failed device reads when it returns the time of the last sync', () => {
  // The later time belongs to a failed read, so the earlier service sync must win.
  const config = {
    lastServiceSyncedAt: EARLY,
    lastActivitySyncAt: LATE,
    lastActivitySyncStatus: 'error',
  } as DirectWatchConfig
  expect(getLatestDirectWatchConfigSyncAt(config)).toBe(EARLY)
  expect(getLatestDirectWatchConfigSyncAt({ ...config, lastActivitySyncStatus: 'warning' })).toBe(LATE)

  // Holds the latest time only in fields that do not prove success, so the result must stay at
  // `EARLY`.
  const failedAttempt = { updatedAt: LATEST, backgroundSync: { updatedAt: LATEST, serviceUpdatedAt: null } }
  expect(getLatestDirectWatchSyncAt(config, failedAttempt, { lastCompletedAt: LATEST })).toBe(EARLY)
  expect(getLatestDirectWatchSyncAt(config, { backgroundSync: { serviceUpdatedAt: LATE } }, null)).toBe(LATE)
  expect(getLatestDirectWatchSyncAt(config, null, { lastSuccessfulAt: LATEST })).toBe(LATEST)
})
