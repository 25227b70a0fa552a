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
}

export interface ExecutionAcknowledgement {
  action: PendingSyncAction
  result: ExecutionResult
}

export interface SyncFlushResult {
  syncedCount: number
  syncedKinds: SyncActionKind[]
  invalidatedCount: number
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
  queue: PendingSyncAction[]
}

/** How a write ended: accepted, kept on the phone, or not made. */
export type SubmitOutcome = 'submitted' | 'queued' | 'skipped'
