import { beforeAll, describe, expect, it, onTestFinished } from 'vitest'
import type { AssignedBlock, AssignedSession, ExecutionResult } from '../src/types/training'
import { createServerApp, type ServerApp } from './app'

const NOON = new Date('2026-03-11T12:00:00')
const TODAY = '2026-03-11'
const ARTYOM = 'athlete-artyom'

const EMPTY_VALUES = {
  setsCompleted: null,
  repsCompleted: null,
  weightKg: null,
  durationMinutes: null,
  rpe: null,
}

const GOOD_READINESS = {
  entryDate: TODAY,
  sleepHours: 8,
  sleepQuality: 5,
  generalFeeling: 5,
  fatigueLevel: 1,
  muscleSoreness: 1,
  motivationLevel: 5,
  restingHr: 52,
  bodyWeight: 75,
  painLevel: 0,
  illnessFlag: false,
  feverFlag: false,
}

let server: ServerApp
let now = NOON
const log: string[] = []
beforeAll(() => {
  server = createServerApp({ now: () => now, log: line => log.push(line) })
})

it('reports that the demo team is not from today if it was created yesterday', () => {
  let demoNow = NOON
  const demo = createServerApp({ now: () => demoNow })
  expect(demo.isTeamOfToday()).toBe(true)
  demoNow = new Date('2026-03-12T08:00:00')
  expect(demo.isTeamOfToday()).toBe(false)
})

it('compresses a response to a fifth of its size or less', async () => {
  const url = 'http://localhost:8787/api/v1/plans/assigned'
  const Authorization = `Bearer ${openSession('trener')}`
  const measure = async (encoding: string) => {
    const headers = { Authorization, 'Accept-Encoding': encoding }
    const response = await server.fetch(new Request(url, { headers }))
    return (await response.arrayBuffer()).byteLength
  }
  expect(await measure('gzip')).toBeLessThan((await measure('identity')) / 5)
})

describe('a login session', () => {
  it.each(['coach', 'admin', 'athlete', 'canteen'])(
    'identifies the %s by token and by cookie until the user signs out',
    async role => {
      const { email, password, user } = server.signIns.find(signIn => signIn.role === role) ?? {}
      const signedIn = await request('POST /auth/login', { body: { email, password } })
      expect(signedIn.body).toMatchObject({ user })

      const credentials = [
        { Authorization: `Bearer ${signedIn.body.sessionToken}` },
        { Cookie: signedIn.headers.get('Set-Cookie')?.split(';')[0] ?? '' },
      ]
      for (const headers of credentials)
        expect((await request('GET /auth/me', { headers })).body).toEqual({ user })
      await request('POST /auth/logout', { headers: credentials[0] })
      for (const headers of credentials) expect((await request('GET /auth/me', { headers })).status).toBe(401)
    },
  )

  it('keeps a login session open if another user of the same browser signs out', async () => {
    const [athleteToken, coachToken] = [openSession('artyom'), openSession('trener')]
    const headers = { Authorization: `Bearer ${athleteToken}`, Cookie: `kaldrin_session=${coachToken}` }
    const response = await request('POST /auth/logout', { headers })
    expect(response.headers.get('Set-Cookie')).toBeNull()
    const fetchUser = (token: string) =>
      request('GET /auth/me', { headers: { Authorization: `Bearer ${token}` } })
    expect([(await fetchUser(athleteToken)).status, (await fetchUser(coachToken)).status]).toEqual([401, 200])
  })

  it.each([
    ['a wrong password', 'trener@kaldrin.example'],
    ['an unknown address', 'nobody@kaldrin.example'],
  ])('refuses a sign-in with %s, always with the same message', async (_case, email) => {
    const response = await request('POST /auth/login', { body: { email, password: 'wrong' } })
    expect(response).toMatchObject({ status: 401, body: { message: 'Invalid credentials' } })
  })
})

