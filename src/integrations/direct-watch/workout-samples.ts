/*
 * Joins the GPS points and the sensor readings of workout packets into one list of samples in
 * order of time. Both kinds are written into a map that is keyed by the normalized time and lives
 * for one call, so a point and a reading of the same time meet in one entry. The same path serves
 * the day files, cut to the time of a workout. Those samples can then be merged behind the
 * workout's own, which take precedence.
 */
import { compareText } from '../../lib/compare-text'
import { normalizeIsoString } from '../../lib/timestamp-utils'
import type { DeviceWorkoutSample } from '../../types/device-health'
import { isDirectWatchDayDetailFile } from './entry-dates'
import { getDirectWatchWorkoutActivitySamples } from './freestyle-samples'
import type {
  DirectWatchActivityFile,
  DirectWatchActivitySample,
  DirectWatchDecryptedPacket,
  DirectWatchWorkoutGpsSample,
} from './packet-record'

/**
 * A packet may come without its file; its samples are kept all the same.
 */
type File = DirectWatchActivityFile | null | undefined
type Packets = readonly DirectWatchDecryptedPacket[]

/**
 * Makes a reader with inclusive limits. NaN fails both comparisons and becomes null like a missing
 * value. A pulse of 0 is therefore dropped, while a speed of 0 is kept as standing still.
 */
function acceptNumber(min: number, max: number) {
  return (value: number | null | undefined): number | null =>
    typeof value === 'number' && value >= min && value <= max ? value : null
}

/** Beats per minute. */
export const normalizeWorkoutHeartRate = acceptNumber(1, 254)
/** Percent. */
export const normalizeWorkoutOxygen = acceptNumber(1, 100)
/** Metres per second. */
export const normalizeWorkoutSpeed = acceptNumber(0, 20)
/** Metres. */
export const normalizeWorkoutDistance = acceptNumber(0, 500_000)

/** The way and the pulse of the same second are one sample. */
export function buildDirectWatchWorkoutSamples(packets: Packets): DeviceWorkoutSample[] {
  // Packets may repeat a time, so each addition looks up what is already there and builds on it.
  const samples = new Map<string, DeviceWorkoutSample>()
  for (const { activityFile, activityWorkoutGpsSamples = [], activitySamples = [] } of packets) {
    for (const point of activityWorkoutGpsSamples) addGpsPoint(samples, point, activityFile)
    for (const sample of activitySamples) addActivitySample(samples, sample, activityFile)
  }
  return sortByTime([...samples.values()])
}

/**
 * Only fills gaps in the figures: a distance, speed or pace already known for this time stays, as
 * do pulse and oxygen.
 */
function addGpsPoint(
  samples: Map<string, DeviceWorkoutSample>,
  point: DirectWatchWorkoutGpsSample,
  file: File,
): void {
  const sampleTime = normalizeIsoString(point.sampleTime)
  // The time is the key of the map, so a point without one has no place in it.
  if (!sampleTime) return
  const known = samples.get(sampleTime)
  // A speed of 5 gives a pace of 1000 / 5 = 200 seconds per kilometre. For 0 the pace is null, as
  // the division would give Infinity.
  const speed = normalizeWorkoutSpeed(point.speedMetersPerSecond)
  samples.set(sampleTime, {
    distanceMeters: known?.distanceMeters ?? normalizeWorkoutDistance(point.distanceMeters),
    heartRateBpm: known?.heartRateBpm ?? null,
    oxygenSaturationPercent: known?.oxygenSaturationPercent ?? null,
    paceSecondsPerKm: known?.paceSecondsPerKm ?? (speed ? Math.round(1000 / speed) : null),
    rawPayload: {
      ...known?.rawPayload,
      fileId: file?.idHex ?? known?.rawPayload?.['fileId'] ?? null,
      gps: {
        hdop: point.hdop ?? null,
        latitude: point.latitude ?? null,
        longitude: point.longitude ?? null,
      },
      source: 'direct-watch-gps-track',
    },
    sampleTime,
    speedMetersPerSecond: known?.speedMetersPerSecond ?? speed,
  })
}

