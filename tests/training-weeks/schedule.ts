import type { Confirmation } from '../../phone/wrist-watch'
import { createDice } from '../fault-schedules'
import type { ConnectionState } from '../queue-faults/schedule'

/**
 * One step of a week: something that the athlete does, or a fault, with its day and hour. A schedule is a
 * list of steps in chronological order.
 */
export type Step = { day: number; hour: number } & Action

type Action =
  /** Starts the app again and leaves it open for some minutes. */
  | { does: 'open'; minutes: number }
  /** Returns to the running app for some minutes. */
  | { does: 'wake'; minutes: number }
  /** Taps the sync button of today, or of the day that is `back` days earlier. */
  | { does: 'press'; back: number; seconds: number }
  | { does: 'connection'; state: ConnectionState }
  /** The app of the watch's manufacturer writes its data to the health store this number of hours late. */
  | { does: 'deliver'; hoursLate: number }
  /** The health store returns an error instead of workouts. */
  | { does: 'withhold'; isWithheld: boolean }
  /** The server refuses writes to this path, so that it accepts only a part of a day's data. */
  | { does: 'refuse'; path: string | null }
  /** Determines which of the acknowledged files the watch deletes and confirms. */
  | { does: 'confirm'; what: Confirmation }
  | { does: 'watch'; is: 'near' | 'away' }
  /** Another person wears the watch until the next "take back", and links it to another phone. */
  | { does: 'lend' }
  | { does: 'take back' }
  /** Revokes the consent to health data. "agree" gives it again. */
  | { does: 'withdraw' }
  | { does: 'agree' }

export const DAYS = 7
const PATHS = ['/device-health/daily-summaries', '/device-health/workouts']
const CONNECTION_STATES: readonly ConnectionState[] = [
  'works',
  'works',
  'is cut',
  'is cut',
  'loses answers',
  'loses requests',
  'is slow',
  'answers 503',
]

/**
 * The hours at which the athlete opens the app: before breakfast, around the training sessions and before the
 * night.
 */
const HOURS = [0, 6, 7, 8, 9, 12, 15, 19, 21, 23]

/**
 * Creates a random week. It begins with the athlete's first sync, which may fail because of the connection.
 */
export function createWeek(seed: number): Step[] {
  const { below, oneOf } = createDice(seed)
  const createFault = (): Action =>
    oneOf<() => Action>([
      () => ({ does: 'connection', state: oneOf(CONNECTION_STATES) }),
      () => ({ does: 'connection', state: oneOf(CONNECTION_STATES) }),
      () => ({ does: 'deliver', hoursLate: oneOf([0, 3, 8, 16]) }),
      () => ({ does: 'deliver', hoursLate: oneOf([0, 3, 8, 16]) }),
      () => ({ does: 'withhold', isWithheld: below(2) === 0 }),
      () => ({ does: 'refuse', path: oneOf([null, null, ...PATHS]) }),
      () => ({ does: 'confirm', what: oneOf(['of all', 'of half', 'none', 'not heard']) }),
      () => ({ does: 'watch', is: oneOf(['near', 'near', 'away']) }),
      () => ({ does: oneOf(['lend', 'take back']) }),
      () => ({ does: oneOf(['withdraw', 'agree']) }),
    ])()
  const createVisit = (): Action =>
    oneOf<() => Action>([
      () => ({ does: 'open', minutes: oneOf([0.1, 0.5, 3, 20]) }),
      () => ({ does: 'wake', minutes: oneOf([1, 3]) }),
      () => ({ does: 'press', back: oneOf([0, 0, 0, 1, 2]), seconds: oneOf([1, 3, 8, 60]) }),
    ])()
  const steps: Step[] = [
    { day: 0, hour: 9, does: 'connection', state: oneOf(['works', 'works', 'is cut', 'loses answers']) },
    { day: 0, hour: 9, does: 'press', back: 0, seconds: 200 },
    { day: 0, hour: 9, does: 'connection', state: 'works' },
  ]
  for (let day = 0; day < DAYS; day += 1) {
    const hours = Array.from({ length: below(5) }, () => oneOf(HOURS)).sort((left, right) => left - right)
    for (const hour of hours) {
      const actions = below(2) ? [createFault(), createVisit()] : [createVisit()]
      steps.push(...actions.map(action => ({ day, hour, ...action })))
    }
  }
  return steps
}

const FIRST_SYNC: Step = { day: 0, hour: 9, does: 'press', back: 0, seconds: 60 }
/** Weeks in which data of a workout has been lost before. */
export const KNOWN_WEEKS: Record<string, Step[]> = {
  'the app applies the data of a background read three days later': [
    FIRST_SYNC,
    { day: 3, hour: 19, does: 'open', minutes: 0.1 },
    { day: 6, hour: 15, does: 'wake', minutes: 1 },
  ],
  'a day is queued offline and the server then refuses its workouts': [
    FIRST_SYNC,
    { day: 1, hour: 13, does: 'connection', state: 'is cut' },
    { day: 1, hour: 13, does: 'press', back: 0, seconds: 10 },
    { day: 1, hour: 14, does: 'refuse', path: '/device-health/workouts' },
    { day: 1, hour: 14, does: 'connection', state: 'works' },
    { day: 1, hour: 14, does: 'wake', minutes: 3 },
  ],
  'the athlete takes back a lent watch on the day of a workout': [
    FIRST_SYNC,
    { day: 1, hour: 0, does: 'lend' },
    { day: 1, hour: 8, does: 'take back' },
  ],
}

export function describeStep({ day, hour, ...action }: Step): string {
  return `day ${day}, ${hour}:00: ${JSON.stringify(action)}`
}
