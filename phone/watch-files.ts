import { addDays } from '../src/lib/dates'
import type {
  DirectWatchActivityFile,
  DirectWatchActivitySample,
  DirectWatchDecryptedPacket,
} from '../src/lib/direct-watch/packet-record'
import { createLocalDate, createRecordedDay, type RecordedDay, type RecordedWorkout } from './health-days'

/** An activity file of the simulated watch. It is created when its period has ended, and never changes. */
export interface WatchFile {
  id: string
  startsAt: number
  endsAt: number
  about: DirectWatchActivityFile
  /** The data that the phone decodes from the file. */
  content: DirectWatchDecryptedPacket
  rawHex: string
}

type FileClass = Required<Pick<DirectWatchActivityFile, 'kind' | 'type' | 'subtype' | 'detailType'>>

const MINUTE_MS = 60_000
/** The interval between heart rate samples at rest. During a workout it is one minute. */
const RESTING_INTERVAL_MINUTES = 10

const TOTALS_FILE: FileClass = { kind: 'daily-summary', type: 0, subtype: 0, detailType: 1 }
const DAY_SAMPLES_FILE: FileClass = { kind: 'daily-details', type: 0, subtype: 0, detailType: 0 }
const SLEEP_FILE: FileClass = { kind: 'sleep', type: 0, subtype: 8, detailType: 0 }
const FREESTYLE_SUBTYPE = 8
/** The subtype of the workout file for each type of workout in the demo data. */
const SUBTYPE_BY_WORKOUT_TYPE = new Map([
  ['outdoor-run', 1],
  ['wrestling', FREESTYLE_SUBTYPE],
  ['pool-swim', 9],
  ['strength', 28],
])

/**
 * Returns all files of one day. Totals and day samples are written three times: after getting up, at 21:00
 * and at 23:30.
 */
export function buildDayFiles(date: string, weekStart: string): WatchFile[] {
  const day = createRecordedDay(date, createLocalDate(date, '23:59'), weekStart)
  const writeTimes = [
    // The first file contains day samples from both sides of midnight.
    createLocalDate(addDays(date, -1), '23:30').getTime(),
    Date.parse(day.sleep?.endTime ?? ''),
    createLocalDate(date, '21:00').getTime(),
    createLocalDate(date, '23:30').getTime(),
  ]
  return [
    ...writeTimes.slice(1).flatMap((end, index) => {
      const start = writeTimes[index] ?? end
      return [
        buildDaySamplesFile(start, end, day),
        buildTotalsFile(date, createRecordedDay(date, new Date(end), weekStart), end),
      ]
    }),
    buildSleepFile(day),
    ...day.workouts.flatMap(workout => [buildWorkoutSummaryFile(workout), buildWorkoutSamplesFile(workout)]),
  ]
}

function buildTotalsFile(
  date: string,
  { heartRate, oxygenSaturation, steps }: RecordedDay,
  end: number,
): WatchFile {
  // Uses the time of writing as the timestamp, because the app takes the newest totals of a day.
  const file = buildFile(TOTALS_FILE, end, end, {
    activityCalories: Math.round((steps ?? 0) * 0.045),
    activityHeartRateAvg: heartRate?.averageBpm ?? null,
    activityHeartRateMax: heartRate?.maxBpm ?? null,
    activityHeartRateMin: heartRate?.minBpm ?? null,
    activityHeartRateResting: heartRate?.restingBpm ?? null,
    activitySpo2Avg: oxygenSaturation?.averagePercent ?? null,
    activitySpo2Max: oxygenSaturation?.maxPercent ?? null,
    activitySpo2Min: oxygenSaturation?.minPercent ?? null,
    activitySteps: steps,
    activityStressAvg: 31,
    activityStressMax: 68,
    activityStressMin: 12,
    activityTrainingLoadDay: 64,
    activityTrainingLoadWeek: 310,
    activityVitality: 72,
  })
  return { ...file, startsAt: createLocalDate(date, '00:00').getTime() }
}

function buildDaySamplesFile(start: number, end: number, { sleep, workouts }: RecordedDay): WatchFile {
  const isAsleep = start < Date.parse(sleep?.endTime ?? '')
  const samples = new Map<number, DirectWatchActivitySample>()
  // Makes the values depend on the local time, so that tests get the same ones in every time zone.
  const zoneMs = new Date(start).getTimezoneOffset() * MINUTE_MS
  for (let time = start; time < end; time += RESTING_INTERVAL_MINUTES * MINUTE_MS) {
    const wave = Math.round(4 * Math.sin((time - zoneMs) / 50 / MINUTE_MS))
    samples.set(time, {
      heartRate: (isAsleep ? 51 : 70) + wave,
      sampleTime: new Date(time).toISOString(),
      spo2: wave > 2 ? 98 : 97,
      steps: isAsleep ? 0 : 103,
      stress: (isAsleep ? 16 : 32) + wave,
    })
  }
  for (const { heartRateBpm = null, sampleTime = null } of workouts.flatMap(workout => workout.samples)) {
    const time = Date.parse(sampleTime ?? '')
    if (time >= start && time < end) samples.set(time, { heartRate: heartRateBpm, sampleTime, steps: 25 })
  }
  const inOrder = [...samples].sort(([left], [right]) => left - right).map(([, sample]) => sample)
  return buildFile(
    DAY_SAMPLES_FILE,
    start,
    end,
    { activitySampleCount: inOrder.length, activitySamples: inOrder },
    inOrder,
  )
}

