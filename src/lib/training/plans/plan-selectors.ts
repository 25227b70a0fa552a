import type { HasSnapshot } from '../../../types/snapshot'
import type { AssignedBlock, AssignedPlan, AssignedSession } from '../../../types/training'
import type { ExecutionBlockItem, ExecutionPlanGroup } from '../../../types/training-day'
import { compareText } from '../../compare-text'
import { todayValue } from '../../dates'
import { groupBy, uniqueById } from '../../lists'
import { memoize } from '../../memoize'
import { getExecutionDateRank } from '../day/execution-status'
import { getPlanSessionsWithHistory } from './session-cancellation'

type AthleteId = string | null | undefined

/** Returns the athlete's current plans in stored order. */
export function getPlansForAthlete(state: HasSnapshot, athleteId: AthleteId): AssignedPlan[] {
  return athleteId ? [...(plansByAthlete(state.data.assignedPlans).get(athleteId) ?? [])] : []
}

/** Returns the athlete's past and archived plans, newest day first. */
export function getAssignedPlanHistoryForAthlete(state: HasSnapshot, athleteId: AthleteId): AssignedPlan[] {
  if (!athleteId) return []
  return [...(plansByAthlete(state.data.assignedPlanHistory).get(athleteId) ?? [])].sort(
    (left, right) =>
      compareText(right.day.dayDate, left.day.dayDate) ||
      compareText(right.createdAt, left.createdAt) ||
      compareText(left.id, right.id),
  )
}

/** Returns the current plans, then the past ones from the newest. Each plan is included once. */
export function getAthleteExecutionPlans(state: HasSnapshot, athleteId: AthleteId): AssignedPlan[] {
  return uniqueById([
    ...getPlansForAthlete(state, athleteId),
    ...getAssignedPlanHistoryForAthlete(state, athleteId),
  ])
}

/** Returns the current and past plans in stored order. Each plan is included once. */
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

/** Returns the plans that have blocks or cancelled sessions, sorted by `sortPlansForExecution`. */
export function getExecutionPlanGroups(plans: readonly AssignedPlan[]): ExecutionPlanGroup[] {
  return sortPlansForExecution(plans)
    .map(plan => ({ plan, blockItems: activeBlockItems(plan) }))
    .filter(({ plan, blockItems }) => blockItems.length > 0 || plan.day.cancelledSessions?.length)
}

/** Sorts today's plans first, then future plans from the nearest, then past plans from the newest. */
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

/**
 * Returns all plans, grouped by athlete. If a plan is also in the history, the copy from the history is used.
 */
function getPlansOfAllAthletes({ data }: HasSnapshot): Map<string, AssignedPlan[]> {
  return allPlansByAthlete(data.assignedPlans)(data.assignedPlanHistory)
}

const activeBlockItems = memoize((plan: AssignedPlan) => getExecutionBlockItems([plan]))

const plansByAthlete = memoize((plans: AssignedPlan[]) => groupBy(plans, plan => plan.athleteId))

const allPlansByAthlete = memoize((current: AssignedPlan[]) =>
  memoize((history: AssignedPlan[]) => {
    const groups = groupBy([...current, ...history], plan => plan.athleteId)
    return new Map([...groups].map(([athleteId, plans]) => [athleteId, uniqueById(plans)]))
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
