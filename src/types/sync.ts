import type { ReadinessEntry } from './readiness'
import type { CoachDiaryEntry, ExecutionResult } from './training'

export type SyncActionKind =
  | 'readiness'
  | 'execution'
  | 'device-health'
  | 'device-workouts'
  | 'competition-result'
  | 'coach-diary'
  | 'coach-response-acknowledgement'

/**
 * Identifies the server record that a write replaces, and the version of it that the user had seen (the base
 * version).
 */
export interface BaseRecord {
  athleteId: string
  /** The date under which the server returns the record. */
  day: string
  /**
   * A text that changes with every version of the record. Null if no such record was loaded when the write
   * was created.
   */
  version: string | null
  /** The training session of a block report. The user decides about the conflicts of one session together. */
  sessionId?: string
}

/**
 * A write that stays in the queue until the server accepts it. A repeat with the same body uses the same
 * `idempotencyKey`, so that the server doesn't apply it twice.
 */
export interface PendingSyncAction {
  id: string
  kind: SyncActionKind
  label: string
  endpoint: string
  method: 'POST'
  body: Record<string, unknown>
  idempotencyKey: string
  ownerUserId: string | null
  ownerUserRole: string | null
  createdAt: string
  attempts: number
  lastError: string | null
  nextAttemptAt: string | null
  status?: 'pending' | 'invalid'
  lastStatusCode?: number | null
  /** Missing if the write replaces no record, or if an older app version created the write. */
  known?: BaseRecord
  /**
   * True if a report was refused because its training session was cancelled. The report can be sent when the
   * coach has restored the session.
   */
  isSessionCancelled?: boolean
}

/** The server record that a write creates or replaces. At most one field is set. */
export interface ServerRecord {
  result?: ExecutionResult | null
  entry?: ReadinessEntry | null
  coachEntry?: CoachDiaryEntry | null
}

export interface ExecutionAcknowledgement {
  action: PendingSyncAction
  result: ExecutionResult
}

export interface SyncFlushResult {
  syncedCount: number
  syncedKinds: SyncActionKind[]
  invalidatedCount: number
  /** The writes about which the user has to decide, as they remain in the queue. */
  refusedWrites: PendingSyncAction[]
  deferredCount: number
  healthDeferredCount: number
  consentBlockedCount: number
  healthSyncedCount: number
  healthFailedCount: number
  /** The accepted writes that contain health data. */
  healthWrites: PendingSyncAction[]
  executionAcknowledgements: ExecutionAcknowledgement[]
  /** The readiness entries that the server created from accepted writes. */
  readinessEntries: ReadinessEntry[]
  /** The coach diary entries that the server created from accepted writes. */
  coachDiaryEntries: CoachDiaryEntry[]
  /** The newer server records that conflict with queued writes. */
  newerRecords: ServerRecord[]
  queue: PendingSyncAction[]
}

/**
 * "submitted": the server has accepted the write. "queued": the write will be sent later. "skipped": neither.
 */
export type SubmitOutcome = 'submitted' | 'queued' | 'skipped'
