import type { HasSnapshot } from '../../../types/snapshot'
import type { AssignedBlock, AssignedPlan, AssignedSession } from '../../../types/training'
import type { ExecutionBlockItem, ExecutionPlanGroup } from '../../../types/training-day'
import { compareText } from '../../compare-text'
import { todayValue } from '../../dates'
import { groupBy, keepOnePerId } from '../../lists'
import { remember } from '../../remember'
import { getExecutionDateRank } from '../day/execution-status'
import { getPlanSessionsWithHistory } from './session-cancellation'

type AthleteId = string | null | undefined

/** The athlete's current plans, in stored order. */
export function getPlansForAthlete(state: HasSnapshot, athleteId: AthleteId): AssignedPlan[] {
  return athleteId ? [...(plansByAthlete(state.data.assignedPlans).get(athleteId) ?? [])] : []
}

/** The athlete's elapsed and archived plans, newest day first. */
export function getAssignedPlanHistoryForAthlete(state: HasSnapshot, athleteId: AthleteId): AssignedPlan[] {
  if (!athleteId) return []
  return [...(plansByAthlete(state.data.assignedPlanHistory).get(athleteId) ?? [])].sort(
    (left, right) =>
      compareText(right.day.dayDate, left.day.dayDate) ||
      compareText(right.createdAt, left.createdAt) ||
      compareText(left.id, right.id),
  )
}

export function getAthleteExecutionPlans(state: HasSnapshot, athleteId: AthleteId): AssignedPlan[] {
  return keepOnePerId([
    ...getPlansForAthlete(state, athleteId),
    ...getAssignedPlanHistoryForAthlete(state, athleteId),
  ])
}

export function getAllAssignedPlansForAthlete(state: HasSnapshot, athleteId: AthleteId): AssignedPlan[] {
  return athleteId ? [...(getPlansOfAllAthletes(state).get(athleteId) ?? [])] : []
}

export function getAssignedPlansForDate(
  state: HasSnapshot,
  athleteId: AthleteId,
  date: string,
): AssignedPlan[] {
  if (!athleteId) return []
  return (getPlansOfAllAthletes(state).get(athleteId) ?? []).filter(plan => plan.day.dayDate === date)
}

/** The plan days worth showing, in execution order. */
export function getExecutionPlanGroups(plans: readonly AssignedPlan[]): ExecutionPlanGroup[] {
  return sortPlansForExecution(plans)
    .map(plan => ({ plan, blockItems: activeBlockItems(plan) }))
    .filter(({ plan, blockItems }) => blockItems.length > 0 || plan.day.cancelledSessions?.length)
}

/** Today first, then the days ahead from the nearest, then the days gone by from the latest. */
export function sortPlansForExecution(plans: readonly AssignedPlan[]): AssignedPlan[] {
  const today = todayValue()
  return [...plans].sort((left, right) => {
    const rank = getExecutionDateRank(left.day.dayDate, today)
    const rankDifference = rank - getExecutionDateRank(right.day.dayDate, today)
    const dateOrder = compareText(left.day.dayDate, right.day.dayDate)
    return rankDifference || (rank === 2 ? -dateOrder : dateOrder)
  })
}

export function getExecutionBlockItems(
  plans: readonly AssignedPlan[],
  includeCancelled = false,
): ExecutionBlockItem[] {
  return plans.flatMap(plan => {
    const sessions = includeCancelled ? getPlanSessionsWithHistory(plan) : plan.day.sessions
    return sessions.flatMap(session => session.blocks.map(block => toBlockItem(plan, session, block)))
  })
}

/** Of two copies of a plan the history's is the one that counts. */
function getPlansOfAllAthletes({ data }: HasSnapshot): Map<string, AssignedPlan[]> {
  return allPlansByAthlete(data.assignedPlans)(data.assignedPlanHistory)
}

const activeBlockItems = remember((plan: AssignedPlan) => getExecutionBlockItems([plan]))

const plansByAthlete = remember((plans: AssignedPlan[]) => groupBy(plans, plan => plan.athleteId))

const allPlansByAthlete = remember((current: AssignedPlan[]) =>
  remember((history: AssignedPlan[]) => {
    const groups = groupBy([...current, ...history], plan => plan.athleteId)
    return new Map([...groups].map(([athleteId, plans]) => [athleteId, keepOnePerId(plans)]))
  }),
)

export function toBlockItem(
  plan: AssignedPlan,
  session: AssignedSession,
  block: AssignedBlock,
): ExecutionBlockItem {
  const item: ExecutionBlockItem = { block, plan, sessionId: session.id, sessionName: session.name }
  if (session.deviceLinkMode !== undefined) item.sessionDeviceLinkMode = session.deviceLinkMode
  return item
}
