import { createDice } from '../fault-schedules'

/** One step of a schedule: something that the user does, or a fault. Steps can be combined in any order. */
export type Step =
  /**
   * If `alwaysFails` is set, the server responds to every attempt of this write with an error. It accepts
   * other writes.
   */
  | { does: 'write'; kind: WriteKind; day: number; connection: ConnectionState; alwaysFails: boolean }
  | { does: 'flush'; healthDataOnly: boolean; connection: ConnectionState; storeAfter: number }
  | { does: 'wait'; seconds: number }
  | { does: 'sign in'; as: AccountName }
  | { does: 'consent'; isGranted: boolean }
  | { does: 'storage'; state: StorageState }
  | { does: 'restart' }
  /**
   * The phone closes the page in the middle of an operation, after this number of further changes to local
   * storage.
   */
  | { does: 'close page'; changes: number }
  /** The same user saves something on another device, whose connection works. */
  | { does: 'write elsewhere'; kind: WriteKind; day: number }
  | { does: 'refresh' }

/** A "coach-answer" is an entry in the coach's diary that responds to an athlete's report. */
export type WriteKind = 'readiness' | 'device-health' | 'execution' | 'coach-diary' | 'coach-answer'
export type AccountName = (typeof ACCOUNTS)[number]
export type ConnectionState = (typeof CONNECTION_STATES)[number]
export type StorageState = (typeof STORAGE_STATES)[number]

const ACCOUNTS = ['athlete', 'other athlete', 'coach'] as const

const CONNECTION_STATES = [
  'works',
  'is slow',
  'is cut',
  'loses requests',
  'loses answers',
  'stalls in the answer',
  'delivers late',
  'delivers twice',
  'answers 401',
  'answers 409',
  'answers 503',
] as const

const STORAGE_STATES = ['has room', 'is full', 'takes nothing at all'] as const

const ATHLETE_KINDS: readonly WriteKind[] = ['readiness', 'device-health', 'execution']
const COACH_KINDS: readonly WriteKind[] = ['coach-diary', 'coach-answer', 'coach-answer']

/**
 * Creates a random schedule. It contains only a few kinds of writes, days and faults, so that the writes
 * often affect each other.
 */
export function createSchedule(seed: number): Step[] {
  const { below, oneOf } = createDice(seed)

  const kinds = [oneOf(ATHLETE_KINDS), oneOf(ATHLETE_KINDS)]
  const days = 1 + below(2)
  const connections: ConnectionState[] = ['works', oneOf(CONNECTION_STATES), oneOf(CONNECTION_STATES)]
  let account: AccountName = 'athlete'

  const createStep = (): Step => {
    const dice = below(100)
    const connection = oneOf(connections)
    const kind = oneOf(account === 'coach' ? COACH_KINDS : kinds)
    if (dice < 32) return { does: 'write', kind, day: below(days), connection, alwaysFails: below(12) === 0 }
    // Writes no health data on another device, because the server merges it and no version is the newest.
    if (dice < 42 && kind !== 'device-health') return { does: 'write elsewhere', kind, day: below(days) }
    if (dice < 45) return { does: 'refresh' }
    if (dice < 62)
      return { does: 'flush', healthDataOnly: below(4) === 0, connection, storeAfter: oneOf([1, 10]) }
    if (dice < 65) return { does: 'close page', changes: 1 + below(3) }
    if (dice < 80) return { does: 'wait', seconds: oneOf([1, 2, 2, 5, 40, 400]) }
    if (dice < 85) {
      account = oneOf(ACCOUNTS)
      return { does: 'sign in', as: account }
    }
    if (dice < 90) return { does: 'consent', isGranted: below(3) > 0 }
    if (dice < 95) return { does: 'storage', state: oneOf(STORAGE_STATES) }
    return { does: 'restart' }
  }
  return Array.from({ length: 4 + below(16) }, createStep)
}

export function describeStep(step: Step): string {
  switch (step.does) {
    case 'write':
      return `writes ${step.kind} of day ${step.day}${step.alwaysFails ? ', for which the server always fails,' : ''} while the connection ${step.connection}`
    case 'write elsewhere':
      return `writes ${step.kind} of day ${step.day} on another device`
    case 'refresh':
      return 'refreshes all data'
    case 'flush':
      return `flushes ${step.healthDataOnly ? 'health data' : 'everything'}, stored after ${step.storeAfter}, while the connection ${step.connection}`
    case 'wait':
      return `waits ${step.seconds} s`
    case 'sign in':
      return `signs in as ${step.as}`
    case 'consent':
      return step.isGranted ? 'grants consent' : 'withdraws consent'
    case 'storage':
      return `the storage ${step.state}`
    case 'restart':
      return 'restarts'
    case 'close page':
      return `the page is closed after ${step.changes} more changes of the storage`
  }
}
