import { afterAll, beforeAll, it, vi } from 'vitest'
import { createServerApp, type ServerApp } from '../../server/app'
import { countSchedules, FIRST_SEED, runSchedules } from '../../tests/fault-schedules'
import { FaultyLine } from '../../tests/queue-faults/line'
import { type Account, FaultedPhone, type TypedWrite } from '../../tests/queue-faults/phone'
import { type AccountName, createSchedule, describeStep, type Step } from '../../tests/queue-faults/schedule'
import { readNumbers } from '../../tests/queue-faults/typed-values'
import { addDays } from '../lib/dates'
import type { AssignedPlan } from '../types/training'
import { getTurn } from './related-writes'

const SCHEDULES = countSchedules(500)

const NOW = new Date('2026-03-11T08:00:00Z')
/** Long before the first day that the demo team has data of. */
let nextDay = '1900-01-01'

let server: ServerApp
let accounts: Record<AccountName, Account>

beforeAll(async () => {
  vi.useFakeTimers({ now: NOW, toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  server = createServerApp({ database: ':memory:' })
  const users = server.signIns.map(({ user }) => user)
  const [athlete, otherAthlete] = users.filter(({ role }) => role === 'athlete')
  const coach = users.find(({ role }) => role === 'coach')
  if (!athlete || !otherAthlete || !coach) throw new Error('The demo team is not complete')
  const openAccount = async (user: typeof athlete, subject?: Account['subject']): Promise<Account> => {
    const token = server.openSession(user)
    return { user, token, subject: subject ?? (await findSubject(token)) }
  }
  const first = await openAccount(athlete)
  // A coach answers reports only.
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

it(`delivers every write once, whatever happens (${SCHEDULES} schedules from seed ${FIRST_SEED})`, async () => {
  await runSchedules(SCHEDULES, { createSchedule, describeStep, run })
})

/** What is wrong once everything works again. */
async function run(steps: readonly Step[]): Promise<string[]> {
  // The clock goes on from schedule to schedule, as the newest record tells by its time: no sign-in lasts as long.
  for (const account of Object.values(accounts)) account.token = server.openSession(account.user)
  const days = [nextDay, addDays(nextDay, 1)]
  nextDay = addDays(nextDay, 2)
  const line = new FaultyLine(server.fetch)
  const phone = new FaultedPhone(line, accounts, days)
  await phone.start()
  await phone.readAll()
  for (const step of steps) await phone.take(step)
  await phone.recover()

  const waiting = phone.queue.filter(({ status }) => status !== 'invalid')
  // What the server never takes keeps its turn, as what was said after it would arrive too early.
  const stuck = new Set(waiting.filter(write => line.neverTaken.has(write.idempotencyKey)).map(getTurn))
  const undelivered = waiting
    .filter(write => !stuck.has(getTurn(write)))
    .map(({ label }) => `"${label}" is still in the queue`)
  return [...phone.complaints, ...undelivered, ...(await compareWithServer(phone))]
}

async function compareWithServer(phone: FaultedPhone): Promise<string[]> {
  const refusedIds = new Set(phone.queue.map(({ id }) => id))
  // The newest word is the one that its user is asked about, and stands for the older ones.
  const asked = phone.writes.filter(({ actionId }) => refusedIds.has(actionId))
  const isAsked = (write: TypedWrite) =>
    asked.some(newer => newer.number >= write.number && !isAddition(write) && isOfSameRecord(newer, write))
  const expected = phone.writes.filter(
    write => write.isPromised && !refusedIds.has(write.actionId) && !isAsked(write),
  )
  const complaints: string[] = []
  for (const write of expected) {
    const held = await readNumbers(write.kind, write, path => get(path, accounts.coach.token))
    const count = held.filter(number => number === write.number).length
    const isAdded = isAddition(write) && !write.isRefused
    const isHeldOnce = isAdded ? count === 1 : write.kind === 'coach-answer' || held.length === 1
    // What counts is the newest word: a comment stands for itself.
    const isNewest = ([first = 0]: number[]) => first >= write.number && isOf(phone, first, write)
    const isHeld = isHeldOnce && (write.kind === 'coach-diary' || isNewest(held))
    if (!isHeld)
      complaints.push(`the server has [${held}] for №${write.number}, ${write.kind} of ${write.account}`)
  }
  return complaints
}

function isAddition({ kind }: TypedWrite): boolean {
  return kind === 'coach-diary' || kind === 'coach-answer'
}

function isOfSameRecord(first: TypedWrite, second: TypedWrite): boolean {
  return first.kind === second.kind && first.day === second.day && first.account === second.account
}

function isOf(phone: FaultedPhone, number: number, write: TypedWrite): boolean {
  return phone.writes[number - 1]?.account === write.account
}

async function findSubject(token: string): Promise<Account['subject']> {
  const { assignedPlans } = (await get('/plans/assigned', token)) as {
    assignedPlans: AssignedPlan[]
  }
  const plan = assignedPlans.find(({ day }) => day.sessions.flatMap(({ blocks }) => blocks).length > 1)
  if (!plan) throw new Error('The demo team has no plan with two blocks')
  const blockIds = plan.day.sessions.flatMap(({ blocks }) => blocks).map(({ id }) => id)
  return { plan, athleteId: plan.athleteId, assignedPlanId: plan.id, planDay: plan.day.dayDate, blockIds }
}

function get(path: string, token: string): Promise<unknown> {
  return send(path, token)
}

async function send(path: string, token: string, body?: object): Promise<unknown> {
  const headers = { Authorization: `Bearer ${token}` }
  const init = { headers, ...(body && { method: 'POST', body: JSON.stringify(body) }) }
  const response = await server.fetch(new Request(`http://server.test/api/v1${path}`, init))
  if (!response.ok) throw new Error(`${path} answers ${response.status}: ${await response.text()}`)
  return response.json()
}
