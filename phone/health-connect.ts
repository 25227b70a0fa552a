/*
 * Answers the app's Health Connect calls from the days that `HealthStore` provides. Each public
 * method wraps its work in the inherited `respond`, and both daily reads start from `readDay` and
 * add the copies of another app on request. The permission decides which origins are listed, while
 * `bridgeHoursLate` decides whether the watch or a bridge app is named as the writer.
 */
import type { RecordedWorkout } from './health-days'
import { HealthStore } from './health-store'

interface DayOptions {
  entryDate: string
}

const WATCH = { label: 'Часы спортсмена', packageName: 'example.watch', sourceKind: 'watch' }
const COPIER = { label: 'Дневник бега', packageName: 'example.running-diary', sourceKind: 'other' }
const BRIDGE = { label: 'Health Sync', packageName: 'nl.appyhapps.healthsync', sourceKind: 'huawei-bridge' }

/** The simulated plugin for Health Connect, the health store of Android. */
export class HealthConnect extends HealthStore {
  isInstalled = true

  isAvailable() {
    return this.respond(() =>
      this.isInstalled ? { available: true } : { available: false, reason: 'Health Connect не установлен.' },
    )
  }

  requestAuthorization() {
    return this.respond(() => toAuthorization(this.requestPermission()))
  }

  getAuthorizationStatus() {
    return this.respond(() => toAuthorization(this.permission))
  }

  getDataOrigins({ entryDate }: DayOptions) {
    return this.respond(() => {
      // A permission that is only "half given" is enough to see the origins.
      const isSeen = this.permission !== 'not asked' && this.permission !== 'refused'
      const hasData = isSeen && this.hasDelivered(entryDate)
      const recordTypes = ['SleepSession', 'HeartRate', 'Steps', 'ExerciseSession']
      return {
        available: this.isInstalled,
        entryDate,
        origins: hasData ? [{ ...this.writer, recordCount: 40, recordTypes }] : [],
        hasHuaweiBridgeOrigin: hasData && this.hasBridge,
      }
    })
  }

  readDailySummary({ entryDate }: DayOptions) {
    return this.respond(() => {
      // Separates `workouts` and `steps` from the rest of the day: the workouts are returned as
      // totals, the steps in `rawPayload`.
      const { workouts, steps, ...day } = this.readDay(entryDate)
      const hasData = this.hasDelivered(entryDate)
      // Null until the day has been delivered, so the three origin fields below name no app for a
      // day without data.
      const origin = hasData ? this.writer.label : null
      return {
        ...day,
        sourceDevice: this.writer.label,
        workout: buildWorkoutTotals(this.addCopies(workouts)),
        rawPayload: {
          steps,
          dataOrigin: origin,
          allDataOrigins: origin,
          knownHealthSourceOrigins: origin,
          hasKnownHealthSource: hasData,
          hasHuaweiBridge: this.hasBridge,
          hasHuaweiBridgeOrigin: this.hasBridge && hasData,
          sleepRecordCount: Number(day.sleep !== null),
          restingHeartRateRecordCount: Number(day.heartRate !== null),
          restingHeartRateSource: day.heartRate && 'health-connect-resting-record',
          heartRateRecordCount: day.heartRate ? 24 : 0,
          oxygenSaturationRecordCount: day.oxygenSaturation?.sampleCount ?? 0,
          exerciseRecordCount: workouts.length,
        },
      }
    })
  }

  readDailyWorkouts({ entryDate }: DayOptions) {
    // Builds the ids after copying, because a copy has its own start time and needs an id that
    // differs from the original's.
    return this.respond(() => ({
      workouts: this.addCopies(this.readDay(entryDate).workouts).map(workout => ({
        ...workout,
        sourceWorkoutId: `health-connect:${workout.workoutType}:${workout.startTime}`,
      })),
    }))
  }

  /**
   * Returns all originals first and then all copies, so 2 workouts become 4 entries. The originals
   * are returned alone if copying is off.
   */
  private addCopies(workouts: RecordedWorkout[]) {
    const originals = workouts.map(workout => ({ ...workout, sourceDevice: this.writer.label }))
    if (!this.hasCopiedWorkouts) return originals
    const copies = originals.map(workout => {
      // A copy starts 5 seconds later, for example at 07:00:05 instead of 07:00:00, and it has no
      // samples. Its other values are the same as in the original.
      const startTime = new Date(Date.parse(workout.startTime) + 5000).toISOString()
      return { ...workout, samples: [], sourceDevice: COPIER.label, startTime }
    })
    return [...originals, ...copies]
  }

  /**
   * Only null means that there is no bridge; a delay of 0 hours is still one.
   */
  private get hasBridge() {
    return this.bridgeHoursLate !== null
  }

  private get writer() {
    return this.hasBridge ? BRIDGE : WATCH
  }
}

/**
 * Adds up the workouts it is given, including copies: a run of 5000 m and its copy give a count of
 * 2 and 10,000 m.
 */
function buildWorkoutTotals(workouts: RecordedWorkout[]) {
  // A missing value adds 0, and a total of 0 becomes null, so the app sees "unknown" instead of a
  // zero.
  const sum = (name: 'activeCalories' | 'averageHeartRateBpm' | 'distanceMeters' | 'durationMinutes') =>
    workouts.reduce((total, workout) => total + (workout[name] ?? 0), 0) || null
  // An empty list gives a count of 0 and null elsewhere. The average is then 0 / 0, which is NaN,
  // and `|| null` turns that into null too.
  return {
    activeCalories: sum('activeCalories'),
    averageHeartRateBpm: Math.round((sum('averageHeartRateBpm') ?? 0) / workouts.length) || null,
    count: workouts.length,
    maxHeartRateBpm: Math.max(0, ...workouts.map(workout => workout.maxHeartRateBpm ?? 0)) || null,
    totalDistanceMeters: sum('distanceMeters'),
    totalDurationMinutes: sum('durationMinutes'),
  }
}

/**
 * Treats a "half given" permission as granted. Unlike Apple Health, a refusal is visible to the
 * app and has a reason.
 */
function toAuthorization(permission: HealthStore['permission']) {
  const granted = permission === 'granted' || permission === 'half given'
  return granted ? { granted } : { granted, reason: 'Доступ к Health Connect не разрешён.' }
}
