/*
 * Checks how timestamps are compared, aged and held against a threshold, with a fixed `now` so
 * that no result depends on the real clock.
 */
import { expect, it } from 'vitest'
import { getIsoTimestampAgeMinutes, getLatestIsoTimestamp, isIsoTimestampStale } from './timestamp-utils'

it('returns the latest timestamp as it was written, the first of equal ones', () => {
  // Both texts mean 10:00 UTC. A later value must be strictly greater to replace the current one,
  // so the first stays.
  const same = ['2025-03-05T12:00:00+02:00', '2025-03-05T10:00:00Z']
  expect(getLatestIsoTimestamp([null, '', 'потом', '2025-03-05T09:59:00Z', ...same])).toBe(same[0])
  expect(getLatestIsoTimestamp([null, undefined, '', 'потом'])).toBeNull()
})

it('rounds the age of a timestamp to whole minutes and compares it with a threshold', () => {
  const now = Date.parse('2025-03-05T10:00:00Z')
  // The age is 1.5 minutes, which rounds up to 2.
  expect(getIsoTimestampAgeMinutes('2025-03-05T09:58:30Z', now)).toBe(2)
  expect(getIsoTimestampAgeMinutes('2025-03-05T11:00:00Z', now)).toBe(0)
  // An age equal to the threshold isn't stale yet: 10 > 10 is false.
  expect(isIsoTimestampStale('2025-03-05T09:50:00Z', 10, now)).toBe(false)
  expect(isIsoTimestampStale('2025-03-05T09:49:00Z', 10, now)).toBe(true)
  expect(isIsoTimestampStale('потом', 10, now)).toBe(false)
})
