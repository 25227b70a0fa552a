import { afterAll, beforeAll, it, vi } from 'vitest'
import { createServerApp, type ServerApp } from '../../server/app'
import { countSchedules, FIRST_SEED, runSchedules } from '../../tests/fault-schedules'
import { FaultyLine } from '../../tests/queue-faults/line'
import { type Account, FaultedPhone, type TypedWrite } from '../../tests/queue-faults/phone'
import { type AccountName, createSchedule, describeStep, type Step } from '../../tests/queue-faults/schedule'
import { readNumbers } from '../../tests/queue-faults/typed-values'
import { addDays } from '../lib/dates'
import type { AssignedPlan } from '../types/training'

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
}, 60_000)

/** What is wrong once everything works again. */
async function run(steps: readonly Step[]): Promise<string[]> {
  vi.setSystemTime(NOW)
  const days = [nextDay, addDays(nextDay, 1)]
  nextDay = addDays(nextDay, 2)
  const phone = new FaultedPhone(new FaultyLine(server.fetch), accounts, days)
  await phone.start()
  for (const step of steps) await phone.take(step)
  await phone.recover()

  const waiting = phone.queue.filter(({ status }) => status !== 'invalid')
  const undelivered = waiting.map(({ label }) => `"${label}" is still in the queue`)
  return [...phone.complaints, ...undelivered, ...(await compareWithServer(phone))]
}

async function compareWithServer(phone: FaultedPhone): Promise<string[]> {
  const refusedIds = new Set(phone.queue.map(({ id }) => id))
  const expected = phone.writes.filter(({ actionId, isPromised }) => isPromised && !refusedIds.has(actionId))
  const complaints: string[] = []
  for (const write of expected) {
    const held = await readNumbers(write.kind, write, path => get(path, accounts.coach.token))
    const isHeld =
      write.kind === 'coach-diary'
        ? held.filter(number => number === write.number).length === 1
        : held.length === 1 && held.every(number => number >= write.number && isOf(phone, number, write))
    if (!isHeld)
      complaints.push(`the server has [${held}] for №${write.number}, ${write.kind} of ${write.account}`)
  }
  return complaints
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
  return { athleteId: plan.athleteId, assignedPlanId: plan.id, planDay: plan.day.dayDate, blockIds }
}

async function get(path: string, token: string): Promise<unknown> {
  const headers = { Authorization: `Bearer ${token}` }
  const response = await server.fetch(new Request(`http://server.test/api/v1${path}`, { headers }))
  if (!response.ok) throw new Error(`${path} answers ${response.status}: ${await response.text()}`)
  return response.json()
}
