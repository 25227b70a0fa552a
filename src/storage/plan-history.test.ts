import { describe, expect, it } from 'vitest'
import { makePlan } from '../../tests/records'
import type { AssignedPlanHistoryPage, MobileDataSnapshot } from '../types/snapshot'
import { getHistoryCoverage, mergeAssignedPlanHistoryPage } from './plan-history'
import { createEmptySnapshot } from './snapshot'

const local = makePlan('local', '2025-01-01')
const otherAthletes = makePlan('other', '2025-01-01', { athleteId: 'boris' })

function readPage(
  snapshot: MobileDataSnapshot,
  offset: number,
  { totalCount = 45, firstPlan = offset, legacyComplete = false } = {},
): MobileDataSnapshot {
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

describe('reading the plan history page by page', () => {
  const empty = { ...createEmptySnapshot(), assignedPlanHistory: [local, otherAthletes] }
  const first = readPage(empty, 0)
  const second = readPage(first, 20)

  it('removes an unconfirmed plan only when the history is whole', () => {
    expect(getHistoryCoverage(first, 'anna')).toMatchObject({ nextOffset: 20, hasMore: true })
    expect(getHistoryCoverage(second, 'anna')).toMatchObject({ nextOffset: 40, hasMore: true })
    expect(second.assignedPlanHistory).toContain(local)

    const whole = readPage(second, 40)
    expect(getHistoryCoverage(whole, 'anna')).toMatchObject({
      nextOffset: 45,
      hasMore: false,
      complete: true,
    })
    expect(whole.assignedPlanHistory).not.toContain(local)
    expect(whole.assignedPlanHistory).toContain(otherAthletes)
    expect(whole.assignedPlanHistory).toHaveLength(46)
  })

  it.each([
    ['the server counts another total', () => readPage(first, 20, { totalCount: 46 })],
    ['a plan comes a second time', () => readPage(first, 20, { firstPlan: 19 })],
    ['no page was read before', () => readPage(empty, 20)],
  ])('starts again when %s', (_, read) => {
    const snapshot = read()
    expect(getHistoryCoverage(snapshot, 'anna')).toMatchObject({
      nextOffset: 0,
      hasMore: true,
      complete: false,
    })
    expect(snapshot.assignedPlanHistory).toContain(local)
  })

  it('takes an answer without pages for the whole history', () => {
    const whole = readPage(second, 0, { totalCount: 3, legacyComplete: true })
    expect(getHistoryCoverage(whole, 'anna')).toMatchObject({ complete: true, hasMore: false })
    expect(whole.assignedPlanHistory).toHaveLength(4)
  })
})
