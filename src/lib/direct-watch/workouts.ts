/*
 * Combines the workout files of one day into workouts for the device payload. Files are filtered
 * by date and grouped, and each group becomes one workout. For a group, the order matters: its own
 * samples help to determine start and end, these limit the day samples that are added, and only
 * the merged samples supply fallbacks for heart rate and distance. Values of the summary packet
 * win over calculated ones if they are usable. The raw payload comes last, because it describes
 * the finished workout.
 */
import type {
  DeviceWorkout,
  DeviceWorkoutSample,
  DeviceWorkoutsPayload,
  RawHealthPayload,
} from '../../types/device-health'
import { compareText } from '../compare-text'
import {
  getDeviceWorkoutProfile,
  getMissingDeviceWorkoutMetrics,
} from '../device-health/workouts/workout-profiles'
import { MAX_WORKOUT_MINUTES } from '../device-health/workouts/workout-records'
import { isDefined } from '../guards'
import { groupBy } from '../lists'
import { normalizeIsoString } from '../timestamp-utils'
import { getDirectWatchActivityEntryDate } from './file-dates'
import { isFreestyleFile } from './freestyle-samples'
import type { DirectWatchActivityFile, DirectWatchDecryptedPacket } from './packet-record'
import type { DirectWatchProbeResult } from './result-records'
import {
  averageDirectWatchNumber,
  isMeaningfulDirectWatchNumber,
  maxDirectWatchNumber,
  minDirectWatchNumber,
  sumDirectWatchNumbers,
} from './values'
import {
  getDirectWatchWorkoutFileGroupKey,
  getDirectWatchWorkoutGroupKey,
  getDirectWatchWorkoutProbeRequests,
  getDirectWatchWorkoutTypeLabel,
} from './workout-files'
import {
  buildDirectWatchWorkoutSamples,
  buildDirectWatchWorkoutSamplesForWindow,
  mergeDirectWatchWorkoutSamples,
  normalizeWorkoutHeartRate,
} from './workout-samples'
import { buildDirectWatchWorkoutSummaryRecord } from './workout-summary'

export const DIRECT_WATCH_PROVIDER = 'direct-watch'
export const DIRECT_WATCH_ORIGIN = 'Часы'

const MINUTE_MS = 60_000

type Packets = readonly DirectWatchDecryptedPacket[]

/**
 * `||` also replaces an empty device name, which `??` would keep.
 */
export const getDirectWatchSourceDevice = ({ deviceName }: DirectWatchProbeResult): string =>
  deviceName || 'Redmi Watch / Часы'

/**
 * Builds the workouts that started on this date. A workout that lasts past midnight belongs to no other date.
 */
export function buildDirectWatchDeviceWorkouts(
  entryDate: string,
  probe: DirectWatchProbeResult,
  activityPackets: Packets,
): DeviceWorkoutsPayload {
  // The date comes from the file and not from its samples, so a file from 23:30 stays with the day
  // on which it started.
  const files = activityPackets.filter(
    ({ activityFile }) =>
      activityFile?.type === 1 && getDirectWatchActivityEntryDate(activityFile) === entryDate,
  )
  const groups = groupBy(files, getDirectWatchWorkoutGroupKey)
  groups.delete('')
  // Each group also gets all `activityPackets`, because day files are not part of any group.
  // Groups without a known start time give null and are removed.
  const workouts = [...groups.values()]
    .map(packets => buildDirectWatchDeviceWorkout(entryDate, probe, packets, activityPackets))
    .filter(isDefined)
    .sort((left, right) => compareText(left.startTime, right.startTime))
  return { entryDate, provider: DIRECT_WATCH_PROVIDER, workouts }
}

/**
 * Builds one workout from its files (`packets`) and adds the day samples of its time from `activityPackets`.
 * Returns null if the start time is unknown.
 */
