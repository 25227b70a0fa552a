// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { WebStorage } from '../../../tests/app/web-storage'
import { DAILY_SUMMARY, makeReading, makeWatchFile } from '../../../tests/watch-reading'
import { DIRECT_WATCH_RAW_CACHE_KEY } from '../../storage/direct-watch-files'
import { createEmptySnapshot } from '../../storage/snapshot'
import { loadSnapshot, saveSnapshot } from '../../storage/stored-snapshot'
import {
  buildDirectWatchDailySyncPayloadFromProbe,
  findDirectWatchFilesToForget,
  loadDirectWatchRawCacheEntries,
  markDirectWatchRawCacheAckError,
  markDirectWatchRawCacheAcked,
  markDirectWatchRawCacheDelivered,
  markDirectWatchRawCacheQueued,
} from './raw-cache'

const WATCH = 'AA:BB'

let storage: WebStorage
beforeEach(() => {
  storage = new WebStorage()
  vi.stubGlobal('localStorage', storage)
})

const getDay = (day: number) => `2025-03-${String(day).padStart(2, '0')}`

function read(day: number, ...rawHexes: string[]) {
  const files = rawHexes.map((activityFileRawHex, index) =>
    makeWatchFile(
      { ...DAILY_SUMMARY, idHex: `${day}-${index}`, timestamp: `${getDay(day)}T12:00:00Z` },
      { activityFileRawHex },
    ),
  )
  return buildDirectWatchDailySyncPayloadFromProbe(getDay(day), WATCH, makeReading(files))
}

const loadHexes = () => loadDirectWatchRawCacheEntries().map(({ files }) => files.map(({ rawHex }) => rawHex))

it('names its entry in every write, and the same one for the same files', () => {
  const payload = read(1, 'aa', 'bb')
  expect(payload.rawCacheId).toBe('direct-watch:2025-03-01:AA:BB:1-0-1-1')
  expect(payload.summary.rawPayload?.['directWatchRawCacheId']).toBe(payload.rawCacheId)
  expect(read(1, 'aa', 'bb').rawCacheId).toBe(payload.rawCacheId)
  expect(loadDirectWatchRawCacheEntries()).toHaveLength(1)
})

it('does not grow while a watch is read again and again without anything new', () => {
  const measure = () => {
    for (let reading = 0; reading < 60; reading += 1) read(1, 'aa')
    return storage.getItem(DIRECT_WATCH_RAW_CACHE_KEY)?.length
  }
  expect(measure()).toBe(measure())
})

it('keeps the files of six days, and of older ones only what the watch still has to forget', () => {
  const payloads = [1, 2, 3, 4, 5, 6, 7, 8].map(day => read(day, 'aa'))
  expect(loadHexes().flat()).toEqual(['aa', 'aa', 'aa', 'aa', 'aa', 'aa', null, null])
  for (const { summary } of payloads) markDirectWatchRawCacheDelivered(summary)
  const ready = findDirectWatchFilesToForget(WATCH)
  expect(ready).toHaveLength(8)
  for (const { cacheId, fileIds } of ready) markDirectWatchRawCacheAcked(cacheId, fileIds)
  expect(findDirectWatchFilesToForget(WATCH)).toEqual([])
  expect(loadHexes()).toHaveLength(6)
})

it('gives up long files on a full phone, then itself', () => {
  storage.room = 4000
  read(1, 'a'.repeat(2050), 'b'.repeat(2048))
  expect(loadHexes()).toEqual([[null, 'b'.repeat(2048)]])
  storage.room = 0
  markDirectWatchRawCacheQueued('any')
  expect(storage.getItem(DIRECT_WATCH_RAW_CACHE_KEY)).toBeNull()
})

it('makes room for the copy of the server’s data, and still knows what the watch may forget', () => {
  const { summary } = read(1, 'a'.repeat(5000))
  markDirectWatchRawCacheDelivered(summary)
  storage.room = 6000
  const review = { source: 'server', observation: 'x'.repeat(4000) } as never
  expect(saveSnapshot({ ...createEmptySnapshot(), coachAiReviews: [review] }, 'u1')).toBe(true)
  expect(loadSnapshot('u1').coachAiReviews).toHaveLength(1)
  expect(findDirectWatchFilesToForget(WATCH)).toHaveLength(1)
})

it('notes how an acknowledgement went', () => {
  const { rawCacheId } = read(1, 'aa')
  const load = () => loadDirectWatchRawCacheEntries()[0]
  markDirectWatchRawCacheAckError(rawCacheId, 7)
  expect(load()).toMatchObject({ ackError: 'ACK не выполнен.', status: 'ack-error' })
  markDirectWatchRawCacheAckError(rawCacheId, new Error('Нет связи'))
  expect(load()).toMatchObject({ ackError: 'Нет связи' })
  markDirectWatchRawCacheAcked(rawCacheId, ['1-0', ' 1-0 ', ''])
  expect(load()).toMatchObject({ ackError: null, ackFileIds: ['1-0'], status: 'acked' })
})

it.each([
  ['no text of records', '{'],
  ['no list', '{"id":"a"}'],
  ['no records', '[null,{"id":" "},7]'],
  ['nothing but an id', '[{"id":"a"},{"id":"b","files":7,"ackFileIds":null,"deviceId":"AA:BB"}]'],
])('goes on from a damaged store with %s', (_, text) => {
  storage.setItem(DIRECT_WATCH_RAW_CACHE_KEY, text)
  expect(findDirectWatchFilesToForget(WATCH)).toEqual([])
  const { summary } = read(1, 'aa')
  markDirectWatchRawCacheDelivered(summary)
  expect(findDirectWatchFilesToForget(WATCH)).toMatchObject([{ fileIds: ['1-0'] }])
})
