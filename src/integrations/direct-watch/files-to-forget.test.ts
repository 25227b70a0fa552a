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
import type { DirectWatchDailySyncPayload } from '../../types/direct-watch'
import type { DirectWatchDecryptedPacket } from './packet-record'
import {
  buildDirectWatchDailySyncPayloadFromProbe,
  findDirectWatchFilesToForget,
  markDirectWatchRawCacheAcked,
  markDirectWatchRawCacheDelivered,
} from './raw-cache'

const WATCH = 'AA:BB'
const [FOURTH, FIFTH] = ['2025-03-04', '2025-03-05']

/**
 * The id carries day and hour, so the default gives `2025-03-04-totals-20`, the form that the
 * expected lists below spell out.
 */
const totals = (day: string, hour = '20') =>
  makeWatchFile(
    { ...DAILY_SUMMARY, idHex: `${day}-totals-${hour}`, timestamp: `${day}T${hour}:00:00Z` },
    { activityHeartRateAvg: 70 },
  )
/**
 * The file takes the time of its first sample, and the pulse of 60 makes each sample a reading
 * that feeds its day.
 */
const minutes = (idHex: string, ...sampleTimes: string[]) =>
  makeWatchFile(
    { ...DAY_DETAILS, idHex, timestamp: sampleTimes[0] ?? null },
    { activitySamples: sampleTimes.map(sampleTime => ({ heartRate: 60, sampleTime })) },
  )
const RUN = { timestamp: `${FOURTH}T18:00:00Z` }
const run = makeWatchFile(
  { ...RUN_SUMMARY, ...RUN, idHex: 'aabbccdd01-summary' },
  { activityCalories: 400, activityWorkoutDurationMinutes: 30 },
)
/**
 * This id begins like that of the summary but in upper case, so tests that expect both files to go
 * together also cover mixed case.
 */
const runDetails = makeWatchFile({ ...RUN_DETAILS, ...RUN, idHex: 'AABBCCDD01-details' })

const read = (day: string, ...files: DirectWatchDecryptedPacket[]) =>
  buildDirectWatchDailySyncPayloadFromProbe(day, WATCH, makeReading(files))

/**
 * Stands in for the server's answers. `isDelivered` wants more writes than workouts: with one
 * workout the summary alone gives 1 > 1, so the day stays open until the second call.
 */
function accept({ summary, workouts }: DirectWatchDailySyncPayload): void {
  markDirectWatchRawCacheDelivered(summary)
  if (workouts.workouts.length > 0) markDirectWatchRawCacheDelivered(workouts)
}

/**
 * The plain sort puts digits before capitals and capitals before small letters, hence
 * `AABBCCDD01-details` ahead of `aabbccdd01-summary` in the expected lists.
 */
const findForgettable = (deviceId = WATCH) =>
  findDirectWatchFilesToForget(deviceId)
    .flatMap(({ fileIds }) => fileIds)
    .sort()

// Without this, files held or delivered in one test would still count in the next.
beforeEach(() => localStorage.clear())

it('keeps the workout of last evening until its own day has been sent', () => {
  const files = [totals(FIFTH), run, runDetails]
  // The run feeds the fourth, and no delivered entry bears that date yet, so sending the fifth
  // frees just its totals.
  accept(read(FIFTH, ...files))
  expect(findForgettable()).toEqual(['2025-03-05-totals-20'])
  accept(read(FOURTH, ...files))
  expect(findForgettable()).toEqual(['2025-03-05-totals-20', 'AABBCCDD01-details', 'aabbccdd01-summary'])
})

it('keeps a night until the day on which it ends has been sent, and asks for no other', () => {
  const night = makeWatchFile(
    { ...NIGHT, idHex: 'night', timestamp: `${FOURTH}T22:30:00Z` },
    { sleepDurationMinutes: 480, sleepEndTime: `${FIFTH}T06:30:00Z` },
  )
  accept(read(FOURTH, totals(FOURTH), night))
  expect(findForgettable()).toEqual(['2025-03-04-totals-20'])
  // With the cache emptied, the fourth counts as never sent, which proves that the night needs the
  // fifth alone.
  localStorage.clear()
  accept(read(FIFTH, night))
  expect(findForgettable()).toEqual(['night'])
})

