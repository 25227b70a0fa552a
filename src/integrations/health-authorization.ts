import { normalizeNullableString } from '../lib/device-health/health-records'
import { isRecord } from '../lib/guards'

/** What the phone's own question about health data has ended with. */
export interface HealthAuthorization {
  granted: boolean
  reason: string | null
}

export interface HealthReadOptions {
  /** False for a read that nobody is waiting for: it must not bring up the phone's permission screen. */
  requestAuthorization?: boolean
}

/** Only a plain "true" permits anything. */
export function readHealthAuthorization(answer: unknown): HealthAuthorization {
  const { granted, reason } = toAnswerRecord(answer)
  return { granted: granted === true, reason: normalizeNullableString(reason) }
}

/** The fields of an answer; none when the plugin gave something else. */
export function toAnswerRecord(answer: unknown): Record<string, unknown> {
  return isRecord(answer) ? answer : {}
}
