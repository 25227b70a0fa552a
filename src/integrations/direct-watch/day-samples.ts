import { compareText } from '../../lib/compare-text'
import type { DeviceHealthSample, DeviceHealthSampleMetric } from '../../types/device-health'
import { getDirectWatchSampleEntryDate } from './entry-dates'
import type { DirectWatchActivitySample, DirectWatchDecryptedPacket } from './packet-record'
import { isMeaningfulDirectWatchNumber, normalizeIsoString } from './values'

/** The timed readings of a day, one a moment and metric. */
export function buildDirectWatchSamples(
  dayPackets: readonly DirectWatchDecryptedPacket[],
  entryDate: string,
): DeviceHealthSample[] {
  const samples = new Map<string, DeviceHealthSample>()
  for (const { activityFile, activitySamples = [] } of dayPackets) {
    for (const sample of activitySamples) {
      if (getDirectWatchSampleEntryDate(sample, activityFile) !== entryDate) continue
      for (const reading of readSample(sample, activityFile?.idHex ?? null)) {
        addDirectWatchSample(samples, reading)
      }
    }
  }
  return [...samples.values()].sort(
    (left, right) => compareText(left.metric, right.metric) || compareText(left.sampledAt, right.sampledAt),
  )
}

function readSample(sample: DirectWatchActivitySample, fileId: string | null): DeviceHealthSample[] {
  const sampledAt = normalizeIsoString(sample.sampleTime)
  if (!sampledAt) return []
  const source = 'direct-watch-activity-file'
  const read = (metric: DeviceHealthSampleMetric, value: number | null | undefined, facts = {}) =>
    typeof value === 'number' ? [{ metric, sampledAt, value, rawPayload: { source, fileId, ...facts } }] : []
  return [
    ...read('heart_rate', sample.heartRate, { steps: sample.steps ?? null }),
    ...read('oxygen_saturation', sample.spo2),
    ...read('stress', sample.stress),
  ]
}

/** A later file knows better, unless it has measured nothing at that moment. */
function addDirectWatchSample(samples: Map<string, DeviceHealthSample>, sample: DeviceHealthSample): void {
  const key = `${sample.metric}:${sample.sampledAt}`
  const isReading = sample.metric === 'stress' || isMeaningfulDirectWatchNumber(sample.value)
  if (isReading || !samples.has(key)) samples.set(key, sample)
}
