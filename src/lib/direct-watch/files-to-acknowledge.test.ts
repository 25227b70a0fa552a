// @vitest-environment happy-dom
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import {
  DAILY_SUMMARY,
  DAY_DETAILS,
  damage,
  makeReading,
  makeWatchFile,
  NIGHT,
  RUN_DETAILS,
  RUN_SUMMARY,
} from '../../../tests/watch-reading'
import {
  buildDirectWatchDailySyncPayloadFromProbe,
  listDirectWatchFilesToAcknowledge,
  markDirectWatchRawCacheAcked,
  markDirectWatchRawCacheDelivered,
} from '../../integrations/direct-watch/raw-cache'
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import type { DirectWatchDecryptedPacket } from './packet-record'

const WATCH = 'AA:BB'
const [MARCH_4, MARCH_5] = ['2025-03-04', '2025-03-05']

/**
 * The hour is part of the id, so two totals files of one day would count as different files.
 */
const makeTotals = (day: string, hour = '20') =>
  makeWatchFile(
    { ...DAILY_SUMMARY, idHex: `${day}-totals-${hour}`, timestamp: `${day}T${hour}:00:00Z` },
    { activityHeartRateAvg: 70 },
  )
/**
 * The first sample time is also the timestamp of the file. A file that crosses midnight therefore
 * has its own date on the earlier day.
 */
const makeDaySamples = (idHex: string, ...sampleTimes: string[]) =>
  makeWatchFile(
    { ...DAY_DETAILS, idHex, timestamp: sampleTimes[0] ?? null },
    { activitySamples: sampleTimes.map(sampleTime => ({ heartRate: 60, sampleTime })) },
  )
const RUN = { timestamp: `${MARCH_4}T18:00:00Z` }
/**
 * The ids of the two workout files share their first ten characters but differ in case, so the
 * tests also check that the pair is matched regardless of case.
 */
const run = makeWatchFile(
  { ...RUN_SUMMARY, ...RUN, idHex: 'aabbccdd01-summary' },
  { activityCalories: 400, activityWorkoutDurationMinutes: 30 },
)
const runDetails = makeWatchFile({ ...RUN_DETAILS, ...RUN, idHex: 'AABBCCDD01-details' })

/**
 * Stores the device read in the raw cache as a side effect and returns the payload for the day.
 * Nothing counts as delivered until `markDelivered` gets that payload.
 */
const readDay = (day: string, ...files: DirectWatchDecryptedPacket[]) =>
  buildDirectWatchDailySyncPayloadFromProbe(day, WATCH, makeReading(files))

/**
 * The summary and the workouts are separate writes to the server. The second one is marked only if
 * the day has workouts.
 */
function markDelivered({ summary, workouts }: DirectWatchDailySyncPayload): void {
  markDirectWatchRawCacheDelivered(summary)
  if (workouts.workouts.length > 0) markDirectWatchRawCacheDelivered(workouts)
}

/**
 * The default sort puts digits before capitals and capitals before small letters. That is why the
 * details file comes before the summary file in the expected lists.
 */
const listFilesToAcknowledge = (deviceId = WATCH) =>
  listDirectWatchFilesToAcknowledge(deviceId)
    .flatMap(({ fileIds }) => fileIds)
    .sort()

// The raw cache lives in `localStorage`. Without this, deliveries from one test would release
// files in the next one.
beforeEach(() => localStorage.clear())

it('keeps a workout of the evening before on the watch until the server has that day', () => {
  const files = [makeTotals(MARCH_5), run, runDetails]
  // The read contains the workout of March 4, but only March 5 is delivered, so its two files have
  // to wait.
  markDelivered(readDay(MARCH_5, ...files))
  expect(listFilesToAcknowledge()).toEqual(['2025-03-05-totals-20'])
  markDelivered(readDay(MARCH_4, ...files))
  expect(listFilesToAcknowledge()).toEqual([
    '2025-03-05-totals-20',
    'AABBCCDD01-details',
    'aabbccdd01-summary',
  ])
})

it('lets the watch delete a sleep file when the server has the day on which the sleep ended', () => {
  const night = makeWatchFile(
    { ...NIGHT, idHex: 'night', timestamp: `${MARCH_4}T22:30:00Z` },
    { sleepDurationMinutes: 480, sleepEndTime: `${MARCH_5}T06:30:00Z` },
  )
  markDelivered(readDay(MARCH_4, makeTotals(MARCH_4), night))
  expect(listFilesToAcknowledge()).toEqual(['2025-03-04-totals-20'])
  // Starts again with an empty cache to show that March 5 alone is enough, without the earlier
  // delivery of March 4.
  localStorage.clear()
  markDelivered(readDay(MARCH_5, night))
  expect(listFilesToAcknowledge()).toEqual(['night'])
})

