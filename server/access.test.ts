import { beforeAll, expect, it } from 'vitest'
import { parseCoachDiaryResponse } from '../src/lib/diary/coach-diary-response'
import type { UserRole } from '../src/types/session'
import { apiRoutes } from './app'
import { openDatabase } from './database'
import { DEMO_ATHLETES, DEMO_USERS } from './demo/people'
import { createDemoTeam } from './demo/team'
import type { RecordKind, RecordTypes } from './records'
import { Server } from './server'

const ATHLETE: UserRole[] = ['athlete']
const COACHES: UserRole[] = ['coach', 'admin']
const ATHLETES_AND_COACHES: UserRole[] = ['athlete', 'coach', 'admin']
const COACHES_AND_CANTEEN: UserRole[] = ['coach', 'admin', 'canteen']
const EVERYONE: UserRole[] = ['athlete', 'coach', 'admin', 'canteen']

/** The roles that may use each endpoint. Contains all endpoints that need a session. */
const ENDPOINTS: Record<string, UserRole[]> = {
  'GET /auth/me': EVERYONE,
  'GET /account/deletion-request': EVERYONE,
  'POST /account/deletion-request': EVERYONE,
  'DELETE /account/deletion-request': EVERYONE,
  'POST /client-errors': EVERYONE,
  'GET /notifications/capabilities': EVERYONE,
  'POST /notifications/devices': EVERYONE,
  'DELETE /notifications/devices/:installationId': EVERYONE,
  'GET /notifications/:id/target': EVERYONE,
  'GET /plans/assigned': ATHLETES_AND_COACHES,
  'DELETE /plans/assigned/:planId': COACHES,
  'PATCH /plans/assigned/:planId/sessions/:sessionId/status': COACHES,
  'PATCH /plans/assigned/:planId/exercises/:exerciseId': COACHES,
  'GET /plans/assigned-changes': ATHLETES_AND_COACHES,
  'POST /plans/assigned-changes/:changeId/acknowledgement': ATHLETE,
  'GET /execution': ATHLETE,
  'POST /execution': ATHLETE,
  'GET /coach/athletes/:athleteId/execution': COACHES,
  'PATCH /coach/athletes/:athleteId/execution/:resultId': COACHES,
  'GET /diary': ATHLETE,
  'POST /diary/:entryId/acknowledgement': ATHLETE,
  'GET /coach/diary': COACHES,
  'POST /coach/diary': COACHES,
  'GET /readiness/today': ATHLETE,
  'GET /readiness/day': ATHLETE,
  'GET /readiness/recent': ATHLETE,
  'POST /readiness': ATHLETE,
  'GET /coach/athletes/:athleteId/readiness': COACHES,
  'GET /adapted-plan': ATHLETE,
  'GET /coach/athletes/:athleteId/adapted-plan': COACHES,
  'GET /competitions': ATHLETES_AND_COACHES,
  'GET /competition-plans': ATHLETES_AND_COACHES,
  'POST /competition-results': COACHES,
  'GET /device-health/daily-summaries': ATHLETE,
  'POST /device-health/daily-summaries': ATHLETE,
  'GET /device-health/samples': ATHLETE,
  'GET /device-health/workouts': ATHLETE,
  'POST /device-health/workouts': ATHLETE,
  'POST /device-health/workout-links': ATHLETE,
  'DELETE /device-health/workout-links/:linkId': ATHLETE,
  'GET /coach/athletes/:athleteId/device-health': COACHES,
  'GET /coach/athletes/:athleteId/device-workouts': COACHES,
  'POST /coach/athletes/:athleteId/device-workout-links': COACHES,
  'DELETE /coach/athletes/:athleteId/device-workout-links/:linkId': COACHES,
  'GET /menstrual-journal': ATHLETE,
  'PUT /menstrual-journal/consent': ATHLETE,
  'PUT /menstrual-journal/episodes/:episodeId': ATHLETE,
  'DELETE /menstrual-journal/episodes/:episodeId': ATHLETE,
  'GET /coach/athletes/:athleteId/menstrual-journal': ['coach'],
  'GET /coach/athletes': COACHES,
  'GET /coach/ai-day-reviews': COACHES,
  'GET /coach/ai-day-review/status': COACHES,
  'POST /coach/athletes/:athleteId/ai-day-review': COACHES,
  'GET /nutrition/day': EVERYONE,
  'POST /nutrition/orders': COACHES,
  'POST /nutrition/orders/:orderId/versions': COACHES,
  'POST /nutrition/orders/:orderId/send': COACHES,
  'POST /nutrition/orders/:orderId/accept': ['canteen'],
  'POST /nutrition/orders/:orderId/meals/:mealId/issue': ['canteen'],
  'POST /nutrition/orders/:orderId/meals/:mealId/intake': ATHLETE,
  'POST /nutrition/daily-targets': COACHES,
  'POST /nutrition/daily-targets/:targetId/versions': COACHES,
  'POST /nutrition/daily-targets/:targetId/versions/:versionId/publish': COACHES,
  'POST /nutrition/daily-targets/:targetId/versions/:versionId/cancel': COACHES,
  'GET /nutrition/athlete-plan/week': ATHLETES_AND_COACHES,
  'GET /nutrition/week': COACHES,
  'POST /nutrition/week/drafts': COACHES,
  'GET /nutrition/weekly-templates': COACHES,
  'POST /nutrition/weekly-templates': COACHES,
  'POST /nutrition/canteens': COACHES,
  'POST /nutrition/canteens/:canteenId/invitations': COACHES,
  'GET /nutrition/canteens/:canteenId/recipes': COACHES_AND_CANTEEN,
  'POST /nutrition/canteens/:canteenId/recipes': COACHES_AND_CANTEEN,
  'POST /nutrition/canteens/:canteenId/recipes/:recipeId/versions': COACHES_AND_CANTEEN,
  'POST /nutrition/canteens/:canteenId/recipes/:recipeId/versions/:versionId/verify': COACHES,
  'POST /nutrition/canteens/:canteenId/recipes/:recipeId/versions/:versionId/retire': COACHES,
  'POST /nutrition/canteens/:canteenId/recipes/:recipeId/versions/:versionId/calculate-portion':
    COACHES_AND_CANTEEN,
}

