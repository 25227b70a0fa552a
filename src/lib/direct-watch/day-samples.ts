/*
 * Flattens the samples inside a day's packets into separate records for heart rate, oxygen
 * saturation and stress. A map is filled packet by packet, so the order of the packets decides
 * which of two equal keys wins, and its values are sorted at the end. Steps get no record of their
 * own; they travel in the raw payload of the heart rate record.
 */
import type { DeviceHealthSample } from '../../types/device-health'
import { compareText } from '../compare-text'
import { isDefined } from '../guards'
import { normalizeIsoString } from '../timestamp-utils'
import { getDirectWatchSamplesForEntryDate } from './entry-dates'
import type { DirectWatchDecryptedPacket } from './packet-record'
import { isMeaningfulDirectWatchNumber } from './values'

/** Returns the samples of one date, sorted by metric and time, with one sample for each metric and time. */
export function buildDirectWatchSamples(
  dayPackets: readonly DirectWatchDecryptedPacket[],
  entryDate: string,
): DeviceHealthSample[] {
  const samples = new Map<string, DeviceHealthSample>()
  for (const packet of dayPackets) {
    const origin = { source: 'direct-watch-activity-file', fileId: packet.activityFile?.idHex ?? null }
    for (const sample of getDirectWatchSamplesForEntryDate(packet, entryDate)) {
      const { heartRate, spo2, steps = null, stress } = sample
      // Samples whose time gives no normalized text share the empty time, so at most one of them
      // remains for each metric.
      const sampledAt = normalizeIsoString(sample.sampleTime) ?? ''
      const pulse = { metric: 'heart_rate', sampledAt, rawPayload: { ...origin, steps } } as const
      addDirectWatchSample(samples, pulse, heartRate)
      addDirectWatchSample(samples, { metric: 'oxygen_saturation', sampledAt, rawPayload: origin }, spo2)
      addDirectWatchSample(samples, { metric: 'stress', sampledAt, rawPayload: origin }, stress)
    }
  }
  return [...samples.values()].sort(
    (left, right) => compareText(left.metric, right.metric) || compareText(left.sampledAt, right.sampledAt),
  )
}

/**
 * Replaces an earlier sample of the same metric and time, unless the new value is 0 because nothing was
 * measured.
 */
function addDirectWatchSample(
  samples: Map<string, DeviceHealthSample>,
  sampleWithoutValue: Omit<DeviceHealthSample, 'value'>,
  value: number | null | undefined,
): void {
  if (!isDefined(value)) return
  const key = `${sampleWithoutValue.metric}:${sampleWithoutValue.sampledAt}`
  // A stress of 0 counts as measured. For the other metrics, 62 followed by 0 at the same time
  // keeps 62, 0 followed by 62 gives 62, and a lone 0 is stored.
  const isMeasured = sampleWithoutValue.metric === 'stress' || isMeaningfulDirectWatchNumber(value)
  if (isMeasured || !samples.has(key)) samples.set(key, { ...sampleWithoutValue, value })
}
