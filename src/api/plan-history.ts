/*
 * Requests one page of history and checks it against the requested athlete and range before
 * returning it. Arguments are checked first, so a bad call costs no request. A response without
 * page information is taken as the whole history; otherwise one contradiction rejects the whole
 * page.
 */
import { isRecord } from '../lib/guards'
import type { UserRole } from '../types/session'
import type { AssignedPlanHistoryPage, AssignedPlanHistoryPageInfo } from '../types/snapshot'
import type { AssignedPlan } from '../types/training'
import type { MobileApiClient } from './client'
import { withQuery } from './paths'
import { MobileApiError } from './request'
import { keepPlanActiveUntilDayEnds, readList } from './responses'

const PAGE_SIZE = 20
const MAX_PAGE_SIZE = 100

export interface HistoryPageOptions {
  athleteId: string
  offset?: number
  limit?: number
  signal?: AbortSignal
}

/**
 * Loads one page of an athlete's past plans. Throws if the response contradicts itself or the request, so
 * that a wrong page is never merged.
 */
export async function loadAssignedPlanHistoryPage(
  client: MobileApiClient,
  role: UserRole,
  { athleteId, offset = 0, limit = PAGE_SIZE, signal }: HistoryPageOptions,
): Promise<AssignedPlanHistoryPage> {
  // The status is set locally, without asking the server. `isAccessRefusal` therefore treats this
  // error like a real refusal.
  if (role === 'canteen' || !athleteId) throw new MobileApiError('History scope is unavailable', 403)
  if (!isCount(offset) || !isCount(limit) || limit < 1 || limit > MAX_PAGE_SIZE) {
    throw new MobileApiError('Invalid history page', 400)
  }
  const path = withQuery('/plans/assigned', { scope: 'history', athleteId, limit, offset })
  const response = await client.request(path, { signal })

  const received = readList<AssignedPlan>(response, 'assignedPlans')
  // Plans of other athletes are dropped here, and the comparison of lengths below notices it: two
  // received and one kept gives a 502.
  const plans = received.filter(plan => plan.athleteId === athleteId).map(keepPlanActiveUntilDayEnds)
  const pageInfo = isRecord(response) ? (response['pageInfo'] ?? null) : null
  const page = { athleteId, plans, loadedAt: new Date().toISOString() }
  if (pageInfo === null) {
    const wholeHistory = { offset: 0, limit: plans.length, totalCount: plans.length, hasMore: false }
    return { ...page, pageInfo: wholeHistory, legacyComplete: true }
  }
  if (received.length !== plans.length || !isConsistentPage(pageInfo, plans, offset, limit)) {
    throw new MobileApiError('History page does not match its scope', 502)
  }
  return { ...page, pageInfo, legacyComplete: false }
}

function isConsistentPage(
  pageInfo: unknown,
  plans: readonly AssignedPlan[],
  offset: number,
  limit: number,
): pageInfo is AssignedPlanHistoryPageInfo {
  if (!isRecord(pageInfo) || !isCount(pageInfo['totalCount'])) return false
  const { totalCount, hasMore } = pageInfo
  // Plans from this offset to the end. The maximum keeps an offset beyond the end from going
  // negative: offset 5 of 3 leaves 0, so only an empty page can pass.
  const rest = Math.max(0, totalCount - offset)
  // With offset 2 and a total of 5, the rest is 3, so two plans require `hasMore` to be true. An
  // empty page that promises more is refused, because an offset advanced by the number of plans
  // would stay where it is.
  return (
    pageInfo['offset'] === offset &&
    pageInfo['limit'] === limit &&
    plans.length <= Math.min(limit, rest) &&
    new Set(plans.map(plan => plan.id)).size === plans.length &&
    hasMore === plans.length < rest &&
    !(hasMore && plans.length === 0)
  )
}

/**
 * Also rejects NaN, fractions and numeric strings. Zero passes, which is why `limit` has a
 * separate lower bound.
 */
function isCount(value: unknown): value is number {
  return Number.isInteger(value) && Number(value) >= 0
}
