/*
 * Checks which history pages `loadAssignedPlanHistoryPage` accepts, using canned server answers
 * instead of a network. The first table varies the response and expects either a page or an error
 * with status 502. The second varies the requested range and expects status 400 before anything is
 * sent.
 */
import { expect, test } from 'vitest'
import { answerRequests, nameRequest } from '../../tests/api-answers'
import { planOf } from '../../tests/records'
import { MobileApiClient } from './client'

const client = new MobileApiClient('https://team.example/api/v1', 'token')
const plans = (...ids: string[]) => ids.map(id => planOf([], { id, athleteId: 'a1' }))
/**
 * The limit is fixed at 2 and has to equal the one in `options` below, otherwise each page would
 * be rejected for its limit alone.
 */
const page = (offset: number, totalCount: number, hasMore: boolean) => ({
  offset,
  limit: 2,
  totalCount,
  hasMore,
})

// Each row holds the case name, the requested offset, the response and the expected page
// information. Null in the last place means that the page must be rejected.
test.each([
  [
    'accepts the first of two pages',
    0,
    { assignedPlans: plans('p1', 'p2'), pageInfo: page(0, 3, true) },
    page(0, 3, true),
  ],
  [
    'accepts the last page',
    2,
    { assignedPlans: plans('p3'), pageInfo: page(2, 3, false) },
    page(2, 3, false),
  ],
  [
    'accepts a response without page information as the complete history',
    0,
    { assignedPlans: plans('p1') },
    { ...page(0, 1, false), limit: 1 },
  ],
  [
    'rejects a page with another offset',
    2,
    { assignedPlans: plans('p1'), pageInfo: page(0, 3, false) },
    null,
  ],
  [
    'rejects a page that contains a plan two times',
    0,
    { assignedPlans: plans('p1', 'p1'), pageInfo: page(0, 2, false) },
    null,
  ],
  ['rejects an empty page if more are expected', 0, { assignedPlans: [], pageInfo: page(0, 3, true) }, null],
  [
    'rejects a last page if plans are missing',
    0,
    { assignedPlans: plans('p1', 'p2'), pageInfo: page(0, 3, false) },
    null,
  ],
  [
    'rejects a page with a plan of another athlete',
    0,
    { assignedPlans: [planOf([], { athleteId: 'a2' })], pageInfo: page(0, 1, false) },
    null,
  ],
])('%s', async (_case, offset, response, pageInfo) => {
  const requests = answerRequests({
    [`GET /plans/assigned?scope=history&athleteId=a1&limit=2&offset=${offset}`]: response,
  })
  const options = { athleteId: 'a1', offset, limit: 2 }
  // Turns a rejection into a value, so that one assertion can cover both outcomes.
  const loaded = await client.loadAssignedPlanHistoryPage('coach', options).catch(error => error)
  expect(loaded).toMatchObject(
    pageInfo
      ? { plans: response.assignedPlans, pageInfo, legacyComplete: !('pageInfo' in response) }
      : { statusCode: 502 },
  )
  expect(requests.map(nameRequest)).toHaveLength(1)
})

// The values lie just outside the allowed ranges, such as 101 for a maximum of 100. A field that a
// row omits gets its default.
test.each([{ offset: -1 }, { offset: 0.5 }, { limit: 0 }, { limit: 101 }])(
  'rejects a page with %j without sending a request',
  async range => {
    const requests = answerRequests({})
    const loading = client.loadAssignedPlanHistoryPage('athlete', { athleteId: 'a1', ...range })
    await expect(loading).rejects.toMatchObject({ statusCode: 400 })
    expect(requests).toEqual([])
  },
)
