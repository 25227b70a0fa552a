// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import type { PhonePlatform } from '../../../phone/phone'
import { countSchedules, FIRST_SEED, runSchedules } from '../../../tests/fault-schedules'
import { useFaultServer } from '../../../tests/fault-server'
import { createWeek, describeStep, KNOWN_WEEKS, type Step } from '../../../tests/training-weeks/schedule'
import { TrainingWeek } from '../../../tests/training-weeks/week'

const WEEKS = countSchedules(1)
const DAY_MS = 86_400_000
/**
 * The start of the current week. Each week has a month of its own, because the server keeps the data of
 * earlier ones.
 */
let morning = Date.parse('2026-05-11T04:00:00')

const getServer = useFaultServer(morning)

type Phone = [platform: PhonePlatform, hasStore: boolean, hasWatch: boolean]
const PHONES: [string, ...Phone][] = [
  ['an iPhone', 'ios', true, false],
  ['an Android phone', 'android', true, false],
  ['a linked watch', 'android', false, true],
  ['a linked watch and a health store', 'android', true, true],
]

it.each(Object.entries(KNOWN_WEEKS))(
  'delivers every workout of a week completely if %s',
  async (_name, steps) => {
    for (const [name, ...phone] of PHONES) expect(await live(steps, ...phone), name).toEqual([])
  },
)

it.each(PHONES)(
  `delivers every workout from %s completely and without duplicates despite random faults (weeks: ${WEEKS}, first seed: ${FIRST_SEED})`,
  async (_name, ...phone) => {
    const run = (steps: readonly Step[]) => live(steps, ...phone)
    await runSchedules(WEEKS, { createSchedule: createWeek, describeStep, run })
  },
)

/** Runs the steps of a week, then a day without faults. Returns descriptions of missing and wrong data. */
async function live(steps: readonly Step[], ...[platform, hasStore, hasWatch]: Phone): Promise<string[]> {
  morning += 45 * DAY_MS
  vi.clearAllTimers()
  vi.setSystemTime(morning)
  const week = new TrainingWeek(getServer(), platform)
  await week.start(hasStore, hasWatch)
  for (const step of steps) await week.runStep(step)
  await week.end()
  return week.findFaults()
}
