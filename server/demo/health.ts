import { sumUpWorkouts } from '../../src/lib/device-health/workouts/one-training'
import type { DeviceHealthDailySummary, DeviceWorkoutSample } from '../../src/types/device-health'
import type { DaySamples, RecordTypes, ServerSummary, ServerWorkout } from '../records'
import { createDeviceRecordId } from '../routes/device-health'
import type { AthleteDay } from './athlete-days'
import { at, minutesAfter } from './calendar'
import { type DemoAthlete, WATCHES, type Watch } from './people'
import type { Chance } from './random'
import type { SessionCourse, TrainedSession } from './session-course'
import type { SessionRecipe, WorkoutType } from './session-recipe'

/** Older days keep their figures and have no curves. */
const DAYS_WITH_SAMPLES = 8

/** What the watch tells of a day: the night before it, the pulse, and the day's workouts. */
export function createSummary(
  athlete: DemoAthlete,
  watch: Watch,
  day: AthleteDay,
  workouts: ServerWorkout[],
  syncedAt: string,
  chance: Chance,
): ServerSummary {
  const { answers, date } = day
  const steps = Math.round(chance.between(5200, 8200) + day.strain * 6000)
  return {
    id: createDeviceRecordId(athlete.id, watch.provider, date),
    athleteId: athlete.id,
    entryDate: date,
    ...watch,
    sleep: createSleep(day, chance),
    heartRate: {
      averageBpm: answers.restingHr + Math.round(14 + day.strain * 10),
      hrvRmssdMs: Math.max(22, Math.round(96 - answers.fatigueLevel * 11 + chance.between(-6, 6))),
      maxBpm: Math.max(112, ...workouts.map(workout => workout.maxHeartRateBpm ?? 0)),
      minBpm: answers.restingHr - chance.whole(2, 5),
      restingBpm: answers.restingHr,
    },
    oxygenSaturation: {
      averagePercent: chance.whole(96, 98),
      latestPercent: chance.whole(96, 99),
      maxPercent: 99,
      minPercent: chance.whole(92, 95),
      sampleCount: 16,
    },
    workout: sumUpWorkouts(workouts),
    rawPayload: {
      steps,
      // Those of the steps alone: by its steps a workout without calories gets its part of them.
      calories: Math.round(steps * 0.045),
      // A phone's health store knows no stress.
      ...(watch === WATCHES.band && { stressAvg: getStress(day) }),
    },
    syncedAt,
    createdAt: syncedAt,
    updatedAt: syncedAt,
  }
}

function createSleep({ date, answers }: AthleteDay, chance: Chance): DeviceHealthDailySummary['sleep'] {
  const durationMinutes = Math.round(answers.sleepHours * 60 + chance.between(-12, 12))
  const awakeMinutes = chance.whole(8, 35)
  const deepMinutes = Math.round(durationMinutes * (0.12 + answers.sleepQuality * 0.018))
  const remMinutes = Math.round(durationMinutes * chance.between(0.17, 0.24))
  const endTime = at(date, `06:${String(chance.whole(15, 55))}`)
  return {
    awakeMinutes,
    deepMinutes,
    durationMinutes,
    endTime,
    lightMinutes: durationMinutes - deepMinutes - remMinutes,
    remMinutes,
    score: Math.min(97, Math.round(durationMinutes / 9 + answers.sleepQuality * 7)),
    startTime: minutesAfter(endTime, -(durationMinutes + awakeMinutes)),
  }
}

function getStress({ answers }: AthleteDay): number {
  return 18 + answers.fatigueLevel * 7
}

/** The day's curves up to now, which only a linked watch hands over. */
export function createDaySamples(
  summary: ServerSummary,
  day: AthleteDay,
  workouts: ServerWorkout[],
  until: string,
  chance: Chance,
): DaySamples[] {
  if (day.offset <= -DAYS_WITH_SAMPLES || summary.provider !== WATCHES.band.provider) return []
  const midnight = at(day.date, '00:00')
  const resting = day.answers.restingHr
  const pulseAt = (moment: string, hour: number) => {
    const workout = workouts.find(({ startTime, endTime }) => startTime <= moment && moment <= endTime)
    if (workout) return (workout.averageHeartRateBpm ?? 130) + chance.whole(-18, 24)
    return hour < 7 || hour >= 23 ? resting + chance.whole(-3, 5) : resting + chance.whole(10, 34)
  }
  const curves: [
    DaySamples['metric'],
    step: number,
    value: (moment: string, hour: number) => number | null,
  ][] = [
    ['heart_rate', 10, pulseAt],
    ['oxygen_saturation', 30, (_, hour) => (hour < 7 ? chance.whole(94, 99) : null)],
    ['stress', 30, (_, hour) => getStress(day) + chance.whole(-12, 12) + (hour > 8 && hour < 22 ? 8 : -10)],
  ]
  const { athleteId, provider, entryDate } = summary
  return curves.map(([metric, step, readValue]) => {
    const samples: DaySamples['samples'] = []
    for (let minute = 0; minute < 1440; minute += step) {
      const sampledAt = minutesAfter(midnight, minute)
      if (sampledAt > until) break
      const value = readValue(sampledAt, minute / 60)
      if (value !== null) samples.push({ sampledAt, value })
    }
    return {
      id: createDeviceRecordId(athleteId, provider, entryDate, metric),
      athleteId,
      entryDate,
      provider,
      metric,
      samples,
    }
  })
}

