/*
 * Checks which source is chosen for a day when the evidence is mixed. Each case starts from
 * NO_SOURCES, where nothing is available, and adds evidence with small helpers for the detected
 * watches, the recorded origins and the last direct sync. The table then compares the label shown
 * to the user, the sources to read in order and the confidence. Several rows combine competing
 * evidence, so they fix the order of the checks in the resolver.
 */
import { expect, it } from 'vitest'
import { makeSummary } from '../../../tests/records'
import type { DirectWatchConfig } from '../../types/device-health'
import type { WatchCandidate, WatchSourceResolutionInput } from '../../types/watch-source'
import { resolvePreferredWatchSource } from './watch-source-resolution'

/**
 * In UTC like the sync times below, so the ages in hours do not depend on the time zone.
 */
const NOW = Date.parse('2026-03-11T12:00:00Z')

/**
 * Only paired by default, which is weak evidence; a row must ask for "connected". The device name
 * repeats the manufacturer so that it can be recognized in the label.
 */
const watch = (manufacturerGuess: string, connectionState = 'paired'): WatchCandidate => ({
  connectionState,
  deviceName: `${manufacturerGuess} watch`,
  manufacturerGuess,
  confidenceReason: null,
})
const config = { deviceName: 'Band 9', lastServiceSyncedAt: null } as DirectWatchConfig
/**
 * The device is spelled differently from the "Band 9" of the config, yet the rows below expect
 * both to pass as the same watch.
 */
const daySyncedAt = (syncedAt: string, fields = {}) =>
  makeSummary({
    provider: 'direct-watch',
    sourceDevice: 'BAND-9 (A1)',
    rawPayload: { steps: 900 },
    syncedAt,
    ...fields,
  })

/**
 * The reason of the detection is set here so that the last test can see it come back.
 */
const NO_SOURCES: WatchSourceResolutionInput = {
  detection: { reason: 'Поиск выключен.', watchCandidates: [] },
  directWatchAvailable: false,
  directWatchConfig: config,
  directWatchSummary: null,
  healthConnectAvailability: { available: false, reason: null },
  healthConnectOrigins: { available: false, reason: null, entryDate: '2026-03-11', origins: [] },
}
const healthConnect = { healthConnectAvailability: { available: true, reason: null } }
const directWatch = { directWatchAvailable: true }
/**
 * Replaces the whole detection, so the reason of NO_SOURCES is gone in rows that use it.
 */
const detecting = (watchCandidates: WatchCandidate[], apps = {}) => ({
  detection: { reason: null, watchCandidates, ...apps },
})
/**
 * Leaves "available" of the origins at false, which does not matter: the resolver takes
 * availability from healthConnectAvailability and reads only the flags and packages here.
 */
const withOrigins = (flags: object, ...packages: string[]) => ({
  healthConnectOrigins: {
    ...NO_SOURCES.healthConnectOrigins,
    ...flags,
    origins: packages.map(packageName => ({
      packageName,
      label: null,
      recordCount: 1,
      recordTypes: [],
      sourceKind: null,
    })),
  },
})
const HUAWEI = { hasHuaweiHealth: true }
/**
 * Names the bridge by its package rather than by a flag, so the lookup among installed apps is
 * covered too.
 */
const BRIDGE = { installedHealthApps: [{ packageName: 'nl.appyhapps.healthsync', installed: true }] }

// The limit of 36 hours is inclusive: midnight on 10 March is exactly 36 hours before NOW and
// gives medium confidence, while 23:00 on 9 March is 37 hours and gives low. A low result shows
// the name from the config instead of the device that wrote the day. Where two bridges wrote
// records, Health Sync is named although Gadgetbridge is listed first.
it.each<[string, Partial<WatchSourceResolutionInput>, string, string[], string]>([
  [
    'reads Health Connect for a connected Huawei watch',
    { ...healthConnect, ...directWatch, ...detecting([watch('huawei', 'connected')], HUAWEI) },
    'Источник: huawei watch через Health Connect',
    ['health-connect'],
    'high',
  ],
  [
    'reads a connected Xiaomi watch directly, even if the day has Huawei records',
    {
      ...healthConnect,
      ...directWatch,
      ...detecting([watch('zepp', 'connected')]),
      ...withOrigins({ hasHuaweiHealthOrigin: true }),
    },
    'Источник: zepp watch через прямую синхронизацию',
    ['direct-watch', 'health-connect'],
    'high',
  ],
  [
    'prefers Huawei records to a watch that was read recently',
    {
      ...healthConnect,
      ...directWatch,
      directWatchSummary: daySyncedAt('2026-03-11T11:00:00Z'),
      ...withOrigins({}, 'nodomain.freeyourgadget.gadgetbridge', 'nl.appyhapps.healthsync'),
    },
    'Источник: Huawei через Health Sync',
    ['health-connect'],
    'medium',
  ],
  [
    'reads nothing for Xiaomi records if Health Connect is not available',
    withOrigins({ hasMiFitnessOrigin: true }),
    'Источник: Xiaomi/Zepp через Health Connect',
    [],
    'low',
  ],
  [
    'trusts a linked watch that was read within the last 36 hours',
    { ...directWatch, directWatchSummary: daySyncedAt('2026-03-10T00:00:00Z') },
    'Источник: BAND-9 (A1) через прямую синхронизацию',
    ['direct-watch'],
    'medium',
  ],
  [
    'has low confidence in a linked watch that was read 37 hours ago',
    { ...directWatch, directWatchSummary: daySyncedAt('2026-03-09T23:00:00Z') },
    'Источник: Band 9 через прямую синхронизацию',
    ['direct-watch'],
    'low',
  ],
  [
    'has low confidence in a linked watch if the recent data came from another watch',
    { ...directWatch, directWatchSummary: daySyncedAt('2026-03-11T11:00:00Z', { sourceDevice: 'Ring' }) },
    'Источник: Band 9 через прямую синхронизацию',
    ['direct-watch'],
    'low',
  ],
  [
    'prefers an installed bridge app to a linked watch without recent data',
    { ...healthConnect, ...directWatch, ...detecting([watch('huawei')], { ...HUAWEI, ...BRIDGE }) },
    'Источник: huawei watch через Health Connect',
    ['health-connect'],
    'medium',
  ],
  [
    'reads nothing for a connected Huawei watch if Health Connect is not available',
    detecting([watch('huawei', 'connected')], HUAWEI),
    'Источник: Huawei через Health Connect',
    [],
    'low',
  ],
  ['reads nothing if no source is known', {}, 'Источник будет выбран автоматически', [], 'low'],
])('%s', (_, input, displayLabel, attempts, confidence) => {
  // The spread is shallow: a row replaces entire top-level fields, which is why the helpers build
  // complete objects.
  const resolution = resolvePreferredWatchSource({ ...NO_SOURCES, ...input }, NOW)
  expect(resolution).toMatchObject({ displayLabel, attempts, confidence })
})

it('returns the reason of the failed detection if no source is known', () => {
  // The general fallback text appears only when the detection gives no reason of its own.
  expect(resolvePreferredWatchSource(NO_SOURCES, NOW).reason).toBe('Поиск выключен.')
})
