/*
 * Rebuilds every day from the files a watch has written, as the app's own payload builder would
 * send it, and lists as sentences where the server's records deviate. Days are matched by entry
 * date and workouts by source id, and both sides are reduced to the same flat fields before they
 * are compared. The dates and workouts of the reading drive the search, so what only the server
 * holds is not listed.
 */
import { buildFileProbe } from '../../phone/device-read'
import type { WristWatch } from '../../phone/wrist-watch'
import { buildDirectWatchDailySyncPayload } from '../../src/integrations/direct-watch/day-payload'
import { collectDirectWatchProbeEntryDates } from '../../src/integrations/direct-watch/inventory'
import type { DeviceHealthDailySummary, DeviceWorkout } from '../../src/types/device-health'
import type { ServerRecords } from './server-records'

/**
 * Where the server says something else of a day than one reading of everything that the watch has ever written, all at
 * once and unharmed.
 */
export function compareWithWholeReading(watch: WristWatch, records: ServerRecords): string[] {
  const reading = { ...buildFileProbe(watch, watch.writtenFiles), authKeyStatus: 'valid' }
  return collectDirectWatchProbeEntryDates(reading).flatMap(date => {
    const { summary, workouts } = buildDirectWatchDailySyncPayload(date, reading)
    const held = records.summaries.find(({ entryDate }) => entryDate === date)
    // A missing day gives this one line, and its workouts are not compared one by one.
    if (!held) return [`The server has nothing of ${date}`]
    const differences = compare(`${date}`, describeDay(summary), describeDay(held))
    for (const workout of workouts.workouts) {
      const own = records.workouts.find(({ sourceWorkoutId }) => sourceWorkoutId === workout.sourceWorkoutId)
      const name = `${workout.workoutType} of ${workout.startTime}`
      if (own) differences.push(...compare(name, describeWorkout(workout), describeWorkout(own)))
      else differences.push(`The server lacks ${name}`)
    }
    return differences
  })
}

/**
 * A day without a workout spreads nothing, so no workout totals are compared for it.
 */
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
 * The fields of `whole` decide what is compared; null and undefined count as equal, but 0 and null
 * differ. Values are compared by identity, so both sides must hold primitives. With steps 5000 in
 * `whole` and 4800 in `held`, the line ends in "steps is 4800 and not 5000".
 */
function compare(name: string, whole: object, held: object): string[] {
  return Object.entries(whole)
    .filter(([field, value]) => (value ?? null) !== (Reflect.get(held, field) ?? null))
    .map(([field, value]) => `${name}: ${field} is ${Reflect.get(held, field)} and not ${value}`)
}
