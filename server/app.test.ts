import { beforeAll, describe, expect, it, onTestFinished } from 'vitest'
import type { AssignedBlock, AssignedSession, ExecutionResult } from '../src/types/training'
import { createServerApp, type ServerApp } from './app'

const NOON = new Date('2026-03-11T12:00:00')
const TODAY = '2026-03-11'
const ARTYOM = 'athlete-artyom'

const EMPTY_FIGURES = {
  setsCompleted: null,
  repsCompleted: null,
  weightKg: null,
  durationMinutes: null,
  rpe: null,
}

const GOOD_MORNING = {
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

it('knows the morning after that the demo team has gone quiet', () => {
  let moment = NOON
  const demo = createServerApp({ now: () => moment })
  expect(demo.isTeamOfToday()).toBe(true)
  moment = new Date('2026-03-12T08:00:00')
  expect(demo.isTeamOfToday()).toBe(false)
})

describe('signing in', () => {
  it.each(['coach', 'admin', 'athlete', 'canteen'])(
    'knows the %s by token and by cookie until they sign out',
    async role => {
      const { email, password, user } = server.signIns.find(signIn => signIn.role === role) ?? {}
      const signedIn = await ask('POST /auth/login', { body: { email, password } })
      expect(signedIn.body).toMatchObject({ user })

      const ways = [
        { Authorization: `Bearer ${signedIn.body.sessionToken}` },
        { Cookie: signedIn.headers.get('Set-Cookie')?.split(';')[0] ?? '' },
      ]
      for (const headers of ways) expect((await ask('GET /auth/me', { headers })).body).toEqual({ user })
      await ask('POST /auth/logout', { headers: ways[0] })
      for (const headers of ways) expect((await ask('GET /auth/me', { headers })).status).toBe(401)
    },
  )

  it('ends the session of whoever leaves, and not that of the next user of the same browser', async () => {
    const [leaver, next] = [openSession('artyom'), openSession('trener')]
    const headers = { Authorization: `Bearer ${leaver}`, Cookie: `kaldrin_session=${next}` }
    const answer = await ask('POST /auth/logout', { headers })
    expect(answer.headers.get('Set-Cookie')).toBeNull()
    const askAs = (token: string) => ask('GET /auth/me', { headers: { Authorization: `Bearer ${token}` } })
    expect([(await askAs(leaver)).status, (await askAs(next)).status]).toEqual([401, 200])
  })

  it.each([
    ['a wrong password', 'trener@kaldrin.example'],
    ['an unknown address', 'nobody@kaldrin.example'],
  ])('refuses %s in the same words', async (_case, email) => {
    const answer = await ask('POST /auth/login', { body: { email, password: 'wrong' } })
    expect(answer).toMatchObject({ status: 401, body: { message: 'Invalid credentials' } })
  })
})

it('refuses a page that is not ours, and a form that sends the cookie from elsewhere', async () => {
  const cookie = `kaldrin_session=${openSession('artyom')}`
  const url = 'http://localhost:8787/api/v1/account/deletion-request'
  const send = (headers: Record<string, string>) =>
    server.fetch(new Request(url, { method: 'POST', headers: { Cookie: cookie, ...headers } }))
  expect((await send({})).status).toBe(403)
  // A browser adds this one by itself too, from an address such as http://name:password@localhost.
  expect((await send({ Authorization: 'Basic bmFtZTpwYXNzd29yZA==' })).status).toBe(403)

  const foreign = await send({ Origin: 'https://foreign.example', 'X-Kaldrin-Mobile': '1' })
  expect([foreign.status, foreign.headers.get('Access-Control-Allow-Origin')]).toEqual([403, null])
  const shell = await send({ Origin: 'capacitor://localhost', 'X-Kaldrin-Mobile': '1' })
  expect([shell.status, shell.headers.get('Access-Control-Allow-Origin')]).toEqual([
    200,
    'capacitor://localhost',
  ])
})

describe('a report', () => {
  it('is kept once for its key and once for its block, and stops at a session that has changed', async () => {
    const { plan, session, block } = await openToday('vera', 0)
    const report = {
      ...EMPTY_FIGURES,
      assignedPlanId: plan.id,
      assignedBlockId: block.id,
      completed: true,
      notes: 'a',
    }
    const send = (notes: string, key: string, expectedSessionStatusRevision = 0) =>
      ask('POST /execution', {
        as: 'vera',
        headers: { 'Idempotency-Key': key },
        body: { ...report, notes, expectedSessionStatusRevision },
      })
    const first = await send('a', 'key-1')
    expect(await send('changed on the way', 'key-1')).toMatchObject({ status: 200, body: first.body })
    await send('b', 'key-2')
    const results = await readResults('vera')
    expect(results.filter(result => result.assignedBlockId === block.id)).toMatchObject([{ notes: 'b' }])

    const path = `PATCH /plans/assigned/${plan.id}/sessions/${session.id}/status`
    const cancel = { as: 'trener', body: { status: 'cancelled', expectedRevision: 0, reason: 'Болезнь' } }
    expect((await ask(path, cancel)).body.assignedPlan.day.cancelledSessions).toMatchObject([
      { id: session.id, statusRevision: 1, cancellationReason: 'Болезнь' },
    ])
    expect((await ask(path, cancel)).status).toBe(409)
    expect((await send('c', 'key-3')).status).toBe(409)
    const restored = await ask(path, { as: 'trener', body: { status: 'scheduled', expectedRevision: 1 } })
    expect(restored.body.assignedPlan.day.sessions.map(readId)).toEqual(plan.day.sessions.map(readId))
    expect((await send('c', 'key-4')).status).toBe(409)
    expect((await send('c', 'key-5', 2)).status).toBe(200)
  })

  it('takes no correction of an exercise that its block lacks', async () => {
    const path = 'coach/athletes/athlete-daria/execution'
    const { body } = await ask(`GET /${path}?entryDate=2026-03-10`, { as: 'trener' })
    const exercise = { ...EMPTY_FIGURES, assignedExerciseId: 'another', completed: true }
    const correction = { correctionReason: 'Уточнено', completed: true, exercises: [exercise] }
    const report = body.results.find(({ exerciseResults }: ExecutionResult) => !exerciseResults?.length)
    const answer = await ask(`PATCH /${path}/${report.id}`, { as: 'trener', body: correction })
    expect(answer.status).toBe(409)
  })

  it('learns in every block that the coach’s answer was read', async () => {
    const yesterday = await ask(`GET /coach/athletes/athlete-magomed/execution?entryDate=2026-03-10`, {
      as: 'trener',
    })
    const [source] = yesterday.body.results
    const response = {
      recordType: 'coach_diary_response',
      schemaVersion: 1,
      sourceExecutionResultId: source.id,
    }
    const rest = { decision: 'no_change', message: 'Хорошо', sourceAuthority: 'coach_entered' }
    const notes = `KALDRIN_COACH_RESPONSE_V1:${JSON.stringify({ ...response, ...rest, requiresAcknowledgement: true, noAutoApply: true })}`
    const written = await ask('POST /coach/diary', {
      as: 'trener',
      body: {
        athleteId: 'athlete-magomed',
        assignedPlanId: source.assignedPlanId,
        entryDate: '2026-03-10',
        scope: 'tasks',
        assignedBlockIds: [source.assignedBlockId],
        assignedExerciseIds: [],
        notes,
      },
    })
    const { id } = written.body.entry
    expect((await ask(`POST /diary/${id}/acknowledgement`, { as: 'artyom' })).status).toBe(404)
    expect((await ask(`POST /diary/${id}/acknowledgement`, { as: 'magomed' })).status).toBe(200)
    const after = await readResults('magomed', '2026-03-10')
    expect(after).toHaveLength(3)
    for (const result of after) expect(result.notes).toContain(`"acknowledgedCoachResponseIds":["${id}"]`)
  })
})

it('shows today’s plan as active all day and leaves the past to the paged history', async () => {
  const { body } = await ask(`GET /plans/assigned?scope=active&athleteId=${ARTYOM}`, { as: 'artyom' })
  const days = body.assignedPlans.map((plan: { day: { dayDate: string } }) => plan.day.dayDate).sort()
  expect(days[0]).toBe(TODAY)

  const pages = await Promise.all(
    [0, 40].map(offset =>
      ask(`GET /plans/assigned?scope=history&limit=40&offset=${offset}`, { as: 'artyom' }),
    ),
  )
  const { totalCount } = pages[0]?.body.pageInfo ?? {}
  const plans = pages.flatMap(page => page.body.assignedPlans)
  expect(new Set(plans.map(plan => plan.id)).size).toBe(totalCount)
  expect(plans.every(plan => plan.status === 'completed' && plan.day.dayDate < TODAY)).toBe(true)
})

it('takes a coming plan off the schedule without a trace, and keeps one whose day has come', async () => {
  const remove = (day: string) => ask(`DELETE /plans/assigned/plan-kirill-${day}`, { as: 'trener' })
  const readChanges = async () => (await ask('GET /plans/assigned-changes', { as: 'kirill' })).body.changes
  const [coming] = (await ask('GET /plans/assigned?scope=all&entryDate=2026-03-12', { as: 'kirill' })).body
    .assignedPlans
  const [exercise] = coming.day.sessions.flatMap((session: AssignedSession) =>
    session.blocks.flatMap(block => block.exercises ?? []),
  )
  const path = `PATCH /plans/assigned/${coming.id}/exercises/${exercise.id}`
  const before = await readChanges()
  await ask(path, { as: 'trener', body: { ...exercise, targetSets: 9 } })
  expect(await readChanges()).toHaveLength(before.length + 1)

  expect((await remove('2026-03-12')).body).toEqual({ historyPreserved: false })
  expect(await readChanges()).toEqual(before)
  expect((await remove('2026-03-12')).status).toBe(404)
  expect((await remove(TODAY)).body).toEqual({ historyPreserved: true })
  expect(await remove(TODAY)).toMatchObject({
    status: 409,
    body: { message: 'План уже убран из расписания. Обновите данные.' },
  })
})

it('lists a removed plan in the history at once, when something was said about its day', async () => {
  const [athleteId, entryDate] = ['athlete-timur', '2026-03-13']
  const assignedPlanId = `plan-timur-${entryDate}`
  const comment = { athleteId, assignedPlanId, entryDate, scope: 'day', notes: 'Отдохни' }
  const send = (body: object) => ask('POST /coach/diary', { as: 'trener', body })
  expect((await send({ ...comment, entryDate: TODAY })).status).toBe(400)
  expect((await send(comment)).status).toBe(200)
  expect((await ask(`DELETE /plans/assigned/${assignedPlanId}`, { as: 'trener' })).body).toEqual({
    historyPreserved: true,
  })
  const { body } = await ask('GET /plans/assigned?scope=history&limit=1', { as: 'timur' })
  expect(body.assignedPlans.map(readId)).toEqual([assignedPlanId])
})

it('tells a coach what is usual for each athlete, and keeps the canteen’s code', async () => {
  const { body } = await ask('GET /coach/athletes', { as: 'trener' })
  const artyom = body.athletes.find(({ athleteId }: { athleteId: string }) => athleteId === ARTYOM)
  expect(artyom).toMatchObject({ baselineRestingHr: 52, baselineWeightKg: 75.6 })
  expect(artyom).not.toHaveProperty('serviceCode')
})

it('writes errors of the application to the terminal without what could command it', async () => {
  const error = {
    context: 'render',
    platform: 'ios',
    message: '\u001b[2J\u009bКнопка\rпропала',
    stack: ' \n',
  }
  expect((await ask('POST /client-errors', { as: 'artyom', body: error })).status).toBe(204)
  expect(log.at(-1)).toBe('Error in the application (render, ios): [2JКнопкапропала\n')
})

it('makes the same team for every day, with nothing left of a server before', async () => {
  const countAhead = async (now: string) => {
    const other = createServerApp({ now: () => new Date(now) })
    const user = other.signIns.find(({ role }) => role === 'coach')?.user
    const headers = { Authorization: `Bearer ${user && other.openSession(user)}` }
    const url = 'http://localhost:8787/api/v1/plans/assigned'
    const { assignedPlans } = await (await other.fetch(new Request(url, { headers }))).json()
    return assignedPlans.length
  }
  const inMay = await countAhead('2026-05-01T09:00:00')
  expect(inMay).toBeGreaterThan(100)
  expect(await countAhead('2026-03-11T09:00:00')).toBe(inMay)
})

it('judges a morning by its answers', async () => {
  const send = (body: object) => ask('POST /readiness', { as: 'artyom', body: { ...GOOD_MORNING, ...body } })
  expect((await send({})).body.entry).toMatchObject({
    athleteId: ARTYOM,
    score: 100,
    status: 'green',
    explanation: [],
  })
  const fever = await send({ feverFlag: true })
  expect(fever.body.entry).toMatchObject({ score: 59, status: 'red', explanation: [{ code: 'fever' }] })
  expect((await ask('GET /readiness/today', { as: 'artyom' })).body).toEqual(fever.body)
})

it('takes the morning of an athlete far east of the server, and none that has begun nowhere yet', async () => {
  onTestFinished(() => {
    now = NOON
  })
  const send = () =>
    ask('POST /readiness', { as: 'vera', body: { ...GOOD_MORNING, entryDate: '2026-03-12' } })
  now = new Date('2026-03-11T09:30:00Z')
  expect(await send()).toMatchObject({
    status: 400,
    body: { message: 'entryDate cannot be in the future' },
  })
  now = new Date('2026-03-11T10:30:00Z')
  expect((await send()).status).toBe(200)
})

it('keeps the night when a later reading of the same watch brings only steps', async () => {
  const day = {
    entryDate: TODAY,
    provider: 'apple-health',
    sourceDevice: 'Watch',
    syncedAt: NOON.toISOString(),
  }
  const sleep = { durationMinutes: 455, startTime: '2026-03-10T20:00:00Z', endTime: '2026-03-11T04:00:00Z' }
  const send = (body: object) =>
    ask('POST /device-health/daily-summaries', { as: 'nikita', body: { ...day, ...body } })
  await send({ sleep, samples: [{ metric: 'heart_rate', sampledAt: '2026-03-11T05:00:00Z', value: 61 }] })
  await send({ rawPayload: { steps: 4000 } })
  const { body } = await ask('GET /device-health/daily-summaries', { as: 'nikita' })
  expect(body.summaries).toMatchObject([{ sleep: { durationMinutes: 455 }, rawPayload: { steps: 4000 } }])
  const samples = await ask(`GET /device-health/samples?metric=heart_rate&entryDate=${TODAY}`, {
    as: 'nikita',
  })
  expect(samples.body.samples).toMatchObject([{ sampledAt: '2026-03-11T05:00:00.000Z', value: 61 }])
})

it('notifies the user who registered a phone last, and leads nobody else to the plan', async () => {
  const installationId = '3f2b8c1e-5d4a-4b6f-9c7d-0123456789ab'
  const phone = { installationId, platform: 'android', token: 'token' }
  for (const as of ['ilya', 'artyom']) await ask('POST /notifications/devices', { as, body: phone })
  await ask(`DELETE /notifications/devices/${installationId}`, { as: 'ilya' })

  const { plan, session } = await openToday('artyom')
  const [exercise] = session.blocks.flatMap((block: AssignedBlock) => block.exercises ?? [])
  await ask(`PATCH /plans/assigned/${plan.id}/exercises/${exercise.id}`, {
    as: 'trener',
    body: { ...exercise, targetRpe: 3 },
  })
  const [, id] = log.at(-1)?.match(/^Notification for artyom@.+ notificationId: '(.+)'/) ?? []
  const { body } = await ask(`GET /notifications/${id}/target`, { as: 'artyom' })
  expect(body.target).toMatchObject({ assignedPlanId: plan.id, entryDate: TODAY, kind: 'assignment_changed' })
  expect((await ask(`GET /notifications/${id}/target`, { as: 'ilya' })).status).toBe(404)
})

const BOTTOMLESS = Array.from({ length: 1000 }).reduce<object>(inner => ({ inner }), {})
const WATCH_DAY = { entryDate: TODAY, provider: 'apple-health', syncedAt: NOON.toISOString() }

it.each([
  ['no JSON', 'readiness', 'nonsense'],
  ['a list', 'readiness', []],
  ['a text for a number', 'readiness', { ...GOOD_MORNING, sleepHours: '8' }],
  ['a number beyond all bounds', 'readiness', JSON.stringify(GOOD_MORNING).replace('52', '1e999')],
  ['a day that no calendar has', 'readiness', { ...GOOD_MORNING, entryDate: '2026-02-30' }],
  ['a moment that is none', 'device-health/daily-summaries', { ...WATCH_DAY, syncedAt: 'day 1' }],
  ['a bottomless record', 'device-health/daily-summaries', { ...WATCH_DAY, rawPayload: BOTTOMLESS }],
])('answers %s with a message and never with a stack', async (_case, path, body) => {
  const answer = await ask(`POST /${path}`, { as: 'artyom', body })
  expect(answer.status).toBe(400)
  expect(Object.keys(answer.body)).toEqual(['message'])
})

interface Asking {
  as?: string | null
  headers?: Record<string, string> | undefined
  body?: unknown
}

async function ask(name: string, { as, headers, body }: Asking = {}) {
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

function readId({ id }: { id: string }): string {
  return id
}

async function openToday(login: string, sessionIndex = -1) {
  const { body } = await ask(`GET /plans/assigned?scope=all&entryDate=${TODAY}`, { as: login })
  const [plan] = body.assignedPlans
  const session = plan.day.sessions.at(sessionIndex)
  return { plan, session, block: session.blocks[0] }
}

async function readResults(
  login: string,
  day = TODAY,
): Promise<{ assignedBlockId: string; notes: string }[]> {
  return (await ask(`GET /execution?scope=all&entryDate=${day}`, { as: login })).body.results
}
