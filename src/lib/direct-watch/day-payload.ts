/*
 * Turns one probe of the watch into the sync payload of a single date: a summary, the workouts and
 * the file ids to acknowledge. Control first passes guards that throw, then the complete packets
 * are narrowed to the date, and the statistics and summaries are built from what remains. The
 * daily summary packet and the minute statistics are computed once and handed on together, so the
 * summary and the raw payload rest on the same inputs. The raw payload keeps counts, sources and
 * file metadata next to the normalized values.
 */
import type { DeviceWorkout, RawHealthPayload } from '../../types/device-health'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import { getWorkoutTotals } from '../device-health/workouts/workout-records'
import { isDefined } from '../guards'
import { collectDirectWatchAckFileIds } from './complete-files'
import { buildDirectWatchSamples } from './day-samples'
import {
  aggregateDirectWatchMinuteDetails,
  buildDirectWatchHeartRateSummary,
  buildDirectWatchOxygenSummary,
  type DirectWatchSampleStats,
  getDirectWatchRestingHeartRateSource,
} from './day-values'
import { getDirectWatchSleepEntryDate, isDirectWatchActivityOfDay } from './entry-dates'
import type { DirectWatchDecryptedPacket } from './packet-record'
import {
  buildDirectWatchFileMetadata,
  collectCompleteDirectWatchPackets,
  mergeDirectWatchPackets,
  pickLatestDirectWatchPacket,
} from './packets'
import type { DirectWatchProbeResult } from './result-records'
import { buildDirectWatchSleepSummary } from './sleep-summary'
import { maxDirectWatchNumber } from './values'
import { buildDirectWatchProbeRequestMetadata } from './workout-files'
import {
  buildDirectWatchDeviceWorkouts,
  DIRECT_WATCH_ORIGIN,
  DIRECT_WATCH_PROVIDER,
  getDirectWatchSourceDevice,
} from './workouts'

const NO_FILE_REQUESTS_MESSAGE = 'За выбранный день часы не отдали отдельные файлы активности.'
const NO_FILES_MESSAGE = 'Часы подключились, но за выбранный день не отдали файлы активности.'
const NO_VALUES_MESSAGE =
  'Часы ответили, но за этот день пока не найден сон, пульс, SpO2 или итоговые показатели.'

/**
 * The two limits shorten only the lists. The counts stay complete: with 20 packets for the day,
 * fileCount is 20 while files has 16 entries.
 */
const MAX_RAW_PAYLOAD_REQUESTS = 48
const MAX_RAW_PAYLOAD_FILES = 16

type Packets = readonly DirectWatchDecryptedPacket[]

/**
 * Builds the summary and the workouts of one date. The probe can also contain files of other dates. Throws
 * with a text for the athlete if it contains no data for this date.
 */
export function buildDirectWatchDailySyncPayload(
  entryDate: string,
  probe: DirectWatchProbeResult,
): DirectWatchDailySyncPayload {
  // Authentication is checked first, so that a failed login is reported with its own reason and
  // not as missing file requests. A missing status fails here too, because only 'valid' passes.
  if (probe.authKeyStatus !== 'valid') throw new Error(formatDirectWatchAuthFailure(probe))
  if (probe.sentActivityFileProbe !== true) throw new Error(NO_FILE_REQUESTS_MESSAGE)

  const completePackets = collectCompleteDirectWatchPackets(probe)
  // Activity and sleep are dated by different functions, so a packet can pass one filter, both or
  // neither. Heart rate and oxygen use only the activity packets, and the sleep summary uses only
  // the sleep packets.
  const activityPackets = completePackets.filter(packet => isDirectWatchActivityOfDay(packet, entryDate))
  const sleepPackets = completePackets.filter(packet => getDirectWatchSleepEntryDate(packet) === entryDate)
  const dayPackets = mergeDirectWatchPackets(activityPackets, sleepPackets)
  if (dayPackets.length === 0) throw new Error(NO_FILES_MESSAGE)

  // The result can be null, as a day may have minute details without a daily summary. The code
  // below must therefore keep reading it with optional chaining.
  const dailySummary = pickLatestDirectWatchPacket(activityPackets, isDailySummaryFile)
  const sampleStats = aggregateDirectWatchMinuteDetails(activityPackets, entryDate)
  const workouts = buildDirectWatchDeviceWorkouts(entryDate, probe, activityPackets)
  const values = {
    sleep: buildDirectWatchSleepSummary(sleepPackets),
    heartRate: buildDirectWatchHeartRateSummary(dailySummary, sampleStats),
    oxygenSaturation: buildDirectWatchOxygenSummary(dailySummary, sampleStats),
    workout: getWorkoutTotals(workouts.workouts),
  }
  // A daily summary file is enough to continue, even if all four values are empty, because its
  // steps or calories still reach the raw payload. Without that file, at least one of sleep, heart
  // rate, oxygen or workout totals must be present; minute steps or stress alone do not count.
  if (!dailySummary && !Object.values(values).some(isDefined)) throw new Error(NO_VALUES_MESSAGE)

  // The ids to acknowledge are collected only after every check has passed, so a day that throws
  // hands no ids to the caller.
  return {
    ackFileIds: collectDirectWatchAckFileIds(probe, dayPackets),
    summary: {
      entryDate,
      provider: DIRECT_WATCH_PROVIDER,
      sourceDevice: getDirectWatchSourceDevice(probe),
      ...values,
      samples: buildDirectWatchSamples(dayPackets, entryDate),
      rawPayload: buildDirectWatchRawPayload(probe, dayPackets, dailySummary, sampleStats, workouts.workouts),
      syncedAt: new Date().toISOString(),
    },
    workouts,
  }
}

