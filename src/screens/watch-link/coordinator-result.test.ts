/*
 * Checks which stored results count as the answer to a sync request: a result is refused only for
 * a different watch, a different day or too early a time, so missing details never exclude it.
 */
import { expect, it } from 'vitest'
import type { DirectWatchBackgroundSyncResult } from '../../integrations/direct-watch/result-records'
import { isAwaitedResult } from './coordinator-result'

const startedAt = Date.parse('2026-03-11T08:00:00.000Z')
const awaited = { deviceId: 'AA:01', entryDate: '2026-03-11', startedAt }

// The time limit is inclusive: 07:59:58.000 plus the 2,000 ms tolerance equals `startedAt` and
// passes, one millisecond less fails. The later of the two times decides, so a sync at 08:00:01
// outweighs a save at 07:00. An unreadable time is dropped, which leaves no finite maximum and
// counts as no time.
it.each<[name: string, result: DirectWatchBackgroundSyncResult, isAwaited: boolean]>([
  ['that names neither watch nor day nor time', {}, true],
  ['of the watch in the other letter case', { backgroundDeviceId: 'aa:01' }, true],
  ['of another watch', { deviceId: 'AA:02' }, false],
  ['of another day', { backgroundEntryDate: '2026-03-10' }, false],
  ['of 2,000 ms before', { backgroundSavedAt: '2026-03-11T07:59:58.000Z' }, true],
  ['of 2,001 ms before', { backgroundSavedAt: '2026-03-11T07:59:57.999Z' }, false],
  [
    'stored long before and synced since',
    { backgroundSavedAt: '2026-03-11T07:00:00.000Z', syncedAt: '2026-03-11T08:00:01.000Z' },
    true,
  ],
  ['with an unreadable time', { backgroundSavedAt: 'soon' }, true],
])('answers the request with a result %s or not', (_name, result, isAwaited) => {
  expect(isAwaitedResult(result, awaited)).toBe(isAwaited)
})
