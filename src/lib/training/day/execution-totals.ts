import type { HasSnapshot } from '../../../types/snapshot'
import type { AssignedPlan } from '../../../types/training'
import type { ExecutionDisplayCompletion, ExecutionStatus, LoadSource } from '../../../types/training-day'
import { getAssignedPlansForDate } from '../plans/plan-selectors'
import {
  type BlockExecution,
  getBlockStatuses,
  getCompletion,
  isActiveOrReportedPlan,
} from './block-executions'
import { roundLoad } from './training-load'

/** The totals over the blocks of a day. Cancelled blocks count only in the actual load and its source. */
export interface BlockTotals {
  /** The status of each active block. */
  statuses: readonly ExecutionStatus[]
  completion: ExecutionDisplayCompletion
  answeredBlockCount: number
  plannedLoad: number
  actualLoad: number
  actualLoadIsEstimated: boolean
  loadSource: LoadSource
}

export function getBlockTotals(blocks: readonly BlockExecution[]): BlockTotals {
  const active = blocks.filter(block => block.isActive)
  return {
    statuses: getBlockStatuses(active),
    completion: getCompletion(active),
    answeredBlockCount: active.filter(isStatusKnown).length,
    plannedLoad: sumLoads(active, block => block.plannedLoad),
    actualLoad: sumLoads(blocks, block => block.actualLoad),
    actualLoadIsEstimated: blocks.some(
      ({ calculation, result }) => result !== null && calculation.isEstimated,
    ),
    loadSource: LOAD_SOURCES.find(source => blocks.some(block => block.source === source)) ?? 'none',
  }
}

/** Returns the athlete's plans of a day, without archived plans of which nothing was done or reported. */
export function getPlansOfDay(state: HasSnapshot, athleteId: string, date: string): AssignedPlan[] {
  return getAssignedPlansForDate(state, athleteId, date).filter(plan => isActiveOrReportedPlan(state, plan))
}

/** Adds up the loads and rounds only the total. */
export function sumLoads(
  blocks: readonly BlockExecution[],
  readLoad: (block: BlockExecution) => number,
): number {
  return roundLoad(blocks.reduce((total, block) => total + readLoad(block), 0))
}

export function isStatusKnown({ source }: Pick<BlockExecution, 'source'>): boolean {
  return source !== 'none'
}

/**
 * Sorted by priority. If the blocks of a day have different sources, the day gets the first of them in this
 * list.
 */
const LOAD_SOURCES: readonly LoadSource[] = ['correction', 'athlete', 'device', 'mark']
