/*
 * Tests when a paged plan history counts as complete, since only then may stored plans that the
 * server no longer lists be removed. The snapshots after one and two pages are built once and
 * shared by the tests. That works because a merge returns a new snapshot and leaves its input
 * unchanged.
 */
import { describe, expect, it } from 'vitest'
import { makePlan } from '../../tests/records'
import type { AssignedPlanHistoryPage, MobileDataSnapshot } from '../types/snapshot'
import { getHistoryCoverage, mergeAssignedPlanHistoryPage } from './plan-history'
import { createEmptySnapshot } from './snapshot'

const deletedOnServer = makePlan('deleted', '2025-01-01')
const planOfOtherAthlete = makePlan('other', '2025-01-01', { athleteId: 'boris' })

/**
 * Plans are numbered from the offset unless firstPlan says otherwise, so consecutive pages fit
 * together without gaps or repeats.
 */
function mergePage(
  snapshot: MobileDataSnapshot,
  offset: number,
  { totalCount = 45, firstPlan = offset, legacyComplete = false } = {},
): MobileDataSnapshot {
  // With 45 plans, the page at offset 40 has min(20, 5) = 5 plans and no successor.
  const count = Math.min(20, totalCount - offset)
  const page: AssignedPlanHistoryPage = {
    athleteId: 'anna',
    plans: Array.from({ length: count }, (_, index) => makePlan(`plan ${firstPlan + index}`, '2025-02-01')),
    pageInfo: { offset, limit: 20, totalCount, hasMore: offset + count < totalCount },
    legacyComplete,
    loadedAt: '2025-03-10T12:00:00Z',
  }
  return mergeAssignedPlanHistoryPage(snapshot, page)
}

describe('mergeAssignedPlanHistoryPage', () => {
  const empty = { ...createEmptySnapshot(), assignedPlanHistory: [deletedOnServer, planOfOtherAthlete] }
  const first = mergePage(empty, 0)
  const second = mergePage(first, 20)

  it('removes a plan that no page contains only after the last page', () => {
    expect(getHistoryCoverage(first, 'anna')).toMatchObject({ nextOffset: 20, hasMore: true })
    expect(getHistoryCoverage(second, 'anna')).toMatchObject({ nextOffset: 40, hasMore: true })
    expect(second.assignedPlanHistory).toContain(deletedOnServer)

    const complete = mergePage(second, 40)
    expect(getHistoryCoverage(complete, 'anna')).toMatchObject({
      nextOffset: 45,
      hasMore: false,
      complete: true,
    })
    expect(complete.assignedPlanHistory).not.toContain(deletedOnServer)
    expect(complete.assignedPlanHistory).toContain(planOfOtherAthlete)
    // The 45 plans of the three pages and the one of the other athlete.
    expect(complete.assignedPlanHistory).toHaveLength(46)
  })

  // A new total discards the earlier pages, and so does a missing first page: the remaining page
  // starts at 20, so no plans are contiguous from 0. With firstPlan 19, 'plan 19' is listed twice,
  // giving 39 different ids among 40.
  it.each([
    ['the total number has changed', () => mergePage(first, 20, { totalCount: 46 })],
    ['a plan appears a second time', () => mergePage(first, 20, { firstPlan: 19 })],
    ['the first page is missing', () => mergePage(empty, 20)],
  ])('starts again with the first page if %s', (_, read) => {
    const snapshot = read()
    expect(getHistoryCoverage(snapshot, 'anna')).toMatchObject({
      nextOffset: 0,
      hasMore: true,
      complete: false,
    })
    expect(snapshot.assignedPlanHistory).toContain(deletedOnServer)
  })

  it('treats a response without page information as the complete history', () => {
    const complete = mergePage(second, 0, { totalCount: 3, legacyComplete: true })
    expect(getHistoryCoverage(complete, 'anna')).toMatchObject({ complete: true, hasMore: false })
    // Of the 45 loaded plans only the three in the response remain, plus the other athlete's.
    expect(complete.assignedPlanHistory).toHaveLength(4)
  })
})
