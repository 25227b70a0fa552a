import { formatDate } from '../../lib/dates'
import { withFullStop } from '../../lib/text'
import { findSessionOfBlock } from '../../lib/training/plans/session-cancellation'
import { getAssignedPlanById } from '../../lib/training/training-records'
import type { HasSnapshot, MobileDataSnapshot } from '../../types/snapshot'
import type { MobileApp } from '../app/mobile-app'
import { beginOperation, type OperationOptions, type UserOperation } from './user-operation'

interface ConfirmedWriteOptions extends OperationOptions {
  /**
   * A sentence about what the write changes, from `describeSubject`. An error message begins with it if the
   * user has moved on to another athlete or view.
   */
  subject?: string
}

/**
 * Begins a write that the user waits for: sets the busy flag and renders the app. Running requests for
 * training data discard their responses from now on, because these may lack the change.
 */
export function beginConfirmedWrite(
  app: MobileApp,
  name: string,
  { subject = '', ...options }: ConfirmedWriteOptions = {},
): ConfirmedWrite {
  const operation = beginOperation(app, name, options)
  app.assignedSessionMutationGeneration += 1
  return new ConfirmedWrite(app, operation, subject)
}

/** A change of training data that is never queued. It is applied only after the server has confirmed it. */
export class ConfirmedWrite {
  private readonly athleteId: string | null

  constructor(
    private readonly app: MobileApp,
    readonly operation: UserOperation,
    private readonly subject: string,
  ) {
    this.athleteId = app.state.selectedAthleteId
  }

  /**
   * Makes running requests discard their responses, which may lack the change. Call this when the server has
   * confirmed the write. Returns false if the user has signed out: the caller must then ignore the result.
   */
  invalidateReads(): boolean {
    if (!this.operation.owner.isCurrent()) return false
    this.app.assignedSessionMutationGeneration += 1
    return true
  }

  succeed(change: (data: MobileDataSnapshot) => MobileDataSnapshot, message: string): void {
    this.app.changeData(change)
    this.operation.end({ data: this.app.state.data }, { error: null, message })
  }

  fail(error: string): void {
    const { app, operation, subject } = this
    if (!operation.owner.isCurrent()) return
    const hasMovedOn = !operation.isSameView() || app.state.selectedAthleteId !== this.athleteId
    if (hasMovedOn && subject) operation.end({ error: `Не подтверждено: ${subject} ${error}`, message: null })
    else operation.end({}, { error, message: null })
  }
}

/**
 * Returns a sentence with the athlete, the day and the name of the training session to which the block
 * belongs. Returns "" for an unknown plan.
 */
export function describeSubject(state: HasSnapshot, planId: string, blockId?: string): string {
  const plan = getAssignedPlanById(state, planId)
  if (!plan) return ''
  const athlete = state.data.athletes.find(({ athleteId }) => athleteId === plan.athleteId)
  const session = findSessionOfBlock(plan, blockId)
  return withFullStop(
    [athlete?.fullName, formatDate(plan.day.dayDate), session?.name].filter(Boolean).join(', '),
  )
}
