/*
 * Checks what a load of one day returns and which requests it sends, for an athlete, a coach, an
 * admin and a canteen. Each test gives answerRequests a table that maps the method and path of a
 * request to its answer, which is a response body, a status code or a function. It then calls
 * loadAppData on the shared client and compares the result, the error or the names of the requests
 * sent. The athlete tests start from a table of empty answers and replace the few that matter,
 * while the coach tests build their table from athlete ids.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerRequests, nameRequest } from '../../tests/api-answers'
import { planOf, resultOf } from '../../tests/records'
import { MobileApiClient } from './client'

const DAY = '2026-03-11'
const client = new MobileApiClient('https://team.example/api/v1', 'token')

// Sets the clock to the morning of DAY, because shouldRequestReadinessDate turns down dates after
// today. Without fake timers this mocks only Date, so the real setTimeout in the test for
// unhandled rejections still fires.
beforeEach(() => void vi.setSystemTime('2026-03-11T08:00:00'))
afterEach(() => void vi.useRealTimers())

/**
 * The tests put plain words into syncedAt, just to tell two versions of the same workout apart.
 */
const workout = (id: string, syncedAt: string) => ({ id, syncedAt })
const readiness = (athleteId: string, entryDate: string, score: number) => ({ athleteId, entryDate, score })

/**
 * Answers for an athlete who has no data on DAY. An explicit null, as in the readiness entry, is a
 * successful answer that nothing exists, whereas a body without the field counts as a failed load.
 */
const ATHLETE_RESPONSES = {
  'GET /plans/assigned?athleteId=a1': { assignedPlans: [] },
  [`GET /plans/assigned?scope=all&athleteId=a1&entryDate=${DAY}`]: { assignedPlans: [] },
  'GET /plans/assigned-changes': { changes: [] },
  'GET /competitions': { competitions: [] },
  'GET /competition-plans': { competitionPlans: [] },
  'GET /diary': { entries: [] },
  'GET /device-health/daily-summaries': { summaries: [] },
  [`GET /device-health/samples?metric=heart_rate&entryDate=${DAY}`]: { samples: [] },
  [`GET /device-health/samples?metric=oxygen_saturation&entryDate=${DAY}`]: { samples: [] },
  [`GET /device-health/samples?metric=stress&entryDate=${DAY}`]: { samples: [] },
  'GET /device-health/workouts?includeSamples=false': { workouts: [] },
  [`GET /device-health/workouts?entryDate=${DAY}&includeSamples=false`]: { workouts: [] },
  'GET /readiness/today': { entry: null },
  'GET /readiness/recent': { entries: [] },
  'GET /adapted-plan': { adaptedPlan: null },
  [`GET /execution?scope=all&entryDate=${DAY}`]: { results: [] },
  [`GET /nutrition/day?date=${DAY}`]: { nutrition: null },
}