it('keeps minutes over midnight until both days have been sent', () => {
  const file = minutes('minutes', `${FOURTH}T23:59:00Z`, `${FIFTH}T00:01:00Z`)
  // Both days are built before either is accepted, so the later one can be confirmed first; the
  // order must not matter, as `isOnServer` asks for every day.
  const [former, next] = [read(FOURTH, file), read(FIFTH, file)]
  accept(next)
  expect(findForgettable()).toEqual([])
  accept(former)
  expect(findForgettable()).toEqual(['minutes'])
})

it('waits for no day of which a file has nothing but minutes without a reading', () => {
  // A pulse of 0 is no reading, so the fourth drops out of the fed days although a sample and the
  // file's own timestamp lie on it.
  const activitySamples = [
    { heartRate: 0, sampleTime: `${FOURTH}T23:59:00Z` },
    { heartRate: 60, sampleTime: `${FIFTH}T00:01:00Z` },
  ]
  accept(read(FIFTH, { ...minutes('minutes', `${FOURTH}T23:59:00Z`), activitySamples }))
  expect(findForgettable()).toEqual(['minutes'])
})

it('takes a day for sent only with all of its workouts, which may go in writes of their own', () => {
  const walk = makeWatchFile(
    { ...RUN_SUMMARY, idHex: 'eeff001102-summary', timestamp: `${FOURTH}T09:00:00Z` },
    { activityCalories: 100, activityWorkoutDurationMinutes: 20 },
  )
  const { summary, workouts } = read(FOURTH, totals(FOURTH), run, walk)
  markDirectWatchRawCacheDelivered(summary)
  // With two workouts the count of writes goes 1 > 2, then 2 > 2, both false; the third write
  // makes 3 > 2 and frees all three files at once.
  for (const workout of workouts.workouts) {
    expect(findForgettable()).toEqual([])
    markDirectWatchRawCacheDelivered({ ...workouts, workouts: [workout] })
  }
  expect(findForgettable()).toHaveLength(3)
})

it('keeps what was whole in a reading that was never sent and damaged in the one that was', () => {
  const [morning, noon] = [minutes('morning', `${FOURTH}T08:00:00Z`), minutes('noon', `${FOURTH}T12:00:00Z`)]
  // Built but never accepted: this reading holds the whole copy of `morning`, yet proves nothing
  // about the server.
  read(FOURTH, morning, noon)
  accept(read(FOURTH, damage(morning), noon, totals(FOURTH)))
  expect(findForgettable()).toEqual(['2025-03-04-totals-20', 'noon'])
})

it.each([
  ['arrived damaged', damage],
  ['has grown since', (file: DirectWatchDecryptedPacket) => ({ ...file, activityFilePayloadBytes: 10 })],
])('does not count the late answer to a reading in which the file %s', async (_, change) => {
  const file = minutes('file', `${FOURTH}T08:00:00Z`)
  const former = read(FOURTH, change(file), totals(FOURTH))
  // Lets the clock move on by at least a millisecond, so the two readings do not share one moment.
  await new Promise(resolve => setTimeout(resolve, 2))
  const next = read(FOURTH, file, totals(FOURTH))
  // Both readings of the day have the same id, so the id alone cannot tell which of them an answer
  // belongs to.
  expect(next.rawCacheId).toBe(former.rawCacheId)
  accept(former)
  expect(findForgettable()).toEqual([])
  accept(next)
  expect(findForgettable()).toEqual(['2025-03-04-totals-20', 'file'])
})

// In each row the details are known to exist but have not come whole. They stay missing, which
// marks their workout as open and holds back the summary too.
it.each([
  ['damaged', makeReading([run, damage(runDetails)])],
  ['not handed over', makeReading([run, runDetails], { decryptedPackets: [run] })],
  ['only listed', makeReading([run, { activityFiles: [runDetails.activityFile ?? {}] }])],
])('keeps the summary of a workout while its details are %s: alone they would replace it', (_, reading) => {
  accept(buildDirectWatchDailySyncPayloadFromProbe(FOURTH, WATCH, reading))
  expect(findForgettable()).toEqual([])
})

// The pulse at 00:10 makes the details feed the fifth as well; the summary has no part in that day
// but waits with its group.
it('keeps both files of a training over midnight until the next day has its pulse', () => {
  const activitySamples = [`${FOURTH}T18:00:00Z`, `${FIFTH}T00:10:00Z`].map(sampleTime => ({
    heartRate: 140,
    sampleTime,
  }))
  const files = [run, { ...runDetails, activitySamples }]
  accept(read(FOURTH, ...files))
  expect(findForgettable()).toEqual([])
  accept(read(FIFTH, ...files))
  expect(findForgettable()).toEqual(['AABBCCDD01-details', 'aabbccdd01-summary'])
})

