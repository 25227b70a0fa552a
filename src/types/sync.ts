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

/** The record that a write replaces, as the phone knew it when the write was made. */
export interface KnownRecord {
  athleteId: string
  /** The day under which the server gives the record. */
  day: string
  /** The server's own mark of the version; null when the phone knew of no such record. */
  version: string | null
  /** The reports of the blocks of one session were made together: they are one question to the athlete. */
  sessionId?: string
}

/** A write waiting for the server. The key never changes, so a repeat creates no duplicate. */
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
  /** Missing for a write that replaces nothing, and for one of an older version of the application. */
  known?: KnownRecord
  /** The session of a refused report was called off: the report can go once the session is on again. */
  isSessionCancelled?: boolean
}

/** The record of the server that a write makes, or replaces; one at most is there. */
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
  /** The writes that now need their user, as they stay in the queue. */
  refusedWrites: PendingSyncAction[]
  deferredCount: number
  healthDeferredCount: number
  consentBlockedCount: number
  healthSyncedCount: number
  healthFailedCount: number
  /** The accepted writes with health data, as they were sent. */
  healthWrites: PendingSyncAction[]
  executionAcknowledgements: ExecutionAcknowledgement[]
  /** The check-ins that the server has made of the accepted questionnaires. */
  readinessEntries: ReadinessEntry[]
  /** The records of the accepted entries of a coach. */
  coachDiaryEntries: CoachDiaryEntry[]
  /** What the server has in place of what the held writes say. */
  newerRecords: ServerRecord[]
  queue: PendingSyncAction[]
}

/** How a write ended: accepted, kept on the phone, or not made. */
export type SubmitOutcome = 'submitted' | 'queued' | 'skipped'
