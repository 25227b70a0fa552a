/**
 * Keeps two writes with the same lock key (see `getLockKey`) from being sent at the same time, because the
 * server stores the value that arrives last. A direct write waits for a queued one. The flush skips a queued
 * write while a direct one is pending.
 */

/** The lock keys of direct writes that are waiting or in flight. */
const pendingDirectWrites: string[] = []
let queuedWriteInFlight: { lockKey: string; done: Promise<unknown> } | null = null

const lastDirectWriteByKey = new Map<string, number>()
let finishedDirectWriteCount = 0

/** Returns a number to pass to `hasDirectWriteSince` later. */
export function countFinishedDirectWrites(): number {
  return finishedDirectWriteCount
}

/**
 * True if a direct write with this lock key has finished since `countFinishedDirectWrites` returned `count`.
 */
export function hasDirectWriteSince(lockKey: string, count: number): boolean {
  return (lastDirectWriteByKey.get(lockKey) ?? 0) > count
}

export function hasPendingDirectWrite(lockKey: string): boolean {
  return pendingDirectWrites.includes(lockKey)
}

/** Runs a direct write. If a queued write with the same lock key is in flight, waits for its end first. */
export async function runAfterQueuedWrite<Result>(
  lockKey: string,
  write: () => Promise<Result>,
): Promise<Result> {
  pendingDirectWrites.push(lockKey)
  try {
    if (queuedWriteInFlight?.lockKey === lockKey) await queuedWriteInFlight.done
    return await write()
  } finally {
    pendingDirectWrites.splice(pendingDirectWrites.indexOf(lockKey), 1)
    finishedDirectWriteCount += 1
    lastDirectWriteByKey.set(lockKey, finishedDirectWriteCount)
  }
}

/**
 * Sends a queued write immediately. Direct writes with the same lock key wait until it has finished. Only one
 * queued write may be in flight at a time.
 */
export async function trackQueuedWrite<Result>(
  lockKey: string,
  send: () => Promise<Result>,
): Promise<Result> {
  const sending = send()
  queuedWriteInFlight = { lockKey, done: sending.catch(() => undefined) }
  try {
    return await sending
  } finally {
    queuedWriteInFlight = null
  }
}
