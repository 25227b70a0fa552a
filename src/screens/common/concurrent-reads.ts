import type { MobileApp } from '../app/mobile-app'

/**
 * Calls `read` for each item, with at most `maxConcurrent` calls at a time. Starts no more calls after
 * `isWanted` has returned false.
 */
export async function runConcurrently<Item>(
  items: Iterable<Item>,
  maxConcurrent: number,
  isWanted: () => boolean,
  read: (item: Item) => Promise<void>,
): Promise<void> {
  const iterator = items[Symbol.iterator]()
  const readNext = async () => {
    while (isWanted()) {
      const next = iterator.next()
      if (next.done) return
      await read(next.value)
    }
  }
  await Promise.all(Array.from({ length: maxConcurrent }, readNext))
}

/**
 * Runs `runReads`, then saves the data of all its requests to local storage in one step, even if `runReads`
 * fails. The requests must use the option `isOneOfMany`. Otherwise each of them would also save the data.
 */
export async function runWithSingleSave(app: MobileApp, runReads: () => Promise<void>): Promise<void> {
  const owner = app.captureSignedInUser()
  const { data } = app.state
  try {
    await runReads()
  } finally {
    if (owner.isCurrent() && app.state.data !== data) app.changeData(current => current)
  }
}