/**
 * The reverse of `addGpsPoint`: pulse and oxygen come from this reading, while distance, pace and
 * speed are carried over from what is known. The older payload is spread first, so its `gps` part
 * survives.
 */
function addActivitySample(
  samples: Map<string, DeviceWorkoutSample>,
  sample: DirectWatchActivitySample,
  file: File,
): void {
  const sampleTime = normalizeIsoString(sample.sampleTime)
  const heartRateBpm = normalizeWorkoutHeartRate(sample.heartRate)
  const oxygenSaturationPercent = normalizeWorkoutOxygen(sample.spo2)
  // One valid figure is enough: a pulse of 0 with an oxygen of 97 is kept. Steps or stress alone
  // do not make a sample.
  if (!sampleTime || (heartRateBpm ?? oxygenSaturationPercent) === null) return
  const known = samples.get(sampleTime)
  samples.set(sampleTime, {
    distanceMeters: known?.distanceMeters ?? null,
    heartRateBpm,
    oxygenSaturationPercent,
    paceSecondsPerKm: known?.paceSecondsPerKm ?? null,
    rawPayload: {
      ...known?.rawPayload,
      fileId: file?.idHex ?? null,
      source: 'direct-watch-workout-file',
      steps: sample.steps ?? null,
      stress: sample.stress ?? null,
    },
    sampleTime,
    speedMetersPerSecond: known?.speedMetersPerSecond ?? null,
  })
}

/** What the minutes of the day hold of the time of a workout. */
export function buildDirectWatchWorkoutSamplesForWindow(
  packets: Packets,
  startMs: number,
  endMs: number,
): DeviceWorkoutSample[] {
  // Written as a negation so that a NaN limit also ends here; `endMs <= startMs` would let it
  // through.
  if (!(endMs > startMs)) return []
  // Both ends belong to the window. A missing or unreadable time parses to NaN and is never
  // inside.
  const isInside = (time: string | null | undefined) => {
    const moment = Date.parse(time ?? '')
    return moment >= startMs && moment <= endMs
  }
  // First picks the day files that touch the window at all, so the others are not built into
  // samples for nothing.
  const details = packets.filter(
    packet =>
      isDirectWatchDayDetailFile(packet.activityFile) &&
      getDirectWatchWorkoutActivitySamples(packet).some(({ sampleTime }) => isInside(sampleTime)),
  )
  // A chosen day file can reach beyond the workout, so its samples are checked against the window
  // once more.
  return buildDirectWatchWorkoutSamples(details).filter(({ sampleTime }) => isInside(sampleTime))
}

/** The workout's own samples, and those of the day at moments that it lacks. */
export function mergeDirectWatchWorkoutSamples(
  primarySamples: DeviceWorkoutSample[],
  fallbackSamples: readonly DeviceWorkoutSample[],
): DeviceWorkoutSample[] {
  // Hands back the very array it was given; in the other case the result is a new one.
  if (fallbackSamples.length === 0) return primarySamples
  // Compared by the exact text of the time. If the workout has a sample at that time, the day's
  // sample is dropped whole and does not fill in single missing figures.
  const times = new Set(primarySamples.map(({ sampleTime }) => sampleTime))
  const added = fallbackSamples
    .filter(({ sampleTime }) => !times.has(sampleTime))
    .map(sample => ({
      ...sample,
      rawPayload: { ...sample.rawPayload, source: 'direct-watch-day-file-workout-window' },
    }))
  // The spread makes a new array, so sorting does not reorder that of the caller.
  return sortByTime([...primarySamples, ...added])
}

/**
 * Sorts in place and returns the same array, so it must be given a fresh one. Comparing text
 * follows time only while the times share one ISO form.
 */
const sortByTime = (samples: DeviceWorkoutSample[]): DeviceWorkoutSample[] =>
  samples.sort((left, right) => compareText(left.sampleTime, right.sampleTime))