it('keeps day samples from both sides of midnight on the watch until the server has both days', () => {
  const file = makeDaySamples('minutes', `${MARCH_4}T23:59:00Z`, `${MARCH_5}T00:01:00Z`)
  // Both reads are stored before either is delivered, and the newer day is delivered first. The
  // order of the deliveries must not matter.
  const [olderRead, newerRead] = [readDay(MARCH_4, file), readDay(MARCH_5, file)]
  markDelivered(newerRead)
  expect(listFilesToAcknowledge()).toEqual([])
  markDelivered(olderRead)
  expect(listFilesToAcknowledge()).toEqual(['minutes'])
})

it('lets the watch delete a file without waiting for a day of which it has only empty measurements', () => {
  const activitySamples = [
    { heartRate: 0, sampleTime: `${MARCH_4}T23:59:00Z` },
    { heartRate: 60, sampleTime: `${MARCH_5}T00:01:00Z` },
  ]
  // The timestamp of the file is still on March 4, and its only sample of that day has a heart
  // rate of 0. If that date counted, the file would wait for a day without data.
  markDelivered(readDay(MARCH_5, { ...makeDaySamples('minutes', `${MARCH_4}T23:59:00Z`), activitySamples }))
  expect(listFilesToAcknowledge()).toEqual(['minutes'])
})

it('keeps all files on the watch until the server has accepted the day summary and each workout', () => {
  const walk = makeWatchFile(
    { ...RUN_SUMMARY, idHex: 'eeff001102-summary', timestamp: `${MARCH_4}T09:00:00Z` },
    { activityCalories: 100, activityWorkoutDurationMinutes: 20 },
  )
  const { summary, workouts } = readDay(MARCH_4, makeTotals(MARCH_4), run, walk)
  markDirectWatchRawCacheDelivered(summary)
  // An entry is delivered when it has more writes than workouts. With two workouts, the summary
  // gives 1 and the first workout 2, which is not enough; the second one gives 3. The check runs
  // before each delivery, so it covers the first two counts.
  for (const workout of workouts.workouts) {
    expect(listFilesToAcknowledge()).toEqual([])
    markDirectWatchRawCacheDelivered({ ...workouts, workouts: [workout] })
  }
  expect(listFilesToAcknowledge()).toHaveLength(3)
})

it('keeps a file on the watch if it was damaged in the delivered device read', () => {
  const [morning, noon] = [
    makeDaySamples('morning', `${MARCH_4}T08:00:00Z`),
    makeDaySamples('noon', `${MARCH_4}T12:00:00Z`),
  ]
  // This whole read is stored but never delivered. It must not make up for the damaged file in the
  // read that follows.
  readDay(MARCH_4, morning, noon)
  markDelivered(readDay(MARCH_4, damage(morning), noon, makeTotals(MARCH_4)))
  expect(listFilesToAcknowledge()).toEqual(['2025-03-04-totals-20', 'noon'])
})

it.each([
  ['was damaged', damage],
  ['was shorter', (file: DirectWatchDecryptedPacket) => ({ ...file, activityFilePayloadBytes: 10 })],
])('ignores the late delivery of an older device read in which the file %s', async (_, change) => {
  const file = makeDaySamples('file', `${MARCH_4}T08:00:00Z`)
  const olderRead = readDay(MARCH_4, change(file), makeTotals(MARCH_4))
  // Gives the second device read a different `syncedAt`.
  await new Promise(resolve => setTimeout(resolve, 2))
  const newerRead = readDay(MARCH_4, file, makeTotals(MARCH_4))
  // Both reads belong to the same cache entry, so the id can't tell a late delivery from a current
  // one.
  expect(newerRead.rawCacheId).toBe(olderRead.rawCacheId)
  markDelivered(olderRead)
  expect(listFilesToAcknowledge()).toEqual([])
  markDelivered(newerRead)
  expect(listFilesToAcknowledge()).toEqual(['2025-03-04-totals-20', 'file'])
})

// Three ways to lack the details: the packet is damaged, it is missing from the decrypted packets,
// or the file appears only in the list of files. The summary file alone must not be released in
// any of them.
it.each([
  ['damaged', makeReading([run, damage(runDetails)])],
  ['not received', makeReading([run, runDetails], { decryptedPackets: [run] })],
  ['only listed', makeReading([run, { activityFiles: [runDetails.activityFile ?? {}] }])],
])('keeps the summary file of a workout on the watch while its details file is %s', (_, reading) => {
  markDelivered(buildDirectWatchDailySyncPayloadFromProbe(MARCH_4, WATCH, reading))
  expect(listFilesToAcknowledge()).toEqual([])
})

it('keeps the files of a workout past midnight on the watch until the server has both days', () => {
  const activitySamples = [`${MARCH_4}T18:00:00Z`, `${MARCH_5}T00:10:00Z`].map(sampleTime => ({
    heartRate: 140,
    sampleTime,
  }))
  // Only the details file has a sample on March 5. The summary file belongs to March 4 alone, but
  // it has to wait as well, because the files of a workout are released together.
  const files = [run, { ...runDetails, activitySamples }]
  markDelivered(readDay(MARCH_4, ...files))
  expect(listFilesToAcknowledge()).toEqual([])
  markDelivered(readDay(MARCH_5, ...files))
  expect(listFilesToAcknowledge()).toEqual(['AABBCCDD01-details', 'aabbccdd01-summary'])
})

