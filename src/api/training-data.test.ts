/*
 * Runs `loadTrainingData` through a real `MobileApiClient` while `answerRequests` stands in for
 * the server. Each test names the exact method and address it answers, so a changed query
 * parameter shows up as a failed domain. The recorded requests then show how many were sent and
 * with which headers. The clock is set to the morning of the requested day, because plans and
 * readiness depend on what counts as today.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerRequests } from '../../tests/api-answers'
import { planOf, resultOf } from '../../tests/records'
import type { AssignedPlan } from '../types/training'
import { MobileApiClient } from './client'

const DAY = '2026-03-11'
const client = new MobileApiClient('https://team.example/api/v1', 'token')
// The time has no offset, so it is local time and the date is the same in any time zone. Without
// fake timers, this mocks only `Date`.
beforeEach(() => void vi.setSystemTime('2026-03-11T08:00:00'))
afterEach(() => void vi.useRealTimers())

const scope = { athleteId: 'a1', entryDate: DAY }
const ofDay = { id: 'of the day', ...scope }
const ofOtherAthlete = { id: 'of another athlete', athleteId: 'a2', entryDate: DAY }

test('loads the day of an athlete, and lists a domain that could not be loaded as unavailable', async () => {
  const plan = planOf([], { athleteId: 'a1' })
  const requests = answerRequests({
    [`GET /plans/assigned?scope=all&athleteId=a1&entryDate=${DAY}`]: {
      assignedPlans: [plan, planOf({ dayDate: '2026-03-12' }, { id: 'p2', athleteId: 'a1' })],
    },
    [`GET /execution?scope=all&entryDate=${DAY}`]: {
      results: [
        resultOf('b1', { athleteId: 'a1' }),
        resultOf('b2', { athleteId: 'a1', assignedPlanId: 'stored' }),
      ],
    },
    [`GET /diary?athleteId=a1&entryDate=${DAY}`]: { entries: [ofDay, ofOtherAthlete] },
    [`GET /readiness/day?date=${DAY}`]: { entry: null },
    [`GET /plans/assigned-changes?athleteId=a1&entryDate=${DAY}`]: { changes: 'none' },
  })
  // Result `b2` has no date of its own. It gets 2026-03-10 from this stored plan and is left out
  // of the day. Without the stored plan, `execution` as a whole would be unavailable.
  const stored = planOf({ dayDate: '2026-03-10' }, { id: 'stored', athleteId: 'a1' })
  expect(
    await client.loadTrainingData('athlete', { ...scope, planMode: 'day', knownPlans: [stored] }),
  ).toEqual({
    scope: { ...scope, planMode: 'day' },
    loadedAt: expect.any(String),
    domains: {
      plans: [plan],
      execution: [resultOf('b1', { athleteId: 'a1' })],
      diary: [ofDay],
      readiness: [],
    },
    unavailable: ['prescriptionChanges'],
  })
  expect(requests.every(request => request.headers.get('X-Expected-Athlete-Id') === 'a1')).toBe(true)
})

test("loads today's plans separately if the server's day is already over", async () => {
  const tomorrow = planOf({ dayDate: '2026-03-12' }, { id: 'p2', athleteId: 'a1' })
  const ofToday = (status: AssignedPlan['status']) => planOf([], { id: status, athleteId: 'a1', status })
  const answers = {
    'GET /plans/assigned?scope=active&athleteId=a1': { assignedPlans: [tomorrow] },
    [`GET /plans/assigned?scope=all&athleteId=a1&entryDate=${DAY}`]: {
      assignedPlans: [ofToday('completed'), ofToday('archived')],
    },
  }
  // Without `planMode` the mode is "active", so the first request has no date and a second one
  // asks for today.
  const read = () => client.loadTrainingData('athlete', { ...scope, domains: ['plans'] })
  answerRequests(answers)
  const { domains } = await read()
  expect(domains.plans).toEqual([tomorrow, { ...ofToday('completed'), status: 'active' }])

  // If the second request fails, tomorrow's plan is dropped too: an incomplete list of plans must
  // not look complete.
  answerRequests({ ...answers, [`GET /plans/assigned?scope=all&athleteId=a1&entryDate=${DAY}`]: 503 })
  expect(await read()).toMatchObject({ domains: {}, unavailable: ['plans'] })
})

test('uses the endpoints for coaches, with one request for each domain', async () => {
  const requests = answerRequests({
    [`GET /coach/athletes/a1/execution?scope=all&entryDate=${DAY}`]: {
      results: [resultOf('b1', { athleteId: 'a1', assignedPlanId: 'unknown' })],
    },
    'GET /coach/athletes/a1/adapted-plan': {
      adaptedPlan: { athleteId: 'a1', dayDate: '2026-03-10' },
    },
  })
  // The repeated domain is requested once. `execution` fails because no known plan dates its
  // result, `adaptedPlan` because it is of the day before.
  const domains = ['execution', 'adaptedPlan', 'execution'] as const
  expect(await client.loadTrainingData('coach', { ...scope, domains })).toMatchObject({
    domains: {},
    unavailable: expect.arrayContaining(['execution', 'adaptedPlan']),
  })
  expect(requests).toHaveLength(2)
  expect(requests[0]?.headers.has('X-Expected-Athlete-Id')).toBe(false)
})

test('does not request the readiness entry of a future day', async () => {
  // It is still the evening before the requested day. The skipped domain appears neither in
  // `domains` nor in `unavailable`, because nothing failed.
  vi.setSystemTime('2026-03-10T23:00:00')
  const requests = answerRequests({})
  const loaded = await client.loadTrainingData('athlete', { ...scope, domains: ['readiness'] })
  expect(loaded).toMatchObject({ domains: {}, unavailable: [] })
  expect(requests).toEqual([])
})

test('rejects if the server refuses access or the caller cancels the load', async () => {
  answerRequests({ [`GET /diary?athleteId=a1&entryDate=${DAY}`]: 403 })
  const options = { ...scope, domains: ['diary'] as const }
  await expect(client.loadTrainingData('athlete', options)).rejects.toMatchObject({ statusCode: 403 })
  // The signal is aborted before the load starts. The caller gets its own reason back, not a
  // result with `diary` unavailable.
  const signal = AbortSignal.abort(new Error('Другой день'))
  await expect(client.loadTrainingData('athlete', { ...options, signal })).rejects.toThrow('Другой день')
  await expect(client.loadTrainingData('canteen', options)).rejects.toMatchObject({ statusCode: 403 })
})
