/*
 * Computes invented health data for any date, which the health stores and the watch files both
 * use, so their data for a date agree. Only the start of the demo week is stored; the rest follows
 * from the date, the cutoff time and that start. A date selects a plan from the weekly table, each
 * planned session is expanded into samples for every minute, and sessions that end after the
 * cutoff are dropped. Sleep, heart rate, oxygen and steps appear together once the wake-up time
 * has passed.
 */
import { addDays, countDaysBetween, todayValue } from '../src/lib/dates'
import type {
  DeviceWorkout,
  DeviceWorkoutSample,
  HeartRateSummary,
  OxygenSaturationSummary,
  SleepSummary,
} from '../src/types/device-health'
import type { PhoneMemory } from './secure-storage'

export type RecordedWorkout = Pick<
  DeviceWorkout,
  | 'activeCalories'
  | 'averageHeartRateBpm'
  | 'distanceMeters'
  | 'durationMinutes'
  | 'endTime'
  | 'maxHeartRateBpm'
  | 'minHeartRateBpm'
  | 'startTime'
  | 'workoutType'
> & { samples: Partial<DeviceWorkoutSample>[] }

/** The health data of one day. */
export interface RecordedDay {
  sleep: SleepSummary | null
  heartRate: HeartRateSummary | null
  oxygenSaturation: OxygenSaturationSummary | null
  steps: number | null
  workouts: RecordedWorkout[]
}

/**
 * The pulse is the level that the heart rate curve settles around, not its average or maximum.
 */
type PlannedWorkout = [workoutType: string, startsAt: string, minutes: number, pulse: number, meters?: number]

/** The workouts of each day, starting with the first day of the demo data. */
const WEEKLY_WORKOUTS: PlannedWorkout[][] = [
  [
    ['strength', '10:00', 85, 118],
    ['wrestling', '17:30', 85, 134],
  ],
  [['wrestling', '17:30', 80, 136]],
  [
    ['outdoor-run', '08:00', 36, 148, 6000],
    ['pool-swim', '18:00', 30, 122],
  ],
  [['wrestling', '17:30', 70, 146]],
  [
    ['strength', '10:00', 75, 120],
    ['wrestling', '17:30', 60, 132],
  ],
  [],
  [['wrestling', '11:00', 65, 148]],
]

const MINUTE_MS = 60_000
const RESTING_BPM = 52

const WEEK_START_KEY = 'simulated-phone.week-start'

/**
 * Returns the first day of the demo week: the date on which the phone was first used. The first call stores
 * it.
 */
export function loadOrInitWeekStart(memory: PhoneMemory): string {
  // A stored date wins over today, so the weekly plan doesn't shift when the phone is created
  // again on a later day.
  const weekStart = memory.getItem(WEEK_START_KEY)
  if (weekStart !== null) return weekStart
  const today = todayValue()
  memory.setItem(WEEK_START_KEY, today)
  return today
}

/** Returns the health data that exists at the time `until`. The same arguments always give the same data. */
export function createRecordedDay(date: string, until: Date, weekStart: string): RecordedDay {
  const midnight = createLocalDate(date, '00:00')
  // The cap stops the steps of a past day from growing: 18 counted hours give 11160 steps, plus
  // 1800 for each workout.
  const hoursSinceMidnight = Math.min(24, (until.getTime() - midnight.getTime()) / (60 * MINUTE_MS))
  // The second modulo keeps the index between 0 and 6 for dates before the week start: -1 becomes
  // 6, the last plan.
  const weekday = (((countDaysBetween(weekStart, date) ?? 0) % 7) + 7) % 7
  const workouts = (WEEKLY_WORKOUTS[weekday] ?? [])
    .map(session => buildWorkout(date, session))
    .filter(workout => workout.endTime <= until.toISOString())
  // Varies the values from day to day.
  const variation = (countDaysBetween('1970-01-01', date) ?? 0) % 5
  // The variation shifts the wake-up time in steps of four minutes, for example to 06:38 for 2.
  const wokeUp = createLocalDate(date, `06:${30 + variation * 4}`)
  if (until < wokeUp) {
    return { sleep: null, heartRate: null, oxygenSaturation: null, steps: null, workouts }
  }
  return {
    sleep: buildSleep(date, wokeUp, variation),
    heartRate: {
      averageBpm: 68 + workouts.length * 4,
      hrvRmssdMs: 62 - variation * 3,
      maxBpm: Math.max(112, ...workouts.map(workout => workout.maxHeartRateBpm ?? 0)),
      minBpm: RESTING_BPM - 3,
      restingBpm: RESTING_BPM + (variation % 3),
    },
    oxygenSaturation: {
      averagePercent: 97,
      latestPercent: 98,
      maxPercent: 99,
      minPercent: 94,
      sampleCount: 16,
    },
    steps: Math.round((hoursSinceMidnight - 6) * 620 + workouts.length * 1800),
    workouts,
  }
}

function buildSleep(date: string, wokeUp: Date, variation: number): SleepSummary {
  const startTime = createLocalDate(addDays(date, -1), `23:0${variation}`).toISOString()
  // Light sleep is the remainder, so the stages add up to the duration. With variation 2, 23:02 to
  // 06:38 is 456 minutes; minus 16 awake leaves 440, of which 86 are deep, 94 REM and 260 light.
  const minutes = Math.round((wokeUp.getTime() - Date.parse(startTime)) / MINUTE_MS)
  const [awakeMinutes, deepMinutes, remMinutes] = [14 + variation, 96 - variation * 5, 88 + variation * 3]
  const durationMinutes = minutes - awakeMinutes
  return {
    awakeMinutes,
    deepMinutes,
    durationMinutes,
    endTime: wokeUp.toISOString(),
    lightMinutes: durationMinutes - deepMinutes - remMinutes,
    remMinutes,
    score: 84 - variation,
    startTime,
  }
}

function buildWorkout(
  date: string,
  [workoutType, startsAt, durationMinutes, heartRate, meters]: PlannedWorkout,
): RecordedWorkout {
  const start = createLocalDate(date, startsAt).getTime()
  // The extra sample puts the last one exactly at the end time. The pulse starts 30 below the plan
  // and climbs for 12 minutes, with a wave of up to 16 on top: at minute 6, a plan of 148 gives
  // 135. Without meters, the samples have no distance key at all.
  const samples = Array.from({ length: durationMinutes + 1 }, (_, minute) => ({
    sampleTime: new Date(start + minute * MINUTE_MS).toISOString(),
    heartRateBpm: Math.round(heartRate - 30 * Math.max(0, 1 - minute / 12) + 16 * Math.sin(minute / 2)),
    ...(meters && { distanceMeters: Math.round((meters * minute) / durationMinutes) }),
  }))
  const pulses = samples.map(sample => sample.heartRateBpm)
  return {
    activeCalories: durationMinutes * 8,
    averageHeartRateBpm: Math.round(pulses.reduce((sum, bpm) => sum + bpm, 0) / pulses.length),
    distanceMeters: meters ?? null,
    durationMinutes,
    endTime: new Date(start + durationMinutes * MINUTE_MS).toISOString(),
    maxHeartRateBpm: Math.max(...pulses),
    minHeartRateBpm: Math.min(...pulses),
    samples,
    startTime: new Date(start).toISOString(),
    workoutType,
  }
}

/** Converts a local date and time, such as "21:00", to a `Date`. */
export function createLocalDate(date: string, time: string): Date {
  // A date-time text without an offset is parsed as local time. Hours and minutes need two digits
  // each.
  return new Date(`${date}T${time}:00`)
}
