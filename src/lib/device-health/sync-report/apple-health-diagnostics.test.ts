/*
 * Checks the sync report of a day: the status of each metric, and the details behind one of them.
 * Every case builds a summary from raw payload facts and passes a fixed `now`, so that the result
 * doesn't depend on the clock. Statuses are compared by position, so a change in the order of the
 * metrics breaks the table.
 */
import { expect, it } from 'vitest'
import { makeSummary } from '../../../../tests/records'
import type { DeviceHealthDailySummary, RawHealthPayload, SleepSummary } from '../../../types/device-health'
import { buildAppleHealthSyncDiagnostics } from './apple-health-diagnostics'

const sleep = { durationMinutes: 420 } as SleepSummary
/**
 * Has no time zone, so it is read as local time and stays on March 10 wherever the tests run.
 */
const now = new Date('2025-03-10T22:00:00')
/**
 * `fields` comes last, so that a case can replace the defaults, as the stale case does with
 * `syncedAt`.
 */
const dayWith = (rawPayload: RawHealthPayload, fields: Partial<DeviceHealthDailySummary> = {}) =>
  makeSummary({ provider: 'apple-health', sleep, rawPayload, syncedAt: now.toISOString(), ...fields })

/** Returns the statuses of the seven metrics in their fixed order. */
const readStatuses = (summary: DeviceHealthDailySummary | null) =>
  buildAppleHealthSyncDiagnostics(summary, { now }).metrics.map(metric => metric.status)

const NO_DATA = 'no_data'
const FAILED = 'partial_failure'
const PENDING = 'pending_source'
const REFUSED = 'permission_required'

// Sleep is first and stays ready in most rows because `dayWith` adds 420 minutes. A step count of
// 0 is data, but a selected record count of 0 outweighs the sleep duration. Missing permissions
// override even existing sleep. An unnamed read error marks all metrics without data, while a
// named one marks only those it concerns; the 4 in the list is no text and has no effect.
it.each<[string, DeviceHealthDailySummary | null, string[]]>([
  ['no summary', null, Array(7).fill(NO_DATA)],
  ['sleep and 0 steps', dayWith({ steps: 0 }), ['ready', 'ready', ...Array(5).fill(NO_DATA)]],
  [
    'sleep, although the plugin has counted 0 records',
    dayWith({ sleepSelectedRecordCount: 0, steps: '90' }),
    Array(7).fill(NO_DATA),
  ],
  [
    'missing permissions',
    dayWith({ appleHealthAuthorizationRequestStatus: 'should_request' }),
    Array(7).fill(REFUSED),
  ],
  [
    'a bridge app that has written no data for this day yet',
    dayWith({ appleHealthRecentHasWatchBridgeOrigin: true }),
    ['ready', ...Array(6).fill(PENDING)],
  ],
  [
    'a read error that names no metric',
    dayWith({ appleHealthQueryErrorsPresent: true }),
    ['ready', ...Array(6).fill(FAILED)],
  ],
  [
    'a read error for the heart rate in workouts',
    dayWith({ appleHealthQueryErrorsPresent: true, queryErrors: ['Workout heart rate query failed', 4] }),
    ['ready', NO_DATA, NO_DATA, NO_DATA, NO_DATA, NO_DATA, FAILED],
  ],
  [
    'a read error for the resting heart rate',
    dayWith({ queryErrors: ['Resting heart rate read failed'] }),
    ['ready', NO_DATA, FAILED, FAILED, NO_DATA, NO_DATA, NO_DATA],
  ],
  [
    'data of today that was synced yesterday',
    dayWith({}, { syncedAt: new Date('2025-03-09T21:00:00').toISOString() }),
    ['stale', ...Array(6).fill(NO_DATA)],
  ],
])('returns the status of each metric for a day with %s', (_, summary, statuses) => {
  expect(readStatuses(summary)).toEqual(statuses)
})

it('returns the record count, source and duplicates of a metric', () => {
  // The values are untidy on purpose: 3.9 records are reported as 3, the source loses its spaces,
  // and a version given as the text "1" doesn't count as canonicalized.
  const facts = {
    sleepSelectedRecordCount: 3.9,
    sleepSelectedSource: ' Watch ',
    sleepCanonicalizationVersion: '1',
    sleepIgnoredAlternateRecordCount: 2,
  }
  const [night] = buildAppleHealthSyncDiagnostics(dayWith(facts), { now }).metrics
  expect(night).toEqual({
    canonicalized: false,
    dataDate: '2025-03-10',
    ignoredDuplicateCount: 2,
    lastSuccessfulSyncAt: now.toISOString(),
    metric: 'sleep',
    queryFailed: false,
    sampleCount: 3,
    sourceRef: 'Watch',
    status: 'ready',
  })
})
