/*
 * Checks which length a night gets from a single sleep file, and which file wins when a day has
 * more than one.
 */
import { expect, it } from 'vitest'
import { makeWatchFile, NIGHT } from '../../../tests/watch-reading'
import type { DirectWatchDecryptedPacket } from './packet-record'
import { buildDirectWatchSleepSummary } from './sleep-summary'

const makeNight = (content: DirectWatchDecryptedPacket, timestamp = '2025-03-04T22:00:00Z') =>
  makeWatchFile({ ...NIGHT, timestamp }, content)
/**
 * From 22:00 to 05:00 the next day is seven hours, the 420 minutes expected below.
 */
const TIMES = { sleepStartTime: '2025-03-04T22:00:00Z', sleepEndTime: '2025-03-05T05:00:00Z' }

// In the first two cases only the time awake differs: 440 + 38 = 478 nearly fills the total of
// 480, while 440 + 30 = 470 leaves a gap of 10, so the total stands.
it.each<[string, DirectWatchDecryptedPacket, number | null]>([
  [
    'its stages, when the total has the time awake in it',
    { sleepDurationMinutes: 480, sleepDeepMinutes: 440, sleepAwakeMinutes: 38 },
    440,
  ],
  [
    'the total, when it has not',
    { sleepDurationMinutes: 480, sleepDeepMinutes: 440, sleepAwakeMinutes: 30 },
    480,
  ],
  ['its stages, when the total is a fragment', { sleepDurationMinutes: 90, sleepLightMinutes: 200 }, 200],
  ['its times, when nothing else is known', TIMES, 420],
  ['what a scored nap says', { sleepDurationMinutes: 90, sleepScore: 60 }, 90],
  ['nothing, when the nap has neither score nor stages', { sleepDurationMinutes: 90, sleepScore: 0 }, null],
  ['nothing without a figure', { sleepDurationMinutes: 0, sleepScore: 80 }, null],
])('takes for the length of a night %s', (_, content, minutes) => {
  // A missing summary and a summary without a length both become null here.
  expect(buildDirectWatchSleepSummary([makeNight(content)])?.durationMinutes ?? null).toBe(minutes)
})

it('takes the longest of a night’s files, the newest of equals', () => {
  // The score plays no part in the order; it only marks which file was chosen.
  const night = (sleepDurationMinutes: number, sleepScore: number, timestamp: string) =>
    makeNight({ sleepDurationMinutes, sleepScore }, timestamp)
  // The shortest file is the newest, so length must count before time. The file without a readable
  // time stands before its equal, so leaving the order unchanged would give score 2.
  const files = [
    night(300, 1, '2025-03-05T01:00:00Z'),
    night(420, 2, 'no time'),
    night(420, 3, '2025-03-04T22:00:00Z'),
  ]
  expect(buildDirectWatchSleepSummary(files)).toMatchObject({ durationMinutes: 420, score: 3 })
})
