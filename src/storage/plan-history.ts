import { uniqueById } from '../lib/lists'
import { isCurrentAssignedPlan } from '../lib/training/plans/current-plan'
import type { AssignedPlanHistoryPage, HistoryCoverage, MobileDataSnapshot } from '../types/snapshot'
import { invalidateChangedAdaptation } from './partitions'

export function getHistoryCoverage(
  snapshot: MobileDataSnapshot,
  athleteId: string,
): HistoryCoverage | undefined {
  return snapshot.historyCoverage?.[athleteId]
}

/** Returns the ids of the plans that the loaded pages contain. */
export function getLoadedPlanIds({ pages }: Pick<HistoryCoverage, 'pages'>): Set<string> {
  return new Set(pages.flatMap(({ ids }) => ids))
}

/**
 * Merges one page of an athlete's plan history. Stored plans that are missing in the pages are removed only
 * when all pages are loaded.
 */
export function mergeAssignedPlanHistoryPage(
  current: MobileDataSnapshot,
  page: AssignedPlanHistoryPage,
): MobileDataSnapshot {
  const { athleteId, loadedAt } = page
  const plans = page.plans.filter(plan => plan.athleteId === athleteId)
  const pageIds = plans.map(plan => plan.id)
  const coverage = extendCoverage(getHistoryCoverage(current, athleteId), page, pageIds)

  const confirmed = getLoadedPlanIds(coverage)
  // Keeps today's plan among the current ones. A server in a time zone east of the phone lists it as past
  // some hours before the phone's midnight.
  const unfinished = plans.filter(plan => isCurrentAssignedPlan(plan))
  const elapsed = plans.filter(plan => !unfinished.includes(plan))
  const moved = new Set(pageIds)
  return invalidateChangedAdaptation(current, {
    ...current,
    savedAt: loadedAt,
    assignedPlans: [...current.assignedPlans.filter(plan => !moved.has(plan.id)), ...unfinished],
    assignedPlanHistory: uniqueById([...current.assignedPlanHistory, ...elapsed]).filter(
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
  // Detects that a plan was added or removed on the server in the meantime. The pages have shifted then: one
  // plan appears two times, and another one is missing.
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

/** Returns the number of plans before the first missing page. */
function countContiguous(pages: HistoryCoverage['pages']): number {
  let count = 0
  for (const { offset, ids } of pages) {
    if (offset !== count) break
    count += ids.length
  }
  return count
}
