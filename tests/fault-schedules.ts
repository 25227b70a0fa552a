import { expect, vi } from 'vitest'

/** `FAULT_SEED=7 FAULT_SCHEDULES=1` runs the one schedule that a failure names. */
export const FIRST_SEED = Number(process.env['FAULT_SEED'] ?? 1)
export const countSchedules = (usual: number): number => Number(process.env['FAULT_SCHEDULES'] ?? usual)

interface Schedules<Step> {
  createSchedule: (seed: number) => Step[]
  describeStep: (step: Step) => string
  /** What is wrong after these steps. */
  run: (steps: readonly Step[]) => Promise<string[]>
}

/** Fails at the first schedule that goes wrong, and tells the shortest list of its steps that still does. */
export async function runSchedules<Step>(count: number, schedules: Schedules<Step>): Promise<void> {
  const { createSchedule, describeStep, run } = schedules
  for (let seed = FIRST_SEED; seed < FIRST_SEED + count; seed += 1) {
    const steps = createSchedule(seed)
    if ((await run(steps)).length === 0) continue
    const shortest = await shorten(steps, run)
    const complaints = await run(shortest)
    expect.fail([`Schedule ${seed}:`, ...shortest.map(describeStep), '', ...complaints].join('\n  '))
  }
}

async function shorten<Step>(steps: readonly Step[], run: Schedules<Step>['run']): Promise<Step[]> {
  let shortest = [...steps]
  for (let index = shortest.length - 1; index >= 0; index -= 1) {
    const shorter = shortest.filter((_, position) => position !== index)
    if ((await run(shorter)).length > 0) shortest = shorter
  }
  return shortest
}

/** Throws the same numbers for the same seed. */
export function createDice(seed: number) {
  const random = createRandom(seed)
  const below = (limit: number): number => Math.floor(random() * limit)
  const oneOf = <Item>(items: readonly Item[]): Item => items[below(items.length)] as Item
  return { below, oneOf }
}

/** A small generator of numbers in [0, 1). */
function createRandom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4_294_967_296
  }
}

/** What a dead page would still have done never happens. The clock goes on: clearing alone sets it back to its start. */
export function dropTimers(): void {
  const now = Date.now()
  vi.clearAllTimers()
  vi.setSystemTime(now)
}
