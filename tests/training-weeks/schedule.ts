import type { Confirmation } from '../../phone/wrist-watch'
import { createDice } from '../fault-schedules'
import type { LineState } from '../queue-faults/schedule'

/** One thing that an athlete or the world does at a moment of the week. A schedule is a list of them in their order. */
export type Step = { day: number; hour: number } & Deed

type Deed =
  /** Opens the application anew, whatever it was about, and looks at it for a while. */
  | { does: 'open'; minutes: number }
  /** Takes the phone out of the pocket: the application goes on where it was. */
  | { does: 'wake'; minutes: number }
  /** Presses the button for this day, or one before it. */
  | { does: 'press'; back: number; seconds: number }
  | { does: 'line'; state: LineState }
  /** The watch's own application delivers so many hours after the fact. */
  | { does: 'deliver'; hoursLate: number }
  /** The phone gives no trainings. */
  | { does: 'withhold'; isWithheld: boolean }
  /** The server takes a part of a day only. */
  | { does: 'refuse'; path: string | null }
  /** What becomes of the watch's word that it has forgotten files. */
  | { does: 'confirm'; what: Confirmation }
  | { does: 'watch'; is: 'near' | 'away' }
  /** Somebody else wears the watch from here to the next time, and links it to a phone of their own. */
  | { does: 'lend' }
  | { does: 'take back' }
  /** Withdraws the consent to health data, and gives it again. */
  | { does: 'withdraw' }
  | { does: 'agree' }

export const DAYS = 7
const PATHS = ['/device-health/daily-summaries', '/device-health/workouts']
const LINE_STATES: readonly LineState[] = [
  'works',
  'works',
  'is cut',
  'is cut',
  'loses answers',
  'loses requests',
  'is slow',
  'answers 503',
]

/** An athlete looks before breakfast, around the trainings and before the night. */
const HOURS = [0, 6, 7, 8, 9, 12, 15, 19, 21, 23]

/** It begins with the first press of all, which may find no network. */
export function createWeek(seed: number): Step[] {
  const { below, oneOf } = createDice(seed)
  const createTrouble = (): Deed =>
    oneOf<() => Deed>([
      () => ({ does: 'line', state: oneOf(LINE_STATES) }),
      () => ({ does: 'line', state: oneOf(LINE_STATES) }),
      () => ({ does: 'deliver', hoursLate: oneOf([0, 3, 8, 16]) }),
      () => ({ does: 'deliver', hoursLate: oneOf([0, 3, 8, 16]) }),
      () => ({ does: 'withhold', isWithheld: below(2) === 0 }),
      () => ({ does: 'refuse', path: oneOf([null, null, ...PATHS]) }),
      () => ({ does: 'confirm', what: oneOf(['of all', 'of half', 'none', 'not heard']) }),
      () => ({ does: 'watch', is: oneOf(['near', 'near', 'away']) }),
      () => ({ does: oneOf(['lend', 'take back']) }),
      () => ({ does: oneOf(['withdraw', 'agree']) }),
    ])()
  const createVisit = (): Deed =>
    oneOf<() => Deed>([
      () => ({ does: 'open', minutes: oneOf([0.1, 0.5, 3, 20]) }),
      () => ({ does: 'wake', minutes: oneOf([1, 3]) }),
      () => ({ does: 'press', back: oneOf([0, 0, 0, 1, 2]), seconds: oneOf([1, 3, 8, 60]) }),
    ])()
  const steps: Step[] = [
    { day: 0, hour: 9, does: 'line', state: oneOf(['works', 'works', 'is cut', 'loses answers']) },
    { day: 0, hour: 9, does: 'press', back: 0, seconds: 200 },
    { day: 0, hour: 9, does: 'line', state: 'works' },
  ]
  for (let day = 0; day < DAYS; day += 1) {
    const hours = Array.from({ length: below(5) }, () => oneOf(HOURS)).sort((left, right) => left - right)
    for (const hour of hours) {
      const deeds = below(2) ? [createTrouble(), createVisit()] : [createVisit()]
      steps.push(...deeds.map(deed => ({ day, hour, ...deed })))
    }
  }
  return steps
}

const FIRST_PRESS: Step = { day: 0, hour: 9, does: 'press', back: 0, seconds: 60 }
/** What has once cost a training something. */
export const KNOWN_WEEKS: Record<string, Step[]> = {
  'a reading that lies on the phone for days before the application takes it over': [
    FIRST_PRESS,
    { day: 3, hour: 19, does: 'open', minutes: 0.1 },
    { day: 6, hour: 15, does: 'wake', minutes: 1 },
  ],
  'a day that waits for the network, and of which the server refuses the trainings': [
    FIRST_PRESS,
    { day: 1, hour: 13, does: 'line', state: 'is cut' },
    { day: 1, hour: 13, does: 'press', back: 0, seconds: 10 },
    { day: 1, hour: 14, does: 'refuse', path: '/device-health/workouts' },
    { day: 1, hour: 14, does: 'line', state: 'works' },
    { day: 1, hour: 14, does: 'wake', minutes: 3 },
  ],
  'a watch that was lent and is read again on the day of a training': [
    FIRST_PRESS,
    { day: 1, hour: 0, does: 'lend' },
    { day: 1, hour: 8, does: 'take back' },
  ],
}

export function describeStep({ day, hour, ...deed }: Step): string {
  return `day ${day}, ${hour}:00: ${JSON.stringify(deed)}`
}
