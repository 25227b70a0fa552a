/*
 * Checks that workout times in several formats are read as UTC milliseconds without fractions.
 */
import { expect, test } from 'vitest'
import { getDeviceWorkoutGraphTime } from './workout-time'

test.each([
  ['2025-03-10T10:00', '10:00:00'],
  ['2025-03-10 10:00:00 +0300', '07:00:00'],
  ['2025-03-10T10:00:00-03:30', '13:30:00'],
  ['2025-03-10T09:59:59.750Z', '09:59:59'],
  ['Mon, 10 Mar 2025 10:00:00 GMT', '10:00:00'],
])('reads %s as %s UTC', (text, time) => {
  expect(getDeviceWorkoutGraphTime(text)).toBe(Date.parse(`2025-03-10T${time}Z`))
})

test('reads different seconds of the same minute, and returns null for invalid ones', () => {
  const read = (seconds: string) => getDeviceWorkoutGraphTime(`2025-03-10T10:00:${seconds}.000Z`)
  const start = read('00') ?? Number.NaN
  // Reading '00' stores the minute, so '01' and '59' only need their seconds parsed. The colon in
  // '0:' follows '9' in character codes and fails as a digit, and '7' changes the text length.
  expect(['01', '59', '0:', '7'].map(read)).toEqual([start + 1000, start + 59_000, null, null])
})

test.each(['', null, 7, 'вчера'])('returns null for %j', text => {
  expect(getDeviceWorkoutGraphTime(text)).toBeNull()
})
