import { normalizeNullableString } from '../lib/device-health/health-records'
import { isRecord } from '../lib/guards'

/** Says whether the user has permitted access to the health data of the phone. */
export interface HealthAuthorization {
  granted: boolean
  reason: string | null
}

export interface HealthReadOptions {
  /** False if the phone must not open its permission screen, because the user did not start the read. */
  requestAuthorization?: boolean
}

/** Parses a response of a health plugin. Access is only granted if `granted` is exactly `true`. */
export function readHealthAuthorization(response: unknown): HealthAuthorization {
  const { granted, reason } = readRecordOrEmpty(response)
  return { granted: granted === true, reason: normalizeNullableString(reason) }
}

/** Returns an empty object if the value is not a record. */
export function readRecordOrEmpty(response: unknown): Record<string, unknown> {
  return isRecord(response) ? response : {}
}
