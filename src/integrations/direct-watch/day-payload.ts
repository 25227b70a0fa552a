/*
 * Turns a reading of the watch into the payload that is stored for one day. It first checks that
 * the key was accepted and that files were requested, then sorts the complete files into those of
 * the day's activity and those of the night ending on it. Figures, workouts and samples are
 * derived from these groups, and each stage that finds nothing throws its own message for the
 * athlete. The ids to acknowledge are gathered last, so a day that fails yields none.
 */
import { sumUpWorkouts } from '../../lib/device-health/workouts/one-training'
import { isGiven } from '../../lib/guards'
import type { DeviceWorkout, RawHealthPayload } from '../../types/device-health'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import {
  aggregateDirectWatchMinuteDetails,
  buildDirectWatchHeartRateSummary,
  buildDirectWatchOxygenSummary,
  type DirectWatchMinuteDetails,
  getDirectWatchRestingHeartRateSource,
} from './day-figures'
import { buildDirectWatchSamples } from './day-samples'
import { getDirectWatchSleepEntryDate, isDirectWatchActivityOfDay } from './entry-dates'
import type { DirectWatchDecryptedPacket } from './packet-record'
import {
  collectCompleteDirectWatchPackets,
  digestDirectWatchFile,
  mergeDirectWatchPackets,
  pickLatestDirectWatchPacket,
} from './packets'
import type { DirectWatchProbeResult } from './result-records'
import { buildDirectWatchSleepSummary } from './sleep-summary'
import { maxDirectWatchNumber } from './values'
import { collectDirectWatchAckFileIds } from './whole-files'
import { digestDirectWatchProbeRequest } from './workout-files'
import {
  buildDirectWatchDeviceWorkouts,
  DIRECT_WATCH_ORIGIN,
  DIRECT_WATCH_PROVIDER,
  getDirectWatchSourceDevice,
} from './workouts'

const NO_FILES_ASKED = 'За выбранный день часы не отдали отдельные файлы активности.'
const NO_FILES = 'Часы подключились, но за выбранный день не отдали файлы активности.'
const NO_FIGURES = 'Часы ответили, но за этот день пока не найден сон, пульс, SpO2 или итоговые показатели.'

/**
 * These two limits shorten the lists in the raw payload only; the counts beside them still cover
 * everything.
 */
const RAW_PAYLOAD_REQUESTS = 48
const RAW_PAYLOAD_FILES = 16

type Packets = readonly DirectWatchDecryptedPacket[]

/** One day out of a reading of many; fails with a text for the athlete when there is nothing of it. */
export function buildDirectWatchDailySyncPayload(
  entryDate: string,
  probe: DirectWatchProbeResult,
): DirectWatchDailySyncPayload {
  if (probe.authKeyStatus !== 'valid') throw new Error(formatDirectWatchAuthFailure(probe))
  // An absent flag counts as not asked, so this message also appears when the probe does not
  // mention files at all.
  if (probe.sentActivityFileProbe !== true) throw new Error(NO_FILES_ASKED)

  const files = collectCompleteDirectWatchPackets(probe)
  const activityPackets = files.filter(packet => isDirectWatchActivityOfDay(packet, entryDate))
  // A night belongs to the day on which it ends: one from 22:00 on the 4th to 06:00 on the 5th is
  // found for the 5th.
  const sleepPackets = files.filter(packet => getDirectWatchSleepEntryDate(packet) === entryDate)
  // Used for the acknowledgement, the samples and the file list, which concern both groups. The
  // figures below take the group they need.
  const dayPackets = mergeDirectWatchPackets(activityPackets, sleepPackets)
  if (dayPackets.length === 0) throw new Error(NO_FILES)

  const daily = pickLatestDirectWatchPacket(activityPackets, isDailySummaryFile)
  // Built from the activity files alone, so files chosen only for their sleep do not affect these
  // figures.
  const minutes = aggregateDirectWatchMinuteDetails(activityPackets, entryDate)
  const workouts = buildDirectWatchDeviceWorkouts(entryDate, probe, activityPackets)
  const figures = {
    sleep: buildDirectWatchSleepSummary(sleepPackets),
    heartRate: buildDirectWatchHeartRateSummary(daily, minutes),
    oxygenSaturation: buildDirectWatchOxygenSummary(daily, minutes),
    workout: sumUpWorkouts(workouts.workouts),
  }
  // A totals file is enough by itself, even if its figures are empty. Without one, at least one of
  // the four figures must exist; steps or stress from the minutes alone do not count.
  if (!daily && !Object.values(figures).some(isGiven)) throw new Error(NO_FIGURES)

  return {
    ackFileIds: collectDirectWatchAckFileIds(probe, dayPackets),
    summary: {
      entryDate,
      provider: DIRECT_WATCH_PROVIDER,
      sourceDevice: getDirectWatchSourceDevice(probe),
      ...figures,
      samples: buildDirectWatchSamples(dayPackets, entryDate),
      rawPayload: buildDirectWatchRawPayload(probe, dayPackets, daily, minutes, workouts.workouts),
      syncedAt: new Date().toISOString(),
    },
    workouts,
  }
}

