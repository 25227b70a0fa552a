/** Runs random schedules: lists of steps, each of which depends only on a seed. */
import { expect, vi } from 'vitest'

/** `FAULT_SEED=7 FAULT_SCHEDULES=1` runs only schedule 7. Use it with the number in a failure message. */
export const FIRST_SEED = Number(process.env['FAULT_SEED'] ?? 1)
export const countSchedules = (usual: number): number => Number(process.env['FAULT_SCHEDULES'] ?? usual)

interface Schedules<Step> {
  createSchedule: (seed: number) => Step[]
  describeStep: (step: Step) => string
  /** Runs the steps and returns a message for each fault. */
  run: (steps: readonly Step[]) => Promise<string[]>
}

/**
 * Fails at the first schedule with a fault, and shows only the steps that are needed to reproduce the fault.
 */
export async function runSchedules<Step>(count: number, schedules: Schedules<Step>): Promise<void> {
  const { createSchedule, describeStep, run } = schedules
  for (let seed = FIRST_SEED; seed < FIRST_SEED + count; seed += 1) {
    const steps = createSchedule(seed)
    if ((await run(steps)).length === 0) continue
    const shortest = await shorten(steps, run)
    const faults = await run(shortest)
    expect.fail([`Schedule ${seed}:`, ...shortest.map(describeStep), '', ...faults].join('\n  '))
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

/** Returns random choices that are always the same for the same seed. */
export function createDice(seed: number) {
  const random = createRandom(seed)
  const below = (limit: number): number => Math.floor(random() * limit)
  const oneOf = <Item>(items: readonly Item[]): Item => items[below(items.length)] as Item
  return { below, oneOf }
}

/** Returns a generator of random numbers from 0 to 1 (excluded). */
function createRandom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4_294_967_296
  }
}

/**
 * Cancels all fake timers, as if the application had been closed. Restores the fake time, because
 * `vi.clearAllTimers` sets it back to its start.
 */
export function dropTimers(): void {
  const now = Date.now()
  vi.clearAllTimers()
  vi.setSystemTime(now)
}
