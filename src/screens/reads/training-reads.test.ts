// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { makePlan } from '../../../tests/records'
import { ATHLETE, COACH, openSignedInApp, type SignedInApp, settle } from '../../../tests/signed-in-app'
import { addDays, todayValue } from '../../lib/dates'

/**
 * Checks the reads of training data and plan history by counting the requests sent to a test
 * server and looking at which response ends up in the state. Held responses make requests overlap,
 * so a test can choose the order in which they end. Most tests use the athlete's app that is
 * opened before each test, while those about a coach open their own.
 */
const TODAY = todayValue()
const PLANS = 'GET /plans/assigned'

let athlete: SignedInApp

beforeEach(() => {
  athlete = openSignedInApp(ATHLETE)
  athlete.records['/plans/assigned'] = { assignedPlans: [makePlan('plan', TODAY)] }
})

/**
 * Without `force`, a repeated read within a second sends nothing. With it, the read ignores that
 * limit but still joins a running request for the plans.
 */
const readPlans = (force = false) => athlete.app.reads.refreshTrainingData({ domains: ['plans'], force })

it('sends one request for two calls at the same time, and changes no data if the response is the same as before', async () => {
  const { app, server } = athlete
  // The second call is forced but joins the first, because only forced reads of the adapted plan
  // are always sent. The third call comes within a second of the response, so the count stays at
  // 1.
  await Promise.all([readPlans(), readPlans(true)])
  await readPlans()
  expect(server.seen(PLANS)).toHaveLength(1)
  expect(app.state.data.assignedPlans).toHaveLength(1)

  const shown = app.state.data
  await readPlans(true)
  expect(server.seen(PLANS)).toHaveLength(2)
  // Compares the object itself: even an equal copy would fail, because it would count as new data.
  expect(app.state.data).toBe(shown)
})

it('does not render if a full refresh has just loaded the same data', async () => {
  const { app, records } = athlete
  records['/execution'] = { results: [] }
  await app.refresh.refreshData(true)
  const page = app.root.firstElementChild
  expect(app.state.data.assignedPlans).toHaveLength(1)
  await app.reads.refreshTrainingData({ force: true })
  // Finding the same element object shows that the page was not built again.
  expect(app.root.firstElementChild).toBe(page)
  // The data still counts as loaded.
  expect(Object.keys(app.state.data.trainingCoverage ?? {})).toContain(
    JSON.stringify(['anna', 'execution', TODAY]),
  )
})

it('discards a response if a training write has begun after its request, and applies the next one', async () => {
  const { app, server, records } = athlete
  const old = server.hold(PLANS)
  const overtaken = readPlans()
  await settle(server)
  // Makes the first request unwanted. The counter is also part of the key for running requests, so
  // the next read sends its own request instead of waiting for the old one.
  app.assignedSessionMutationGeneration += 1
  records['/plans/assigned'] = { assignedPlans: [makePlan('plan', TODAY, { templateName: 'new' })] }
  await readPlans()
  old.release()
  await overtaken
  expect(app.state.data.assignedPlans.map(plan => plan.templateName)).toEqual(['new'])
})

it('fetches the data of an athlete again if the coach selects this athlete during the request for the team', async () => {
  const { app, server, records } = openSignedInApp(COACH, { selectedAthleteId: 'anna' })
  const note = {
    id: 'note',
    athleteId: 'boris',
    entryDate: TODAY,
    updatedAt: `${TODAY}T08:00:00Z`,
    notes: '',
    assignedBlockIds: [],
    assignedExerciseIds: [],
  }
  records['/coach/diary'] = { entries: [note] }
  const answer = server.hold('GET /coach/diary')
  const overview = app.reads.refreshTrainingData({ athleteId: 'boris', domains: ['diary'], planMode: 'day' })
  await settle(server)
  // The running request was sent while "anna" was selected, so this change means that its response
  // will be discarded. The reads for "boris" must not join it, or the note would never be shown.
  app.dayChoice.updateSelectedDayDate(TODAY, undefined, 'boris')
  answer.release()
  await Promise.all([overview, settle(server)])
  expect(app.state.data.coachDiaryEntries.map(entry => entry.id)).toEqual(['note'])
})

