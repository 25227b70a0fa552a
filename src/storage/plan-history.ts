import { keepOnePerId } from '../lib/lists'
import { isCurrentAssignedPlan } from '../lib/training/plans/current-plan'
import type { AssignedPlanHistoryPage, HistoryCoverage, MobileDataSnapshot } from '../types/snapshot'
import { invalidateChangedAdaptation } from './partitions'

export function getHistoryCoverage(
  snapshot: MobileDataSnapshot,
  athleteId: string,
): HistoryCoverage | undefined {
  return snapshot.historyCoverage?.[athleteId]
}

/** The plans that a page of the server has named. */
export function getConfirmedPlanIds({ pages }: Pick<HistoryCoverage, 'pages'>): Set<string> {
  return new Set(pages.flatMap(({ ids }) => ids))
}

/**
 * Merges one page of an athlete's elapsed plans. Plans that no page named are removed only when the pages
 * together hold the whole history.
 */
export function mergeAssignedPlanHistoryPage(
  current: MobileDataSnapshot,
  page: AssignedPlanHistoryPage,
): MobileDataSnapshot {
  const { athleteId, loadedAt } = page
  const plans = page.plans.filter(plan => plan.athleteId === athleteId)
  const pageIds = plans.map(plan => plan.id)
  const coverage = extendCoverage(getHistoryCoverage(current, athleteId), page, pageIds)

  const confirmed = getConfirmedPlanIds(coverage)
  // A server east of the phone names today's plan some hours before midnight comes to the athlete.
  const unfinished = plans.filter(plan => isCurrentAssignedPlan(plan))
  const elapsed = plans.filter(plan => !unfinished.includes(plan))
  const moved = new Set(pageIds)
  return invalidateChangedAdaptation(current, {
    ...current,
    savedAt: loadedAt,
    assignedPlans: [...current.assignedPlans.filter(plan => !moved.has(plan.id)), ...unfinished],
    assignedPlanHistory: keepOnePerId([...current.assignedPlanHistory, ...elapsed]).filter(
      plan => !coverage.complete || plan.athleteId !== athleteId || confirmed.has(plan.id),
    ),
    historyCoverage: { ...current.historyCoverage, [athleteId]: coverage },
  })
}

function extendCoverage(
  previous: HistoryCoverage | undefined,
  { pageInfo, legacyComplete, loadedAt }: AssignedPlanHistoryPage,
  ids: string[],
): HistoryCoverage {
  const { offset, totalCount } = pageInfo
  const isRestart = offset === 0 || legacyComplete || previous?.totalCount !== totalCount
  const earlierPages = isRestart ? [] : previous.pages.filter(page => page.offset < offset)
  const pages = [...earlierPages, { offset, ids }]

  const listedIds = pages.flatMap(page => page.ids)
  const confirmedCount = new Set(listedIds).size
  // An insert or removal on the server shifts the pages: a plan comes twice and another one is missed.
  const isShifted = confirmedCount < listedIds.length
  const contiguousCount = countContiguous(pages)
  const complete =
    legacyComplete || (!pageInfo.hasMore && contiguousCount === totalCount && confirmedCount === totalCount)
  return {
    loadedAt,
    totalCount,
    nextOffset: isShifted ? 0 : contiguousCount,
    hasMore: !complete && (isShifted || pageInfo.hasMore || contiguousCount < totalCount),
    complete,
    pages,
  }
}

/** How many plans the pages hold from the start without a gap. */
function countContiguous(pages: HistoryCoverage['pages']): number {
  let count = 0
  for (const { offset, ids } of pages) {
    if (offset !== count) break
    count += ids.length
  }
  return count
}
