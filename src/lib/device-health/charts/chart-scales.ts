/** Calculates the value axis of a chart: round numbers around the measured values. */

export interface ChartScale {
  lower: number
  upper: number
  /** The values at the grid lines, from top to bottom. */
  axisValues: number[]
}

/**
 * Returns the scale for the heart rate of a day or a workout. It covers at least 50 beats per minute, so that
 * small changes don't fill the chart.
 */
export function buildAdaptiveHeartRateScale(minValue: number, maxValue: number): ChartScale {
  const span = Math.max(1, maxValue - minValue)
  let lower = Math.max(30, floorTo(10, minValue - Math.max(8, 0.18 * span)))
  let upper = Math.min(230, ceilTo(10, maxValue + Math.max(12, 0.24 * span)))
  upper = Math.max(upper, getMinUpperBound(maxValue))
  if (upper - lower < 50) upper = Math.min(230, lower + 50)
  // Moves the axis up if all values are above it. This happens close to the highest heart rate that a watch
  // reports.
  if (minValue > upper) [lower, upper] = [190, 240]

  const step = [10, 20, 30, 40].find(size => Math.floor((upper - lower) / size) < 6) ?? 50
  lower = Math.max(30, floorTo(step, lower))
  upper = Math.min(240, ceilTo(step, upper))
  const axisValues: number[] = []
  for (let value = upper; value >= lower; value -= step) axisValues.push(value)
  return { lower, upper, axisValues }
}

function getMinUpperBound(maxValue: number): number {
  if (maxValue <= 100) return 120
  if (maxValue <= 120) return 130
  return maxValue <= 150 ? 160 : 0
}

/** The minimum range of the axis for each metric, so that small changes don't fill the chart. */
const MIN_SPANS = { pace: 60, speed: 4, spo2: 4, stress: 20 }

/** Returns the scale for a metric of a workout other than the heart rate. */
export function buildWorkoutScale(
  key: keyof typeof MIN_SPANS,
  lowest: number,
  highest: number,
): Pick<ChartScale, 'lower' | 'upper'> {
  const span = highest - lowest
  const margin = Math.max(span * 0.08, (MIN_SPANS[key] - span) / 2)
  return { lower: lowest - margin, upper: highest + margin }
}

/** Returns the scale for the oxygen saturation or stress of a day. */
export function buildWatchSampleScale(metric: 'oxygen' | 'stress', min: number, max: number): ChartScale {
  const scale = metric === 'oxygen' ? scaleOxygen(min, max) : scaleStress(min, max)
  const middle = Math.round((scale.lower + scale.upper) / 2)
  return { ...scale, axisValues: [scale.upper, middle, scale.lower] }
}

function scaleOxygen(min: number, max: number): Pick<ChartScale, 'lower' | 'upper'> {
  let lower = Math.max(80, Math.floor(min - 1))
  let upper = Math.min(100, Math.ceil(max + 1))
  if (upper - lower < 4) [lower, upper] = [Math.max(80, lower - 2), Math.min(100, upper + 2)]
  // Starts the axis at 80 % or above, unless all values of the day are lower.
  return max < lower ? { lower: Math.floor(min - 1), upper } : { lower, upper }
}

function scaleStress(min: number, max: number): Pick<ChartScale, 'lower' | 'upper'> {
  const lower = Math.max(0, floorTo(10, min - 5))
  const upper = Math.min(100, ceilTo(10, max + 5))
  return upper - lower < 20
    ? { lower: Math.max(0, lower - 10), upper: Math.min(100, upper + 10) }
    : { lower, upper }
}

function floorTo(step: number, value: number): number {
  return Math.floor(value / step) * step
}

function ceilTo(step: number, value: number): number {
  return Math.ceil(value / step) * step
}
