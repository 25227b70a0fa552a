import { isHealthDataSyncAction } from '../privacy/health-data-consent'
import { tryToStore } from '../storage/json-records'
import { loadQueue, removeFromQueue, saveQueue } from '../storage/local-store'
import type { PendingSyncAction, SyncActionKind, SyncFlushResult } from '../types/sync'
import { getReplacedRecord, isOutdone } from './related-writes'
import { withAcceptedRecord } from './replaced-records'
import type { ProcessedAction } from './send-action'

/**
 * What one pass has made of the queue so far. The page may be closed at any moment: whatever the server has answered
 * enters the phone's copy before the write leaves the stored queue, so that it is always in one of them.
 */
export class PassOutcomes {
  readonly #outcomes: ProcessedAction[] = []
  /** How many of them are in the phone's copy. */
  #enteredCount = 0
  /** How many of them the stored queue knows of. */
  #storedCount = 0

  constructor(private readonly enter: ((answered: SyncFlushResult) => void) | undefined) {}

  add(outcome: ProcessedAction): void {
    this.#outcomes.push(outcome)
  }

  /** False when the phone does not take it: the next attempt holds the same and more. */
  store(): boolean {
    this.#enterAnswers()
    return tryToStore(() => this.#saveQueue())
  }

  /** Throws when the phone does not take the last of it. What the server has taken is not sent again all the same. */
  finish(): SyncFlushResult {
    this.#enterAnswers()
    try {
      return summarize(this.#outcomes, this.#saveQueue())
    } catch (error) {
      const kept = new Set(this.#applyToQueue().map(({ id }) => id))
      removeFromQueue(loadQueue().flatMap(({ id }) => (kept.has(id) ? [] : id)))
      throw error
    }
  }

  #enterAnswers(): void {
    const answered = this.#outcomes.slice(this.#enteredCount)
    this.#enteredCount = this.#outcomes.length
    if (answered.length > 0) this.enter?.(summarize(answered, this.#applyToQueue()))
  }

  #saveQueue(): PendingSyncAction[] {
    const queue = saveQueue(this.#applyToQueue())
    this.#storedCount = this.#outcomes.length
    return queue
  }

  /**
   * Only what the pass processed changes: writes that came into the queue meanwhile stay, and those that left
   * it do not come back. Older writes of an accepted record go with it, and newer ones know of it.
   */
  #applyToQueue(): PendingSyncAction[] {
    const unstored = this.#outcomes.slice(this.#storedCount)
    const outcomes = new Map(unstored.map(outcome => [outcome.action.id, outcome]))
    const accepted = unstored.filter(({ end }) => end === 'accepted')
    const newer: PendingSyncAction[] = []
    const queue: PendingSyncAction[] = []
    for (const stored of loadQueue().reverse()) {
      const outcome = outcomes.get(stored.id)
      const next = outcome ? outcome.next : stored
      const isPointless = newer.some(write => isOutdone(stored, write))
      const older = accepted.filter(({ action }) => !newer.includes(action))
      if (next && !isPointless) queue.unshift(older.reduce(withAcceptedRecord, next))
      // The newest check-in of a day is what its user is asked about, not each that it has replaced.
      const isAsked = outcome?.end === 'held' && getReplacedRecord(stored) !== null
      if (outcome && (outcome.end === 'accepted' || isAsked)) newer.push(outcome.action)
    }
    return queue
  }
}

function summarize(processed: readonly ProcessedAction[], queue: PendingSyncAction[]): SyncFlushResult {
  const ofEnd = (end: ProcessedAction['end']) => processed.filter(outcome => outcome.end === end)
  const countHealthData = (outcomes: ProcessedAction[]) =>
    outcomes.filter(({ action }) => isHealthDataSyncAction(action.kind)).length
  const accepted = ofEnd('accepted')
  const refused = [...ofEnd('refused'), ...ofEnd('held')]
  return {
    syncedCount: accepted.length,
    syncedKinds: [...new Set<SyncActionKind>(accepted.map(({ action }) => action.kind))],
    invalidatedCount: refused.length,
    refusedWrites: refused.flatMap(({ next }) => next ?? []),
    deferredCount: ofEnd('deferred').length,
    healthDeferredCount: countHealthData(ofEnd('deferred')),
    consentBlockedCount: ofEnd('consent-blocked').length,
    healthSyncedCount: countHealthData(accepted),
    healthFailedCount: countHealthData(ofEnd('failed')),
    healthWrites: accepted.map(({ action }) => action).filter(({ kind }) => isHealthDataSyncAction(kind)),
    executionAcknowledgements: accepted.flatMap(({ action, record }) =>
      record?.result ? [{ action, result: record.result }] : [],
    ),
    readinessEntries: accepted.flatMap(({ record }) => record?.entry ?? []),
    coachDiaryEntries: accepted.flatMap(({ record }) => record?.coachEntry ?? []),
    newerRecords: ofEnd('held').flatMap(({ record }) => record ?? []),
    queue,
  }
}
