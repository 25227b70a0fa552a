// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { WebStorage } from '../../../tests/app/web-storage'
import { DAILY_SUMMARY, makeReading, makeWatchFile } from '../../../tests/watch-reading'
import { DIRECT_WATCH_RAW_CACHE_KEY } from '../../storage/direct-watch-files'
import { createEmptySnapshot } from '../../storage/snapshot'
import { loadSnapshot, saveSnapshot } from '../../storage/stored-snapshot'
import {
  buildDirectWatchDailySyncPayloadFromProbe,
  listDirectWatchFilesToAcknowledge,
  loadDirectWatchRawCacheEntries,
  markDirectWatchRawCacheAckError,
  markDirectWatchRawCacheAcked,
  markDirectWatchRawCacheDelivered,
  markDirectWatchRawCacheQueued,
} from './raw-cache'

/**
 * Device id shared by the reads and the acknowledgement lists. Acknowledgements are listed for one
 * device, so both sides have to use the same value.
 */
const WATCH = 'AA:BB'

let storage: WebStorage
// A new storage for each test also undoes any limit that an earlier test has set through `room`.
beforeEach(() => {
  storage = new WebStorage()
  vi.stubGlobal('localStorage', storage)
})

const getDate = (day: number) => `2025-03-${String(day).padStart(2, '0')}`

/**
 * Reads one day as the watch would answer it, with one file per hex string. File ids come from the
 * day and the position, so `readDay(1, 'aa', 'bb')` has the ids 1-0 and 1-1, and a repeated call
 * describes the same files.
 */
function readDay(day: number, ...rawHexes: string[]) {
  const files = rawHexes.map((activityFileRawHex, index) =>
    makeWatchFile(
      { ...DAILY_SUMMARY, idHex: `${day}-${index}`, timestamp: `${getDate(day)}T12:00:00Z` },
      { activityFileRawHex },
    ),
  )
  return buildDirectWatchDailySyncPayloadFromProbe(getDate(day), WATCH, makeReading(files))
}

/**
 * One inner list per entry, newest entry first; null stands for a file that is still listed but
 * has lost its content.
 */
const loadFileContents = () =>
  loadDirectWatchRawCacheEntries().map(({ files }) => files.map(({ rawHex }) => rawHex))

it('adds the id of the cache entry to the payload, and reuses the entry for the same files', () => {
  const payload = readDay(1, 'aa', 'bb')
  // The id joins the date, the device and the file ids 1-0 and 1-1. That is why a second read of
  // the same files finds the existing entry instead of adding one.
  expect(payload.rawCacheId).toBe('direct-watch:2025-03-01:AA:BB:1-0-1-1')
  expect(payload.summary.rawPayload?.['directWatchRawCacheId']).toBe(payload.rawCacheId)
  expect(readDay(1, 'aa', 'bb').rawCacheId).toBe(payload.rawCacheId)
  expect(loadDirectWatchRawCacheEntries()).toHaveLength(1)
})

it('keeps the size of the cache if the watch is read many times without new data', () => {
  // Compares the stored length after 60 reads with the length after 120. Delivery state is carried
  // over from the entry being replaced, so anything that gathers with each read would make the
  // second figure larger.
  const getSizeAfterReads = () => {
    for (let reading = 0; reading < 60; reading += 1) readDay(1, 'aa')
    return storage.getItem(DIRECT_WATCH_RAW_CACHE_KEY)?.length
  }
  expect(getSizeAfterReads()).toBe(getSizeAfterReads())
})

