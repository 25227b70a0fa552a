/*
 * Checks the sync report as a whole, from a stored day, workouts and queued writes to statuses,
 * counts and events, and then the texts that show it. Most cases go through build, which fixes the
 * clock at NOW, grants consent and fills in a Health Connect day synced one hour earlier, so a
 * case names only what differs. statusesOf reduces such a report to a map from metric to status.
 * Some cases pick metrics by position, so they also depend on the order in which the report lists
 * them.
 */
import { expect, it } from 'vitest'
import { makeSummary, makeWorkout, makeWorkoutSamples } from '../../../../tests/records'
import type { DeviceHealthDailySummary, RawHealthPayload } from '../../../types/device-health'
import type { HealthSyncMetric, HealthSyncMetricStatus } from '../../../types/health-sync-report'
import type { PendingSyncAction } from '../../../types/sync'
import { buildHealthSyncObservabilityReport, type HealthSyncObservabilityInput } from './sync-report'
import { formatAppleHealthDiagnosticEvidence } from './sync-report-evidence'
import { getHealthSyncSourceLabel } from './sync-report-texts'

/**
 * Written without a zone, so it is parsed as local time and the local day is 11 March wherever the
 * tests run.
 */
const NOW = new Date('2026-03-11T12:00:00')
/**
 * The extra milliseconds allow a step just past a limit: hoursAgo(24, 1) is one millisecond more
 * than 24 hours before NOW.
 */
const hoursAgo = (hours: number, ms = 0) => new Date(NOW.getTime() - hours * 3_600_000 - ms).toISOString()

/**
 * A null summary is passed on as null, which stands for a day without a stored record. The input
 * is spread last, so a case can replace the consent or add a queue, workouts or a fallback
 * provider.
 */
function build(
  summary: Partial<DeviceHealthDailySummary> | null,
  input: Partial<HealthSyncObservabilityInput> = {},
) {
  const day = { entryDate: '2026-03-11', provider: 'health-connect', syncedAt: hoursAgo(1) }
  return buildHealthSyncObservabilityReport({
    consentStatus: 'granted',
    now: NOW,
    summary: summary && makeSummary({ ...day, ...summary }),
    ...input,
  })
}

function statusesOf(rawPayload: RawHealthPayload, fields: Partial<DeviceHealthDailySummary> = {}) {
  // rawPayload comes after the other fields, so the payload under test wins over one given there.
  const { metrics } = build({ ...fields, rawPayload })
  return Object.fromEntries(metrics.map(({ metric, status }) => [metric, status]))
}

// Each row gives a payload and only the statuses that matter. The two read errors differ in reach:
// the one for the resting heart rate also marks the general heart rate, while the one for workouts
// leaves it ready.
it.each<[string, RawHealthPayload, Partial<Record<HealthSyncMetric, HealthSyncMetricStatus>>]>([
  [
    'uses the record count of the provider, even if it is 0 although there is a value',
    { stepsRecordCount: 0, steps: 900 },
    { steps: 'no_data' },
  ],
  ['waits for data from a known source', { hasKnownHealthSource: 'TRUE' }, { sleep: 'pending_source' }],
  ['ignores a flag with an invalid value', { hasKnownHealthSource: 1 }, { sleep: 'no_data' }],
  [
    'reports a read error for the resting heart rate',
    { queryErrors: ['Resting heart rate read failed', 5], heartRateRecordCount: 3 },
    { resting_heart_rate: 'partial_failure', heart_rate: 'partial_failure', workouts: 'no_data' },
  ],
  [
    'reports a read error for the heart rate in workouts',
    { readFailedMetrics: ['Пульс тренировки'], heartRateRecordCount: 3 },
    { workout_heart_rate: 'partial_failure', heart_rate: 'ready', workouts: 'no_data' },
  ],
])('%s', (_name, rawPayload, expected) => {
  // toMatchObject ignores the metrics that a row does not name.
  expect(statusesOf(rawPayload)).toMatchObject(expected)
})

it('marks data of today as stale after 24 hours, but not that of past days', () => {
  const steps = { rawPayload: { steps: 5000 } }
  // Index 1 picks the second metric of the report, so a new metric placed before it would break
  // this case.
  const statusOf = (day: Partial<DeviceHealthDailySummary>) => build({ ...steps, ...day }).metrics[1]?.status
  // The limit itself still counts as fresh; one millisecond more makes the data stale.
  expect(statusOf({ syncedAt: hoursAgo(24) })).toBe('ready')
  expect(statusOf({ syncedAt: hoursAgo(24, 1) })).toBe('stale')
  // 200 hours is far past the limit, but the entry belongs to 10 March, the day before NOW, where
  // age does not matter.
  expect(statusOf({ syncedAt: hoursAgo(200), entryDate: '2026-03-10' })).toBe('ready')
})

it('reports a missing permission if the consent was revoked, even if data has arrived', () => {
  const report = build({ rawPayload: { steps: 5000 } }, { consentStatus: 'revoked' })
  expect(report).toMatchObject({ overallStatus: 'permission_required', readyCount: 0, totalCount: 7 })
  // Revoked consent replaces the statuses only, so the time of the last sync survives in the
  // report.
  expect(report.latestSuccessfulSyncAt).toBe(hoursAgo(1))
})

