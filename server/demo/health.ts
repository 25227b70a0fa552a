import { getWorkoutTotals } from '../../src/lib/device-health/workouts/workout-records'
import type { DeviceHealthDailySummary, DeviceWorkoutSample } from '../../src/types/device-health'
import type { DaySamples, RecordTypes, ServerHealthSummary, ServerWorkout } from '../records'
import { createDeviceRecordId } from '../routes/device-health'
import type { AthleteDay } from './athlete-days'
import { addMinutes, toTimestamp } from './calendar'
import { type DemoAthlete, WATCHES, type Watch } from './people'
import type { SeededRandom } from './random'
import type { SessionOutcome, TrainedSession } from './session-outcome'
import type { SessionTemplate, WorkoutType } from './session-template'

/** Only the last days have samples for charts. Earlier days have a summary. */
const DAYS_WITH_SAMPLES = 8

/** Creates the daily summary of a watch: the sleep of the previous night, the heart rate and the workouts. */
export function createDaySummary(
  athlete: DemoAthlete,
  watch: Watch,
  day: AthleteDay,
  workouts: ServerWorkout[],
  syncedAt: string,
  random: SeededRandom,
): ServerHealthSummary {
  const { answers, date } = day
  const steps = Math.round(random.between(5200, 8200) + day.strain * 6000)
  return {
    id: createDeviceRecordId(athlete.id, watch.provider, date),
    athleteId: athlete.id,
    entryDate: date,
    ...watch,
    sleep: createSleep(day, random),
    heartRate: {
      averageBpm: answers.restingHr + Math.round(14 + day.strain * 10),
      hrvRmssdMs: Math.max(22, Math.round(96 - answers.fatigueLevel * 11 + random.between(-6, 6))),
      maxBpm: Math.max(112, ...workouts.map(workout => workout.maxHeartRateBpm ?? 0)),
      minBpm: answers.restingHr - random.integer(2, 5),
      restingBpm: answers.restingHr,
    },
    oxygenSaturation: {
      averagePercent: random.integer(96, 98),
      latestPercent: random.integer(96, 99),
      maxPercent: 99,
      minPercent: random.integer(92, 95),
      sampleCount: 16,
    },
    workout: getWorkoutTotals(workouts),
    rawPayload: {
      steps,
      // The calories of walking only. The app divides them among workouts without calories of their own, by
      // the number of steps.
      calories: Math.round(steps * 0.045),
      // Health stores of phones have no stress values.
      ...(watch === WATCHES.band && { stressAvg: getStressLevel(day) }),
    },
    syncedAt,
    createdAt: syncedAt,
    updatedAt: syncedAt,
  }
}

function createSleep({ date, answers }: AthleteDay, random: SeededRandom): DeviceHealthDailySummary['sleep'] {
  const durationMinutes = Math.round(answers.sleepHours * 60 + random.between(-12, 12))
  const awakeMinutes = random.integer(8, 35)
  const deepMinutes = Math.round(durationMinutes * (0.12 + answers.sleepQuality * 0.018))
  const remMinutes = Math.round(durationMinutes * random.between(0.17, 0.24))
  const endTime = toTimestamp(date, `06:${String(random.integer(15, 55))}`)
  return {
    awakeMinutes,
    deepMinutes,
    durationMinutes,
    endTime,
    lightMinutes: durationMinutes - deepMinutes - remMinutes,
    remMinutes,
    score: Math.min(97, Math.round(durationMinutes / 9 + answers.sleepQuality * 7)),
    startTime: addMinutes(endTime, -(durationMinutes + awakeMinutes)),
  }
}

function getStressLevel({ answers }: AthleteDay): number {
  return 18 + answers.fatigueLevel * 7
}

/**
 * Creates the samples of a day for its charts, up to the last synchronization. Only a directly linked watch
 * delivers them.
 */
