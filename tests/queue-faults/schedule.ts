import { createDice } from '../fault-schedules'

/** One thing that happens to the phone. A schedule is a list of them, and every list can be run. */
export type Step =
  /** A server that is always at a loss with one write takes all others. */
  | { does: 'write'; kind: WriteKind; day: number; line: LineState; isNeverTaken: boolean }
  | { does: 'flush'; healthDataOnly: boolean; line: LineState; storeAfter: number }
  | { does: 'wait'; seconds: number }
  | { does: 'sign in'; as: AccountName }
  | { does: 'consent'; isGranted: boolean }
  | { does: 'storage'; state: StorageState }
  | { does: 'restart' }
  /** The phone closes the page in the middle of its work, right after so many more changes of the storage. */
  | { does: 'doom'; changes: number }
  /** The same person saves something on another device, whose network works. */
  | { does: 'write elsewhere'; kind: WriteKind; day: number }
  | { does: 'refresh' }

/** An answer to a report is an entry of a coach with a decision. */
export type WriteKind = 'readiness' | 'device-health' | 'execution' | 'coach-diary' | 'coach-answer'
export type AccountName = (typeof ACCOUNTS)[number]
export type LineState = (typeof LINE_STATES)[number]
export type StorageState = (typeof STORAGE_STATES)[number]

const ACCOUNTS = ['athlete', 'other athlete', 'coach'] as const

const LINE_STATES = [
  'works',
  'is slow',
  'is cut',
  'loses requests',
  'loses answers',
  'stalls in the answer',
  'answers 401',
  'answers 409',
  'answers 503',
] as const

const STORAGE_STATES = ['has room', 'is full', 'takes nothing at all'] as const

const ATHLETE_KINDS: readonly WriteKind[] = ['readiness', 'device-health', 'execution']
const COACH_KINDS: readonly WriteKind[] = ['coach-diary', 'coach-answer', 'coach-answer']

/** Few kinds, days and troubles in each schedule, so that its writes meet one another. */
export function createSchedule(seed: number): Step[] {
  const { below, oneOf } = createDice(seed)

  const kinds = [oneOf(ATHLETE_KINDS), oneOf(ATHLETE_KINDS)]
  const days = 1 + below(2)
  const lines: LineState[] = ['works', oneOf(LINE_STATES), oneOf(LINE_STATES)]
  let account: AccountName = 'athlete'

  const createStep = (): Step => {
    const dice = below(100)
    const line = oneOf(lines)
    const kind = oneOf(account === 'coach' ? COACH_KINDS : kinds)
    if (dice < 32) return { does: 'write', kind, day: below(days), line, isNeverTaken: below(12) === 0 }
    // Health data is merged by the server, whoever sends it last.
    if (dice < 42 && kind !== 'device-health') return { does: 'write elsewhere', kind, day: below(days) }
    if (dice < 45) return { does: 'refresh' }
    if (dice < 62) return { does: 'flush', healthDataOnly: below(4) === 0, line, storeAfter: oneOf([1, 10]) }
    if (dice < 65) return { does: 'doom', changes: 1 + below(3) }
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
      return `writes ${step.kind} of day ${step.day}${step.isNeverTaken ? ', which the server never takes,' : ''} while the line ${step.line}`
    case 'write elsewhere':
      return `writes ${step.kind} of day ${step.day} on another device`
    case 'refresh':
      return 'reads everything'
    case 'flush':
      return `flushes ${step.healthDataOnly ? 'health data' : 'everything'}, stored after ${step.storeAfter}, while the line ${step.line}`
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
    case 'doom':
      return `dies after ${step.changes} more changes of the storage`
  }
}
