import type { Confirmation, Handover } from '../../phone/wrist-watch'
import { createDice } from '../fault-schedules'
import type { ConnectionState } from '../queue-faults/schedule'

/**
 * One step of a schedule: something that the athlete does, or a fault. Steps can be combined in any order.
 */
export type Step =
  | { does: 'read'; how: Reading }
  | { does: 'wait'; seconds: number }
  /** Time passes while the phone is asleep and the app doesn't run. */
  | { does: 'rest'; hours: number }
  | { does: 'connection'; state: ConnectionState }
  | { does: 'refuse'; path: RefusedPath | null }
  | { does: 'sign in'; as: AthleteName }
  | { does: 'consent'; isGranted: boolean }
  | { does: 'storage'; isFull: boolean }
  | { does: 'watch'; is: 'near' | 'away' }
  /** Damages the newest file, or the one that is `back` files older. Null repairs all files. */
  | { does: 'damage'; how: 'half a file' | 'wrong checksum' | null; back?: number }
  | { does: 'hand over'; how: Handover }
  | { does: 'confirm'; what: Confirmation }
  /** The user sets the phone's clock forward or back. */
  | { does: 'set clock'; hours: number }
  | { does: 'travel'; to: string }
  /** The athlete links another watch of their own. */
  | { does: 'exchange' }
  | { does: 'delete refused' }
  | { does: 'restart' }

const READINGS = ['day', 'yesterday', 'health', 'history', 'background'] as const
export type Reading = (typeof READINGS)[number]

const ATHLETES = ['athlete', 'other athlete'] as const
export type AthleteName = (typeof ATHLETES)[number]

const PATHS = ['/device-health/daily-summaries', '/device-health/workouts'] as const
type RefusedPath = (typeof PATHS)[number]

type Fault = Exclude<Step['does'], 'read' | 'wait'>
/** Faults that lose files most easily are in the list several times, so that they are selected more often. */
const FAULTS: readonly Fault[] = [
  'refuse',
  'refuse',
  'refuse',
  'damage',
  'damage',
  'hand over',
  'confirm',
  'confirm',
  'set clock',
  'travel',
  'connection',
  'connection',
  'sign in',
  'sign in',
  'consent',
  'storage',
  'rest',
  'watch',
  'exchange',
  'delete refused',
  'restart',
]

const CONNECTION_FAULTS: readonly ConnectionState[] = [
  'is cut',
  'loses requests',
  'loses answers',
  'is slow',
  'answers 503',
]

/**
 * Creates a random schedule. It contains only two kinds of faults, so that they often affect the reads and
 * each other.
 */
export function createSchedule(seed: number): Step[] {
  const { below, oneOf } = createDice(seed)

  const createFault: Record<Fault, () => Step> = {
    rest: () => ({ does: 'rest', hours: oneOf([1, 10]) }),
    connection: () => ({ does: 'connection', state: below(2) ? 'works' : oneOf(CONNECTION_FAULTS) }),
    refuse: () => ({ does: 'refuse', path: oneOf([null, ...PATHS, PATHS[1]]) }),
    'sign in': () => ({ does: 'sign in', as: oneOf(ATHLETES) }),
    consent: () => ({ does: 'consent', isGranted: below(2) > 0 }),
    storage: () => ({ does: 'storage', isFull: below(2) > 0 }),
    watch: () => ({ does: 'watch', is: oneOf(['near', 'away']) }),
    damage: () => ({
      does: 'damage',
      how: oneOf([null, 'half a file', 'wrong checksum']),
      back: below(12),
    }),
    'hand over': () => ({ does: 'hand over', how: oneOf(['once', 'twice', 'in halves']) }),
    confirm: () => ({ does: 'confirm', what: oneOf(['of all', 'of half', 'none', 'not heard']) }),
    'set clock': () => ({ does: 'set clock', hours: oneOf([-2, -1, 1, 3]) }),
    travel: () => ({ does: 'travel', to: oneOf(['UTC', 'Asia/Almaty', 'Europe/Sofia', 'America/New_York']) }),
    exchange: () => ({ does: 'exchange' }),
    'delete refused': () => ({ does: 'delete refused' }),
    restart: () => ({ does: 'restart' }),
  }
  const faults = [oneOf(FAULTS), oneOf(FAULTS)]
  const createStep = (): Step => {
    const dice = below(100)
    if (dice < 35) return { does: 'read', how: oneOf(READINGS) }
    if (dice < 65) return { does: 'wait', seconds: oneOf([2, 5, 12, 24, 60, 60]) }
    return createFault[oneOf(faults)]()
  }
  return Array.from({ length: 8 + below(10) }, createStep)
}

export function describeStep(step: Step): string {
  switch (step.does) {
    case 'read':
      return `starts a read: ${step.how}`
    case 'wait':
      return `waits ${step.seconds} s`
    case 'rest':
      return `the phone is asleep for ${step.hours} h`
    case 'connection':
      return `the connection ${step.state}`
    case 'refuse':
      return step.path ? `the server refuses ${step.path}` : 'the server refuses nothing'
    case 'sign in':
      return `signs in as ${step.as}`
    case 'consent':
      return step.isGranted ? 'grants consent' : 'withdraws consent'
    case 'storage':
      return step.isFull ? 'the storage is full' : 'the storage has room'
    case 'watch':
      return `the watch is ${step.is}`
    case 'damage':
      return step.how
        ? `file ${step.back ?? 0} before the newest arrives with ${step.how}`
        : 'all files arrive complete'
    case 'hand over':
      return `files are handed over ${step.how}`
    case 'confirm':
      return `the watch's confirmation: ${step.what}`
    case 'set clock':
      return `the phone's clock is changed by ${step.hours} h`
    case 'travel':
      return `travels to ${step.to}`
    case 'exchange':
      return 'links the other watch of the same athlete'
    case 'delete refused':
      return 'deletes the refused writes'
    case 'restart':
      return 'restarts'
  }
}
