/*
 * Runs random schedules of user steps and faults against one in-memory server and reports each
 * confirmed write that the server lacks, holds twice or holds in an outdated form. The server and
 * the three accounts are shared by all schedules, so each run takes fresh days and fresh sessions
 * to stay apart from the others. A run drives a phone over a faulty connection, lets it recover,
 * looks for writes left in the queue and then compares the phone's writes with the server. Writes
 * carry numbers, which make it possible to tell in the stored data which write a value came from.
 */
import { afterAll, beforeAll, it, vi } from 'vitest'
import { createServerApp, type ServerApp } from '../../server/app'
import { countSchedules, FIRST_SEED, runSchedules } from '../../tests/fault-schedules'
import { FaultyConnection } from '../../tests/queue-faults/connection'
import { type Account, PhoneWithFaults, type TypedWrite } from '../../tests/queue-faults/phone'
import { type AccountName, createSchedule, describeStep, type Step } from '../../tests/queue-faults/schedule'
import { readNumbers } from '../../tests/queue-faults/written-values'
import { addDays } from '../lib/dates'
import type { AssignedPlan } from '../types/training'
import { getLockKey } from './related-writes'

const SCHEDULES = countSchedules(500)

const NOW = new Date('2026-03-11T08:00:00Z')
/** Each schedule uses two days of its own, long before the data of the demo team. */
let nextDay = '1900-01-01'

let server: ServerApp
/**
 * Each run replaces the tokens in these objects, so a token must be read at the moment of a
 * request and not be kept from an earlier run.
 */
let accounts: Record<AccountName, Account>

