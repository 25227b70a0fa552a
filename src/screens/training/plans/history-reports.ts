import { readOptionalList } from '../../../api/responses'
import { getExecutionDaySummary } from '../../../lib/training/day/execution-day-summary'
import { getCoverageKey, isDayLoaded, isPastOutcomeKnown } from '../../../lib/training/day-coverage'
import {
  compactDeviceWorkoutLinkForRuntime,
  getAssignedPlanById,
} from '../../../lib/training/training-records'
import { readId, replacePartition } from '../../../storage/partitions'
import { isWorkoutLink } from '../../../storage/valid-snapshot'
import type { DeviceWorkoutLink } from '../../../types/device-health'
import type { AssignedPlan } from '../../../types/training'
import type { MobileApp } from '../../app/mobile-app'
import { runConcurrently, runWithSingleSave } from '../../common/concurrent-reads'
import type { SignedInUser } from '../../common/sign-in'
import { describeHistoricalPlan, getVisibleAssignedPlanHistory } from './plan-history.view'

const MAX_PARALLEL_REQUESTS = 4

/**
 * Fetches the reports of the past days in the list, because the plan history contains only plans. Skips days
 * that were requested before. Updates the status texts of the days, and renders only if one of the days is
 * open.
 */
export async function fetchListedReports(app: MobileApp): Promise<void> {
  const plansUi = app.getPlansUi()
  const { data, selectedScreen } = app.state
  if (selectedScreen !== 'plans' || plansUi.section !== 'history' || !navigator.onLine) return
  const missing = getVisibleAssignedPlanHistory(app.state, plansUi)
    .slice(0, plansUi.visibleHistoryCount)
    .filter(({ id }) => !plansUi.requestedReportIds.has(id))
    .filter(plan => !areReportsLoaded(app, plan) || isOutcomeUnknown(app, plan))
  if (missing.length === 0) return
  const requestedIds = missing.map(({ id }) => id)
  for (const id of requestedIds) plansUi.requestedReportIds.add(id)

  const owner = app.captureSignedInUser()
  const isWanted = () => owner.isCurrent() && app.getPlansUi() === plansUi
  const readPlan = async (plan: AssignedPlan) => {
    await app.reads.refreshTrainingData({
      athleteId: plan.athleteId,
      entryDate: plan.day.dayDate,
      domains: ['execution'],
      isOneOfMany: true,
    })
    if (isWanted() && areReportsLoaded(app, plan) && isOutcomeUnknown(app, plan))
      await fetchWorkoutLinks(app, owner, plan)
  }
  await runWithSingleSave(app, () => runConcurrently(missing, MAX_PARALLEL_REQUESTS, isWanted, readPlan))
  // Allows the days to be requested again if the user has left the list, because this stops the requests.
  if (!isWanted()) for (const id of requestedIds) plansUi.requestedReportIds.delete(id)
  if (!isWanted() || app.state.data === data) return
  updateDayStatuses(app)
  if (requestedIds.some(id => plansUi.openedHistoryIds.has(id))) app.renderInBackground()
}

function areReportsLoaded({ state }: MobileApp, { athleteId, day }: AssignedPlan): boolean {
  return isDayLoaded(state, athleteId, day.dayDate, 'execution')
}

function isOutcomeUnknown({ state }: MobileApp, plan: AssignedPlan): boolean {
  return !isPastOutcomeKnown(state, plan, getExecutionDaySummary(state, { plan }, []))
}

/**
 * Fetches which parts of a day are confirmed by device workouts. Stores only the links, without the
 * measurements of the workouts.
 */
async function fetchWorkoutLinks(
  app: MobileApp,
  { api, isCurrent }: SignedInUser,
  plan: AssignedPlan,
): Promise<void> {
  const { athleteId } = plan
  const { dayDate } = plan.day
  const mutation = app.assignedSessionMutationGeneration
  const links = await api
    .listCoachDeviceWorkouts(athleteId, dayDate, false)
    .then(response => readOptionalList<DeviceWorkoutLink>(response, 'links').filter(isWorkoutLink))
    .catch(() => null)
  const isOutdated = mutation !== app.assignedSessionMutationGeneration || !isOutcomeUnknown(app, plan)
  if (!links || !isCurrent() || isOutdated) return
  const isOfDay = (link: DeviceWorkoutLink) =>
    link.athleteId === athleteId && link.workout.entryDate === dayDate
  const ofDay = links.filter(isOfDay).map(compactDeviceWorkoutLinkForRuntime)
  app.changeDataInMemory(data => ({
    ...data,
    deviceWorkoutLinks: replacePartition(data.deviceWorkoutLinks, ofDay, readId, isOfDay),
    trainingCoverage: {
      ...data.trainingCoverage,
      [getCoverageKey(athleteId, 'links', dayDate)]: new Date().toISOString(),
    },
  }))
}

/** Updates the status texts without a render, which could move the list. */
function updateDayStatuses({ root, state }: MobileApp): void {
  for (const day of root.querySelectorAll<HTMLElement>('[data-mobile-assigned-plan-history-day]')) {
    const plan = getAssignedPlanById(state, day.dataset['mobileAssignedPlanHistoryDay'] ?? '')
    const status = day.querySelector('.plan-history-status')
    if (!plan || !status) continue
    const { className, text } = describeHistoricalPlan(state, plan)
    status.className = className
    status.textContent = text
  }
}
