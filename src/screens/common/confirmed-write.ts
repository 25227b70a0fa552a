import { formatDate } from '../../lib/dates'
import { withFullStop } from '../../lib/text'
import { findSessionOfBlock } from '../../lib/training/plans/session-cancellation'
import { getAssignedPlanById } from '../../lib/training/training-records'
import type { HasSnapshot, MobileDataSnapshot } from '../../types/snapshot'
import type { MobileApp } from '../app/mobile-app'
import { beginOperation, type OperationOptions, type UserOperation } from './user-operation'

interface ConfirmedWriteOptions extends OperationOptions {
  /** As `describeSubject` names it: whoever has gone on to the next athlete takes the change for done. */
  subject?: string
}

/** Draws the page, like every operation that the user waits for. */
export function beginConfirmedWrite(
  app: MobileApp,
  name: string,
  { subject = '', ...options }: ConfirmedWriteOptions = {},
): ConfirmedWrite {
  const operation = beginOperation(app, name, options)
  app.assignedSessionMutationGeneration += 1
  return new ConfirmedWrite(app, operation, subject)
}

/**
 * A change of training data that never waits in the queue: the server confirms it while the user looks on, or
 * it has not happened. Reads that began before the confirmation are told to drop their answers.
 */
export class ConfirmedWrite {
  private readonly athleteId: string | null

  constructor(
    private readonly app: MobileApp,
    readonly operation: UserOperation,
    private readonly subject: string,
  ) {
    this.athleteId = app.state.selectedAthleteId
  }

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
    const { app, operation, subject } = this
    if (!operation.owner.isCurrent()) return
    const isLeft = !operation.isInView() || app.state.selectedAthleteId !== this.athleteId
    if (isLeft && subject) operation.end({ error: `Не подтверждено: ${subject} ${error}`, message: null })
    else operation.end({}, { error, message: null })
  }
}

/** A sentence: the athlete, the day and, where one of its blocks is named, the session that something is about. */
export function describeSubject(state: HasSnapshot, planId: string, blockId?: string): string {
  const plan = getAssignedPlanById(state, planId)
  if (!plan) return ''
  const athlete = state.data.athletes.find(({ athleteId }) => athleteId === plan.athleteId)
  const session = findSessionOfBlock(plan, blockId)
  return withFullStop(
    [athlete?.fullName, formatDate(plan.day.dayDate), session?.name].filter(Boolean).join(', '),
  )
}