describe('a workout', () => {
  const minutesAt = (idHex: string, ...times: string[]) =>
    minutes(idHex, ...times.map(time => `${FOURTH}T${time}Z`))
  // The workout lasts until 18:30: `evening` stops ten minutes short of that, and `night` takes
  // over at the very end.
  const [evening, night] = [
    minutesAt('evening', '17:50:00', '18:20:00'),
    minutesAt('night', '18:30:00', '20:00:00'),
  ]
  const workout = [{ ...run, activityWorkoutEndTime: `${FOURTH}T18:30:00Z` }, runDetails]
  // Counts the files of the workout among the forgettable ones, in either letter case: 0 while it
  // waits, 2 once both may go.
  const findFilesOfWorkout = (...files: DirectWatchDecryptedPacket[]) => {
    accept(read(FOURTH, ...workout, ...files))
    return findForgettable().filter(id => id.toLowerCase().startsWith('aabbccdd01')).length
  }
  // Fakes the date alone and leaves timers real. It is 19:00, half an hour after the workout's
  // end; by the real clock the two days of waiting would be long over.
  beforeAll(() => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${FOURTH}T19:00:00Z`) })
    // Vitest runs a function returned from `beforeAll` as the teardown, which gives later tests
    // the real clock back.
    return () => vi.useRealTimers()
  })

  it('waits on the watch for the minutes of its time, which are closed later', () => {
    expect(findFilesOfWorkout()).toBe(0)
    expect(findFilesOfWorkout(evening)).toBe(0)
    expect(findFilesOfWorkout(damage(evening), night)).toBe(0)
    expect(findFilesOfWorkout(evening, night)).toBe(2)
  })

  // The waiting works in both directions: the minutes are whole and their day is sent, but damaged
  // details hold them back.
  it('keeps its minutes waiting until all its files have come', () => {
    accept(read(FOURTH, run, damage(runDetails), evening, night))
    expect(findForgettable()).toEqual([])
  })

  it('waits for two days at most', () => {
    vi.setSystemTime(`${FOURTH}T19:00:00Z`)
    expect(findFilesOfWorkout()).toBe(0)
    // Two days and one minute after the end at 18:30, so the workout goes even though no minutes
    // ever came.
    vi.setSystemTime('2025-03-06T18:31:00Z')
    expect(findFilesOfWorkout()).toBe(2)
  })
})

it('builds a workout whose files bear no readable time on the day on which it began', () => {
  const timeless = (packet: DirectWatchDecryptedPacket, timestamp: string | null) => ({
    ...packet,
    activityFile: { ...packet.activityFile, timestamp },
  })
  // `0000-00-00` is text that does not parse as a date, and the details have null, so the start
  // time in the summary is what still tells the day.
  const summary = { ...timeless(run, '0000-00-00'), activityWorkoutStartTime: `${FOURTH}T18:00:00Z` }
  const files = [timeless(runDetails, null), summary, totals(FOURTH)]
  const day = read(FOURTH, ...files)
  expect(day.workouts.workouts).toMatchObject([{ activeCalories: 400, startTime: `${FOURTH}T18:00:00.000Z` }])
  accept(day)
  expect(findForgettable()).toEqual(['2025-03-04-totals-20', 'AABBCCDD01-details', 'aabbccdd01-summary'])
})

it('names a file until the watch has let go of it, and again when it turns up once more', () => {
  const files = [totals(FOURTH), minutes('minutes', `${FOURTH}T08:00:00Z`)]
  const day = read(FOURTH, ...files)
  accept(day)
  // The id comes back in other case and with spaces and must still match; the blank one must match
  // no file, so the totals stay named.
  markDirectWatchRawCacheAcked(day.rawCacheId, [' MINUTES ', ''])
  expect(findForgettable()).toEqual(['2025-03-04-totals-20'])
  // No `accept` follows: the earlier delivery still counts, so the file is named again as soon as
  // a reading shows it on the watch.
  read(FOURTH, ...files)
  expect(findForgettable()).toEqual(['2025-03-04-totals-20', 'minutes'])
})

it('tells one watch from another, whatever the case of its address', () => {
  accept(read(FOURTH, totals(FOURTH)))
  expect(findForgettable('aa:bb')).toHaveLength(1)
  expect(findForgettable('CC:DD')).toHaveLength(0)
})
