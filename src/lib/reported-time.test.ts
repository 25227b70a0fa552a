/*
 * Checks the validation of stored timestamps and their conversion to and from the local time of a
 * date-time field. The expected values assume the Sofia time zone, which is set before the tests
 * run.
 */
import { beforeAll, expect, test } from 'vitest'
import {
  isoToLocalDateTime,
  isReportedIsoTimestamp,
  localDateTimeToIso,
  preserveReportedDateTime,
} from './reported-time'

beforeAll(() => {
  // Without this, the results would depend on the machine's zone. Sofia is two hours ahead of UTC
  // on 1 March, so 07:30 becomes 05:30Z.
  process.env['TZ'] = 'Europe/Sofia'
})

test.each([
  ['2025-03-01T06:30:15Z', true],
  ['2025-03-01T06:30:15.123456789+02:00', true],
  ['2025-03-01T06:30:15-23:59', true],
  ['2025-03-01T06:30Z', false],
  ['2025-03-01T06:30:15', false],
  ['2025-03-01T06:30:15z', false],
  ['2025-03-01 06:30:15Z', false],
  ['2025-03-01T24:00:00Z', false],
  ['2025-03-01T06:30:15+24:00', false],
  ['2025-02-30T06:30:15Z', false],
  ['2025-03-01T06:30:15.1234567890Z', false],
  [null, false],
])('%s is a valid reported timestamp: %s', (value, expected) => {
  expect(isReportedIsoTimestamp(value)).toBe(expected)
})

// Clocks in Sofia jump from 03:00 to 04:00 on 30 March 2025, so 03:30 doesn't exist that day and
// gives null.
test.each([
  ['2025-03-01T07:30', '2025-03-01T05:30:00.000Z'],
  ['2025-03-01T07:30:15', '2025-03-01T05:30:15.000Z'],
  ['2025-03-30T03:30', null],
  ['2025-03-01T24:00', null],
  ['2025-02-30T07:30', null],
  ['2025-03-01T07:30:00Z', null],
  ['', null],
])('converts the local time %s to %s', (value, expected) => {
  expect(localDateTimeToIso(value)).toBe(expected)
})

test('returns the stored timestamp unchanged until the user changes the time', () => {
  const stored = '2025-03-01T06:30:15.123+02:00'
  expect(isoToLocalDateTime(stored)).toBe('2025-03-01T06:30:15')
  expect(preserveReportedDateTime('2025-03-01T06:30:15', stored)).toBe(stored)
  // One second of difference counts as a change, so the result is a new UTC timestamp without the
  // stored fraction and offset.
  expect(preserveReportedDateTime('2025-03-01T06:30:16', stored)).toBe('2025-03-01T04:30:16.000Z')
  expect(preserveReportedDateTime('2025-03-01T06:30', '')).toBe('2025-03-01T04:30:00.000Z')
  expect(preserveReportedDateTime('2025-03-30T03:30', stored)).toBeNull()
})
