import type { Step } from './schedule'

/** Waits only until the read has ended. Soon after it, the app would start to read today by itself. */
const DAY: Step[] = [
  { does: 'read', how: 'day' },
  { does: 'wait', seconds: 28 },
]
const YESTERDAY: Step[] = [
  { does: 'read', how: 'yesterday' },
  { does: 'wait', seconds: 24 },
]
/** Long enough for the app to send a refused request again. */
const PAUSE: Step = { does: 'wait', seconds: 12 }
const BACKGROUND: Step = { does: 'read', how: 'background' }
const NIGHT: Step = { does: 'rest', hours: 10 }
const OFFLINE: Step = { does: 'connection', state: 'is cut' }
const ONLINE: Step[] = [
  { does: 'connection', state: 'works' },
  { does: 'wait', seconds: 130 },
]
const NO_WORKOUTS: Step = { does: 'refuse', path: '/device-health/workouts' }
const NO_SUMMARY: Step = { does: 'refuse', path: '/device-health/daily-summaries' }
const NO_REFUSAL: Step = { does: 'refuse', path: null }
const DAMAGE: Step = { does: 'damage', how: 'wrong checksum' }
const NO_DAMAGE: Step = { does: 'damage', how: null }

/**
 * Schedules that lose files if the app acknowledges them to the watch before the server has all their data.
 * They begin in the evening.
 */
export const KNOWN_SCHEDULES: Record<string, Step[]> = {
  'an evening workout is read in the background the next morning': [
    NIGHT,
    BACKGROUND,
    { does: 'wait', seconds: 60 },
  ],
  'the server first refuses the workouts of a day': [NO_WORKOUTS, ...DAY, PAUSE, NO_REFUSAL, ...YESTERDAY],
  'a day is queued offline and then read again with a damaged file': [
    OFFLINE,
    ...DAY,
    DAMAGE,
    ...DAY,
    ...ONLINE,
  ],
  'a damaged file is complete at the next read, but the server refuses the daily summary': [
    DAMAGE,
    ...DAY,
    NO_DAMAGE,
    NO_SUMMARY,
    ...DAY,
    PAUSE,
    NO_REFUSAL,
    ...YESTERDAY,
  ],
  'the watch is out of reach when its files are acknowledged, one of which was damaged': [
    DAMAGE,
    { does: 'read', how: 'day' },
    { does: 'wait', seconds: 9 },
    // The server accepts the day, but the app can't acknowledge the files to the watch.
    { does: 'watch', is: 'away' },
    { does: 'wait', seconds: 24 },
    { does: 'watch', is: 'near' },
    NO_DAMAGE,
    NO_SUMMARY,
    ...DAY,
    PAUSE,
    NO_REFUSAL,
    ...YESTERDAY,
  ],
  'the athlete revokes the consent while two days are queued, and gives it again': [
    OFFLINE,
    ...DAY,
    ...YESTERDAY,
    { does: 'consent', isGranted: false },
    { does: 'consent', isGranted: true },
    ...ONLINE,
  ],
  'the athlete deletes a refused day from the queue': [
    OFFLINE,
    ...DAY,
    NO_WORKOUTS,
    ...ONLINE,
    { does: 'delete refused' },
    NO_REFUSAL,
    ...YESTERDAY,
  ],
  'the athlete links another watch during a read': [
    { does: 'read', how: 'health' },
    { does: 'wait', seconds: 8 },
    { does: 'exchange' },
    ...DAY,
  ],
  'a second background read starts while the data of the first one is being applied': [
    BACKGROUND,
    { does: 'wait', seconds: 8 },
    BACKGROUND,
    { does: 'wait', seconds: 90 },
  ],
}
