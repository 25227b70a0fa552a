import { isHealthDataSyncAction } from '../privacy/health-data-consent'
import { tryToStore } from '../storage/json-records'
import { loadQueue, removeFromQueue, saveQueue } from '../storage/local-store'
import type { PendingSyncAction, SyncActionKind, SyncFlushResult } from '../types/sync'
import { rebaseOnAccepted } from './base-records'
import { getRecordKey, isSupersededBy } from './related-writes'
import type { WriteOutcome } from './send-action'

/**
 * Collects the outcomes of one flush and saves them. Applies each accepted record to the local data before
 * its write is removed from the stored queue, so that the user's input is not lost if the app is closed in
 * between.
 */
export class FlushOutcomes {
  readonly #outcomes: WriteOutcome[] = []
  /** How many of the outcomes are applied to the local data. */
  #appliedCount = 0
  /** How many of the outcomes are applied to the stored queue. */
  #savedCount = 0

  constructor(private readonly applyOutcomes: ((answered: SyncFlushResult) => void) | undefined) {}

  add(outcome: WriteOutcome): void {
    this.#outcomes.push(outcome)
  }

  /**
   * Applies the new outcomes to the local data and to the stored queue. Returns false if the storage is full.
   * The next call then tries to save the same outcomes again.
   */
  save(): boolean {
    this.#applyNewOutcomes()
    return tryToStore(() => this.#saveQueue())
  }

  /**
   * Saves the remaining outcomes and returns the result of the flush. If the storage is full, still removes
   * the finished writes from the queue, so that they are not sent again, and throws.
   */
  finish(): SyncFlushResult {
    this.#applyNewOutcomes()
    try {
      return summarize(this.#outcomes, this.#saveQueue())
    } catch (error) {
      const remaining = new Set(this.#getNewQueue().map(({ id }) => id))
      removeFromQueue(loadQueue().flatMap(({ id }) => (remaining.has(id) ? [] : id)))
      throw error
    }
  }

  #applyNewOutcomes(): void {
    const newOutcomes = this.#outcomes.slice(this.#appliedCount)
    this.#appliedCount = this.#outcomes.length
    if (newOutcomes.length > 0) this.applyOutcomes?.(summarize(newOutcomes, this.#getNewQueue()))
  }

  #saveQueue(): PendingSyncAction[] {
    const queue = saveQueue(this.#getNewQueue())
    this.#savedCount = this.#outcomes.length
    return queue
  }

  /**
   * Returns the stored queue with the unsaved outcomes applied. Writes that were added or removed during the
   * flush stay added or removed. An accepted write removes older ones of its record and becomes the base
   * version of newer ones.
   */
  #getNewQueue(): PendingSyncAction[] {
    const unsaved = this.#outcomes.slice(this.#savedCount)
    const outcomes = new Map(unsaved.map(outcome => [outcome.action.id, outcome]))
    const accepted = unsaved.filter(({ type }) => type === 'accepted')
    const newerWrites: PendingSyncAction[] = []
    const queue: PendingSyncAction[] = []
    for (const stored of loadQueue().reverse()) {
      const outcome = outcomes.get(stored.id)
      const next = outcome ? outcome.next : stored
      const isSuperseded = newerWrites.some(write => isSupersededBy(stored, write))
      const olderAccepted = accepted.filter(({ action }) => !newerWrites.includes(action))
      if (next && !isSuperseded) queue.unshift(olderAccepted.reduce(rebaseOnAccepted, next))
      // Of several writes of one record, only the newest one stays for the user's decision.
      const isConflict = outcome?.type === 'conflict' && getRecordKey(stored) !== null
      if (outcome && (outcome.type === 'accepted' || isConflict)) newerWrites.push(outcome.action)
    }
    return queue
  }
}

function summarize(outcomes: readonly WriteOutcome[], queue: PendingSyncAction[]): SyncFlushResult {
  const filterByType = (type: WriteOutcome['type']) => outcomes.filter(outcome => outcome.type === type)
  const countHealthData = (selected: WriteOutcome[]) =>
    selected.filter(({ action }) => isHealthDataSyncAction(action.kind)).length
  const accepted = filterByType('accepted')
  const refused = [...filterByType('refused'), ...filterByType('conflict')]
  return {
    syncedCount: accepted.length,
    syncedKinds: [...new Set<SyncActionKind>(accepted.map(({ action }) => action.kind))],
    invalidatedCount: refused.length,
    refusedWrites: refused.flatMap(({ next }) => next ?? []),
    deferredCount: filterByType('deferred').length,
    healthDeferredCount: countHealthData(filterByType('deferred')),
    consentBlockedCount: filterByType('consent-blocked').length,
    healthSyncedCount: countHealthData(accepted),
    healthFailedCount: countHealthData(filterByType('failed')),
    healthWrites: accepted.map(({ action }) => action).filter(({ kind }) => isHealthDataSyncAction(kind)),
    executionAcknowledgements: accepted.flatMap(({ action, record }) =>
      record?.result ? [{ action, result: record.result }] : [],
    ),
    readinessEntries: accepted.flatMap(({ record }) => record?.entry ?? []),
    coachDiaryEntries: accepted.flatMap(({ record }) => record?.coachEntry ?? []),
    newerRecords: filterByType('conflict').flatMap(({ record }) => record ?? []),
    queue,
  }
}