it('refuses requests from other websites, and requests that contain only the session cookie', async () => {
  const cookie = `kaldrin_session=${openSession('artyom')}`
  const url = 'http://localhost:8787/api/v1/account/deletion-request'
  const send = (headers: Record<string, string>) =>
    server.fetch(new Request(url, { method: 'POST', headers: { Cookie: cookie, ...headers } }))
  expect((await send({})).status).toBe(403)
  // A browser also adds this header without a script, for a URL such as http://name:password@localhost.
  expect((await send({ Authorization: 'Basic bmFtZTpwYXNzd29yZA==' })).status).toBe(403)

  const foreign = await send({ Origin: 'https://foreign.example', 'X-Kaldrin-Mobile': '1' })
  expect([foreign.status, foreign.headers.get('Access-Control-Allow-Origin')]).toEqual([403, null])
  const shell = await send({ Origin: 'capacitor://localhost', 'X-Kaldrin-Mobile': '1' })
  expect([shell.status, shell.headers.get('Access-Control-Allow-Origin')]).toEqual([
    200,
    'capacitor://localhost',
  ])
})

describe('a report of a block', () => {
  it('stores one report for each idempotency key, and replaces it with a newer report of the same block', async () => {
    const { block, sendReport } = await prepareReport()
    const first = await sendReport('a', 'key-1')
    expect(await sendReport('changed on the way', 'key-1')).toMatchObject({ status: 200, body: first.body })
    await sendReport('b', 'key-2')
    const results = await fetchResults('vera')
    expect(results.filter(result => result.assignedBlockId === block.id)).toMatchObject([{ notes: 'b' }])
  })

  it('refuses a report if its session was cancelled or restored after the form was opened', async () => {
    const { plan, session, sendReport } = await prepareReport()
    const path = `PATCH /plans/assigned/${plan.id}/sessions/${session.id}/status`
    const cancel = { as: 'trener', body: { status: 'cancelled', expectedRevision: 0, reason: 'Болезнь' } }
    expect((await request(path, cancel)).body.assignedPlan.day.cancelledSessions).toMatchObject([
      { id: session.id, statusRevision: 1, cancellationReason: 'Болезнь' },
    ])
    expect((await request(path, cancel)).status).toBe(409)
    expect((await sendReport('c', 'key-3')).status).toBe(409)

    const restored = await request(path, { as: 'trener', body: { status: 'scheduled', expectedRevision: 1 } })
    expect(restored.body.assignedPlan.day.sessions.map(getId)).toEqual(plan.day.sessions.map(getId))
    expect((await sendReport('c', 'key-4')).status).toBe(409)
    expect((await sendReport('c', 'key-5', 2)).status).toBe(200)
  })

  it('refuses to correct a report with an exercise that its block does not have', async () => {
    const path = 'coach/athletes/athlete-daria/execution'
    const { body } = await request(`GET /${path}?entryDate=2026-03-10`, { as: 'trener' })
    const exercise = { ...EMPTY_VALUES, assignedExerciseId: 'another', completed: true }
    const correction = { correctionReason: 'Уточнено', completed: true, exercises: [exercise] }
    const report = body.results.find(({ exerciseResults }: ExecutionResult) => !exerciseResults?.length)
    const response = await request(`PATCH /${path}/${report.id}`, { as: 'trener', body: correction })
    expect(response.status).toBe(409)
  })

  it('adds the ID of an acknowledged coach response to all reports of the session', async () => {
    const yesterday = await request(`GET /coach/athletes/athlete-magomed/execution?entryDate=2026-03-10`, {
      as: 'trener',
    })
    const [source] = yesterday.body.results
    const coachResponse = {
      recordType: 'coach_diary_response',
      schemaVersion: 1,
      sourceExecutionResultId: source.id,
      decision: 'no_change',
      message: 'Хорошо',
      sourceAuthority: 'coach_entered',
      requiresAcknowledgement: true,
      noAutoApply: true,
    }
    const saved = await request('POST /coach/diary', {
      as: 'trener',
      body: {
        athleteId: 'athlete-magomed',
        assignedPlanId: source.assignedPlanId,
        entryDate: '2026-03-10',
        scope: 'tasks',
        assignedBlockIds: [source.assignedBlockId],
        assignedExerciseIds: [],
        notes: `KALDRIN_COACH_RESPONSE_V1:${JSON.stringify(coachResponse)}`,
      },
    })
    const { id } = saved.body.entry
    expect((await request(`POST /diary/${id}/acknowledgement`, { as: 'artyom' })).status).toBe(404)
    expect((await request(`POST /diary/${id}/acknowledgement`, { as: 'magomed' })).status).toBe(200)
    const after = await fetchResults('magomed', '2026-03-10')
    expect(after).toHaveLength(3)
    for (const result of after) expect(result.notes).toContain(`"acknowledgedCoachResponseIds":["${id}"]`)
  })
})