export function buildDirectWatchDeviceWorkout(
  entryDate: string,
  probe: DirectWatchProbeResult,
  packets: Packets,
  activityPackets: Packets,
): DeviceWorkout | null {
  // An empty list gives no summary, and the function then returns null through the check of
  // `times`.
  const summary = findSummary(packets)
  const ownSamples = buildDirectWatchWorkoutSamples(packets)
  const times = summary && findWorkoutTimes(packets, summary, ownSamples)
  if (!times) return null

  const { startMs, endMs, durationMinutes } = times
  // The search covers all packets, because the minutes of the day are stored in other files than
  // the workout.
  const daySamples = buildDirectWatchWorkoutSamplesForWindow(activityPackets, startMs, endMs)
  const samples = mergeDirectWatchWorkoutSamples(ownSamples, daySamples)
  // Includes the added day samples. With 80 from a day file and 120 from the workout, the fallback
  // for the minimum is 80.
  const heartRates = samples.map(({ heartRateBpm }) => heartRateBpm).filter(isMeaningfulDirectWatchNumber)
  const startTime = new Date(startMs).toISOString()
  // The first available group key makes the workout ID independent of the start time. Without a
  // key, date and start time form the ID, so it changes if the start time changes.
  const groupId = packets
    .map(packet => getDirectWatchWorkoutFileGroupKey(packet.activityFile))
    .find(isDefined)
  // Heart rates of the summary must be in the valid range before they win: a maximum of 255
  // becomes null, and the highest sample is used. `rawPayload` stays null only until the object is
  // complete.
  const workout = {
    activeCalories:
      summary.activityCalories ?? sumDirectWatchNumbers(packets.map(packet => packet.activityCalories)),
    averageHeartRateBpm:
      normalizeWorkoutHeartRate(summary.activityHeartRateAvg) ?? averageDirectWatchNumber(heartRates),
    distanceMeters:
      summary.activityWorkoutDistanceMeters ??
      maxDirectWatchNumber(samples.map(sample => sample.distanceMeters)),
    durationMinutes,
    endTime: new Date(endMs).toISOString(),
    entryDate,
    maxHeartRateBpm:
      normalizeWorkoutHeartRate(summary.activityHeartRateMax) ?? maxDirectWatchNumber(heartRates),
    minHeartRateBpm:
      normalizeWorkoutHeartRate(summary.activityHeartRateMin) ?? minDirectWatchNumber(heartRates),
    provider: DIRECT_WATCH_PROVIDER,
    rawPayload: null,
    samples,
    sourceDevice: getDirectWatchSourceDevice(probe),
    sourceWorkoutId: `direct-watch:${groupId ?? `${entryDate}:${startTime}`}`,
    startTime,
    syncedAt: new Date().toISOString(),
    workoutType:
      summary.activityWorkoutType ??
      getDirectWatchWorkoutTypeLabel(findSourceFile(packets)?.subtype) ??
      'workout',
  }
  const requests = getDirectWatchWorkoutProbeRequests(probe, groupId ?? null)
  // Needs the finished workout, because completeness, sample count and summary record depend on
  // its final values.
  return { ...workout, rawPayload: buildRawPayload(workout, packets, summary, groupId, requests) }
}

/** Returns null if the start time of the workout is unknown. */
export function getDirectWatchWorkoutEndMs(packets: Packets): number | null {
  // Uses the same steps as `buildDirectWatchDeviceWorkout`, so both give the same end. Day samples
  // are not needed, because they are added only after the end is known.
  const summary = findSummary(packets)
  const times = summary && findWorkoutTimes(packets, summary, buildDirectWatchWorkoutSamples(packets))
  return times?.endMs ?? null
}

/**
 * Falls back to the first packet, so a group without a summary still has one packet to read from.
 * The result is undefined only for an empty list.
 */
const findSummary = (packets: Packets): DirectWatchDecryptedPacket | undefined =>
  packets.find(hasWorkoutSummary) ?? packets[0]

/**
 * Tests for truthy values, so a packet in which these fields are 0 or empty doesn't count as a
 * summary.
 */
const hasWorkoutSummary = (packet: DirectWatchDecryptedPacket): boolean =>
  Boolean(
    packet.activityWorkoutStartTime ||
      packet.activityWorkoutDurationMinutes ||
      packet.activityWorkoutDistanceMeters ||
      packet.activityWorkoutSteps ||
      packet.activityWorkoutType,
  )

/**
 * Prefers a file with a valid timestamp, because the result also serves as the last source for the
 * start time. Otherwise the first file still supplies the subtype.
 */
function findSourceFile(packets: Packets) {
  const files = packets.map(({ activityFile }) => activityFile).filter(isDefined)
  return files.find(({ timestamp }) => normalizeIsoString(timestamp)) ?? files[0]
}

/**
 * `endMs` is always set, while `durationMinutes` is null if no source gives a plausible value. The
 * two are determined separately and need not match.
 */
interface WorkoutTimes {
  startMs: number
  endMs: number
  durationMinutes: number | null
}

/**
 * Returns start, end and duration from the summary, or from the samples or the file if the summary lacks
 * them. Returns null if the start time is unknown.
 */
function findWorkoutTimes(
  packets: Packets,
  summary: DirectWatchDecryptedPacket,
  samples: readonly DeviceWorkoutSample[],
): WorkoutTimes | null {
  // Relies on samples sorted by time. In another order, start and end would come from arbitrary
  // samples.
  const [firstSample, lastSample] = [samples[0], samples.at(-1)]
  // The stated start wins, then the first sample, then the timestamp of a file.
  const startTime =
    normalizeIsoString(summary.activityWorkoutStartTime) ??
    firstSample?.sampleTime ??
    normalizeIsoString(findSourceFile(packets)?.timestamp)
  if (!startTime) return null

  const startMs = Date.parse(startTime)
  // Ignores an end before the start or days later, which happens if the clock of the watch is corrected
  // during a workout.
  const isPlausibleEnd = (timeMs: number) =>
    timeMs > startMs && timeMs <= startMs + MAX_WORKOUT_MINUTES * MINUTE_MS
  // Without samples this is NaN, which `isPlausibleEnd` rejects.
  const lastMs = Date.parse(lastSample?.sampleTime ?? '')
  // Sorted by priority: the stated duration, the time from the start to the last sample, and the
  // estimate from sample counts. A last sample 20 seconds after the start would round to 0 and is
  // raised to 1 minute.
  const durations = [
    summary.activityWorkoutDurationMinutes,
    isPlausibleEnd(lastMs) ? Math.max(1, Math.round((lastMs - startMs) / MINUTE_MS)) : null,
    maxDirectWatchNumber(packets.map(estimateDurationMinutes)),
  ]
  // A duration that is too long is skipped, so a later source can still supply one. If none fits,
  // the result is null.
  const durationMinutes = durations.find(length => isDefined(length) && length <= MAX_WORKOUT_MINUTES) ?? null
  const ends = [Date.parse(summary.activityWorkoutEndTime ?? ''), lastMs]
  // The stated end comes first, then the last sample. If neither is plausible, the duration is
  // added to the start: 30 minutes from 10:00 give 10:30, and an unknown duration gives 10:01.
  const endMs = ends.find(isPlausibleEnd) ?? startMs + Math.max(1, durationMinutes ?? 1) * MINUTE_MS
  return { startMs, endMs, durationMinutes }
}

