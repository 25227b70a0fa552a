/** Defines which heart rates are plausible during a workout. */

export const WORKOUT_HEART_RATE_MIN_BPM = 35
export const WORKOUT_HEART_RATE_MAX_BPM = 220

/**
 * Both limits are plausible themselves. Numeric strings and NaN fail.
 */
export function isPlausibleWorkoutHeartRateBpm(value: unknown): value is number {
  return (
    typeof value === 'number' && value >= WORKOUT_HEART_RATE_MIN_BPM && value <= WORKOUT_HEART_RATE_MAX_BPM
  )
}

/**
 * Drops an implausible rate instead of moving it to the nearest limit: 221 becomes null, not 220.
 */
export function normalizeWorkoutHeartRateBpm(value: unknown): number | null {
  return isPlausibleWorkoutHeartRateBpm(value) ? value : null
}
