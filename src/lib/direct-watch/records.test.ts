/*
 * Checks that the normalizers turn whatever the native side delivers into records with predictable
 * fields. Each test passes malformed input to one or more normalizers and compares the result, so
 * the tests share no state. Together they fix the difference between a bad field, which is
 * replaced, a bad list item, which is dropped or emptied, and a response that is no record at all.
 */
import { expect, it } from 'vitest'
import { normalizeDirectWatchDevice, normalizeDirectWatchSessionStatus } from './device-records'
import { normalizeDirectWatchClassicProbe, normalizeDirectWatchServiceSyncResult } from './result-records'
import { normalizeDirectWatchSyncServiceStatus } from './service-records'

it('replaces values of an unexpected type by null or a default, and removes unknown fields', () => {
  const device = {
    id: 7,
    isLikelyWatch: 'yes',
    bondState: 'friends',
    name: '',
    rssi: Number.NaN,
    serviceUuids: ['180d', '', 5],
    manufacturerData: ['no record', { byteLength: 4 }],
    unheardOf: 1,
  }
  // Invalid strings leave `serviceUuids`, but an invalid record in `manufacturerData` stays as
  // `{}`, so the other records keep their positions.
  expect(normalizeDirectWatchDevice(device)).toMatchObject({
    id: '',
    isLikelyWatch: false,
    bondState: null,
    name: null,
    rssi: null,
    serviceUuids: ['180d'],
    manufacturerData: [{}, { byteLength: 4 }],
  })
  // `toMatchObject` ignores additional fields, so the removal of `unheardOf` needs its own
  // assertion.
  expect(normalizeDirectWatchDevice(device)).not.toHaveProperty('unheardOf')
  expect(normalizeDirectWatchSyncServiceStatus({ running: 1 })).toMatchObject({
    running: true,
    androidPower: null,
    backgroundSync: { available: false },
  })
})

it('keeps invalid packets of a probe as empty records', () => {
  const packets = [
    { activityFile: 'none', activityFileCrcValid: 'yes', activityFileParsed: 1, activitySamples: [3] },
    'no packet',
  ]
  const probe = normalizeDirectWatchClassicProbe({ decryptedPackets: packets })
  // Both counts are absent from the input: `packetCount` falls back to 0, while
  // `activityFileProbeCount` becomes null.
  expect(probe).toMatchObject({ packetCount: 0, activityFileProbeCount: null, activityFileProbeRequests: [] })
  expect(probe.decryptedPackets).toEqual([
    expect.objectContaining({
      activityFile: null,
      activityFileCrcValid: undefined,
      activityFileParsed: null,
      activitySamples: [{}],
    }),
    {},
  ])
})

it('returns a default record for a response that is not a record', () => {
  expect(normalizeDirectWatchServiceSyncResult(null)).toEqual({})
  expect(normalizeDirectWatchSessionStatus([])).toEqual({ connected: false, packets: [], subscribed: [] })
})

it('replaces impossible measurements and dates by null', () => {
  // Both values pass a simple check: 1e12 is a finite number, and the date is valid ISO 8601 with
  // the expanded year 12026.
  const sample = { heartRate: 1e12, spo2: 97, sampleTime: '+012026-03-11T08:00:00Z' }
  const packet = { activitySamples: [sample], activitySteps: 1e12, activityHeartRateAvg: 71 }
  expect(
    normalizeDirectWatchClassicProbe({ decryptedPackets: [packet] }).decryptedPackets?.[0],
  ).toMatchObject({
    activitySamples: [{ heartRate: null, spo2: 97, sampleTime: null }],
    activitySteps: null,
    activityHeartRateAvg: 71,
  })
})
