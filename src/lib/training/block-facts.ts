import type { AssignedPlan, ExecutionResult, TrainingLoadEstimate } from '../../types/training'
import type { ExecutionBlockItem, ExecutionStatus } from '../../types/training-day'
import { remember } from '../remember'
import { getExecutionBlockStatus } from './execution-status'
import { getExecutionBlockItems } from './plan-selectors'
import {
  getExecutionBlockLoadCalculation,
  getExecutionBlockPlannedLoad,
  pickActualLoad,
} from './training-load'
import { getExecutionResultForBlock, type HasExecutionResults } from './training-records'

/** One block of a plan day with what its report adds up to. */
export interface BlockFact {
  item: ExecutionBlockItem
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
export function readBlockFacts(state: HasExecutionResults, plan: AssignedPlan): readonly BlockFact[] {
  return factsByPlan(state.data.executionResults)(plan)
}

const factsByPlan = remember((executionResults: ExecutionResult[]) =>
  remember((plan: AssignedPlan): BlockFact[] => {
    const activeIds = new Set(getExecutionBlockItems([plan]).map(item => item.block.id))
    return getExecutionBlockItems([plan], true).map(item => {
      const result = getExecutionResultForBlock({ data: { executionResults } }, plan.id, item.block.id)
      const plannedLoad = getExecutionBlockPlannedLoad(item.block, result)
      const calculation = getExecutionBlockLoadCalculation(item.block, result, plannedLoad)
      return {
        item,
        isActive: activeIds.has(item.block.id),
        result,
        status: getExecutionBlockStatus(item.block, result),
        plannedLoad,
        actualLoad: pickActualLoad(result, calculation),
        calculation,
      }
    })
  }),
)

/** Adds up the figures as they stand; only the total is rounded. */
export function sumFacts(facts: readonly BlockFact[], readValue: (fact: BlockFact) => number): number {
  return facts.reduce((total, fact) => total + readValue(fact), 0)
}

export function isEstimatedFact({ result, calculation }: BlockFact): boolean {
  return result !== null && calculation.isEstimated
}