beforeAll(async () => {
  // Fakes the clock before the server and its sessions exist, so that what they read from `Date`
  // starts at NOW. Timers that are not listed stay real.
  vi.useFakeTimers({ now: NOW, toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  server = createServerApp({ database: ':memory:' })
  const users = server.signIns.map(({ user }) => user)
  const [athlete, otherAthlete] = users.filter(({ role }) => role === 'athlete')
  const coach = users.find(({ role }) => role === 'coach')
  if (!athlete || !otherAthlete || !coach) throw new Error('The demo team is not complete')
  const openAccount = async (user: typeof athlete, subject?: Account['subject']): Promise<Account> => {
    const token = server.openSession(user)
    // The coach is given the subject of the first athlete, so that both write about the same plan
    // and blocks. An athlete's subject is looked up with the athlete's own token.
    return { user, token, subject: subject ?? (await findSubject(token)) }
  }
  const first = await openAccount(athlete)
  // The coach can only respond to reports that exist.
  for (const assignedBlockId of first.subject.blockIds.slice(0, 2)) {
    const { assignedPlanId } = first.subject
    const body = { assignedPlanId, assignedBlockId, completed: true, notes: 'Сделано' }
    await send('/execution', first.token, body)
  }
  accounts = {
    athlete: first,
    'other athlete': await openAccount(otherAthlete),
    coach: await openAccount(coach, first.subject),
  }
})

afterAll(() => {
  server.close()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it(`delivers every queued write to the server exactly one time despite random faults (${SCHEDULES} schedules from seed ${FIRST_SEED})`, async () => {
  await runSchedules(SCHEDULES, { createSchedule, describeStep, run })
})

/** Runs a schedule of random steps and faults, and returns what is wrong after all faults have ended. */
async function run(steps: readonly Step[]): Promise<string[]> {
  // The clock never goes back, because the time of a record shows which one is the newest. Login sessions would
  // expire, so each schedule opens new ones.
  for (const account of Object.values(accounts)) account.token = server.openSession(account.user)
  // The first run gets 1900-01-01 and 1900-01-02, the next one starts at 1900-01-03. `nextDay`
  // moves on before the first await, so a run that throws doesn't leave used days to the next one.
  const days = [nextDay, addDays(nextDay, 1)]
  nextDay = addDays(nextDay, 2)
  // Faults affect the phone's requests. The checks below call `server.fetch` directly and see the
  // true state of the server.
  const line = new FaultyConnection(server.fetch)
  const phone = new PhoneWithFaults(line, accounts, days)
  await phone.start()
  await phone.refreshAllAccounts()
  for (const step of steps) await phone.runStep(step)
  await phone.recover()

  // Refused writes wait for a decision of the user, so they may stay in the queue after recovery.
  const pending = phone.queue.filter(({ status }) => status !== 'invalid')
  // If the server never accepts a write, later writes with the same lock key must wait behind it.
  const stuck = new Set(
    pending.filter(write => line.failingWriteKeys.has(write.idempotencyKey)).map(getLockKey),
  )
  const undelivered = pending
    .filter(write => !stuck.has(getLockKey(write)))
    .map(({ label }) => `"${label}" is still in the queue`)
  return [...phone.complaints, ...undelivered, ...(await compareWithServer(phone))]
}

async function compareWithServer(phone: PhoneWithFaults): Promise<string[]> {
  // Holds the ids of all writes left in the queue, pending ones included, so a write that is stuck
  // behind a failing one isn't expected on the server either.
  const refusedIds = new Set(phone.queue.map(({ id }) => id))
  // If the user still has to decide about a write, the older writes of its record are not expected either.
  const undecided = phone.writes.filter(({ actionId }) => refusedIds.has(actionId))
  // If №5 is undecided, №3 of the same kind, day and account is not expected, but №6 still is.
  // Additions don't replace each other, so they stay expected.
  const isUndecided = (write: TypedWrite) =>
    undecided.some(
      newer => newer.number >= write.number && !isAddition(write) && isOfSameRecord(newer, write),
    )
  const expected = phone.writes.filter(
    write => write.isConfirmedToUser && !refusedIds.has(write.actionId) && !isUndecided(write),
  )
  const complaints: string[] = []
  for (const write of expected) {
    const stored = await readNumbers(write.kind, write, path => get(path, accounts.coach.token))
    const count = stored.filter(number => number === write.number).length
    // An accepted addition must occur exactly once: [4, 4] fails for №4. Other kinds must leave a
    // single value, whichever write it came from. A refused coach answer isn't counted.
    const isAdded = isAddition(write) && !write.isRefused
    const isStoredOnce = isAdded ? count === 1 : write.kind === 'coach-answer' || stored.length === 1
    // The newest write of a record replaces the others. Comments are separate records.
    const isNewest = ([first = 0]: number[]) =>
      first >= write.number && isWrittenByAuthorOf(phone, first, write)
    // A stored [7] satisfies №5 if the same account wrote №7, while [3] means that a newer value
    // was lost. An empty list gives 0, which is below every write number.
    const isDelivered = isStoredOnce && (write.kind === 'coach-diary' || isNewest(stored))
    if (!isDelivered)
      complaints.push(`the server has [${stored}] for №${write.number}, ${write.kind} of ${write.account}`)
  }
  return complaints
}

function isAddition({ kind }: TypedWrite): boolean {
  return kind === 'coach-diary' || kind === 'coach-answer'
}

function isOfSameRecord(first: TypedWrite, second: TypedWrite): boolean {
  return first.kind === second.kind && first.day === second.day && first.account === second.account
}

/**
 * Numbers start at 1, so write №n is at index n - 1. The check catches a value that ended up in
 * another account's record.
 */
function isWrittenByAuthorOf(phone: PhoneWithFaults, number: number, write: TypedWrite): boolean {
  return phone.writes[number - 1]?.account === write.account
}

async function findSubject(token: string): Promise<Account['subject']> {
  const { assignedPlans } = (await get('/plans/assigned', token)) as {
    assignedPlans: AssignedPlan[]
  }
  // Needs two blocks, because the setup reports on the first two and the coach responds to those
  // reports.
  const plan = assignedPlans.find(({ day }) => day.sessions.flatMap(({ blocks }) => blocks).length > 1)
  if (!plan) throw new Error('The demo team has no plan with two blocks')
  const blockIds = plan.day.sessions.flatMap(({ blocks }) => blocks).map(({ id }) => id)
  return { plan, athleteId: plan.athleteId, assignedPlanId: plan.id, planDay: plan.day.dayDate, blockIds }
}

function get(path: string, token: string): Promise<unknown> {
  return send(path, token)
}

/**
 * Sends a GET without a body and a POST with one. Throws on an error status, so that a failed
 * request isn't mistaken for missing data.
 */
async function send(path: string, token: string, body?: object): Promise<unknown> {
  const headers = { Authorization: `Bearer ${token}` }
  const init = { headers, ...(body && { method: 'POST', body: JSON.stringify(body) }) }
  const response = await server.fetch(new Request(`http://server.test/api/v1${path}`, init))
  if (!response.ok) throw new Error(`${path} answers ${response.status}: ${await response.text()}`)
  return response.json()
}