function buildSleepFile({ sleep }: RecordedDay): WatchFile {
  const startTime = sleep?.startTime ?? null
  const endTime = sleep?.endTime ?? null
  return buildFile(SLEEP_FILE, Date.parse(startTime ?? ''), Date.parse(endTime ?? ''), {
    sleepAwakeMinutes: sleep?.awakeMinutes ?? null,
    sleepDeepMinutes: sleep?.deepMinutes ?? null,
    sleepDurationMinutes: sleep?.durationMinutes ?? null,
    sleepEndTime: endTime,
    sleepIsAwake: true,
    sleepLightMinutes: sleep?.lightMinutes ?? null,
    sleepRemMinutes: sleep?.remMinutes ?? null,
    sleepScore: sleep?.score ?? null,
    sleepStageCount: 18,
    sleepStartTime: startTime,
  })
}

function buildWorkoutSummaryFile(workout: RecordedWorkout): WatchFile {
  const subtype = SUBTYPE_BY_WORKOUT_TYPE.get(workout.workoutType) ?? 0
  const [start, end] = [Date.parse(workout.startTime), Date.parse(workout.endTime)]
  return buildFile({ kind: 'sports-summary', type: 1, subtype, detailType: 1 }, start, end, {
    activityCalories: workout.activeCalories,
    activityHeartRateAvg: workout.averageHeartRateBpm,
    activityHeartRateMax: workout.maxHeartRateBpm,
    activityHeartRateMin: workout.minHeartRateBpm,
    activityWorkoutDistanceMeters: workout.distanceMeters,
    activityWorkoutDurationMinutes: workout.durationMinutes,
    activityWorkoutEndTime: workout.endTime,
    activityWorkoutStartTime: workout.startTime,
    activityWorkoutSteps: workout.distanceMeters && Math.round(workout.distanceMeters * 1.2),
    activityWorkoutType: workout.workoutType,
    activityWorkoutTypeCode: subtype,
  })
}

function buildWorkoutSamplesFile({ workoutType, startTime, endTime, samples }: RecordedWorkout): WatchFile {
  const subtype = SUBTYPE_BY_WORKOUT_TYPE.get(workoutType) ?? 0
  const [start, end] = [Date.parse(startTime), Date.parse(endTime)]
  const file = { kind: 'sports-details', type: 1, subtype, detailType: 0 }
  const pulses = samples.map(({ heartRateBpm, sampleTime }) => ({
    heartRate: heartRateBpm ?? null,
    sampleTime: sampleTime ?? null,
  }))
  // A freestyle file has a heart rate for every second, and the phone does not decode it.
  if (subtype === FREESTYLE_SUBTYPE) {
    return buildFile(file, start, end, { activitySampleCount: (end - start) / 1000 }, pulses.slice(1), 60)
  }
  const track = samples.flatMap(({ distanceMeters, sampleTime }, minute) =>
    distanceMeters === undefined
      ? []
      : {
          distanceMeters,
          hdop: 1.2,
          latitude: 43.238 + 0.0004 * minute,
          longitude: 76.945,
          sampleTime: sampleTime ?? null,
          speedMetersPerSecond: (distanceMeters ?? 0) / Math.max(1, minute * 60),
        },
  )
  const content = {
    activitySampleCount: pulses.length,
    activitySamples: pulses,
    activityWorkoutGpsSampleCount: track.length,
    activityWorkoutGpsSamples: track,
  }
  return buildFile(file, start, end, content, pulses)
}

function buildFile(
  fileClass: FileClass,
  startsAt: number,
  endsAt: number,
  content: DirectWatchDecryptedPacket,
  samples: DirectWatchActivitySample[] = [],
  recordsPerSample = 1,
): WatchFile {
  const { type, subtype, detailType } = fileClass
  // Starts the id with the time and the sport, which are the same for both files of a workout.
  const id = toHex(startsAt / 1000, 4) + [subtype, detailType, type].map(part => toHex(part ?? 0, 1)).join('')
  const about = {
    ...fileClass,
    idHex: id,
    timestamp: new Date(startsAt).toISOString(),
    // The offset from UTC in quarter hours.
    timezone: -new Date(startsAt).getTimezoneOffset() / 15,
    version: 3,
  }
  return { id, startsAt, endsAt, about, content, rawHex: encodeSamples(samples, recordsPerSample) }
}

/** Returns a header, records of four bytes and a checksum as hex text. */
function encodeSamples(samples: DirectWatchActivitySample[], recordsPerSample: number): string {
  const records = samples.map(({ heartRate, spo2, steps, stress }) =>
    [heartRate, spo2, steps, stress]
      .map(value => toHex(value ?? 0, 1))
      .join('')
      .repeat(recordsPerSample),
  )
  return `${'ff'.repeat(52)}${records.join('')}${'ee'.repeat(4)}`
}

const toHex = (value: number, bytes: number): string => value.toString(16).padStart(bytes * 2, '0')
