/*
 * Checks how a sleep summary picks its duration and which of several watch files it is built from.
 * Each test wraps packet fields into a watch file with `makeNight` and passes the list to
 * `buildDirectWatchSleepSummary`. The first test sends one file at a time, the second sends three
 * that compete.
 */
import { expect, it } from 'vitest'
import { makeWatchFile, NIGHT } from '../../../tests/watch-reading'
import type { DirectWatchDecryptedPacket } from './packet-record'
import { buildDirectWatchSleepSummary } from './sleep-summary'

const makeNight = (content: DirectWatchDecryptedPacket, timestamp = '2025-03-04T22:00:00Z') =>
  makeWatchFile({ ...NIGHT, timestamp }, content)
const TIMES = { sleepStartTime: '2025-03-04T22:00:00Z', sleepEndTime: '2025-03-05T05:00:00Z' }

// The first two rows differ only in the time awake: 440 + 38 = 478 nearly equals the total of 480,
// while 440 + 30 = 470 does not. The last row has a score, but a total of 0 without times does not
// count as a sleep packet.
it.each<[string, DirectWatchDecryptedPacket, number | null]>([
  [
    'the sum of the stages if the total includes the time awake',
    { sleepDurationMinutes: 480, sleepDeepMinutes: 440, sleepAwakeMinutes: 38 },
    440,
  ],
  [
    'the total if it does not include the time awake',
    { sleepDurationMinutes: 480, sleepDeepMinutes: 440, sleepAwakeMinutes: 30 },
    480,
  ],
  [
    'the sum of the stages if the total is much shorter',
    { sleepDurationMinutes: 90, sleepLightMinutes: 200 },
    200,
  ],
  ['the time from start to end if nothing else is known', TIMES, 420],
  ['the total of a nap with a score', { sleepDurationMinutes: 90, sleepScore: 60 }, 90],
  ['null for a nap without score and stages', { sleepDurationMinutes: 90, sleepScore: 0 }, null],
  ['null if the total is 0 and there are no times', { sleepDurationMinutes: 0, sleepScore: 80 }, null],
])('returns as sleep duration %s', (_, content, minutes) => {
  // A missing summary and a summary without duration both become null here.
  expect(buildDirectWatchSleepSummary([makeNight(content)])?.durationMinutes ?? null).toBe(minutes)
})

it('uses the file with the longest sleep, and the newest one of equally long ones', () => {
  const night = (sleepDurationMinutes: number, sleepScore: number, timestamp: string) =>
    makeNight({ sleepDurationMinutes, sleepScore }, timestamp)
  // The score shows which file won. The newest file loses because 300 minutes is shorter, and the
  // unreadable time must rank below a real one.
  const files = [
    night(300, 1, '2025-03-05T01:00:00Z'),
    night(420, 2, 'no time'),
    night(420, 3, '2025-03-04T22:00:00Z'),
  ]
  expect(buildDirectWatchSleepSummary(files)).toMatchObject({ durationMinutes: 420, score: 3 })
})