/**
 * For 'no-watch-nonce' a non-empty error goes first; for other statuses authKeyError goes first
 * and error is the second choice. The || operators also skip empty strings, so the general text
 * appears if neither field has content.
 */
export function formatDirectWatchAuthFailure({
  authKeyError,
  authKeyStatus,
  error,
}: DirectWatchProbeResult): string {
  const reason = authKeyStatus === 'no-watch-nonce' && error ? error : authKeyError || error
  return reason || 'Не удалось авторизоваться на часах.'
}

/**
 * All three numbers must match. A packet without activityFile gives undefined in the first
 * comparison and is rejected.
 */
const isDailySummaryFile = ({ activityFile }: DirectWatchDecryptedPacket): boolean =>
  activityFile?.type === 0 && activityFile.subtype === 0 && activityFile.detailType === 1

export function buildDirectWatchRawPayload(
  probe: DirectWatchProbeResult,
  dayPackets: Packets,
  dailySummary: DirectWatchDecryptedPacket | null,
  sampleStats: DirectWatchSampleStats,
  workouts: readonly DeviceWorkout[],
): RawHealthPayload {
  // The ?? operators replace only null and undefined, so a 0 from the daily summary is kept:
  // activityStressMin 0 with a sample minimum of 12 gives 0. Steps are not mixed in this way:
  // steps comes from the daily summary alone, and minuteSteps holds the sum of the samples.
  return {
    activityFileProbeCompletedCount: probe.activityFileProbeCompletedCount ?? 0,
    activityFileProbeCount: probe.activityFileProbeCount ?? 0,
    activityFileProbeFailedCount: probe.activityFileProbeFailedCount ?? 0,
    authKeyStatus: probe.authKeyStatus ?? null,
    dataOrigin: DIRECT_WATCH_ORIGIN,
    fileCount: dayPackets.length,
    workoutFileCount: workouts.length,
    activityFileProbeRequests: (probe.activityFileProbeRequests ?? [])
      .slice(0, MAX_RAW_PAYLOAD_REQUESTS)
      .map(buildDirectWatchProbeRequestMetadata),
    restingHeartRateSource: getDirectWatchRestingHeartRateSource(dailySummary, sampleStats),
    calories: dailySummary?.activityCalories ?? null,
    steps: dailySummary?.activitySteps ?? null,
    minuteSteps: sampleStats.steps,
    stepsSource: getStepsSource(dailySummary, sampleStats),
    dailySummaryAt: dailySummary?.activityFile?.timestamp ?? null,
    stressAvg: dailySummary?.activityStressAvg ?? sampleStats.stressAvg,
    stressMin: dailySummary?.activityStressMin ?? sampleStats.stressMin,
    stressMax: dailySummary?.activityStressMax ?? sampleStats.stressMax,
    trainingLoadDay: dailySummary?.activityTrainingLoadDay ?? null,
    trainingLoadWeek: dailySummary?.activityTrainingLoadWeek ?? null,
    vitality: dailySummary?.activityVitality ?? null,
    minuteSampleCount: sampleStats.sampleCount,
    sleepStageCount: maxDirectWatchNumber(dayPackets.map(packet => packet.sleepStageCount)),
    sleepIsAwake: dayPackets.map(packet => packet.sleepIsAwake).find(isDefined) ?? null,
    files: dayPackets.slice(0, MAX_RAW_PAYLOAD_FILES).map(packet => ({
      ...buildDirectWatchFileMetadata(packet),
      sleepDurationMinutes: packet.sleepDurationMinutes ?? null,
      sleepStageCount: packet.sleepStageCount ?? null,
    })),
  }
}

/**
 * Names the origin of the step count. A daily summary with 0 steps still gives 'daily-summary'. If
 * only the samples have steps, the raw payload has steps null, the sum in minuteSteps and
 * 'minute-details-partial' here.
 */
function getStepsSource(
  dailySummary: DirectWatchDecryptedPacket | null,
  { steps }: DirectWatchSampleStats,
): string | null {
  if (isDefined(dailySummary?.activitySteps)) return 'daily-summary'
  return steps === null ? null : 'minute-details-partial'
}
