import type { MobileDataSnapshot } from '../../types/snapshot'
import type { MobileApp } from '../app/mobile-app'
import { beginOperation, type OperationOptions, type UserOperation } from './user-operation'

/** Draws the page, like every operation that the user waits for. */
export function beginConfirmedWrite(
  app: MobileApp,
  name: string,
  options?: OperationOptions,
): ConfirmedWrite {
  const operation = beginOperation(app, name, options)
  app.assignedSessionMutationGeneration += 1
  return new ConfirmedWrite(app, operation)
}

/**
 * A change of training data that never waits in the queue: the server confirms it while the user looks on, or
 * it has not happened. Reads that began before the confirmation are told to drop their answers.
 */
export class ConfirmedWrite {
  constructor(
    private readonly app: MobileApp,
    readonly operation: UserOperation,
  ) {}

  /** Call it with the answer in hand. False: somebody else is signed in by now, and nothing is to be done. */
  outdateReads(): boolean {
    if (!this.operation.owner.isCurrent()) return false
    this.app.assignedSessionMutationGeneration += 1
    return true
  }

  succeed(change: (data: MobileDataSnapshot) => MobileDataSnapshot, message: string): void {
    this.app.changeData(change)
    this.operation.end({ data: this.app.state.data }, { error: null, message })
  }

  fail(error: string): void {
    if (this.operation.owner.isCurrent()) this.operation.end({}, { error, message: null })
  }
}
