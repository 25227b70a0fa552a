/*
 * Checks the requests that single client methods send: method, path, query, body and headers. The
 * name of each table row is both the title of the test and the key of its prepared answer.
 */
import { expect, test } from 'vitest'
import { answerRequests } from '../../tests/api-answers'
import { MobileApiClient } from './client'

const client = new MobileApiClient('https://team.example/api/v1', 'token')

// The first row has an id with a slash and a question mark. They must be encoded, or the id would
// split the path and start a query.
test.each<[string, () => Promise<unknown>, string | null]>([
  ['DELETE /plans/assigned/a%2Fb%3F', () => client.removeAssignedPlan('a/b?'), null],
  ['GET /nutrition/day?date=2026-03-11', () => client.loadNutritionDay('2026-03-11', ''), null],
  [
    'GET /nutrition/day?date=2026-03-11&athleteId=a1',
    () => client.loadNutritionDay('2026-03-11', 'a1'),
    null,
  ],
  [
    'GET /device-health/workouts?entryDate=2026-03-11&includeSamples=true',
    () => client.listDeviceWorkouts('2026-03-11'),
    null,
  ],
  [
    'DELETE /menstrual-journal/episodes/e1',
    () => client.deleteMenstrualEpisode('e1', 3, 'a1'),
    '{"expectedVersion":3}',
  ],
  ['POST /diary/d1/acknowledgement', () => client.acknowledgeCoachDiaryResponse('d1', 'k1'), null],
  [
    'POST /nutrition/canteens/c1/recipes/r1/versions/v1/retire',
    () => client.retireNutritionRecipe('c1', 'r1', 'v1', 2, 'k1'),
    '{"expectedVersion":2}',
  ],
])('sends %s', async (name, call, body) => {
  const requests = answerRequests({ [name]: 204 })
  await call()
  const [request] = requests
  // A request without a body yields an empty text, which becomes null to match the table.
  expect((await request?.text()) || null).toBe(body)
  // A missing header reads as null, so body && expects null where no body is sent. If no request
  // was sent at all, the value is undefined and the assertion fails.
  expect(request?.headers.get('Content-Type')).toBe(body && 'application/json')
})

test('sends a readiness entry with the id of the expected athlete, if it is known', async () => {
  const requests = answerRequests({ 'POST /readiness': 204 })
  // The content of the payload is irrelevant here, since only the header is checked.
  const payload = {} as Parameters<MobileApiClient['submitReadiness']>[0]
  await client.submitReadiness(payload, 'k1', 'a1')
  await client.submitReadiness(payload, 'k2', null)
  expect(requests.map(request => request.headers.get('X-Expected-Athlete-Id'))).toEqual(['a1', null])
})
