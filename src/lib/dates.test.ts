/*
 * Tests formatting and calculation of dates with a fixed clock and time zone. The moment is chosen
 * so that the local date and the UTC date differ, which exposes any mix-up of the two. The tests
 * share the time zone of the process, so one that changes it has to set it back.
 */
import { beforeAll, describe, expect, it, vi } from 'vitest'

describe('dates on a phone five hours west of UTC', () => {
  let dates: typeof import('./dates')

  // The time zone and the clock are set before the import, so whatever the module prepares on
  // loading already uses them.
  beforeAll(async () => {
    // The sign in these zone names is reversed: "Etc/GMT+5" is five hours behind UTC.
    process.env['TZ'] = 'Etc/GMT+5'
    // 03:00 UTC on 5 March is 22:00 on 4 March here.
    vi.useFakeTimers({ now: new Date('2025-03-05T03:00:00Z') })
    dates = await import('./dates')
    // Vitest runs the returned function after the tests of this block.
    return () => vi.useRealTimers()
  })

  it('formats a date without converting it to the local time zone', () => {
    // Read as midnight UTC and shown in local time, this date would become 4 March.
    expect(dates.formatDate('2025-03-05')).toBe('05 мар. 2025 г.')
    expect(dates.formatShortDate('2025-03-05')).toBe('05.03')
  })

  it('formats a timestamp in the local time zone', () => {
    expect(dates.formatDateTime('2025-03-05T19:30:00Z')).toBe('05 мар., 14:30')
    expect(dates.formatTimeRange('2025-03-05T05:05:00Z', '2025-03-05T11:55:00+00:00')).toBe('00:05-06:55')
    // The chart time is in seconds, while `Date.parse` returns milliseconds.
    expect(dates.formatMobileChartTime(Date.parse('2025-03-05T19:30:00Z') / 1000)).toBe('14:30')
  })

  it('formats a timestamp in the new time zone after the phone has changed it', async () => {
    const { updateTimeZone } = await import('./time-zone')
    const carryTo = (zone: string) => {
      process.env['TZ'] = zone
      return updateTimeZone()
    }
    expect(dates.formatTime('2025-03-05T19:30:00Z')).toBe('14:30')
    expect(carryTo('Asia/Vladivostok')).toBe(true)
    // Vladivostok is ten hours ahead of UTC, so 19:30 becomes 05:30 on the next day.
    expect(dates.formatTime('2025-03-05T19:30:00Z')).toBe('05:30')
    expect(dates.formatDate('2025-03-05')).toBe('05 мар. 2025 г.')
    // Returns to the first zone, on which the later tests rely. The second call finds no change
    // and returns false.
    expect([carryTo('Etc/GMT+5'), updateTimeZone()]).toEqual([true, false])
  })

  it('formats invalid values as "-" instead of throwing an error', () => {
    // The last value has the right format, but the day doesn't exist.
    for (const value of ['', null, undefined, 'вчера', '2025-02-30']) {
      expect(dates.formatDate(value)).toBe('-')
      expect(dates.formatShortDate(value)).toBe('-')
    }
    expect(dates.formatDateTime('')).toBe('-')
    expect(dates.formatTime('2025-13-01T00:00:00Z')).toBe('-')
    expect(dates.formatMobileChartTime(Number.NaN)).toBe('')
  })

  it('uses the local date as today, not the UTC date', () => {
    expect(dates.todayValue()).toBe('2025-03-04')
    expect(dates.formatDayRelativeLabel('2025-03-03')).toBe('Вчера')
    expect(dates.formatDayRelativeLabel('2025-03-05')).toBe('Завтра')
    expect(dates.formatDayRelativeLabel('2025-03-06')).toBe('Выбранный день')
    // A value that is not a date gets the label of today.
    expect(dates.formatDayRelativeLabel('когда-то')).toBe('Сегодня')
  })

  // An invalid date is replaced by today, 4 March, and an invalid number of days counts as 0.
  it.each([
    ['2024-12-31', 1, '2025-01-01'],
    ['2024-03-01', -1, '2024-02-29'],
    ['2025-03-30', 1, '2025-03-31'],
    ['2023-02-29', 0, '2025-03-04'],
    ['2025-03-05', Number.NaN, '2025-03-05'],
  ])('%s plus %s days is %s', (value, days, expected) => {
    expect(dates.addDays(value, days)).toBe(expected)
  })

  // Only a complete, existing date without spaces or a time is accepted.
  it.each([' 2024-02-29', '2024-1-01', '2024-02-29T10:00', '2025-13-01', '2023-02-29', null])(
    'rejects %j as a date',
    value => {
      expect(dates.normalizeDateValue(value)).toBeNull()
    },
  )
})