it('counts the heart rate samples of workouts even if the samples are not loaded', () => {
  const workouts = [
    makeWorkout({ samples: makeWorkoutSamples(3) }),
    makeWorkout({ samples: [], sampleCount: 240, averageHeartRateBpm: 140 }),
    makeWorkout({ samples: [], sampleCount: 9, averageHeartRateBpm: null }),
  ]
  // Without a summary the provider comes from the input, and no workout is filtered out by day or
  // provider. The name already has the underscore of reports and is accepted as it is.
  const { metrics } = build(null, { provider: 'health_connect', workouts })
  // The last two metrics are the workouts and their heart rate. 3 loaded samples and 240 declared
  // ones make 243; the 9 of the third workout are left out because it has no average heart rate.
  expect(metrics.slice(-2)).toMatchObject([
    { metric: 'workouts', sampleCount: 3, sourceKind: 'health_connect', dataDate: null },
    { metric: 'workout_heart_rate', sampleCount: 243, status: 'ready' },
  ])
})

// The two providers take different paths through the report, the Apple Health diagnostics and the
// general provider metrics, so both need the check.
it.each(['apple-health', 'health-connect'])('treats an invalid record count from %s as 0', provider => {
  const damaged = { oxygenSaturation: { sampleCount: 'many' }, workout: { count: {} } }
  // The cast to object lets values of the wrong type past the compiler, as they could arrive from
  // stored data.
  const { metrics } = build({ provider, ...(damaged as object) })
  expect(metrics.map(({ sampleCount }) => sampleCount)).toEqual([0, 0, 0, 0, 0, 0, 0])
})

it('lists the latest 8 events and counts the queued writes', () => {
  // The empty body names no provider, so the event takes over that of the report.
  const write = (hours: number, fields: Partial<PendingSyncAction> = {}) =>
    ({
      kind: 'device-health',
      body: {},
      attempts: 0,
      createdAt: hoursAgo(hours),
      ...fields,
    }) as PendingSyncAction
  // 13 writes, of which the readiness one is no health write. The remaining 12 and the sync of the
  // summary give 13 events; the one dated "soon" is dropped, and 12 are cut to 8.
  const queue = [
    write(1, { status: 'invalid', attempts: 2 }),
    write(2, { attempts: 1, body: { provider: 'direct-watch' } }),
    write(0, { kind: 'readiness' }),
    write(0, { createdAt: 'soon' }),
    ...Array.from({ length: 9 }, (_, index) => write(3 + index)),
  ]
  const report = build({ rawPayload: null }, { queue })
  expect(report.events).toHaveLength(8)
  // The failed write and the successful sync both happened one hour ago, so the name of the
  // outcome decides and sync_failed comes first.
  expect(report.events.slice(0, 4)).toMatchObject([
    { outcome: 'sync_failed', reasonCode: 'queue_invalid', attemptCount: 2, provider: 'health_connect' },
    { outcome: 'sync_succeeded', reasonCode: 'source_backed_summary' },
    { outcome: 'sync_queued', reasonCode: 'queued_retry', provider: 'direct_watch' },
    { reasonCode: 'queued_offline' },
  ])
  // Of the 12 health writes only the invalid one is not counted. The write with the unreadable
  // date still waits in the queue, so it counts although it has no event.
  expect(report.queuedCount).toBe(11)
})

it.each([
  ['nl.appyhapps.healthsync', 'Health Sync → Health Connect'],
  ['com.xiaomi.wearable', 'Mi Fitness → Health Connect'],
  ['com.example', 'Источник подтверждён Health Connect'],
])('names the app behind the data origin %s', (dataOrigin, label) => {
  // Sleep is the first metric of the report. Its source kind carries the app from the payload to
  // the label.
  const [sleep] = build({ rawPayload: { sleepRecordCount: 1, dataOrigin } }).metrics
  expect(getHealthSyncSourceLabel(sleep?.sourceKind ?? 'unknown', 'health_connect', 'ru')).toBe(label)
})

it('describes the records of a metric in one line', () => {
  // The sync time is built from local time, so the expected 08:05 holds in every time zone.
  const evidence = {
    canonicalized: true,
    dataDate: '2026-07-25',
    ignoredDuplicateCount: 0,
    lastSuccessfulSyncAt: new Date('2026-07-25T08:05:00').toISOString(),
    sampleCount: 1,
  }
  expect(formatAppleHealthDiagnosticEvidence(evidence, 'ru')).toBe(
    '1 запись · 25.07.2026 · синхр. 08:05 · канонический источник',
  )
  // A missing date and an unreadable sync time are left out of the line, and the note on excluded
  // duplicates appears instead of the one on the canonical source.
  const without = { ...evidence, dataDate: null, lastSuccessfulSyncAt: 'soon', ignoredDuplicateCount: 2 }
  // 22 takes the Russian plural form for numbers ending in 2, unlike the singular for 1 above.
  expect(formatAppleHealthDiagnosticEvidence({ ...without, sampleCount: 22 }, 'ru')).toBe(
    '22 записи · дубли исключены: 2',
  )
})
