import { expect, test } from 'vitest'
import { answerRequests, nameRequest } from '../../tests/api-answers'
import { planOf } from '../../tests/records'
import { MobileApiClient } from './client'

const client = new MobileApiClient('https://team.example/api/v1', 'token')
const plans = (...ids: string[]) => ids.map(id => planOf([], { id, athleteId: 'a1' }))
const page = (offset: number, totalCount: number, hasMore: boolean) => ({
  offset,
  limit: 2,
  totalCount,
  hasMore,
})

test.each([
  [
    'the first of two pages',
    0,
    { assignedPlans: plans('p1', 'p2'), pageInfo: page(0, 3, true) },
    page(0, 3, true),
  ],
  ['the last page', 2, { assignedPlans: plans('p3'), pageInfo: page(2, 3, false) }, page(2, 3, false)],
  ['an answer of an older server', 0, { assignedPlans: plans('p1') }, { ...page(0, 1, false), limit: 1 }],
  ['another offset', 2, { assignedPlans: plans('p1'), pageInfo: page(0, 3, false) }, null],
  ['a plan twice', 0, { assignedPlans: plans('p1', 'p1'), pageInfo: page(0, 2, false) }, null],
  ['more to come but no plans', 0, { assignedPlans: [], pageInfo: page(0, 3, true) }, null],
  ['an end before the last plan', 0, { assignedPlans: plans('p1', 'p2'), pageInfo: page(0, 3, false) }, null],
  [
    'a plan of another athlete',
    0,
    { assignedPlans: [planOf([], { athleteId: 'a2' })], pageInfo: page(0, 1, false) },
    null,
  ],
])('a page of past plans: %s', async (_case, offset, answer, pageInfo) => {
  const requests = answerRequests({
    [`GET /plans/assigned?scope=history&athleteId=a1&limit=2&offset=${offset}`]: answer,
  })
  const options = { athleteId: 'a1', offset, limit: 2 }
  const loaded = await client.loadAssignedPlanHistoryPage('coach', options).catch(error => error)
  expect(loaded).toMatchObject(
    pageInfo
      ? { plans: answer.assignedPlans, pageInfo, legacyComplete: !('pageInfo' in answer) }
      : { statusCode: 502 },
  )
  expect(requests.map(nameRequest)).toHaveLength(1)
})

test.each([{ offset: -1 }, { offset: 0.5 }, { limit: 0 }, { limit: 101 }])(
  'a history page of %j is refused before it is asked for',
  async range => {
    const requests = answerRequests({})
    const loading = client.loadAssignedPlanHistoryPage('athlete', { athleteId: 'a1', ...range })
    await expect(loading).rejects.toMatchObject({ statusCode: 400 })
    expect(requests).toEqual([])
  },
)