/** One user of each role, in the order of `EVERYONE`. */
const LOGINS = ['artyom', 'trener', 'admin', 'stolovaya']

const NOON = new Date('2026-03-11T12:00:00')
const TODAY = '2026-03-11'
const [ARTYOM, ILYA] = ['athlete-artyom', 'athlete-ilya']

const server = new Server(
  openDatabase(),
  () => NOON,
  () => {},
)
const api = apiRoutes(server)

beforeAll(() => {
  server.records.runInTransaction(() => createDemoTeam(server))
  for (const user of DEMO_USERS) server.accounts.save(user, '')
})

it('lists the roles for every endpoint that needs a session', () => {
  const endpoints = api.routes.map(({ method, path }) => `${method} ${path}`)
  const worksWithoutSession = (name: string) =>
    ['ALL ', 'POST /auth/', 'POST /nutrition/invitations/'].some(start => name.startsWith(start))
  expect(endpoints.filter(name => !worksWithoutSession(name)).sort()).toEqual(Object.keys(ENDPOINTS).sort())
})

it.each(Object.entries(ENDPOINTS))(
  'allows %s only for %j, and responds 401 without a session',
  async (endpoint, roles) => {
    const name = endpoint.replace(':athleteId', ARTYOM).replaceAll(/:\w+/g, 'nothing')
    const statuses = await Promise.all(LOGINS.map(login => fetchStatus(name, login)))
    expect(EVERYONE.filter((_, index) => statuses[index] !== 403)).toEqual(roles)
    expect(Math.max(...statuses)).toBeLessThan(500)
    expect(await fetchStatus(name, null)).toBe(401)
  },
)

it('responds 403 or 404 if the request is for records of another athlete', async () => {
  const [artyom, ilya] = [readRecords(ARTYOM), readRecords(ILYA)]
  const link = {
    assignedPlanId: artyom.report.assignedPlanId,
    assignedBlockId: artyom.report.assignedBlockId,
    deviceWorkoutId: ilya.link.deviceWorkoutId,
  }
  const attempts: [name: string, login: string, body?: object][] = [
    ['POST /execution', 'artyom', ilya.report],
    [`POST /diary/${ilya.coachResponse.id}/acknowledgement`, 'artyom'],
    [`POST /plans/assigned-changes/${ilya.change.id}/acknowledgement`, 'artyom'],
    ['POST /device-health/workout-links', 'artyom', link],
    [`DELETE /device-health/workout-links/${ilya.link.id}`, 'artyom'],
    [`POST /coach/athletes/${ARTYOM}/device-workout-links`, 'trener', link],
    [`DELETE /coach/athletes/${ARTYOM}/device-workout-links/${ilya.link.id}`, 'trener'],
    [`PATCH /coach/athletes/${ARTYOM}/execution/${ilya.report.id}`, 'trener', {}],
    ['POST /coach/diary', 'trener', { ...ilya.coachResponse, athleteId: ARTYOM }],
  ]
  for (const [name, login, body] of attempts)
    expect([name, await fetchStatus(name, login, body)]).toEqual([name, 404])

  expect(await fetchStatus(`GET /plans/assigned?athleteId=${ILYA}`, 'artyom')).toBe(403)
  expect(await fetchStatus('GET /plans/assigned?athleteId=nobody', 'trener')).toBe(403)
  expect(await fetchStatus('GET /coach/athletes/nobody/readiness', 'trener')).toBe(403)
})

it('shows a canteen only its own orders, without the names of athletes', async () => {
  const fetchOrderIds = async () => {
    const text = await (await request('GET /nutrition/day', 'stolovaya')).text()
    for (const { login, fullName } of DEMO_ATHLETES) {
      expect(text).not.toContain(login)
      expect(text).not.toContain(fullName)
    }
    return JSON.parse(text).nutrition.orders.map(({ orderId }: { orderId: string }) => orderId)
  }
  const [order] = server.records.list('nutrition-order', { day: TODAY })
  expect(await fetchOrderIds()).toContain(order?.id)
  if (order) server.records.save('nutrition-order', { ...order, canteenId: 'another' })
  expect(await fetchOrderIds()).not.toContain(order?.id)
})

async function fetchStatus(name: string, login: string | null, body?: object): Promise<number> {
  return (await request(name, login, body)).status
}

async function request(name: string, login: string | null, body: object = {}): Promise<Response> {
  const [method = '', path = ''] = name.split(' ')
  return api.request(path, {
    method,
    headers: {
      'X-Kaldrin-Mobile': '1',
      ...(login && { Authorization: `Bearer ${server.accounts.openSession(`user-${login}`)}` }),
    },
    ...(method !== 'GET' && { body: JSON.stringify(body) }),
  })
}

function readRecords(athleteId: string) {
  const readFirst = <Kind extends RecordKind>(kind: Kind, matches = (_: RecordTypes[Kind]) => true) => {
    const record = server.records.list(kind, { athleteId }).find(matches)
    if (!record) throw new Error(`The demo team has no ${kind} of ${athleteId}`)
    return record
  }
  return {
    report: readFirst('execution'),
    coachResponse: readFirst('diary', ({ notes }) => parseCoachDiaryResponse(notes) !== null),
    change: readFirst('prescription-change'),
    link: readFirst('device-workout-link'),
  }
}
