import type { Step } from './schedule'

/** No longer than it takes, or the phone reads the present day by itself meanwhile. */
const DAY: Step[] = [
  { does: 'read', how: 'day' },
  { does: 'wait', seconds: 28 },
]
const YESTERDAY: Step[] = [
  { does: 'read', how: 'yesterday' },
  { does: 'wait', seconds: 24 },
]
/** The phone tries what was refused once more, and is at rest again. */
const PAUSE: Step = { does: 'wait', seconds: 12 }
const BACKGROUND: Step = { does: 'read', how: 'background' }
const NIGHT: Step = { does: 'rest', hours: 10 }
const OFFLINE: Step = { does: 'line', state: 'is cut' }
const ONLINE: Step[] = [
  { does: 'line', state: 'works' },
  { does: 'wait', seconds: 130 },
]
const NO_WORKOUTS: Step = { does: 'refuse', path: '/device-health/workouts' }
const NO_SUMMARY: Step = { does: 'refuse', path: '/device-health/daily-summaries' }
const NO_REFUSAL: Step = { does: 'refuse', path: null }
const DAMAGE: Step = { does: 'damage', how: 'wrong checksum' }
const NO_DAMAGE: Step = { does: 'damage', how: null }

/** What loses files as soon as somebody guesses that the server has them. The phone begins in the evening. */
export const KNOWN_SCHEDULES: Record<string, Step[]> = {
  'a workout of the evening before, and a night over midnight': [
    NIGHT,
    BACKGROUND,
    { does: 'wait', seconds: 60 },
  ],
  'a day of which the server takes all but the workouts': [
    NO_WORKOUTS,
    ...DAY,
    PAUSE,
    NO_REFUSAL,
    ...YESTERDAY,
  ],
  'a queued day that is read again with a damaged file': [OFFLINE, ...DAY, DAMAGE, ...DAY, ...ONLINE],
  'a damaged file that arrives whole and is refused': [
    DAMAGE,
    ...DAY,
    NO_DAMAGE,
    NO_SUMMARY,
    ...DAY,
    PAUSE,
    NO_REFUSAL,
    ...YESTERDAY,
  ],
  'the same files again, of which one has only now arrived whole': [
    DAMAGE,
    { does: 'read', how: 'day' },
    { does: 'wait', seconds: 9 },
    // The server takes the day, but the watch does not hear of it.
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
  'a consent that ends with two days in the queue': [
    OFFLINE,
    ...DAY,
    ...YESTERDAY,
    { does: 'consent', isGranted: false },
    { does: 'consent', isGranted: true },
    ...ONLINE,
  ],
  'a refused day that its owner deletes': [
    OFFLINE,
    ...DAY,
    NO_WORKOUTS,
    ...ONLINE,
    { does: 'delete refused' },
    NO_REFUSAL,
    ...YESTERDAY,
  ],
  'another watch in the middle of a reading': [
    { does: 'read', how: 'health' },
    { does: 'wait', seconds: 8 },
    { does: 'exchange' },
    ...DAY,
  ],
  'a second result while the first is taken over': [
    BACKGROUND,
    { does: 'wait', seconds: 8 },
    BACKGROUND,
    { does: 'wait', seconds: 90 },
  ],
}