it('lists the plan of today as active, and past plans as completed', async () => {
  const { body } = await request(`GET /plans/assigned?scope=active&athleteId=${ARTYOM}`, { as: 'artyom' })
  const days = body.assignedPlans.map((plan: { day: { dayDate: string } }) => plan.day.dayDate).sort()
  expect(days[0]).toBe(TODAY)

  const pages = await Promise.all(
    [0, 40].map(offset =>
      request(`GET /plans/assigned?scope=history&limit=40&offset=${offset}`, { as: 'artyom' }),
    ),
  )
  const { totalCount } = pages[0]?.body.pageInfo ?? {}
  const plans = pages.flatMap(page => page.body.assignedPlans)
  expect(new Set(plans.map(plan => plan.id)).size).toBe(totalCount)
  expect(plans.every(plan => plan.status === 'completed' && plan.day.dayDate < TODAY)).toBe(true)
})

it('deletes a future plan with its changes, and archives a plan of today', async () => {
  const remove = (day: string) => request(`DELETE /plans/assigned/plan-kirill-${day}`, { as: 'trener' })
  const fetchChanges = async () =>
    (await request('GET /plans/assigned-changes', { as: 'kirill' })).body.changes
  const [futurePlan] = (await request('GET /plans/assigned?scope=all&entryDate=2026-03-12', { as: 'kirill' }))
    .body.assignedPlans
  const [exercise] = futurePlan.day.sessions.flatMap((session: AssignedSession) =>
    session.blocks.flatMap(block => block.exercises ?? []),
  )
  const path = `PATCH /plans/assigned/${futurePlan.id}/exercises/${exercise.id}`
  const before = await fetchChanges()
  await request(path, { as: 'trener', body: { ...exercise, targetSets: 9 } })
  expect(await fetchChanges()).toHaveLength(before.length + 1)

  expect((await remove('2026-03-12')).body).toEqual({ historyPreserved: false })
  expect(await fetchChanges()).toEqual(before)
  expect((await remove('2026-03-12')).status).toBe(404)
  expect((await remove(TODAY)).body).toEqual({ historyPreserved: true })
  expect(await remove(TODAY)).toMatchObject({
    status: 409,
    body: { message: 'План уже убран из расписания. Обновите данные.' },
  })
})

describe('a comment on the day of a future plan', () => {
  const [athleteId, entryDate] = ['athlete-timur', '2026-03-13']
  const assignedPlanId = `plan-timur-${entryDate}`
  const comment = { athleteId, assignedPlanId, entryDate, scope: 'day', notes: 'Отдохни' }
  const sendComment = (body: object) => request('POST /coach/diary', { as: 'trener', body })

  it('refuses a comment on a plan if the comment has another date than the plan', async () => {
    expect((await sendComment({ ...comment, entryDate: TODAY })).status).toBe(400)
  })

  it('keeps a removed future plan in the history if a coach has commented on it', async () => {
    expect((await sendComment(comment)).status).toBe(200)
    expect((await request(`DELETE /plans/assigned/${assignedPlanId}`, { as: 'trener' })).body).toEqual({
      historyPreserved: true,
    })
    const { body } = await request('GET /plans/assigned?scope=history&limit=1', { as: 'timur' })
    expect(body.assignedPlans.map(getId)).toEqual([assignedPlanId])
  })
})

it('shows coaches the usual heart rate and weight of each athlete, but not the service code', async () => {
  const { body } = await request('GET /coach/athletes', { as: 'trener' })
  const artyom = body.athletes.find(({ athleteId }: { athleteId: string }) => athleteId === ARTYOM)
  expect(artyom).toMatchObject({ baselineRestingHr: 52, baselineWeightKg: 75.6 })
  expect(artyom).not.toHaveProperty('serviceCode')
})