export function createDaySamples(
  summary: ServerHealthSummary,
  day: AthleteDay,
  workouts: ServerWorkout[],
  until: string,
  random: SeededRandom,
): DaySamples[] {
  if (day.offset <= -DAYS_WITH_SAMPLES || summary.provider !== WATCHES.band.provider) return []
  const midnight = toTimestamp(day.date, '00:00')
  const resting = day.answers.restingHr
  const getHeartRateAt = (timestamp: string, hour: number) => {
    const workout = workouts.find(({ startTime, endTime }) => startTime <= timestamp && timestamp <= endTime)
    if (workout) return (workout.averageHeartRateBpm ?? 130) + random.integer(-18, 24)
    return hour < 7 || hour >= 23 ? resting + random.integer(-3, 5) : resting + random.integer(10, 34)
  }
  const curves: [
    DaySamples['metric'],
    step: number,
    value: (timestamp: string, hour: number) => number | null,
  ][] = [
    ['heart_rate', 10, getHeartRateAt],
    ['oxygen_saturation', 30, (_, hour) => (hour < 7 ? random.integer(94, 99) : null)],
    [
      'stress',
      30,
      (_, hour) => getStressLevel(day) + random.integer(-12, 12) + (hour > 8 && hour < 22 ? 8 : -10),
    ],
  ]
  const { athleteId, provider, entryDate } = summary
  return curves.map(([metric, step, readValue]) => {
    const samples: DaySamples['samples'] = []
    for (let minute = 0; minute < 1440; minute += step) {
      const sampledAt = addMinutes(midnight, minute)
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

/**
 * The average heart rate in sessions with an effort of 5 out of 10, and by how much the maximum exceeds the
 * average.
 */
const HEART_RATES: Record<WorkoutType, [average: number, peak: number]> = {
  strength: [110, 32],
  wrestling: [132, 36],
  'outdoor-run': [142, 14],
  'pool-swim': [122, 16],
}

/** Creates the workout that the watch has recorded during a training session. */
export function createWorkout(
  athlete: DemoAthlete,
  watch: Watch,
  day: AthleteDay,
  template: SessionTemplate,
  { startsAt: startTime, minutes, rpe }: SessionOutcome,
  random: SeededRandom,
): { workout: ServerWorkout; samples: DeviceWorkoutSample[] } {
  const { workoutType, distanceMeters = null } = template
  // Ends the recording of a run after the first block, because athletes stop the watch before they stretch.
  const durationMinutes = distanceMeters ? Math.round(minutes * getShareOfFirstBlock(template)) : minutes
  const metersPerSecond =
    distanceMeters && (distanceMeters * random.between(0.98, 1.03)) / (durationMinutes * 60)
  const [average, peak] = HEART_RATES[workoutType]
  const averageHeartRateBpm = Math.round(average + (rpe - 5) * 5 + random.between(-4, 4))
  const sourceWorkoutId = `${watch.provider}:${workoutType}:${startTime}`
  const samples =
    day.offset > -DAYS_WITH_SAMPLES
      ? createWorkoutSamples(startTime, durationMinutes, averageHeartRateBpm, metersPerSecond, random)
      : []
  const workout: ServerWorkout = {
    id: createDeviceRecordId(athlete.id, watch.provider, sourceWorkoutId),
    athleteId: athlete.id,
    entryDate: day.date,
    ...watch,
    sourceWorkoutId,
    workoutType,
    startTime,
    endTime: addMinutes(startTime, durationMinutes),
    durationMinutes,
    distanceMeters: metersPerSecond && Math.round(metersPerSecond * durationMinutes * 60),
    activeCalories: Math.round(durationMinutes * athlete.weightClass * 0.1 * (0.5 + rpe * 0.1)),
    averageHeartRateBpm,
    maxHeartRateBpm: Math.max(
      averageHeartRateBpm + peak + random.integer(-4, 4),
      ...samples.map(getHeartRate),
    ),
    minHeartRateBpm: Math.min(averageHeartRateBpm - random.integer(28, 40), ...samples.map(getHeartRate)),
    rawPayload: null,
    syncedAt: addMinutes(startTime, durationMinutes + 15),
    sampleCount: samples.length,
  }
  return { workout, samples }
}

function getShareOfFirstBlock({ blocks }: SessionTemplate): number {
  const [first = 0, ...others] = blocks.map(({ minutes }) => minutes)
  return first / others.reduce((sum, minutes) => sum + minutes, first)
}

function getHeartRate({ heartRateBpm }: DeviceWorkoutSample): number {
  return heartRateBpm ?? 120
}

/**
 * Creates one sample for each minute. The heart rate rises during the warm-up. Then it goes up and down every
 * five minutes, as in wrestling rounds. It stays even during a run.
 */
function createWorkoutSamples(
  startTime: string,
  minutes: number,
  average: number,
  metersPerSecond: number | null,
  random: SeededRandom,
): DeviceWorkoutSample[] {
  return Array.from({ length: minutes + 1 }, (_, minute) => {
    const warmUp = Math.min(1, minute / 14)
    const round = metersPerSecond ? 0 : Math.sin((minute / 5) * 2 * Math.PI) * 17
    const speed = metersPerSecond && metersPerSecond + random.between(-0.25, 0.25)
    return {
      sampleTime: addMinutes(startTime, minute),
      heartRateBpm: Math.round(average - 34 + warmUp * 42 + round * warmUp + random.between(-3, 3)),
      speedMetersPerSecond: speed && Number(speed.toFixed(2)),
      paceSecondsPerKm: speed && Math.round(1000 / speed),
      distanceMeters: metersPerSecond && Math.round(metersPerSecond * minute * 60),
      oxygenSaturationPercent: null,
      rawPayload: null,
    }
  })
}

/** Links the workout to all blocks of its training session. */
export function createWorkoutLinks(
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