test('loads all data of an athlete, and lists the fields that could not be loaded', async () => {
  const own = planOf([], { athleteId: 'a1' })
  // Belongs to DAY and is therefore the only result that the load should return.
  const ofDay = resultOf('b1', { athleteId: 'a1' })
  const ofAnotherDay = resultOf('b2', { athleteId: 'a1', trainingDate: '2026-03-10' })
  // No plan in the answers has the id 'unknown', so this result has no day. It is left out, and
  // executionResults is listed as unavailable although the request succeeded, because the result
  // might belong to DAY.
  const undated = resultOf('b3', { athleteId: 'a1', assignedPlanId: 'unknown' })
  // Mixes successes, failures and incomplete answers. Of the three plans only the first is kept:
  // p2 is not created for a1, and the last one lacks the day from which selectResultsOfDay reads
  // dayDate. The 404 for prescription changes means an empty list, not a failure.
  answerRequests({
    ...ATHLETE_RESPONSES,
    'GET /plans/assigned?athleteId=a1': {
      assignedPlans: [own, planOf([], { id: 'p2' }), { id: 'without a day', athleteId: 'a1' }],
    },
    'GET /plans/assigned-changes': 404,
    'GET /competitions': 500,
    [`GET /device-health/samples?metric=heart_rate&entryDate=${DAY}`]: { samples: [{ value: 60 }] },
    [`GET /device-health/samples?metric=oxygen_saturation&entryDate=${DAY}`]: 500,
    [`GET /device-health/samples?metric=stress&entryDate=${DAY}`]: { samples: [{ value: 20 }] },
    'GET /device-health/workouts?includeSamples=false': {
      workouts: [workout('w1', 'earlier'), workout('w2', 'earlier')],
      links: [{ id: 'l1' }],
    },
    [`GET /device-health/workouts?entryDate=${DAY}&includeSamples=false`]: {
      workouts: [workout('w1', 'later')],
    },
    'GET /readiness/today': {},
    [`GET /execution?scope=all&entryDate=${DAY}`]: { results: [ofDay, ofAnotherDay, undated] },
  })
  // Partial data survives a failure: the samples 60 and 20 are returned although the request for
  // oxygen saturation failed. Workout w1 occurs in both lists, and the version from the request
  // for the day wins, while w2 comes from the general list alone, as does the link l1.
  expect(await client.loadAppData('athlete', DAY, 'a1')).toEqual({
    adaptedPlan: null,
    assignedPlans: [own],
    assignedPlanHistory: [],
    athletes: [],
    coachAiReviews: [],
    coachDiaryEntries: [],
    competitionPlans: [],
    competitions: [],
    deviceHealthSummaries: [],
    deviceHealthSamples: [{ value: 60 }, { value: 20 }],
    deviceWorkoutLinks: [{ id: 'l1' }],
    deviceWorkouts: [workout('w1', 'later'), workout('w2', 'earlier')],
    executionResults: [ofDay],
    readinessEntry: null,
    readinessHistory: [],
    nutrition: null,
    nutritionLoadState: 'empty',
    prescriptionChanges: [],
    prescriptionChangesUnavailable: false,
    loadScope: {
      athleteId: 'a1',
      entryDate: DAY,
      assignedPlansScoped: true,
      executionDateScoped: true,
      historyOmitted: true,
      unavailableFields: expect.toSatisfy((fields: string[]) => {
        // Sorting makes the check independent of the order in which the requests fail. The
        // prescription changes are missing here because their 404 is no failure.
        return fields.sort().join() === 'competitions,deviceHealthSamples,executionResults,readinessEntry'
      }),
    },
  })
})

// Shows which failures end the whole load. Plans and execution results are indispensable, so a 500
// is enough. Competitions and prescription changes end it only if access is refused, and nutrition
// does not end it even then. The last two rows show that one failed request can make two fields
// unavailable.
test.each<[string, number, string]>([
  ['GET /plans/assigned?athleteId=a1', 500, 'fails'],
  [`GET /execution?scope=all&entryDate=${DAY}`, 500, 'fails'],
  ['GET /competitions', 403, 'fails'],
  ['GET /plans/assigned-changes', 401, 'fails'],
  ['GET /plans/assigned-changes', 500, 'returns no prescription changes'],
  [`GET /nutrition/day?date=${DAY}`, 401, 'returns no nutrition data'],
  [
    `GET /plans/assigned?scope=all&athleteId=a1&entryDate=${DAY}`,
    500,
    'lists assignedPlans,adaptedPlan as unavailable',
  ],
  [
    'GET /device-health/workouts?includeSamples=false',
    500,
    'lists deviceWorkouts,deviceWorkoutLinks as unavailable',
  ],
])('if %s returns %i, the load %s', async (name, status, expected) => {
  answerRequests({ ...ATHLETE_RESPONSES, [name]: status })
  // Turns each outcome into a text that the table can hold. An error with another status is
  // returned as it is, so that the failed assertion shows it.
  const outcome = await client.loadAppData('athlete', DAY, 'a1').then(
    ({ prescriptionChanges, nutritionLoadState, loadScope }) => {
      // After a 500 the field is absent, not empty. An empty list is truthy and would pass this
      // check.
      if (!prescriptionChanges) return 'returns no prescription changes'
      return nutritionLoadState === 'unavailable'
        ? 'returns no nutrition data'
        : `lists ${loadScope?.unavailableFields} as unavailable`
    },
    error => (error.statusCode === status ? 'fails' : error),
  )
  expect(outcome).toBe(expected)
})

