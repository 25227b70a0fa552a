import type { SubmitOutcome, SyncActionKind } from '../../types/sync'
import type { MobileApp } from './mobile-app'

export interface SubmitOptions {
  silent?: boolean
  /** One more condition under which the caller still wants the result. */
  isCurrent?: () => boolean
}

export class SubmitActions {
  constructor(readonly app: MobileApp) {}

  async submitOrQueue(
    _kind: SyncActionKind,
    _payload: object,
    _submit: (idempotencyKey: string) => Promise<void>,
    _options: SubmitOptions = {},
  ): Promise<SubmitOutcome> {
    return 'skipped'
  }
}
