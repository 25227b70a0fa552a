import { addDays, todayValue } from '../../src/lib/dates'
import { serializeAthleteSessionDiary } from '../../src/lib/diary/athlete-session-diary'
import type { HasSnapshot } from '../../src/types/snapshot'
import type { AssignedBlock, AssignedPlan, ExecutionResult } from '../../src/types/training'
import { blockOf, exerciseOf, exerciseResultOf, planOf, resultOf, sessionOf, stateOf } from '../records'

const PLANS_PER_ATHLETE = 200
const FUTURE_PLANS = 14

/**
 * Returns the largest amount of training data that the app stores: for each athlete, 200 days with a plan,
 * and reports for today and all past days.
 */
export function buildSeason(athleteCount: number): HasSnapshot {
  const today = todayValue()
  const plans = Array.from({ length: athleteCount * PLANS_PER_ATHLETE }, (_, index) => {
    const dayDate = addDays(today, FUTURE_PLANS - (index % PLANS_PER_ATHLETE))
    return buildPlan(`plan ${index}`, `athlete ${Math.floor(index / PLANS_PER_ATHLETE)}`, dayDate)
  })
  return stateOf({
    assignedPlans: plans.filter(plan => plan.day.dayDate >= today),
    assignedPlanHistory: plans.filter(plan => plan.day.dayDate < today),
    executionResults: plans.filter(plan => plan.day.dayDate <= today).flatMap(createReports),
  })
}

/**
 * Returns a plan for one day: two training sessions with two blocks each, and three exercises in each block.
 */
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

function createReports(plan: AssignedPlan): ExecutionResult[] {
  const notes = serializeAthleteSessionDiary({
    completion: 'completed',
    actualRpe: 7,
    comment: 'Хорошая работа',
  })
  const blocks = plan.day.sessions.flatMap(session => session.blocks)
  return blocks.map(({ id, exercises }) =>
    resultOf(id, {
      athleteId: plan.athleteId,
      assignedPlanId: plan.id,
      notes,
      exerciseResults: (exercises ?? []).map(exercise => exerciseResultOf(exercise.id, { setsCompleted: 4 })),
    }),
  )
}