/**
 * Settles only when the client aborts the request, so the load can finish only if the client gives
 * up waiting by itself.
 */
const neverRespond = ({ signal }: Request) =>
  new Promise<Response>((_, reject) => signal.addEventListener('abort', reject))

// The server's date is the phone's tomorrow, so the list of active plans begins with that day.
test.each<[string, Parameters<typeof answerRequests>[0][string], boolean]>([
  ['returns the adapted plan of today', { adaptedPlan: { dayDate: DAY } }, true],
  ['returns the adapted plan of its own date', { adaptedPlan: { dayDate: '2026-03-12' } }, false],
  ['has no adapted plan', { adaptedPlan: null }, false],
  ['refuses the request', 401, false],
  ['does not respond', neverRespond, false],
])(
  'requests the adapted plan for the date of the phone if the server has another date and %s',
  async (_, response, isLoaded) => {
    // Replaces the timers as well as the date, so that the wait for a missing response takes no
    // real time.
    vi.useFakeTimers({ now: new Date(`${DAY}T20:00:00`) })
    const ofToday = planOf([], { athleteId: 'a1' })
    // Today's plan is only in the answer with scope=all, and the general request for the adapted
    // plan returns null. An adapted plan can thus come only from the second request, which names
    // the date of the phone.
    answerRequests({
      ...ATHLETE_RESPONSES,
      [`GET /plans/assigned?scope=all&athleteId=a1&entryDate=${DAY}`]: { assignedPlans: [ofToday] },
      [`GET /adapted-plan?entryDate=${DAY}`]: response,
    })
    // The load must not be awaited yet, because the fake clock stands still until the next line
    // moves it.
    const load = client.loadAppData('athlete', DAY, 'a1')
    await vi.advanceTimersByTimeAsync(5_000)
    // A plan for another date is dropped instead of shown as today's. Even a 401 only marks
    // adaptedPlan as unavailable here, and the plans still arrive.
    expect(await load).toMatchObject({
      adaptedPlan: isLoaded ? { dayDate: DAY } : null,
      assignedPlans: [ofToday],
      loadScope: { unavailableFields: isLoaded ? [] : ['adaptedPlan'] },
    })
  },
)

// Both requests fail, but loadAppData awaits the prescription changes last, so the 500 from the
// plans wins over the 401. The rejection that nobody awaits any more must be handled all the same.
test('rejects with the first of two errors and leaves no unhandled rejection', async () => {
  const unhandled: unknown[] = []
  const listen = (reason: unknown) => unhandled.push(reason)
  process.prependListener('unhandledRejection', listen)
  answerRequests({
    ...ATHLETE_RESPONSES,
    'GET /plans/assigned-changes': 401,
    'GET /plans/assigned?athleteId=a1': 500,
  })
  await expect(client.loadAppData('athlete', DAY, 'a1')).rejects.toMatchObject({ statusCode: 500 })
  // Node reports unhandled rejections after the pending promise callbacks have run, so the test
  // waits for one timer before it looks at the list.
  await new Promise(resolve => setTimeout(resolve))
  process.removeListener('unhandledRejection', listen)
  expect(unhandled).toEqual([])
})

/**
 * Builds the answers for a coach, with five requests for each id in athleteIds. The nutrition path
 * already has a query, so '?athleteId=a3' becomes '&athleteId=a3' there. For DAY the general
 * readiness list has score 1 and the request for the date has score 3, which reveals the one that
 * was used.
 */