/** Estimates the duration from the number of samples. Returns null if there are fewer than two. */
function estimateDurationMinutes({
  activityFile,
  activitySampleCount,
}: DirectWatchDecryptedPacket): number | null {
  // A single sample spans no time, so it says nothing about the duration.
  if (!activitySampleCount || activitySampleCount <= 1) return null
  // Freestyle files hold one sample per second, so 3660 samples are 61 minutes. For other files,
  // the count is taken as minutes: 30 samples are 30 minutes.
  return isFreestyleFile(activityFile)
    ? Math.max(1, Math.round(activitySampleCount / 60))
    : activitySampleCount
}

function buildRawPayload(
  workout: DeviceWorkout,
  packets: Packets,
  summary: DirectWatchDecryptedPacket,
  groupId: string | undefined,
  activityFileProbeRequests: RawHealthPayload[],
): RawHealthPayload {
  const { activeCalories, distanceMeters, durationMinutes, samples, workoutType } = workout
  const { activityHeartRateAvg, activityHeartRateMax, activityHeartRateMin } = summary
  // Prefers the steps of the workout over the general step count of the packet. A value of 0 is
  // kept and counts as present in the check below.
  const steps = summary.activityWorkoutSteps ?? summary.activitySteps ?? null
  // The order is average, minimum, maximum, but values out of range are removed, so a position in
  // the list doesn't identify the kind of value.
  const summaryHeartRateSamples = [activityHeartRateAvg, activityHeartRateMin, activityHeartRateMax]
    .map(normalizeWorkoutHeartRate)
    .filter(isDefined)
  // A valid value in the summary is enough, even if no sample has a heart rate.
  const hasHeartRate =
    summaryHeartRateSamples.length > 0 || samples.some(({ heartRateBpm }) => heartRateBpm !== null)
  // Which of these metrics count as missing depends on the workout type. One missing metric is
  // enough to mark the data as partial.
  const missingMetrics = getMissingDeviceWorkoutMetrics(workoutType, {
    calories: activeCalories !== null,
    distance: distanceMeters !== null,
    duration: durationMinutes !== null,
    heartRate: hasHeartRate,
    steps: steps !== null,
  })
  const { id, optionalMetrics, requiredMetrics } = getDeviceWorkoutProfile(workoutType)
  // `sampleCount` includes the added day samples, while `packetCount` and `files` cover only the
  // files of the workout. `sourceWorkoutGroupId` is left out completely if there is no group key.
  return {
    dataOrigin: DIRECT_WATCH_ORIGIN,
    files: packets
      .map(({ activityFile }) => activityFile)
      .filter(isDefined)
      .map(buildFileMetadata),
    packetCount: packets.length,
    gpsTrackPointCount: sumDirectWatchNumbers(packets.map(packet => packet.activityWorkoutGpsSampleCount)),
    sampleCount: samples.length,
    dataCompleteness: missingMetrics.length === 0 ? 'complete' : 'partial',
    missingMetrics,
    workoutProfile: { id, optionalMetrics, requiredMetrics },
    source: 'direct-watch-workout-file',
    ...(groupId && { sourceWorkoutGroupId: groupId }),
    sourceFileKind: summary.activityFile?.kind ?? null,
    activityFileProbeRequests,
    spo2Average: averageDirectWatchNumber(
      samples.map(sample => sample.oxygenSaturationPercent).filter(isMeaningfulDirectWatchNumber),
    ),
    steps,
    summaryHeartRateSamples,
    workoutSummary: buildDirectWatchWorkoutSummaryRecord(summary, workout),
  }
}

/**
 * Missing fields become null, so each file entry has the same keys.
 */
const buildFileMetadata = (file: DirectWatchActivityFile): RawHealthPayload => ({
  detailType: file.detailType ?? null,
  idHex: file.idHex ?? null,
  kind: file.kind ?? null,
  subtype: file.subtype ?? null,
  timestamp: file.timestamp ?? null,
  type: file.type ?? null,
  version: file.version ?? null,
})