/** The average pulse of a session of middling effort, and how far above it the highest one lies. */
const PULSES: Record<WorkoutType, [average: number, peak: number]> = {
  strength: [110, 32],
  wrestling: [132, 36],
  'outdoor-run': [142, 14],
  'pool-swim': [122, 16],
}

/** A session as the watch recorded it. */
export function createWorkout(
  athlete: DemoAthlete,
  watch: Watch,
  day: AthleteDay,
  recipe: SessionRecipe,
  { startsAt: startTime, minutes, rpe }: SessionCourse,
  chance: Chance,
): { workout: ServerWorkout; samples: DeviceWorkoutSample[] } {
  const { workoutType, distanceMeters = null } = recipe
  // A run is stopped before the stretching.
  const durationMinutes = distanceMeters ? Math.round(minutes * getShareOfFirstBlock(recipe)) : minutes
  const metersPerSecond =
    distanceMeters && (distanceMeters * chance.between(0.98, 1.03)) / (durationMinutes * 60)
  const [pulse, peak] = PULSES[workoutType]
  const averageHeartRateBpm = Math.round(pulse + (rpe - 5) * 5 + chance.between(-4, 4))
  const sourceWorkoutId = `${watch.provider}:${workoutType}:${startTime}`
  const samples =
    day.offset > -DAYS_WITH_SAMPLES
      ? createWorkoutSamples(startTime, durationMinutes, averageHeartRateBpm, metersPerSecond, chance)
      : []
  const workout: ServerWorkout = {
    id: createDeviceRecordId(athlete.id, watch.provider, sourceWorkoutId),
    athleteId: athlete.id,
    entryDate: day.date,
    ...watch,
    sourceWorkoutId,
    workoutType,
    startTime,
    endTime: minutesAfter(startTime, durationMinutes),
    durationMinutes,
    distanceMeters: metersPerSecond && Math.round(metersPerSecond * durationMinutes * 60),
    activeCalories: Math.round(durationMinutes * athlete.weightClass * 0.1 * (0.5 + rpe * 0.1)),
    averageHeartRateBpm,
    maxHeartRateBpm: Math.max(averageHeartRateBpm + peak + chance.whole(-4, 4), ...samples.map(readPulse)),
    minHeartRateBpm: Math.min(averageHeartRateBpm - chance.whole(28, 40), ...samples.map(readPulse)),
    rawPayload: null,
    syncedAt: minutesAfter(startTime, durationMinutes + 15),
    sampleCount: samples.length,
  }
  return { workout, samples }
}

function getShareOfFirstBlock({ blocks }: SessionRecipe): number {
  const [first = 0, ...others] = blocks.map(({ minutes }) => minutes)
  return first / others.reduce((sum, minutes) => sum + minutes, first)
}

function readPulse({ heartRateBpm }: DeviceWorkoutSample): number {
  return heartRateBpm ?? 120
}

/** A slow climb, then rounds: the pulse rises for three minutes and falls for two. */
function createWorkoutSamples(
  startTime: string,
  minutes: number,
  average: number,
  metersPerSecond: number | null,
  chance: Chance,
): DeviceWorkoutSample[] {
  return Array.from({ length: minutes + 1 }, (_, minute) => {
    const warmUp = Math.min(1, minute / 14)
    const round = metersPerSecond ? 0 : Math.sin((minute / 5) * 2 * Math.PI) * 17
    const speed = metersPerSecond && metersPerSecond + chance.between(-0.25, 0.25)
    return {
      sampleTime: minutesAfter(startTime, minute),
      heartRateBpm: Math.round(average - 34 + warmUp * 42 + round * warmUp + chance.between(-3, 3)),
      speedMetersPerSecond: speed && Number(speed.toFixed(2)),
      paceSecondsPerKm: speed && Math.round(1000 / speed),
      distanceMeters: metersPerSecond && Math.round(metersPerSecond * minute * 60),
      oxygenSaturationPercent: null,
      rawPayload: null,
    }
  })
}

/** The workout stands for the whole session, so it is tied to every block of it. */
export function createLinks(
  { plan, session }: TrainedSession,
  workout: ServerWorkout,
): RecordTypes['device-workout-link'][] {
  return session.blocks.map(({ id }) => ({
    id: createDeviceRecordId(workout.id, plan.id, id, ''),
    athleteId: plan.athleteId,
    assignedPlanId: plan.id,
    assignedBlockId: id,
    assignedExerciseId: null,
    deviceWorkoutId: workout.id,
  }))
}