const createCoachResponses = (athleteIds: string[], query = '') => ({
  [`GET /plans/assigned${query}`]: { assignedPlans: [planOf([], { athleteId: 'a1' })] },
  [`GET /plans/assigned-changes${query}`]: { changes: [] },
  [`GET /competitions${query}`]: { competitions: [] },
  [`GET /competition-plans${query}`]: { competitionPlans: [] },
  'GET /coach/athletes': { athletes: [{ athleteId: 'a2' }, { athleteId: 'a1' }] },
  'GET /coach/ai-day-reviews': { reviews: [] },
  'GET /coach/diary': { entries: [] },
  [`GET /nutrition/day?date=${DAY}${query.replace('?', '&')}`]: { nutrition: { date: DAY } },
  ...Object.assign(
    {},
    ...athleteIds.map(id => ({
      [`GET /coach/athletes/${id}/execution?scope=all&entryDate=${DAY}`]: {
        results: [{ id: `result ${id}` }],
      },
      [`GET /coach/athletes/${id}/readiness`]: {
        entries: [readiness(id, DAY, 1), readiness(id, '2026-03-10', 2)],
      },
      [`GET /coach/athletes/${id}/readiness?entryDate=${DAY}`]: { entries: [readiness(id, DAY, 3)] },
      [`GET /coach/athletes/${id}/device-health?entryDate=${DAY}`]: { summaries: [{ id: `summary ${id}` }] },
      [`GET /coach/athletes/${id}/device-workouts?includeSamples=false&entryDate=${DAY}`]: {
        workouts: [workout(`workout ${id}`, '')],
      },
    })),
  ),
})

test('loads the data of all athletes in the team or with a plan if a coach has selected nobody', async () => {
  const responses = createCoachResponses(['a1', 'a2'])
  const requests = answerRequests(responses)
  // The score 3 replaces the 1 for DAY, and the older day keeps its 2. Athlete a1 is in the team
  // and has a plan, but appears once.
  expect(await client.loadAppData('coach', DAY, null)).toMatchObject({
    executionResults: [{ id: 'result a1' }, { id: 'result a2' }],
    readinessHistory: [
      readiness('a1', DAY, 3),
      readiness('a1', '2026-03-10', 2),
      readiness('a2', DAY, 3),
      readiness('a2', '2026-03-10', 2),
    ],
    deviceHealthSummaries: [{ id: 'summary a1' }, { id: 'summary a2' }],
    deviceWorkouts: [{ id: 'workout a1' }, { id: 'workout a2' }],
    nutritionLoadState: 'available',
    loadScope: {
      athleteId: null,
      entryDate: DAY,
      assignedPlansScoped: false,
      executionDateScoped: false,
      unavailableFields: [],
    },
  })
  // Comparing the complete sorted lists proves that no request is missing, superfluous or sent
  // twice.
  expect(requests.map(nameRequest).sort()).toEqual(Object.keys(responses).sort())
})

test('loads only the data of the selected athlete, even without a plan and outside the team', async () => {
  const responses = {
    ...createCoachResponses(['a3'], '?athleteId=a3'),
    'GET /coach/athletes/a3/adapted-plan': { adaptedPlan: null },
  }
  const requests = answerRequests(responses)
  // The server answers with a plan of a1 despite the query for a3, and the load must filter it
  // out. The team members a1 and a2 cause no requests of their own.
  expect(await client.loadAppData('admin', DAY, 'a3')).toMatchObject({
    assignedPlans: [],
    executionResults: [{ id: 'result a3' }],
  })
  expect(requests.map(nameRequest).sort()).toEqual(Object.keys(responses).sort())
})

// An answer without the nutrition field counts as unavailable, not as empty. The scope and the
// flag for prescription changes are absent, because loadAppData returns for a canteen before it
// starts the other loads.
test('loads only the nutrition day for a canteen', async () => {
  const requests = answerRequests({ [`GET /nutrition/day?date=${DAY}`]: {} })
  const loaded = await client.loadAppData('canteen', DAY, null)
  expect(loaded).toMatchObject({ assignedPlans: [], nutrition: null, nutritionLoadState: 'unavailable' })
  expect(loaded).not.toHaveProperty('loadScope')
  expect(loaded).not.toHaveProperty('prescriptionChangesUnavailable')
  expect(requests).toHaveLength(1)
})