it('logs errors of the app without control characters', async () => {
  const error = {
    context: 'render',
    platform: 'ios',
    message: '\u001b[2J\u009bКнопка\rпропала',
    stack: ' \n',
  }
  expect((await request('POST /client-errors', { as: 'artyom', body: error })).status).toBe(204)
  expect(log.at(-1)).toBe('Error in the application (render, ios): [2JКнопкапропала\n')
})

it('creates the same number of future plans for each new demo team, whatever the date is', async () => {
  const countFuturePlans = async (now: string) => {
    const other = createServerApp({ now: () => new Date(now) })
    const user = other.signIns.find(({ role }) => role === 'coach')?.user
    const headers = { Authorization: `Bearer ${user && other.openSession(user)}` }
    const url = 'http://localhost:8787/api/v1/plans/assigned'
    const { assignedPlans } = await (await other.fetch(new Request(url, { headers }))).json()
    return assignedPlans.length
  }
  const inMay = await countFuturePlans('2026-05-01T09:00:00')
  expect(inMay).toBeGreaterThan(100)
  expect(await countFuturePlans('2026-03-11T09:00:00')).toBe(inMay)
})

it('calculates the readiness from the answers, and a newer entry replaces that of the same day', async () => {
  const send = (body: object) =>
    request('POST /readiness', { as: 'artyom', body: { ...GOOD_READINESS, ...body } })
  expect((await send({})).body.entry).toMatchObject({
    athleteId: ARTYOM,
    score: 100,
    status: 'green',
    explanation: [],
  })
  const fever = await send({ feverFlag: true })
  expect(fever.body.entry).toMatchObject({ score: 59, status: 'red', explanation: [{ code: 'fever' }] })
  expect((await request('GET /readiness/today', { as: 'artyom' })).body).toEqual(fever.body)
})

it('accepts a readiness entry for tomorrow as soon as that day has begun in some time zone', async () => {
  onTestFinished(() => {
    now = NOON
  })
  const send = () =>
    request('POST /readiness', { as: 'vera', body: { ...GOOD_READINESS, entryDate: '2026-03-12' } })
  // In the easternmost time zone, UTC+14, the next day begins at 10:00 UTC.
  now = new Date('2026-03-11T09:30:00Z')
  expect(await send()).toMatchObject({
    status: 400,
    body: { message: 'entryDate cannot be in the future' },
  })
  now = new Date('2026-03-11T10:30:00Z')
  expect((await send()).status).toBe(200)
})

it('keeps the sleep data and the samples of a day if a later request contains only steps', async () => {
  const day = {
    entryDate: TODAY,
    provider: 'apple-health',
    sourceDevice: 'Watch',
    syncedAt: NOON.toISOString(),
  }
  const sleep = { durationMinutes: 455, startTime: '2026-03-10T20:00:00Z', endTime: '2026-03-11T04:00:00Z' }
  const send = (body: object) =>
    request('POST /device-health/daily-summaries', { as: 'nikita', body: { ...day, ...body } })
  await send({ sleep, samples: [{ metric: 'heart_rate', sampledAt: '2026-03-11T05:00:00Z', value: 61 }] })
  await send({ rawPayload: { steps: 4000 } })
  const { body } = await request('GET /device-health/daily-summaries', { as: 'nikita' })
  expect(body.summaries).toMatchObject([{ sleep: { durationMinutes: 455 }, rawPayload: { steps: 4000 } }])
  const samples = await request(`GET /device-health/samples?metric=heart_rate&entryDate=${TODAY}`, {
    as: 'nikita',
  })
  expect(samples.body.samples).toMatchObject([{ sampledAt: '2026-03-11T05:00:00.000Z', value: 61 }])
})

