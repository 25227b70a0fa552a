import type { RawHealthPayload } from '../../../types/device-health'
import {
  deviceHealthStepKeys,
  isDeviceHealthRawRecord,
  readBestDeviceHealthStepCount,
  readDeviceHealthRawNumber,
  readDeviceHealthRawText,
} from '../device-health-values'

/** Totals that only grow during a day, so that the larger value is the newer one. */
const GROWING_TOTALS = ['calories', 'trainingLoadDay', 'trainingLoadWeek', 'vitality']
/** Lists of data that could not be read. If a new read has no such list, it has read everything. */
const FAILURE_LISTS = ['queryErrors', 'readFailedMetrics']

/**
 * Merges the fields that only one provider has. New values replace stored ones, except for a smaller total,
 * which is older. A smaller step count replaces the stored one only if it is canonical. Returns null if there
 * are no fields.
 */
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

/** Writes the larger of the two numbers to `merged[key]`. */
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

/**
 * Writes the best step count to all step keys of `merged`, or removes the keys if there is no reliable count.
 */
export function keepBestDeviceHealthRawSteps(
  merged: RawHealthPayload,
  existing: RawHealthPayload,
  incoming: RawHealthPayload,
): void {
  const existingSteps = readBestDeviceHealthStepCount(existing)
  const incomingSteps = readBestDeviceHealthStepCount(incoming)

  // Ignores a count that covers only some minutes of the day, because it is too low.
  if (incoming['stepsSource'] === 'minute-details-partial') {
    if (existingSteps === null) for (const key of deviceHealthStepKeys) delete merged[key]
    else keepExistingSteps(merged, existing, existingSteps)
    return
  }
  const isCanonical = (readDeviceHealthRawNumber(incoming, 'stepsCanonicalizationVersion') ?? 0) >= 1
  if (incomingSteps !== null && (isCanonical || incomingSteps >= (existingSteps ?? incomingSteps))) {
    setSteps(merged, incomingSteps)
  } else if (existingSteps !== null) {
    keepExistingSteps(merged, existing, existingSteps)
  }
}

function keepExistingSteps(merged: RawHealthPayload, existing: RawHealthPayload, steps: number): void {
  setSteps(merged, steps)
  merged['stepsSource'] = readDeviceHealthRawText(existing, 'stepsSource') ?? 'preserved-existing'
}

function setSteps(merged: RawHealthPayload, steps: number): void {
  for (const key of deviceHealthStepKeys) merged[key] = steps
}
