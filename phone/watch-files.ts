import type {
  DirectWatchActivityFile,
  DirectWatchActivitySample,
  DirectWatchDecryptedPacket,
} from '../src/integrations/direct-watch/packet-record'
import { addDays } from '../src/lib/dates'
import { at, type RecordedDay, type RecordedWorkout, recordDay } from './health-days'

/** A file on the watch. It is written when the time that it covers is over, and never changes. */
export interface WatchFile {
  id: string
  startsAt: number
  endsAt: number
  about: DirectWatchActivityFile
  /** What the phone makes of it. */
  content: DirectWatchDecryptedPacket
  rawHex: string
}

type FileClass = Required<Pick<DirectWatchActivityFile, 'kind' | 'type' | 'subtype' | 'detailType'>>

const MINUTE_MS = 60_000
/** At rest the watch looks at the pulse this often, in a training every minute. */
const RESTING_MINUTES = 10

const TOTALS: FileClass = { kind: 'daily-summary', type: 0, subtype: 0, detailType: 1 }
const MINUTES: FileClass = { kind: 'daily-details', type: 0, subtype: 0, detailType: 0 }
const NIGHT: FileClass = { kind: 'sleep', type: 0, subtype: 8, detailType: 0 }
const FREESTYLE = 8
/** Which sport the watch writes for a training of the demo team. */
const SPORTS = new Map([
  ['outdoor-run', 1],
  ['wrestling', FREESTYLE],
  ['pool-swim', 9],
  ['strength', 28],
])

/** All that the watch will have written about a day: as its wearer gets up, after a training, in the evening. */
export function writeDay(date: string, weekStart: string): WatchFile[] {
  const day = recordDay(date, at(date, '23:59'), weekStart)
  const pauses = [
    // The minutes of a night lie on both sides of midnight.
    at(addDays(date, -1), '23:30').getTime(),
    Date.parse(day.sleep?.endTime ?? ''),
    at(date, '21:00').getTime(),
    at(date, '23:30').getTime(),
  ]
  return [
    ...pauses.slice(1).flatMap((end, index) => {
      const start = pauses[index] ?? end
      return [
        writeMinutes(start, end, day),
        writeTotals(date, recordDay(date, new Date(end), weekStart), end),
      ]
    }),
    writeNight(day),
    ...day.workouts.flatMap(workout => [writeWorkout(workout), writePulse(workout)]),
  ]
}

function writeTotals(
  date: string,
  { heartRate, oxygenSaturation, steps }: RecordedDay,
  end: number,
): WatchFile {
  // The newest totals of a day count, so each bears the moment at which it was written.
  const file = writeFile(TOTALS, end, end, {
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
  return { ...file, startsAt: at(date, '00:00').getTime() }
}

function writeMinutes(start: number, end: number, { sleep, workouts }: RecordedDay): WatchFile {
  const isAsleep = start < Date.parse(sleep?.endTime ?? '')
  const samples = new Map<number, DirectWatchActivitySample>()
  // The same at the same hour of every time zone.
  const zoneMs = new Date(start).getTimezoneOffset() * MINUTE_MS
  for (let time = start; time < end; time += RESTING_MINUTES * MINUTE_MS) {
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
  return writeFile(
    MINUTES,
    start,
    end,
    { activitySampleCount: inOrder.length, activitySamples: inOrder },
    inOrder,
  )
}

function writeNight({ sleep }: RecordedDay): WatchFile {
  const startTime = sleep?.startTime ?? null
  const endTime = sleep?.endTime ?? null
  return writeFile(NIGHT, Date.parse(startTime ?? ''), Date.parse(endTime ?? ''), {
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

function writeWorkout(workout: RecordedWorkout): WatchFile {
  const subtype = SPORTS.get(workout.workoutType) ?? 0
  const [start, end] = [Date.parse(workout.startTime), Date.parse(workout.endTime)]
  return writeFile({ kind: 'sports-summary', type: 1, subtype, detailType: 1 }, start, end, {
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

function writePulse({ workoutType, startTime, endTime, samples }: RecordedWorkout): WatchFile {
  const subtype = SPORTS.get(workoutType) ?? 0
  const [start, end] = [Date.parse(startTime), Date.parse(endTime)]
  const file = { kind: 'sports-details', type: 1, subtype, detailType: 0 }
  const pulses = samples.map(({ heartRateBpm, sampleTime }) => ({
    heartRate: heartRateBpm ?? null,
    sampleTime: sampleTime ?? null,
  }))
  // A freestyle training has a pulse for every second, which the phone leaves as it is.
  if (subtype === FREESTYLE) {
    return writeFile(file, start, end, { activitySampleCount: (end - start) / 1000 }, pulses.slice(1), 60)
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
  return writeFile(file, start, end, content, pulses)
}

function writeFile(
  fileClass: FileClass,
  startsAt: number,
  endsAt: number,
  content: DirectWatchDecryptedPacket,
  samples: DirectWatchActivitySample[] = [],
  recordsPerSample = 1,
): WatchFile {
  const { type, subtype, detailType } = fileClass
  // The two files of a training begin alike: with the moment and the sport.
  const id = toHex(startsAt / 1000, 4) + [subtype, detailType, type].map(part => toHex(part ?? 0, 1)).join('')
  const about = {
    ...fileClass,
    idHex: id,
    timestamp: new Date(startsAt).toISOString(),
    // In quarter hours east of Greenwich.
    timezone: -new Date(startsAt).getTimezoneOffset() / 15,
    version: 3,
  }
  return { id, startsAt, endsAt, about, content, rawHex: encode(samples, recordsPerSample) }
}

/** A head, records of four bytes, and a checksum. */
function encode(samples: DirectWatchActivitySample[], recordsPerSample: number): string {
  const records = samples.map(({ heartRate, spo2, steps, stress }) =>
    [heartRate, spo2, steps, stress]
      .map(value => toHex(value ?? 0, 1))
      .join('')
      .repeat(recordsPerSample),
  )
  return `${'ff'.repeat(52)}${records.join('')}${'ee'.repeat(4)}`
}

const toHex = (value: number, bytes: number): string => value.toString(16).padStart(bytes * 2, '0')
