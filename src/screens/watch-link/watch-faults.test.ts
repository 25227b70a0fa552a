// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { countSchedules, FIRST_SEED, runSchedules } from '../../../tests/fault-schedules'
import { useFaultServer } from '../../../tests/fault-server'
import { KNOWN_SCHEDULES } from '../../../tests/watch-faults/known-schedules'
import { createSchedule, describeStep, type Step } from '../../../tests/watch-faults/schedule'
import { SharedPhone } from '../../../tests/watch-faults/shared-phone'

const SCHEDULES = countSchedules(20)

const DAY_MS = 86_400_000
/**
 * The start of the current schedule. Each schedule has a month of its own, because the server keeps the data
 * of earlier ones.
 */
let evening = Date.parse('2026-05-11T21:15:00')

const getServer = useFaultServer(evening)

it.each(Object.entries(KNOWN_SCHEDULES))(
  'delivers the data of every watch file to the server if %s',
  async (_name, steps) => {
    expect(await run(steps)).toEqual([])
  },
)

it(`delivers the data of every watch file to the server despite random faults (${SCHEDULES} schedules from seed ${FIRST_SEED})`, async () => {
  await runSchedules(SCHEDULES, { createSchedule, describeStep, run })
})

/**
 * Runs the steps, then lets everything work again. Returns descriptions of lost, undelivered and wrong data.
 */
async function run(steps: readonly Step[]): Promise<string[]> {
  evening += 45 * DAY_MS
  vi.stubEnv('TZ', 'UTC')
  vi.clearAllTimers()
  vi.setSystemTime(evening)
  const wearers = new SharedPhone(getServer())
  await wearers.start()
  for (const step of steps) await wearers.runStep(step)
  const complaints = await wearers.findLosses()
  if (complaints.length === 0) {
    await wearers.recover()
    complaints.push(
      ...(await wearers.findLosses()),
      ...wearers.findLeftovers(),
      ...(await wearers.findDifferences()),
    )
  }
  return complaints
}
