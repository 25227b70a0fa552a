/*
 * Flattens the samples of a day's files into one sorted list of pulse, oxygen and stress readings.
 * Files are walked in the order given and write into a shared map, so that order decides which of
 * two readings for the same moment survives.
 */
import { compareText } from '../../lib/compare-text'
import { isGiven } from '../../lib/guards'
import { normalizeIsoString } from '../../lib/timestamp-utils'
import type { DeviceHealthSample } from '../../types/device-health'
import { getDirectWatchSamplesForEntryDate } from './entry-dates'
import type { DirectWatchDecryptedPacket } from './packet-record'
import { isMeaningfulDirectWatchNumber } from './values'

/** The timed readings of a day, one a moment and metric. */
export function buildDirectWatchSamples(
  dayPackets: readonly DirectWatchDecryptedPacket[],
  entryDate: string,
): DeviceHealthSample[] {
  const samples = new Map<string, DeviceHealthSample>()
  for (const packet of dayPackets) {
    const origin = { source: 'direct-watch-activity-file', fileId: packet.activityFile?.idHex ?? null }
    for (const sample of getDirectWatchSamplesForEntryDate(packet, entryDate)) {
      const { heartRate, spo2, steps = null, stress } = sample
      const sampledAt = normalizeIsoString(sample.sampleTime) ?? ''
      // Steps travel only with the pulse entry, so a sample without a pulse contributes none here.
      const pulse = { metric: 'heart_rate', sampledAt, rawPayload: { ...origin, steps } } as const
      addDirectWatchSample(samples, pulse, heartRate)
      addDirectWatchSample(samples, { metric: 'oxygen_saturation', sampledAt, rawPayload: origin }, spo2)
      addDirectWatchSample(samples, { metric: 'stress', sampledAt, rawPayload: origin }, stress)
    }
  }
  // Normalised ISO times sort as text in order of time, so no date parsing is needed.
  return [...samples.values()].sort(
    (left, right) => compareText(left.metric, right.metric) || compareText(left.sampledAt, right.sampledAt),
  )
}

/** A later file knows better, unless it has measured nothing at that moment. */
function addDirectWatchSample(
  samples: Map<string, DeviceHealthSample>,
  place: Omit<DeviceHealthSample, 'value'>,
  value: number | null | undefined,
): void {
  if (!isGiven(value)) return
  const key = `${place.metric}:${place.sampledAt}`
  // A 0 for pulse or oxygen is stored only while the place is free: 0 then 64 gives 64, and 64
  // then 0 stays 64. For stress, a later 0 replaces 30.
  const isReading = place.metric === 'stress' || isMeaningfulDirectWatchNumber(value)
  if (isReading || !samples.has(key)) samples.set(key, { ...place, value })
}
