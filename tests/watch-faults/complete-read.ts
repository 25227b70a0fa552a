/*
 * Rebuilds day payloads from all files of a watch with the app's own direct-watch code, and lists
 * where the server's records deviate from them. Dates come from the complete read, and each
 * workout is looked up by its `sourceWorkoutId`. Both sides pass through the same describe
 * function before the comparison. It runs in one direction: days or workouts that only the server
 * has are not reported.
 */
import { buildFileProbe } from '../../phone/device-read'
import type { WristWatch } from '../../phone/wrist-watch'
import { collectDirectWatchProbeEntryDates } from '../../src/integrations/direct-watch/inventory'
import { buildDirectWatchDailySyncPayload } from '../../src/lib/direct-watch/day-payload'
import type { DeviceHealthDailySummary, DeviceWorkout } from '../../src/types/device-health'
import type { ServerRecords } from './server-records'

/**
 * Returns the differences between the server's data and a single read, without faults, of all files that the
 * watch has ever written.
 */
export function compareWithCompleteRead(watch: WristWatch, records: ServerRecords): string[] {
  const completeRead = { ...buildFileProbe(watch, watch.writtenFiles), authKeyStatus: 'valid' }
  return collectDirectWatchProbeEntryDates(completeRead).flatMap(date => {
    const { summary, workouts } = buildDirectWatchDailySyncPayload(date, completeRead)
    const storedSummary = records.summaries.find(({ entryDate }) => entryDate === date)
    // A missing day gives this single message, and its workouts are not checked.
    if (!storedSummary) return [`The server has nothing of ${date}`]
    const differences = compare(`${date}`, describeDay(summary), describeDay(storedSummary))
    for (const workout of workouts.workouts) {
      const storedWorkout = records.workouts.find(
        ({ sourceWorkoutId }) => sourceWorkoutId === workout.sourceWorkoutId,
      )
      const name = `${workout.workoutType} of ${workout.startTime}`
      if (storedWorkout)
        differences.push(...compare(name, describeWorkout(workout), describeWorkout(storedWorkout)))
      else differences.push(`The server lacks ${name}`)
    }
    return differences
  })
}

function describeDay({ heartRate, oxygenSaturation, rawPayload, sleep, workout }: Day) {
  return {
    asleep: sleep?.durationMinutes,
    averageBpm: heartRate?.averageBpm,
    averagePercent: oxygenSaturation?.averagePercent,
    restingBpm: heartRate?.restingBpm,
    steps: rawPayload?.['steps'],
    stressAvg: rawPayload?.['stressAvg'],
    ...workout,
  }
}

type Day = Omit<DeviceHealthDailySummary, 'id' | 'athleteId'>

/**
 * The server's workouts may come without their samples, so `sampleCount` goes first: a count of
 * 120 with an empty list gives 120 points.
 */
function describeWorkout(workout: DeviceWorkout) {
  const { activeCalories, averageHeartRateBpm, durationMinutes, endTime, maxHeartRateBpm } = workout
  const { distanceMeters, sampleCount, samples, startTime, workoutType } = workout
  return {
    activeCalories,
    averageHeartRateBpm,
    distanceMeters,
    durationMinutes,
    endTime,
    maxHeartRateBpm,
    points: sampleCount ?? samples.length,
    startTime,
    workoutType,
  }
}

/**
 * Null and undefined count as equal, but 0 differs from both. Values are compared by identity, so
 * they must be primitives. Expected steps of 5000 against 4200 give "steps is 4200 and not 5000".
 */
function compare(name: string, expected: object, stored: object): string[] {
  return Object.entries(expected)
    .filter(([field, value]) => (value ?? null) !== (Reflect.get(stored, field) ?? null))
    .map(([field, value]) => `${name}: ${field} is ${Reflect.get(stored, field)} and not ${value}`)
}
