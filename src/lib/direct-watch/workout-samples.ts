/*
 * Turns decrypted watch packets into workout samples, one for each normalized timestamp. GPS
 * positions and activity samples go through separate functions that read and replace entries in
 * one shared map, so data of the same time ends up in one sample. Values outside their range
 * become null before they are stored. Day files take the same path, but are cut to the time window
 * of a workout and then fill the times at which the workout has no sample of its own. The results
 * are sorted by time, and code that takes the first and last sample as limits depends on this.
 */
import type { DeviceWorkoutSample } from '../../types/device-health'
import { compareText } from '../compare-text'
import { normalizeIsoString } from '../timestamp-utils'
import { isDirectWatchDayDetailFile } from './entry-dates'
import { getDirectWatchWorkoutActivitySamples } from './freestyle-samples'
import type {
  DirectWatchActivityFile,
  DirectWatchActivitySample,
  DirectWatchDecryptedPacket,
  DirectWatchWorkoutGpsSample,
} from './packet-record'

type File = DirectWatchActivityFile | null | undefined
type Packets = readonly DirectWatchDecryptedPacket[]

/**
 * Both limits are inclusive. NaN becomes null too, because it fails both comparisons.
 */
function createRangeNormalizer(min: number, max: number) {
  return (value: number | null | undefined): number | null =>
    typeof value === 'number' && value >= min && value <= max ? value : null
}

/** Returns null for a heart rate outside 1 to 254 beats per minute. */
export const normalizeWorkoutHeartRate = createRangeNormalizer(1, 254)
/** Returns null for an oxygen saturation outside 1 to 100 percent. */
export const normalizeWorkoutOxygen = createRangeNormalizer(1, 100)
/** Returns null for a speed outside 0 to 20 meters per second. */
export const normalizeWorkoutSpeed = createRangeNormalizer(0, 20)
/** Returns null for a distance outside 0 to 500,000 meters. */
export const normalizeWorkoutDistance = createRangeNormalizer(0, 500_000)

/**
 * Returns one sample for each timestamp in these files, with the GPS data and the heart rate of this time.
 */
export function buildDirectWatchWorkoutSamples(packets: Packets): DeviceWorkoutSample[] {
  // The key is the normalized time, so samples of different packets also merge if their times are
  // equal.
  const samples = new Map<string, DeviceWorkoutSample>()
  for (const { activityFile, activityWorkoutGpsSamples = [], activitySamples = [] } of packets) {
    for (const position of activityWorkoutGpsSamples) addGpsPosition(samples, position, activityFile)
    // Runs after the GPS positions of the packet, so a time that has both ends up with the source
    // of the activity sample and keeps the `gps` entry.
    for (const sample of activitySamples) addActivitySample(samples, sample, activityFile)
  }
  return sortByTime([...samples.values()])
}

function addGpsPosition(
  samples: Map<string, DeviceWorkoutSample>,
  position: DirectWatchWorkoutGpsSample,
  file: File,
): void {
  const sampleTime = normalizeIsoString(position.sampleTime)
  if (!sampleTime) return
  const existing = samples.get(sampleTime)
  // A speed of 4 m/s gives a pace of 1000 / 4 = 250 seconds per kilometer. A speed of 0 is valid
  // and is stored, but gives no pace, which avoids a division by zero.
  const speed = normalizeWorkoutSpeed(position.speedMetersPerSecond)
  // Measured values that are already stored for this time win over the new position. The `gps`
  // entry and the source are replaced, so the last position of a time supplies the coordinates.
  samples.set(sampleTime, {
    distanceMeters: existing?.distanceMeters ?? normalizeWorkoutDistance(position.distanceMeters),
    heartRateBpm: existing?.heartRateBpm ?? null,
    oxygenSaturationPercent: existing?.oxygenSaturationPercent ?? null,
    paceSecondsPerKm: existing?.paceSecondsPerKm ?? (speed ? Math.round(1000 / speed) : null),
    rawPayload: {
      ...existing?.rawPayload,
      fileId: file?.idHex ?? existing?.rawPayload?.['fileId'] ?? null,
      gps: {
        hdop: position.hdop ?? null,
        latitude: position.latitude ?? null,
        longitude: position.longitude ?? null,
      },
      source: 'direct-watch-gps-track',
    },
    sampleTime,
    speedMetersPerSecond: existing?.speedMetersPerSecond ?? speed,
  })
}

