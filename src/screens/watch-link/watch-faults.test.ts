// @vitest-environment happy-dom
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { createServerApp, type ServerApp } from '../../../server/app'
import { KNOWN_SCHEDULES } from '../../../tests/watch-faults/known-schedules'
import { createSchedule, describeStep, type Step } from '../../../tests/watch-faults/schedule'
import { WatchWearers } from '../../../tests/watch-faults/wearers'

/** `FAULT_SEED=7 FAULT_SCHEDULES=1` runs the one schedule that a failure names. */
const SEED = Number(process.env['FAULT_SEED'] ?? 1)
const SCHEDULES = Number(process.env['FAULT_SCHEDULES'] ?? 20)

const DAY_MS = 86_400_000
/** The server keeps what earlier schedules have sent, so each has a month of its own. */
let evening = Date.parse('2026-05-11T21:15:00')

let server: ServerApp

beforeAll(() => {
  vi.useFakeTimers({
    now: evening,
    toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
  })
  // The phone tells in the console where it has looked for data.
  vi.spyOn(console, 'info').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  server = createServerApp({ database: ':memory:' })
})

afterAll(() => {
  server.close()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it.each(Object.entries(KNOWN_SCHEDULES))('loses no file over %s', async (_name, steps) => {
  expect(await run(steps)).toEqual([])
})

it(`loses no file of a watch, whatever happens (${SCHEDULES} schedules from seed ${SEED})`, async () => {
  for (let seed = SEED; seed < SEED + SCHEDULES; seed += 1) {
    const steps = createSchedule(seed)
    const complaints = await run(steps)
    if (complaints.length > 0) expect.fail(await report(seed, steps))
  }
}, 120_000)

/** What is wrong after these steps, and once everything works again. */
async function run(steps: readonly Step[]): Promise<string[]> {
  evening += 45 * DAY_MS
  vi.clearAllTimers()
  vi.setSystemTime(evening)
  const wearers = new WatchWearers(server)
  await wearers.start()
  for (const step of steps) await wearers.take(step)
  const complaints = await wearers.findLosses()
  if (complaints.length === 0) {
    await wearers.recover()
    complaints.push(...(await wearers.findLosses()), ...wearers.findLeftovers())
  }
  return complaints
}

/** The shortest list of steps that still goes wrong. */
async function report(seed: number, steps: readonly Step[]): Promise<string> {
  let shortest = [...steps]
  for (let index = shortest.length - 1; index >= 0; index -= 1) {
    const shorter = shortest.filter((_, position) => position !== index)
    if ((await run(shorter)).length > 0) shortest = shorter
  }
  const complaints = await run(shortest)
  return [`Schedule ${seed}:`, ...shortest.map(describeStep), '', ...complaints].join('\n  ')
}