it('keeps the content of six days, and older entries only until their files are acknowledged', () => {
  const payloads = [1, 2, 3, 4, 5, 6, 7, 8].map(day => readDay(day, 'aa'))
  // Days 8 to 3 keep their content. Days 2 and 1 are past the limit of six and stay only as lists
  // of files that wait for acknowledgement.
  expect(loadFileContents().flat()).toEqual(['aa', 'aa', 'aa', 'aa', 'aa', 'aa', null, null])
  for (const { summary } of payloads) markDirectWatchRawCacheDelivered(summary)
  const ready = listDirectWatchFilesToAcknowledge(WATCH)
  expect(ready).toHaveLength(8)
  // Once their files are forgotten, days 2 and 1 have nothing left to wait for and the next write
  // drops them, so eight entries become six.
  for (const { cacheId, fileIds } of ready) markDirectWatchRawCacheAcked(cacheId, fileIds)
  expect(listDirectWatchFilesToAcknowledge(WATCH)).toEqual([])
  expect(loadFileContents()).toHaveLength(6)
})

it('removes long files if the storage is full, and the whole cache if this is not enough', () => {
  storage.room = 4000
  // Together 4098 characters of content do not fit in 4000, so the first write fails. The second
  // attempt removes content longer than 2048: 2050 goes, and exactly 2048 stays.
  readDay(1, 'a'.repeat(2050), 'b'.repeat(2048))
  expect(loadFileContents()).toEqual([[null, 'b'.repeat(2048)]])
  storage.room = 0
  // No entry has this id, but an update writes the whole list again anyway. With no room both
  // attempts fail, and the cache is removed.
  markDirectWatchRawCacheQueued('any')
  expect(storage.getItem(DIRECT_WATCH_RAW_CACHE_KEY)).toBeNull()
})

it('removes file content to make room for the snapshot, but keeps the list of files to acknowledge', () => {
  const { summary } = readDay(1, 'a'.repeat(5000))
  markDirectWatchRawCacheDelivered(summary)
  // The limit is set after the delivery is recorded, so that this write succeeds. 5000 characters
  // of file content and 4000 of review then exceed 6000, and saving the snapshot has to free
  // space.
  storage.room = 6000
  const review = { source: 'server', observation: 'x'.repeat(4000) } as never
  expect(saveSnapshot({ ...createEmptySnapshot(), coachAiReviews: [review] }, 'u1')).toBe(true)
  expect(loadSnapshot('u1').coachAiReviews).toHaveLength(1)
  expect(listDirectWatchFilesToAcknowledge(WATCH)).toHaveLength(1)
})

it('stores the outcome of an acknowledgement', () => {
  const { rawCacheId } = readDay(1, 'aa')
  const load = () => loadDirectWatchRawCacheEntries()[0]
  // A number is neither an `Error` nor usable text, so the default message is stored.
  markDirectWatchRawCacheAckError(rawCacheId, 7)
  expect(load()).toMatchObject({ ackError: 'ACK не выполнен.', status: 'ack-error' })
  markDirectWatchRawCacheAckError(rawCacheId, new Error('Нет связи'))
  expect(load()).toMatchObject({ ackError: 'Нет связи' })
  // Ids are trimmed, emptied of blanks and made unique before they are stored, which leaves one of
  // these three. Success also clears the earlier error.
  markDirectWatchRawCacheAcked(rawCacheId, ['1-0', ' 1-0 ', ''])
  expect(load()).toMatchObject({ ackError: null, ackFileIds: ['1-0'], status: 'acked' })
})

// The last case gets past the check for a blank id, and its entry `b` even belongs to the watch
// asked about. Its `files` value of 7 must therefore count as no files rather than throw.
it.each([
  ['invalid JSON', '{'],
  ['an object instead of a list', '{"id":"a"}'],
  ['elements that are not entries', '[null,{"id":" "},7]'],
  ['incomplete entries', '[{"id":"a"},{"id":"b","files":7,"ackFileIds":null,"deviceId":"AA:BB"}]'],
])('ignores a stored cache that contains %s, and replaces it with the next device read', (_, text) => {
  storage.setItem(DIRECT_WATCH_RAW_CACHE_KEY, text)
  expect(listDirectWatchFilesToAcknowledge(WATCH)).toEqual([])
  const { summary } = readDay(1, 'aa')
  markDirectWatchRawCacheDelivered(summary)
  expect(listDirectWatchFilesToAcknowledge(WATCH)).toMatchObject([{ fileIds: ['1-0'] }])
})