it('notifies the last user who has registered a phone, and shows the notification to nobody else', async () => {
  const installationId = '3f2b8c1e-5d4a-4b6f-9c7d-0123456789ab'
  const phone = { installationId, platform: 'android', token: 'token' }
  for (const as of ['ilya', 'artyom']) await request('POST /notifications/devices', { as, body: phone })
  await request(`DELETE /notifications/devices/${installationId}`, { as: 'ilya' })

  const { plan, session } = await fetchTodaysPlan('artyom')
  const [exercise] = session.blocks.flatMap((block: AssignedBlock) => block.exercises ?? [])
  await request(`PATCH /plans/assigned/${plan.id}/exercises/${exercise.id}`, {
    as: 'trener',
    body: { ...exercise, targetRpe: 3 },
  })
  const [, id] = log.at(-1)?.match(/^Notification for artyom@.+ notificationId: '(.+)'/) ?? []
  const { body } = await request(`GET /notifications/${id}/target`, { as: 'artyom' })
  expect(body.target).toMatchObject({ assignedPlanId: plan.id, entryDate: TODAY, kind: 'assignment_changed' })
  expect((await request(`GET /notifications/${id}/target`, { as: 'ilya' })).status).toBe(404)
})

const DEEPLY_NESTED = Array.from({ length: 1000 }).reduce<object>(inner => ({ inner }), {})
const WATCH_DAY = { entryDate: TODAY, provider: 'apple-health', syncedAt: NOON.toISOString() }

it.each([
  ['a text that is not JSON', 'readiness', 'nonsense'],
  ['a list instead of an object', 'readiness', []],
  ['a text instead of a number', 'readiness', { ...GOOD_READINESS, sleepHours: '8' }],
  ['an infinite number', 'readiness', JSON.stringify(GOOD_READINESS).replace('52', '1e999')],
  ['a date that does not exist', 'readiness', { ...GOOD_READINESS, entryDate: '2026-02-30' }],
  ['an invalid timestamp', 'device-health/daily-summaries', { ...WATCH_DAY, syncedAt: 'day 1' }],
  [
    'an object with 1000 levels',
    'device-health/daily-summaries',
    { ...WATCH_DAY, rawPayload: DEEPLY_NESTED },
  ],
])('responds to %s with status 400 and nothing but a message', async (_case, path, body) => {
  const response = await request(`POST /${path}`, { as: 'artyom', body })
  expect(response.status).toBe(400)
  expect(Object.keys(response.body)).toEqual(['message'])
})

interface RequestOptions {
  as?: string | null
  headers?: Record<string, string> | undefined
  body?: unknown
}

async function request(name: string, { as, headers, body }: RequestOptions = {}) {
  const [method = '', path] = name.split(' ')
  const response = await server.fetch(
    new Request(`http://localhost:8787/api/v1${path}`, {
      method,
      headers: {
        'X-Kaldrin-Mobile': '1',
        ...(as ? { Authorization: `Bearer ${openSession(as)}` } : {}),
        ...headers,
      },
      ...(body === undefined ? {} : { body: typeof body === 'string' ? body : JSON.stringify(body) }),
    }),
  )
  const text = await response.text()
  return { status: response.status, headers: response.headers, body: text ? JSON.parse(text) : null }
}

function openSession(login: string): string {
  const signIn = server.signIns.find(({ email }) => email.startsWith(`${login}@`))
  if (!signIn) throw new Error(`The demo team has no ${login}`)
  return server.openSession(signIn.user)
}

function getId({ id }: { id: string }): string {
  return id
}

async function prepareReport() {
  const { plan, session, block } = await fetchTodaysPlan('vera', 0)
  const report = { ...EMPTY_VALUES, assignedPlanId: plan.id, assignedBlockId: block.id, completed: true }
  const sendReport = (notes: string, key: string, expectedSessionStatusRevision = 0) =>
    request('POST /execution', {
      as: 'vera',
      headers: { 'Idempotency-Key': key },
      body: { ...report, notes, expectedSessionStatusRevision },
    })
  return { plan, session, block, sendReport }
}

async function fetchTodaysPlan(login: string, sessionIndex = -1) {
  const { body } = await request(`GET /plans/assigned?scope=all&entryDate=${TODAY}`, { as: login })
  const [plan] = body.assignedPlans
  const session = plan.day.sessions.at(sessionIndex)
  return { plan, session, block: session.blocks[0] }
}

async function fetchResults(
  login: string,
  day = TODAY,
): Promise<{ assignedBlockId: string; notes: string }[]> {
  return (await request(`GET /execution?scope=all&entryDate=${day}`, { as: login })).body.results
}
