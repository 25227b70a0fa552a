import type { DeviceHealthDailySummary } from '../../../types/device-health'
import { isPositiveNumber } from '../../text'

type Day = Pick<DeviceHealthDailySummary, 'sleep' | 'heartRate' | 'oxygenSaturation'>

/**
 * The day without what is no reading. By noon a phone may answer an empty night, and some watches give a pulse of 0
 * while they lie on the table; neither may take the place of what is known.
 */
export function dropEmptyReadings<Summary extends Day>(day: Summary): Summary {
  const sleep = day.sleep
  const hasSleep = Object.values(sleep ?? {}).some(
    value => isPositiveNumber(value) || typeof value === 'string',
  )
  return {
    ...day,
    sleep: hasSleep ? sleep : null,
    heartRate: dropZeros(day.heartRate),
    oxygenSaturation: dropZeros(day.oxygenSaturation),
  }
}

/** Null when nothing is left. The number of samples is a count and stays one. */
function dropZeros<Part extends object>(part: Part | null): Part | null {
  const figures = Object.entries(part ?? {})
  if (!figures.some(([, figure]) => isPositiveNumber(figure))) return null
  const kept = figures.map(([name, figure]) => [
    name,
    isPositiveNumber(figure) || name === 'sampleCount' ? figure : null,
  ])
  return Object.fromEntries(kept)
}
