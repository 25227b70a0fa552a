import { expect, it } from 'vitest'
import { makeSummary } from '../../../tests/records'
import type { DirectWatchConfig } from '../../types/device-health'
import type { WatchCandidate, WatchSourceResolutionInput } from '../../types/watch-source'
import { resolvePreferredWatchSource } from './watch-source-resolution'

const NOW = Date.parse('2026-03-11T12:00:00Z')

const watch = (manufacturerGuess: string, connectionState = 'paired'): WatchCandidate => ({
  connectionState,
  deviceName: `${manufacturerGuess} watch`,
  manufacturerGuess,
  confidenceReason: null,
})
const config = { deviceName: 'Band 9', lastServiceSyncedAt: null } as DirectWatchConfig
const daySyncedAt = (syncedAt: string, fields = {}) =>
  makeSummary({
    provider: 'direct-watch',
    sourceDevice: 'BAND-9 (A1)',
    rawPayload: { steps: 900 },
    syncedAt,
    ...fields,
  })

const nothing: WatchSourceResolutionInput = {
  detection: { reason: 'Поиск выключен.', watchCandidates: [] },
  directWatchAvailable: false,
  directWatchConfig: config,
  directWatchSummary: null,
  healthConnectAvailability: { available: false, reason: null },
  healthConnectOrigins: { available: false, reason: null, entryDate: '2026-03-11', origins: [] },
}
const store = { healthConnectAvailability: { available: true, reason: null } }
const band = { directWatchAvailable: true }
const phone = (watchCandidates: WatchCandidate[], apps = {}) => ({
  detection: { reason: null, watchCandidates, ...apps },
})
const records = (flags: object, ...packages: string[]) => ({
  healthConnectOrigins: {
    ...nothing.healthConnectOrigins,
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
const BRIDGE = { installedHealthApps: [{ packageName: 'nl.appyhapps.healthsync', installed: true }] }

it.each<[string, Partial<WatchSourceResolutionInput>, string, string[], string]>([
  [
    'a connected Huawei watch',
    { ...store, ...band, ...phone([watch('huawei', 'connected')], HUAWEI) },
    'Источник: huawei watch через Health Connect',
    ['health-connect'],
    'high',
  ],
  [
    'a connected Xiaomi watch, though the day has Huawei records',
    {
      ...store,
      ...band,
      ...phone([watch('zepp', 'connected')]),
      ...records({ hasHuaweiHealthOrigin: true }),
    },
    'Источник: zepp watch через прямую синхронизацию',
    ['direct-watch', 'health-connect'],
    'high',
  ],
  [
    'Huawei records before a watch that was read lately',
    {
      ...store,
      ...band,
      directWatchSummary: daySyncedAt('2026-03-11T11:00:00Z'),
      ...records({}, 'nodomain.freeyourgadget.gadgetbridge', 'nl.appyhapps.healthsync'),
    },
    'Источник: Huawei через Health Sync',
    ['health-connect'],
    'medium',
  ],
  [
    'Xiaomi records that cannot be read',
    records({ hasMiFitnessOrigin: true }),
    'Источник: Xiaomi/Zepp через Health Connect',
    [],
    'low',
  ],
  [
    'a watch that was read within 36 hours',
    { ...band, directWatchSummary: daySyncedAt('2026-03-10T00:00:00Z') },
    'Источник: BAND-9 (A1) через прямую синхронизацию',
    ['direct-watch'],
    'medium',
  ],
  [
    'a watch that was read 37 hours ago',
    { ...band, directWatchSummary: daySyncedAt('2026-03-09T23:00:00Z') },
    'Источник: Band 9 через прямую синхронизацию',
    ['direct-watch'],
    'low',
  ],
  [
    'a watch whose day came from another one',
    { ...band, directWatchSummary: daySyncedAt('2026-03-11T11:00:00Z', { sourceDevice: 'Ring' }) },
    'Источник: Band 9 через прямую синхронизацию',
    ['direct-watch'],
    'low',
  ],
  [
    'an installed bridge before a watch that says nothing',
    { ...store, ...band, ...phone([watch('huawei')], { ...HUAWEI, ...BRIDGE }) },
    'Источник: huawei watch через Health Connect',
    ['health-connect'],
    'medium',
  ],
  [
    'a connected Huawei watch without Health Connect',
    phone([watch('huawei', 'connected')], HUAWEI),
    'Источник: Huawei через Health Connect',
    [],
    'low',
  ],
  ['nothing at all', {}, 'Источник будет выбран автоматически', [], 'low'],
])('chooses by %s', (_, input, displayLabel, attempts, confidence) => {
  const resolution = resolvePreferredWatchSource({ ...nothing, ...input }, NOW)
  expect(resolution).toMatchObject({ displayLabel, attempts, confidence })
})

it('says why nothing was found', () => {
  expect(resolvePreferredWatchSource(nothing, NOW).reason).toBe('Поиск выключен.')
})
