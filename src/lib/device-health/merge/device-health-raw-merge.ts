import type { RawHealthPayload } from '../../../types/device-health'
import {
  deviceHealthStepKeys,
  isDeviceHealthRawRecord,
  readBestDeviceHealthStepCount,
  readDeviceHealthRawNumber,
  readDeviceHealthRawText,
} from '../device-health-values'

/** Totals that only grow through a day, so the larger reading is the later one. */
const GROWING_TOTALS = ['calories', 'trainingLoadDay', 'trainingLoadWeek', 'vitality']
/** What the last reading could not get; a reading without them got everything. */
const FAILURE_LISTS = ['queryErrors', 'readFailedMetrics']

/** The provider's own facts of a day, the new reading over the kept one; null when there are none. */
export function mergeDeviceHealthRawPayloadForStorage(
  existing: unknown,
  incoming: unknown,
): RawHealthPayload | null {
  const existingRaw = isDeviceHealthRawRecord(existing) ? existing : {}
  const incomingRaw = isDeviceHealthRawRecord(incoming) ? incoming : {}
  const merged = { ...existingRaw }
  if (Object.keys(incomingRaw).length > 0) for (const key of FAILURE_LISTS) delete merged[key]
  Object.assign(merged, incomingRaw)
  keepBestDeviceHealthRawSteps(merged, existingRaw, incomingRaw)
  for (const key of GROWING_TOTALS) keepMaxDeviceHealthRawNumber(merged, existingRaw, incomingRaw, key)
  return Object.keys(merged).length > 0 ? merged : null
}

/** Writes the larger number under the key of the merged record. */
export function keepMaxDeviceHealthRawNumber(
  merged: RawHealthPayload,
  existing: RawHealthPayload,
  incoming: RawHealthPayload,
  key: string,
): void {
  const values = [readDeviceHealthRawNumber(existing, key), readDeviceHealthRawNumber(incoming, key)].filter(
    value => value !== null,
  )
  if (values.length > 0) merged[key] = Math.max(...values)
}

/** Writes one step count under all the names that providers use, or removes them all. */
export function keepBestDeviceHealthRawSteps(
  merged: RawHealthPayload,
  existing: RawHealthPayload,
  incoming: RawHealthPayload,
): void {
  const existingSteps = readBestDeviceHealthStepCount(existing)
  const incomingSteps = readBestDeviceHealthStepCount(incoming)

  // Steps added up from the minutes that were read are known to be too few.
  if (incoming['stepsSource'] === 'minute-details-partial') {
    if (existingSteps === null) for (const key of deviceHealthStepKeys) delete merged[key]
    else keepExistingSteps(merged, existing, existingSteps)
    return
  }
  const isCanonical = (readDeviceHealthRawNumber(incoming, 'stepsCanonicalizationVersion') ?? 0) >= 1
  if (incomingSteps !== null && (isCanonical || incomingSteps >= (existingSteps ?? incomingSteps))) {
    writeSteps(merged, incomingSteps)
  } else if (existingSteps !== null) {
    keepExistingSteps(merged, existing, existingSteps)
  }
}

function keepExistingSteps(merged: RawHealthPayload, existing: RawHealthPayload, steps: number): void {
  writeSteps(merged, steps)
  merged['stepsSource'] = readDeviceHealthRawText(existing, 'stepsSource') ?? 'preserved-existing'
}

function writeSteps(merged: RawHealthPayload, steps: number): void {
  for (const key of deviceHealthStepKeys) merged[key] = steps
}
