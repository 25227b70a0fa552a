import type { DeviceHealthDailySummary } from '../../../types/device-health'
import { isPositiveNumber } from '../../text'

type Day = Pick<DeviceHealthDailySummary, 'sleep' | 'heartRate' | 'oxygenSaturation'>

/**
 * Removes sleep without values, and zeros in heart rate and oxygen saturation, so that they don't replace
 * stored values. By noon a phone may return an empty night, and some watches report a heart rate of 0 while
 * nobody wears them.
 */
export function removeEmptyMeasurements<Summary extends Day>(day: Summary): Summary {
  const sleep = day.sleep
  const hasSleep = Object.values(sleep ?? {}).some(
    value => isPositiveNumber(value) || typeof value === 'string',
  )
  return {
    ...day,
    sleep: hasSleep ? sleep : null,
    heartRate: removeZeros(day.heartRate),
    oxygenSaturation: removeZeros(day.oxygenSaturation),
  }
}

/** Replaces zeros with null, except in `sampleCount`. Returns null if no value above 0 is left. */
function removeZeros<Part extends object>(part: Part | null): Part | null {
  const entries = Object.entries(part ?? {})
  if (!entries.some(([, value]) => isPositiveNumber(value))) return null
  const kept = entries.map(([name, value]) => [
    name,
    isPositiveNumber(value) || name === 'sampleCount' ? value : null,
  ])
  return Object.fromEntries(kept)
}
