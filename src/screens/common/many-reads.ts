import type { MobileApp } from '../app/mobile-app'

/** Reads one item after the other, as many side by side as `most`, for as long as somebody wants them. */
export async function readEach<Item>(
  items: Iterable<Item>,
  most: number,
  isWanted: () => boolean,
  read: (item: Item) => Promise<void>,
): Promise<void> {
  const waiting = items[Symbol.iterator]()
  const readWaiting = async () => {
    while (isWanted()) {
      const next = waiting.next()
      if (next.done) return
      await read(next.value)
    }
  }
  await Promise.all(Array.from({ length: most }, readWaiting))
}

/** Stores once what many reads with `isOneOfMany` have brought, whatever fails on the way. */
export async function storeOnce(app: MobileApp, readMany: () => Promise<void>): Promise<void> {
  const owner = app.captureSignedInUser()
  const { data } = app.state
  try {
    await readMany()
  } finally {
    if (owner.isCurrent() && app.state.data !== data) app.changeData(present => present)
  }
}