it.each(['is loaded', 'is still being loaded'])(
  'fetches a new adapted plan after the plan has changed while the old one %s',
  async former => {
    const { app, server, records } = athlete
    const adaptedPlan = {
      assignedPlanId: 'plan',
      athleteId: 'anna',
      dayDate: TODAY,
      explanation: [],
      sessions: [],
    }
    records['/adapted-plan'] = { adaptedPlan }
    await readPlans()
    const answer = server.hold('GET /adapted-plan')
    // Releasing now lets the first adapted plan load. Otherwise its request is still waiting when
    // the plans change.
    if (former === 'is loaded') answer.release()
    app.reads.refreshTrainingData({ domains: ['adaptedPlan'] })
    await settle(server)
    expect(app.state.data.adaptedPlan).toEqual(former === 'is loaded' ? adaptedPlan : null)

    records['/plans/assigned'] = { assignedPlans: [makePlan('plan', TODAY, { templateName: 'new' })] }
    records['/adapted-plan'] = { adaptedPlan: { ...adaptedPlan, explanation: ['new'] } }
    // The two cases reach the new adapted plan in different ways. If the old one is loaded,
    // applying the changed plans removes it and starts another request. If it is still being
    // loaded, its response is dropped because the plans of the day differ from those at its start,
    // and the request is repeated.
    await readPlans(true)
    answer.release()
    await settle(server)
    expect(app.state.data.adaptedPlan?.explanation).toEqual(['new'])
  },
)

describe('the history of plans', () => {
  const LAST_WEEK = addDays(TODAY, -7)
  const past = makePlan('past', LAST_WEEK, { status: 'completed' })
  // Each page contains one plan, whatever the limit says, so the next page starts at `offset + 1`.
  // With a total of 2, offset 0 has more (1 < 2) and offset 1 is the last page (2 < 2 is false).
  const pageOf = (offset: number, totalCount: number) => ({
    assignedPlans: [{ ...past, id: `past ${offset}` }],
    pageInfo: { offset, limit: 20, totalCount, hasMore: offset + 1 < totalCount },
  })

  it('keeps a newer plan that another request has loaded in the meantime', async () => {
    const { app, server, records } = athlete
    records['/plans/assigned'] = pageOf(0, 1)
    const answer = server.hold(PLANS)
    const history = app.reads.loadPlanHistory()
    await settle(server)
    records['/plans/assigned'] = { assignedPlans: [{ ...past, id: 'past 0', templateName: 'new' }] }
    // Loads the same plan, "past 0", as part of a single day while the history page is held. The
    // older copy in that page must not replace it.
    await app.reads.refreshTrainingData({ domains: ['plans'], entryDate: LAST_WEEK, planMode: 'day' })
    answer.release()
    await history

    expect(app.state.data.assignedPlanHistory.map(plan => plan.templateName)).toEqual(['new'])
    expect(app.state.data.historyCoverage?.['anna']?.complete).toBe(true)
  })

  it('reloads all pages of the plan history in a refresh, even if the coach selects another athlete meanwhile', async () => {
    const { app, server } = openSignedInApp(COACH, { selectedAthleteId: 'anna' })
    const answerPages = (...offsets: number[]) => {
      for (const offset of offsets) server.answer(PLANS, pageOf(offset, 3))
    }
    answerPages(0, 1)
    await app.reads.loadPlanHistory()
    await app.reads.loadPlanHistory(true)

    answerPages(0, 1)
    // Reads from the first page again, with `force` because the history was fetched a moment ago.
    // Both loaded pages must be requested again, or the list would shrink to one.
    const reading = app.reads.loadPlanHistory(false, true, true)
    app.setQuietly({ selectedAthleteId: 'boris' })
    // The spy is created after the first two loads, so it counts only what the refresh applies.
    const applied = vi.spyOn(app, 'changeData')
    await reading
    expect(server.seen(PLANS).map(request => request.query.get('offset'))).toEqual(['0', '1', '0', '1'])
    // All pages are applied at once, so no render shows a shorter list.
    expect(applied).toHaveBeenCalledOnce()
    expect(app.state.data.historyCoverage?.['anna']?.pages).toHaveLength(2)
  })

  it('repeats the request for the page that has failed before it fetches others', async () => {
    const { app, server, records } = athlete
    records['/plans/assigned'] = pageOf(0, 2)
    await app.reads.loadPlanHistory()
    server.refuse(PLANS, 503)
    await app.reads.loadPlanHistory(true)
    const plansUi = app.getPlansUi()
    expect(plansUi).toMatchObject({ historyError: 'Ошибка API 503', historyRetryOffset: 1 })

    records['/plans/assigned'] = pageOf(1, 2)
    // Called without `more`, yet it asks for offset 1, because the failed offset is remembered and
    // comes first. The requested offsets are therefore 0, 1 and 1.
    await app.reads.loadPlanHistory()
    expect(server.seen(PLANS).map(request => request.query.get('offset'))).toEqual(['0', '1', '1'])
    // `plansUi` was taken before the retry, so this relies on the same object being changed in
    // place.
    expect(plansUi).toMatchObject({ historyError: null, historyLoading: false, historyRetryOffset: null })
    expect(app.state.data.assignedPlanHistory).toHaveLength(2)
  })
})
