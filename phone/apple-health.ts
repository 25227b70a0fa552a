/*
 * Answers the app's Apple Health calls from the days that `HealthStore` provides, in the shape of
 * the plugin's responses. Each public method hands a callback to the inherited `respond`, and both
 * daily reads start from `readDay`. Whether a watch or a bridge app appears as the source depends
 * on `bridgeHoursLate` alone. The summary and the workout list pass through the same copying step,
 * so their workout counts agree.
 */
import type { RecordedWorkout } from './health-days'
import { HealthStore } from './health-store'

interface DayOptions {
  entryDate: string
}

const WATCH = { sourceDevice: 'Apple Watch', sourceBundleIdentifier: 'com.apple.health.watch' }
const BRIDGE = { sourceDevice: 'HUAWEI Health', sourceBundleIdentifier: 'com.huawei.iossporthealth' }
/** Apps that write copies of the existing workouts to Apple Health. */
const COPIERS = [
  { sourceDevice: 'Health Sync', sourceBundleIdentifier: 'nl.appyhapps.healthsync' },
  { sourceDevice: 'Дневник бега', sourceBundleIdentifier: 'example.running-diary' },
]

/** The simulated plugin for Apple Health. */
export class AppleHealth extends HealthStore {
  isAvailable() {
    return this.respond(() => ({ available: true }))
  }

  /**
   * Always returns `granted`, because an iPhone doesn't say whether the user refused. A refusal looks like
   * missing data.
   */
  requestAuthorization() {
    return this.respond(() => {
      this.requestPermission()
      return { granted: true }
    })
  }

  /**
   * Throws the configured `failure`, if there is one, before it builds a status. The `recent…`
   * fields describe the store as a whole, the `selectedDate…` fields only `entryDate`: with a
   * bridge that hasn't delivered that day yet, `recentHasHuaweiOrigin` is true and
   * `selectedDateHasHuaweiOrigin` is false.
   */
  readConnectionStatus({ entryDate, lookbackDays }: DayOptions & { lookbackDays: number }) {
    return this.respond(() => {
      if (this.failure !== null) throw new Error(this.failure)
      const hasBridge = this.bridgeHoursLate !== null
      return {
        authorizationRequestStatus: this.permission === 'not asked' ? 'should_request' : 'unnecessary',
        lookbackDays,
        queryErrorsPresent: false,
        recentHasHuaweiOrigin: hasBridge,
        recentHasKnownSource: !this.isEmpty,
        recentOriginCount: this.isEmpty ? 0 : 1,
        recentRecordTypes: this.isEmpty ? [] : ['sleep', 'heartRate', 'steps', 'workout'],
        selectedDateHasHuaweiOrigin: hasBridge && this.hasDelivered(entryDate),
        selectedDateHasKnownSource: this.hasDelivered(entryDate),
      }
    })
  }

  readDailySummary({ entryDate }: DayOptions) {
    return this.respond(() => {
      // Takes `workouts` and `steps` out of the day, so that the spread below doesn't pass them on
      // in their raw form: workouts are returned as a count, steps inside `rawPayload`.
      const { workouts, steps, ...day } = this.readDay(entryDate)
      // Adds the steps that an iPhone counts without a watch.
      const ownSteps =
        this.permission === 'refused' || this.isEmpty
          ? null
          : this.getRecordedDay(entryDate, new Date()).steps
      // Only null steps fall back to the iPhone's own count. A recorded 0 stays 0 and keeps the
      // writer as its source.
      return {
        ...day,
        sourceDevice: this.writer.sourceDevice,
        // Also counts the copies of workouts that other apps have written, like a real iPhone.
        workout: workouts.length > 0 ? { count: this.addCopies(workouts).length } : null,
        rawPayload: {
          steps: steps ?? ownSteps,
          stepsCanonicalizationVersion: 1,
          stepsSource: steps === null ? 'iPhone' : this.writer.sourceDevice,
          sleepCanonicalizationVersion: 1,
          sleepSelectedSource: day.sleep && this.writer.sourceDevice,
          heartRateCanonicalizationVersion: 1,
          heartRateSelectedSource: day.heartRate && this.writer.sourceDevice,
          oxygenSaturationCanonicalizationVersion: 1,
          queryErrors: [],
        },
      }
    })
  }

  readDailyWorkouts({ entryDate }: DayOptions) {
    return this.respond(() => ({ workouts: this.addCopies(this.readDay(entryDate).workouts) }))
  }

  /**
   * Compares with null, so a bridge that is 0 hours late still counts as a bridge.
   */
  private get writer() {
    return this.bridgeHoursLate === null ? WATCH : BRIDGE
  }

  /**
   * Returns each workout followed directly by its copies. With copying on, 2 workouts become 6
   * entries: the writer's own and one for each of the two copiers.
   */
  private addCopies(workouts: RecordedWorkout[]) {
    const writers = this.hasCopiedWorkouts ? [this.writer, ...COPIERS] : [this.writer]
    return workouts.flatMap(workout =>
      writers.map(({ sourceDevice, sourceBundleIdentifier }, index) => {
        // Shifts each copy by another 5 seconds: a start at 07:00:00 gives copies at 07:00:05 and
        // 07:00:10. The start time is part of `sourceWorkoutId`, so the shift also gives each copy
        // an id of its own that stays the same on the next read.
        const startTime = new Date(Date.parse(workout.startTime) + index * 5000).toISOString()
        return {
          ...workout,
          // Only the original workout contains samples, not the copies.
          samples: index === 0 ? workout.samples : [],
          sourceDevice,
          sourceWorkoutId: `apple-health:${workout.workoutType}:${startTime}`,
          startTime,
          rawPayload: { sourceBundleIdentifier },
        }
      }),
    )
  }
}
