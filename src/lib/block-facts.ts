import type { HasSnapshot } from '../types/snapshot'
import type { ExecutionResult, TrainingLoadEstimate } from '../types/training'
import type { ExecutionBlockItem, ExecutionPlanGroup, ExecutionStatus } from '../types/training-day'
import { getExecutionBlockStatus } from './execution-status'
import { getExecutionBlockItems } from './plan-selectors'
import {
  getExecutionBlockActualLoad,
  getExecutionBlockLoadCalculation,
  getExecutionBlockPlannedLoad,
} from './training-load'
import { getExecutionResultForBlock } from './training-records'

/** One block of a plan day with what its report adds up to. */
export interface BlockFact extends ExecutionBlockItem {
  /** False for a block of a cancelled session. */
  isActive: boolean
  /** Null when nothing was reported. */
  result: ExecutionResult | null
  status: ExecutionStatus
  plannedLoad: number
  actualLoad: number
  calculation: TrainingLoadEstimate
}

/** The blocks of cancelled sessions stand in the list too: work reported for them was done. */
export function readBlockFacts(state: HasSnapshot, { plan, blockItems }: ExecutionPlanGroup): BlockFact[] {
  const activeBlockIds = new Set(blockItems.map(item => item.block.id))
  return getExecutionBlockItems([plan], true).map(item => {
    const result = getExecutionResultForBlock(state, plan.id, item.block.id)
    const plannedLoad = getExecutionBlockPlannedLoad(item.block, result)
    return {
      ...item,
      isActive: activeBlockIds.has(item.block.id),
      result,
      status: getExecutionBlockStatus(item.block, result),
      plannedLoad,
      actualLoad: getExecutionBlockActualLoad(item.block, result, plannedLoad),
      calculation: getExecutionBlockLoadCalculation(item.block, result, plannedLoad),
    }
  })
}

/** Adds up the figures as they stand; only the total is rounded. */
export function sumFacts(facts: readonly BlockFact[], readValue: (fact: BlockFact) => number): number {
  return facts.reduce((total, fact) => total + readValue(fact), 0)
}

export function isEstimatedFact({ result, calculation }: BlockFact): boolean {
  return result !== null && calculation.isEstimated
}