export function formatDirectWatchAuthFailure({
  authKeyError,
  authKeyStatus,
  error,
}: DirectWatchProbeResult): string {
  // When the watch sent no nonce, the general error explains more than the key error and goes
  // first; in other cases the key error does. Empty texts are passed over as well, down to the
  // fixed message.
  const reason = authKeyStatus === 'no-watch-nonce' && error ? error : authKeyError || error
  return reason || 'Не удалось авторизоваться на часах.'
}

/**
 * The same three numbers mark the totals of a day in getFileStartMs of current-owner-files.ts, so
 * the two checks must stay alike.
 */
const isDailySummaryFile = ({ activityFile }: DirectWatchDecryptedPacket): boolean =>
  activityFile?.type === 0 && activityFile.subtype === 0 && activityFile.detailType === 1

export function buildDirectWatchRawPayload(
  probe: DirectWatchProbeResult,
  dayPackets: Packets,
  daily: DirectWatchDecryptedPacket | null,
  minutes: DirectWatchMinuteDetails,
  workouts: readonly DeviceWorkout[],
): RawHealthPayload {
  // Calories, steps, load and vitality come from the totals file alone and are null without it.
  // Stress falls back to the minutes through ??, which keeps a level of 0 from the totals. Steps
  // of the minutes stay in a field of their own and are not passed off as the day's total.
  return {
    activityFileProbeCompletedCount: probe.activityFileProbeCompletedCount ?? 0,
    activityFileProbeCount: probe.activityFileProbeCount ?? 0,
    activityFileProbeFailedCount: probe.activityFileProbeFailedCount ?? 0,
    authKeyStatus: probe.authKeyStatus ?? null,
    dataOrigin: DIRECT_WATCH_ORIGIN,
    fileCount: dayPackets.length,
    workoutFileCount: workouts.length,
    activityFileProbeRequests: (probe.activityFileProbeRequests ?? [])
      .slice(0, RAW_PAYLOAD_REQUESTS)
      .map(digestDirectWatchProbeRequest),
    restingHeartRateSource: getDirectWatchRestingHeartRateSource(daily, minutes),
    calories: daily?.activityCalories ?? null,
    steps: daily?.activitySteps ?? null,
    minuteSteps: minutes.steps,
    stepsSource: getStepsSource(daily, minutes),
    dailySummaryAt: daily?.activityFile?.timestamp ?? null,
    stressAvg: daily?.activityStressAvg ?? minutes.stressAvg,
    stressMin: daily?.activityStressMin ?? minutes.stressMin,
    stressMax: daily?.activityStressMax ?? minutes.stressMax,
    trainingLoadDay: daily?.activityTrainingLoadDay ?? null,
    trainingLoadWeek: daily?.activityTrainingLoadWeek ?? null,
    vitality: daily?.activityVitality ?? null,
    minuteSampleCount: minutes.sampleCount,
    sleepStageCount: maxDirectWatchNumber(dayPackets.map(packet => packet.sleepStageCount)),
    sleepIsAwake: dayPackets.map(packet => packet.sleepIsAwake).find(isGiven) ?? null,
    files: dayPackets.slice(0, RAW_PAYLOAD_FILES).map(packet => ({
      ...digestDirectWatchFile(packet),
      sleepDurationMinutes: packet.sleepDurationMinutes ?? null,
      sleepStageCount: packet.sleepStageCount ?? null,
    })),
  }
}

function getStepsSource(
  daily: DirectWatchDecryptedPacket | null,
  { steps }: DirectWatchMinuteDetails,
): string | null {
  // A total of 0 steps is still given, so it is credited to the totals file.
  if (isGiven(daily?.activitySteps)) return 'daily-summary'
  // Called partial because the minutes may cover only some of the day.
  return steps === null ? null : 'minute-details-partial'
}
