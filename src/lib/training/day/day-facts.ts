import type { HasSnapshot } from '../../../types/snapshot'
import type { AssignedPlan } from '../../../types/training'
import type { ExecutionDisplayCompletion, ExecutionStatus, LoadSource } from '../../../types/training-day'
import { getAssignedPlansForDate } from '../plans/plan-selectors'
import { type BlockFact, countDone, getStatuses, isPlanLeft } from './block-facts'
import { roundLoad } from './training-load'

/** What the blocks of a day add up to. Cancelled ones leave nothing to do, but what was done of them counts. */
export interface DayFacts {
  /** How far each block went that counts. */
  statuses: readonly ExecutionStatus[]
  completion: ExecutionDisplayCompletion
  answeredBlockCount: number
  plannedLoad: number
  actualLoad: number
  actualLoadIsEstimated: boolean
  loadSource: LoadSource
}

export function addUpFacts(facts: readonly BlockFact[]): DayFacts {
  const active = facts.filter(fact => fact.isActive)
  return {
    statuses: getStatuses(active),
    completion: countDone(active),
    answeredBlockCount: active.filter(isAnswered).length,
    plannedLoad: sumLoads(active, fact => fact.plannedLoad),
    actualLoad: sumLoads(facts, fact => fact.actualLoad),
    actualLoadIsEstimated: facts.some(
      ({ calculation, result }) => result !== null && calculation.isEstimated,
    ),
    loadSource: SOURCES.find(source => facts.some(fact => fact.source === source)) ?? 'none',
  }
}

/** The plans of an athlete's day. */
export function getPlansOfDay(state: HasSnapshot, athleteId: string, date: string): AssignedPlan[] {
  return getAssignedPlansForDate(state, athleteId, date).filter(plan => isPlanLeft(state, plan))
}

/** Only the total is rounded. */
export function sumLoads(facts: readonly BlockFact[], readLoad: (fact: BlockFact) => number): number {
  return roundLoad(facts.reduce((total, fact) => total + readLoad(fact), 0))
}

export function isAnswered({ source }: Pick<BlockFact, 'source'>): boolean {
  return source !== 'none'
}

/** A day goes by the first of these that any of its blocks has. */
const SOURCES: readonly LoadSource[] = ['correction', 'athlete', 'device', 'mark']
