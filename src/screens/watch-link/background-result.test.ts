/*
 * Checks by table how a stored watch result is matched to a request by watch, date and time.
 * Missing or unreadable details never rule a result out.
 */
import { expect, it } from 'vitest'
import type { DirectWatchBackgroundSyncResult } from '../../lib/direct-watch/result-records'
import { isAwaitedResult } from './background-result'

const startedAt = Date.parse('2026-03-11T08:00:00.000Z')
const awaited = { deviceId: 'AA:01', entryDate: '2026-03-11', startedAt }

// The time cases pin the tolerance of 2000 ms to the millisecond. If both times exist, the later
// one counts. 'soon' parses to NaN and is dropped, which leaves no time to compare.
it.each<[name: string, result: DirectWatchBackgroundSyncResult, isAwaited: boolean]>([
  ['without watch, date and time', {}, true],
  ['of the same watch in lower case', { backgroundDeviceId: 'aa:01' }, true],
  ['of another watch', { deviceId: 'AA:02' }, false],
  ['of another date', { backgroundEntryDate: '2026-03-10' }, false],
  ['from 2000 ms before the request', { backgroundSavedAt: '2026-03-11T07:59:58.000Z' }, true],
  ['from 2001 ms before the request', { backgroundSavedAt: '2026-03-11T07:59:57.999Z' }, false],
  [
    'that was stored an hour before the request and synced after it',
    { backgroundSavedAt: '2026-03-11T07:00:00.000Z', syncedAt: '2026-03-11T08:00:01.000Z' },
    true,
  ],
  ['with an invalid time', { backgroundSavedAt: 'soon' }, true],
])('recognizes whether a result %s belongs to the request', (_name, result, isAwaited) => {
  expect(isAwaitedResult(result, awaited)).toBe(isAwaited)
})
