import { saveSnapshot } from '../../storage/local-store'
import type { MobileDataSnapshot } from '../../types/snapshot'
import type { MobileApp } from '../app/mobile-app'
import type { AppState } from './state'
import { UserOperation } from './user-operation'

/**
 * A change of training data that never waits in the queue: the server confirms it while the user looks on, or
 * it has not happened. Reads that began before the confirmation are told to drop their answers.
 */
export class ConfirmedWrite extends UserOperation {
  constructor(app: MobileApp, describeView?: (state: AppState) => string | null) {
    super(app, describeView)
    app.assignedSessionMutationGeneration += 1
  }

  /** Call it with the answer in hand. False: somebody else is signed in by now, and nothing is to be done. */
  isAwaited(): boolean {
    if (!this.owner.isCurrent()) return false
    this.app.assignedSessionMutationGeneration += 1
    return true
  }

  succeed(data: MobileDataSnapshot, message: string): void {
    saveSnapshot(data, this.owner.ownerId)
    this.end({ data }, { error: null, message })
  }

  fail(error: string): void {
    if (this.owner.isCurrent()) this.end({}, { error, message: null })
  }
}
