import { listKeys, readJson, tryToStore, writeJson } from '../storage/json-records'
import { readQueuedAction } from '../storage/queued-action'
import type { PendingSyncAction } from '../types/sync'
import { isSettledBy } from './related-writes'

const UNDER_WAY = 'kaldrin.mobile.underWay.'

/**
 * Notes what is being sent past the queue, since the page may go before the answer comes. The writes of one save share a
 * note, which bears the name of the last.
 */
export function noteUnderWay(writes: readonly PendingSyncAction[]): void {
  tryToStore(() => writeJson(UNDER_WAY + writes.at(-1)?.id, writes))
}

export function readUnderWay(): PendingSyncAction[][] {
  return listKeys(UNDER_WAY).map(readNote)
}

/** Leaves these writes out of the notes, whichever tab has made them. */
export function forgetUnderWay(isSettled: (write: PendingSyncAction) => boolean): void {
  for (const key of listKeys(UNDER_WAY)) {
    const writes = readNote(key)
    const left = writes.filter(write => !isSettled(write))
    if (left.length === 0) localStorage.removeItem(key)
    else if (left.length < writes.length) tryToStore(() => writeJson(key, left))
  }
}

export function forgetAccepted(accepted: PendingSyncAction): void {
  forgetUnderWay(write => isSettledBy(write, accepted))
}

function readNote(key: string): PendingSyncAction[] {
  const stored = readJson(key, null)
  return Array.isArray(stored) ? stored.flatMap(write => readQueuedAction(write) ?? []) : []
}