function addActivitySample(
  samples: Map<string, DeviceWorkoutSample>,
  sample: DirectWatchActivitySample,
  file: File,
): void {
  const sampleTime = normalizeIsoString(sample.sampleTime)
  const heartRateBpm = normalizeWorkoutHeartRate(sample.heartRate)
  const oxygenSaturationPercent = normalizeWorkoutOxygen(sample.spo2)
  // A sample needs a time and at least one valid value. A heart rate of 0 without oxygen is
  // dropped, while a heart rate of 255 with an oxygen value of 97 is kept with a null heart rate.
  if (!sampleTime || (heartRateBpm ?? oxygenSaturationPercent) === null) return
  const existing = samples.get(sampleTime)
  // Unlike a GPS position, a later activity sample replaces the heart rate and the oxygen value of
  // its time, even with null. Distance, pace and speed come from the entry that is already there.
  samples.set(sampleTime, {
    distanceMeters: existing?.distanceMeters ?? null,
    heartRateBpm,
    oxygenSaturationPercent,
    paceSecondsPerKm: existing?.paceSecondsPerKm ?? null,
    rawPayload: {
      ...existing?.rawPayload,
      fileId: file?.idHex ?? null,
      source: 'direct-watch-workout-file',
      steps: sample.steps ?? null,
      stress: sample.stress ?? null,
    },
    sampleTime,
    speedMetersPerSecond: existing?.speedMetersPerSecond ?? null,
  })
}

/** Returns the day samples that were recorded between `startMs` and `endMs`. */
export function buildDirectWatchWorkoutSamplesForWindow(
  packets: Packets,
  startMs: number,
  endMs: number,
): DeviceWorkoutSample[] {
  // The negated comparison also returns early if a limit is NaN, which `endMs <= startMs` would
  // let through.
  if (!(endMs > startMs)) return []
  const isInWindow = (time: string | null | undefined) => {
    // A time that can't be parsed gives NaN, which fails both comparisons and so counts as
    // outside. Both limits of the window belong to it.
    const timeMs = Date.parse(time ?? '')
    return timeMs >= startMs && timeMs <= endMs
  }
  // Drops day files without a sample in the window before any samples are built. The samples need
  // a second filter below, because a file with one matching sample also brings its samples from
  // the rest of the day.
  const dayPackets = packets.filter(
    packet =>
      isDirectWatchDayDetailFile(packet.activityFile) &&
      getDirectWatchWorkoutActivitySamples(packet).some(({ sampleTime }) => isInWindow(sampleTime)),
  )
  return buildDirectWatchWorkoutSamples(dayPackets).filter(({ sampleTime }) => isInWindow(sampleTime))
}

/** Returns the samples of a workout (`primarySamples`), and the day samples for all other timestamps. */
export function mergeDirectWatchWorkoutSamples(
  primarySamples: DeviceWorkoutSample[],
  fallbackSamples: readonly DeviceWorkoutSample[],
): DeviceWorkoutSample[] {
  // Returns the array of the caller itself, not a copy.
  if (fallbackSamples.length === 0) return primarySamples
  // Times are compared as text, so both lists must hold normalized times. If the workout has a
  // sample at 10:01 and the day file has samples at 10:00 and 10:01, only the one of 10:00 is
  // added.
  const times = new Set(primarySamples.map(({ sampleTime }) => sampleTime))
  const added = fallbackSamples
    .filter(({ sampleTime }) => !times.has(sampleTime))
    .map(sample => ({
      ...sample,
      rawPayload: { ...sample.rawPayload, source: 'direct-watch-day-file-workout-window' },
    }))
  // Sorts a new array, so the order of `primarySamples` doesn't change.
  return sortByTime([...primarySamples, ...added])
}

/**
 * Sorts in place, so callers must pass an array that they own. Text order equals time order only
 * while all times have the same ISO format.
 */
const sortByTime = (samples: DeviceWorkoutSample[]): DeviceWorkoutSample[] =>
  samples.sort((left, right) => compareText(left.sampleTime, right.sampleTime))
