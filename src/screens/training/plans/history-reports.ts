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
import { readEach, storeOnce } from '../../common/many-reads'
import type { SignedInUser } from '../../common/sign-in'
import { describeHistoricalPlan, getVisibleAssignedPlanHistory } from './plan-history.view'

const MOST_READS = 4

/**
 * Reads how the listed days went: the pages of the history bring their plans alone. Each day is asked for once; the
 * coach who opens one reads it again.
 */
export async function readListedReports(app: MobileApp): Promise<void> {
  const plansUi = app.getPlansUi()
  const { data, selectedScreen } = app.state
  if (selectedScreen !== 'plans' || plansUi.section !== 'history' || !navigator.onLine) return
  const waiting = getVisibleAssignedPlanHistory(app.state, plansUi)
    .slice(0, plansUi.visibleHistoryCount)
    .filter(({ id }) => !plansUi.askedReportIds.has(id))
    .filter(plan => !isReported(app, plan) || isLeftOpen(app, plan))
  if (waiting.length === 0) return
  const asked = waiting.map(({ id }) => id)
  for (const id of asked) plansUi.askedReportIds.add(id)

  const owner = app.captureSignedInUser()
  const isWanted = () => owner.isCurrent() && app.getPlansUi() === plansUi
  const readPlan = async (plan: AssignedPlan) => {
    await app.reads.refreshTrainingData({
      athleteId: plan.athleteId,
      entryDate: plan.day.dayDate,
      domains: ['execution'],
      isOneOfMany: true,
    })
    if (isWanted() && isReported(app, plan) && isLeftOpen(app, plan)) await readLinks(app, owner, plan)
  }
  await storeOnce(app, () => readEach(waiting, MOST_READS, isWanted, readPlan))
  // The answers that were on their way are dropped with the view: whoever comes back asks anew.
  if (!isWanted()) for (const id of asked) plansUi.askedReportIds.delete(id)
  if (!isWanted() || app.state.data === data) return
  showOutcomes(app)
  if (asked.some(id => plansUi.openedHistoryIds.has(id))) app.renderInBackground()
}

/** Whether the reports of the day have been read. */
function isReported({ state }: MobileApp, { athleteId, day }: AssignedPlan): boolean {
  return isDayLoaded(state, athleteId, day.dayDate, 'execution')
}

function isLeftOpen({ state }: MobileApp, plan: AssignedPlan): boolean {
  return !isPastOutcomeKnown(state, plan, getExecutionDaySummary(state, { plan }, []))
}

/** What a watch has confirmed of a day; its measurements stay on the server. */
async function readLinks(
  app: MobileApp,
  { api, isCurrent }: SignedInUser,
  plan: AssignedPlan,
): Promise<void> {
  const { athleteId } = plan
  const { dayDate } = plan.day
  const mutation = app.assignedSessionMutationGeneration
  const links = await api
    .listCoachDeviceWorkouts(athleteId, dayDate, false)
    .then(answer => readOptionalList<DeviceWorkoutLink>(answer, 'links').filter(isWorkoutLink))
    .catch(() => null)
  const isOvertaken = mutation !== app.assignedSessionMutationGeneration || !isLeftOpen(app, plan)
  if (!links || !isCurrent() || isOvertaken) return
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

/** In their place: the list may have been scrolled, and a day of it opened. */
function showOutcomes({ root, state }: MobileApp): void {
  for (const day of root.querySelectorAll<HTMLElement>('[data-mobile-assigned-plan-history-day]')) {
    const plan = getAssignedPlanById(state, day.dataset['mobileAssignedPlanHistoryDay'] ?? '')
    const status = day.querySelector('.plan-history-status')
    if (plan && status) status.textContent = describeHistoricalPlan(state, plan)
  }
}