describe('workout and day samples of the same time', () => {
  const makeDaySamplesAt = (idHex: string, ...times: string[]) =>
    makeDaySamples(idHex, ...times.map(time => `${MARCH_4}T${time}Z`))
  // The workout lasts from 18:00 to 18:30. The first file ends at 18:20 and leaves its last ten
  // minutes open; the second one starts exactly at its end.
  const [firstSamples, lastSamples] = [
    makeDaySamplesAt('evening', '17:50:00', '18:20:00'),
    makeDaySamplesAt('night', '18:30:00', '20:00:00'),
  ]
  const workout = [{ ...run, activityWorkoutEndTime: `${MARCH_4}T18:30:00Z` }, runDetails]
  // Each call stores and delivers another read of the same day. The result is 0 or 2, since a
  // count of 1 would mean that the workout was torn apart.
  const countWorkoutFilesToAcknowledge = (...files: DirectWatchDecryptedPacket[]) => {
    markDelivered(readDay(MARCH_4, ...workout, ...files))
    return listFilesToAcknowledge().filter(id => id.toLowerCase().startsWith('aabbccdd01')).length
  }
  beforeAll(() => {
    // With the real clock, a workout from March 2025 would be past the limit of two days, and its
    // files would no longer wait for day samples. Only `Date` is faked, so timers keep working.
    // Vitest runs the returned function after the tests of this group.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${MARCH_4}T19:00:00Z`) })
    return () => vi.useRealTimers()
  })

  it('lets the watch delete a workout only after all day samples of its time were read', () => {
    expect(countWorkoutFilesToAcknowledge()).toBe(0)
    expect(countWorkoutFilesToAcknowledge(firstSamples)).toBe(0)
    expect(countWorkoutFilesToAcknowledge(damage(firstSamples), lastSamples)).toBe(0)
    expect(countWorkoutFilesToAcknowledge(firstSamples, lastSamples)).toBe(2)
  })

  it('keeps the day samples on the watch while a workout file is damaged', () => {
    // The opposite direction: the day samples are whole and delivered, but they wait for the
    // workout of the same time.
    markDelivered(readDay(MARCH_4, run, damage(runDetails), firstSamples, lastSamples))
    expect(listFilesToAcknowledge()).toEqual([])
  })

  it('lets the watch delete a workout after two days even if the day samples are missing', () => {
    vi.setSystemTime(`${MARCH_4}T19:00:00Z`)
    expect(countWorkoutFilesToAcknowledge()).toBe(0)
    // The workout ended on March 4 at 18:30, so this is one minute after the two days have passed.
    vi.setSystemTime('2025-03-06T18:31:00Z')
    expect(countWorkoutFilesToAcknowledge()).toBe(2)
  })
})

it('uses the start time of a workout if its files have no valid timestamp', () => {
  const withTimestamp = (packet: DirectWatchDecryptedPacket, timestamp: string | null) => ({
    ...packet,
    activityFile: { ...packet.activityFile, timestamp },
  })
  // Neither `0000-00-00` nor null gives a date. The start time is only in the summary file, yet
  // the details file must get its day from it too.
  const summary = { ...withTimestamp(run, '0000-00-00'), activityWorkoutStartTime: `${MARCH_4}T18:00:00Z` }
  const files = [withTimestamp(runDetails, null), summary, makeTotals(MARCH_4)]
  const day = readDay(MARCH_4, ...files)
  expect(day.workouts.workouts).toMatchObject([
    { activeCalories: 400, startTime: `${MARCH_4}T18:00:00.000Z` },
  ])
  markDelivered(day)
  expect(listFilesToAcknowledge()).toEqual([
    '2025-03-04-totals-20',
    'AABBCCDD01-details',
    'aabbccdd01-summary',
  ])
})

it('does not list a deleted file again, unless a later device read contains it', () => {
  const files = [makeTotals(MARCH_4), makeDaySamples('minutes', `${MARCH_4}T08:00:00Z`)]
  const day = readDay(MARCH_4, ...files)
  markDelivered(day)
  // The id is given in capitals with spaces around it, and an empty id is added. The file must
  // still be found, and the empty id must not remove anything else.
  markDirectWatchRawCacheAcked(day.rawCacheId, [' MINUTES ', ''])
  expect(listFilesToAcknowledge()).toEqual(['2025-03-04-totals-20'])
  // This read is not marked as delivered. Both files are listed nevertheless, so the earlier
  // delivery of the same data still counts.
  readDay(MARCH_4, ...files)
  expect(listFilesToAcknowledge()).toEqual(['2025-03-04-totals-20', 'minutes'])
})

it('lists only the files of the given watch, and ignores the case of its address', () => {
  markDelivered(readDay(MARCH_4, makeTotals(MARCH_4)))
  expect(listFilesToAcknowledge('aa:bb')).toHaveLength(1)
  expect(listFilesToAcknowledge('CC:DD')).toHaveLength(0)
})
