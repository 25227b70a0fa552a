import { addDays, todayValue } from '../../src/lib/dates'
import { serializeAthleteSessionDiary } from '../../src/lib/diary/athlete-session-diary'
import type { HasSnapshot } from '../../src/types/snapshot'
import type { AssignedBlock, AssignedPlan, ExecutionResult } from '../../src/types/training'
import { blockOf, exerciseOf, exerciseResultOf, planOf, resultOf, sessionOf, stateOf } from '../records'

const PLANS_EACH = 200
const PLANS_AHEAD = 14

/** What a phone holds at most of each athlete: 200 days with a plan, and a report of each that is over. */
export function buildSeason(athleteCount: number): HasSnapshot {
  const today = todayValue()
  const plans = Array.from({ length: athleteCount * PLANS_EACH }, (_, index) => {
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
  return blocks.map(({ id, exercises }) =>
    resultOf(id, {
      athleteId: plan.athleteId,
      assignedPlanId: plan.id,
      notes,
      exerciseResults: (exercises ?? []).map(exercise => exerciseResultOf(exercise.id, { setsCompleted: 4 })),
    }),
  )
}
