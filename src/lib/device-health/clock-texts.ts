/** Formats durations and paces like a stopwatch. */

/** Returns "5:05" for 305 seconds. */
export function formatMinutesAndSeconds(seconds: number): string {
  // Rounds before splitting, so 59.6 seconds becomes 60 and prints "1:00" instead of "0:60".
  // Negative input ends up as "0:00".
  const wholeSeconds = Math.max(0, Math.round(seconds))
  return `${Math.floor(wholeSeconds / 60)}:${twoDigits(wholeSeconds % 60)}`
}

/** Returns "5:30 /км" for 330 seconds per kilometer. */
export function formatPaceSeconds(secondsPerKm: number): string {
  return `${formatMinutesAndSeconds(secondsPerKm)} /км`
}

/** Returns "01:02:03" for 3,723,000 milliseconds. */
export function formatDeviceWorkoutDurationMs(value: number): string {
  const [hours, minutes, seconds] = splitDuration(value)
  return [hours, minutes, seconds].map(twoDigits).join(':')
}

/**
 * Rounds to whole seconds once, so the three parts always add up. Hours don't wrap into days:
 * 90,000,000 ms gives 25, 0, 0.
 */
function splitDuration(milliseconds: number): [hours: number, minutes: number, seconds: number] {
  const seconds = Math.max(0, Math.round(milliseconds / 1000))
  return [Math.floor(seconds / 3600), Math.floor((seconds % 3600) / 60), seconds % 60]
}

/**
 * Pads but never cuts, so 100 hours keep three digits.
 */
function twoDigits(value: number): string {
  return String(value).padStart(2, '0')
}
