import { expect, it } from 'vitest'
import { makeSummary } from '../../../../tests/records'
import type { DeviceHealthDailySummary, RawHealthPayload, SleepSummary } from '../../../types/device-health'
import { buildAppleHealthSyncDiagnostics } from './apple-health-diagnostics'

const sleep = { durationMinutes: 420 } as SleepSummary
const now = new Date('2025-03-10T22:00:00')
const dayWith = (rawPayload: RawHealthPayload, fields: Partial<DeviceHealthDailySummary> = {}) =>
  makeSummary({ provider: 'apple-health', sleep, rawPayload, syncedAt: now.toISOString(), ...fields })

/** The seven statuses in their order. */
const readStatuses = (summary: DeviceHealthDailySummary | null) =>
  buildAppleHealthSyncDiagnostics(summary, { now }).metrics.map(metric => metric.status)

const NO_DATA = 'no_data'
const FAILED = 'partial_failure'
const PENDING = 'pending_source'
const REFUSED = 'permission_required'

it.each<[string, DeviceHealthDailySummary | null, string[]]>([
  ['no summary', null, Array(7).fill(NO_DATA)],
  ['a night, and steps of 0', dayWith({ steps: 0 }), ['ready', 'ready', ...Array(5).fill(NO_DATA)]],
  [
    'a night that the phone counts no records for',
    dayWith({ sleepSelectedRecordCount: 0, steps: '90' }),
    Array(7).fill(NO_DATA),
  ],
  [
    'permissions to be asked for',
    dayWith({ appleHealthAuthorizationRequestStatus: 'should_request' }),
    Array(7).fill(REFUSED),
  ],
  [
    'a watch that has not delivered the day',
    dayWith({ appleHealthRecentHasWatchBridgeOrigin: true }),
    ['ready', ...Array(6).fill(PENDING)],
  ],
  [
    'a failure without a name',
    dayWith({ appleHealthQueryErrorsPresent: true }),
    ['ready', ...Array(6).fill(FAILED)],
  ],
  [
    'a failed reading of the pulse in workouts',
    dayWith({ appleHealthQueryErrorsPresent: true, queryErrors: ['Workout heart rate query failed', 4] }),
    ['ready', NO_DATA, NO_DATA, NO_DATA, NO_DATA, NO_DATA, FAILED],
  ],
  [
    'a failed reading of the resting pulse',
    dayWith({ queryErrors: ['Resting heart rate read failed'] }),
    ['ready', NO_DATA, FAILED, FAILED, NO_DATA, NO_DATA, NO_DATA],
  ],
  [
    'a reading of this day from yesterday',
    dayWith({}, { syncedAt: new Date('2025-03-09T21:00:00').toISOString() }),
    ['stale', ...Array(6).fill(NO_DATA)],
  ],
])('%s', (_, summary, statuses) => {
  expect(readStatuses(summary)).toEqual(statuses)
})

it('carries what proves a metric', () => {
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
