import { serializeAthleteSessionDiary } from '../../src/lib/athlete-session-diary'
import { getCoachDaySummary } from '../../src/lib/coach-day-summary'
import { addDays, todayValue } from '../../src/lib/dates'
import type { HasSnapshot } from '../../src/types/snapshot'
import type { AssignedBlock, AssignedPlan, ExecutionResult } from '../../src/types/training'
import { blockOf, exerciseOf, exerciseResultOf, planOf, resultOf, sessionOf, stateOf } from '../records'

const ATHLETES = 30
const PLANS_EACH = 200
const PLANS_AHEAD = 14

const RUNS = 11

/**
 * How long the day summaries of a whole team over a season take, in milliseconds: `cold` right after a read
 * replaced every record, `warm` when the same data is asked again.
 */
export function timeDaySummaries(): { cold: number; warm: number } {
  const team = buildTeam()
  const cold: number[] = []
  const warm: number[] = []
  for (let run = 0; run < RUNS; run += 1) {
    const fresh = copyRecords(team)
    cold.push(timeSeason(fresh))
    warm.push(timeSeason(fresh))
  }
  return { cold: median(cold), warm: median(warm) }
}

function timeSeason(state: HasSnapshot): number {
  const start = performance.now()
  const { assignedPlans, assignedPlanHistory } = state.data
  for (const { athleteId, day } of [...assignedPlans, ...assignedPlanHistory]) {
    getCoachDaySummary(state, athleteId, day.dayDate)
  }
  return performance.now() - start
}

/** Nothing that was worked out of a record applies to its copy. */
function copyRecords({ data }: HasSnapshot): HasSnapshot {
  return stateOf({
    assignedPlans: data.assignedPlans.map(plan => ({ ...plan })),
    assignedPlanHistory: data.assignedPlanHistory.map(plan => ({ ...plan })),
    executionResults: data.executionResults.map(result => ({ ...result })),
  })
}

function buildTeam(): HasSnapshot {
  const today = todayValue()
  const plans = Array.from({ length: ATHLETES * PLANS_EACH }, (_, index) => {
    const dayDate = addDays(today, PLANS_AHEAD - (index % PLANS_EACH))
    return buildPlan(`plan ${index}`, `athlete ${Math.floor(index / PLANS_EACH)}`, dayDate)
  })
  return stateOf({
    assignedPlans: plans.filter(plan => plan.day.dayDate >= today),
    assignedPlanHistory: plans.filter(plan => plan.day.dayDate < today),
    executionResults: plans.filter(plan => plan.day.dayDate <= today).flatMap(reportPlan),
  })
}

/** Two sessions of two blocks with three exercises each. */
function buildPlan(id: string, athleteId: string, dayDate: string): AssignedPlan {
  const buildBlock = (name: string): AssignedBlock => {
    const exercises = ['1', '2', '3'].map(exercise =>
      exerciseOf(`${id} ${name} ${exercise}`, { targetSets: 4 }),
    )
    return blockOf(`${id} ${name}`, { blockType: 'technical', exercises })
  }
  const sessions = [
    sessionOf([buildBlock('a'), buildBlock('b')]),
    sessionOf([buildBlock('c'), buildBlock('d')]),
  ]
  return planOf({ dayDate, sessions }, { id, athleteId })
}

function reportPlan(plan: AssignedPlan): ExecutionResult[] {
  const notes = serializeAthleteSessionDiary({
    completion: 'completed',
    actualRpe: 7,
    comment: 'Хорошая работа',
  })
  const blocks = plan.day.sessions.flatMap(session => session.blocks)
  return blocks.map(({ id, exercises = [] }) =>
    resultOf(id, {
      athleteId: plan.athleteId,
      assignedPlanId: plan.id,
      notes,
      exerciseResults: exercises.map(exercise => exerciseResultOf(exercise.id, { setsCompleted: 4 })),
    }),
  )
}

function median(values: number[]): number {
  return values.sort((left, right) => left - right)[Math.floor(values.length / 2)] ?? 0
}
