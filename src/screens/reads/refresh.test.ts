// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { WebStorage } from '../../../tests/app/web-storage'
import { makePlan } from '../../../tests/records'
import { COACH, openSignedInApp, type SignedInApp, settle } from '../../../tests/signed-in-app'
import { todayValue } from '../../lib/dates'
import { SESSION_KEY } from '../../storage/signed-in-user'
import { loadSnapshot } from '../../storage/stored-snapshot'
import type { MobileApp } from '../app/mobile-app'
import { beginOperation } from '../common/user-operation'

/**
 * Checks full refreshes of a signed-in coach's app against a test server, mainly what happens when
 * something else changes the app while a refresh is running. Many tests follow the same steps:
 * hold the response to the plans request, start a refresh without awaiting it, let the other
 * requests settle, make the change, then release the response and await the refresh. The hold must
 * be placed before the refresh starts, and the change must come after `settle`, or the two would
 * not overlap as intended. `coach` and `app` are opened anew before each test, and tests change
 * the server's answers by replacing entries in `coach.records`.
 */
let coach: SignedInApp
let app: MobileApp

beforeEach(() => {
  coach = openSignedInApp(COACH, { selectedScreen: 'plans', selectedAthleteId: 'anna' })
  app = coach.app
  // Adds to the records that the app was opened with, so answers for other paths stay. The plan is
  // named "old" so that a test can tell by the name which response the data came from.
  Object.assign(coach.records, {
    '/coach/athletes': { athletes: [{ athleteId: 'anna', fullName: 'Анна Ким' }] },
    '/plans/assigned': { assignedPlans: [makePlan('plan', todayValue(), { templateName: 'old' })] },
    '/coach/athletes/anna/execution': { results: [] },
  })
})

it('keeps newer plans that a smaller request has loaded during a full refresh', async () => {
  const { records, server } = coach
  const plans = server.hold('GET /plans/assigned')
  const refresh = app.refresh.refreshData()
  // Lets the refresh send its plans request while the record still contains the old plan. Without
  // this, the request could be sent after the replacement below, and both requests would return
  // the new plan.
  await settle(server)

  records['/plans/assigned'] = {
    assignedPlans: [makePlan('plan', todayValue(), { templateName: 'new' })],
  }
  // This request begins later but ends first. It can be awaited before the release because the
  // hold does not stop it.
  await app.reads.refreshTrainingData({ domains: ['plans'] })
  plans.release()
  await refresh

  const namesOf = (data: typeof app.state.data) => data.assignedPlans.map(plan => plan.templateName)
  expect(namesOf(app.state.data)).toEqual(['new'])
  // The stored snapshot is checked too, because a late response could leave the screen right but
  // save the old plan for the next start.
  expect(namesOf(loadSnapshot(COACH.id))).toEqual(['new'])
  // The other data of the full refresh is applied.
  expect(app.state.data.athletes).toHaveLength(1)
})

it('keeps menus that were requested during a full refresh, and the error of another operation', async () => {
  const { records, server } = coach
  // The id of the canteen shows which of the two requests the menus came from.
  const serve = (canteenId: string) => {
    const day = { role: 'coach', date: todayValue(), dailyTargets: [], orders: [] }
    records['/nutrition/day'] = { nutrition: { ...day, facilities: [{ id: canteenId }] } }
  }
  serve('old')
  const plans = server.hold('GET /plans/assigned')
  const refresh = app.refresh.refreshData(true)
  await settle(server)
  serve('new')
  await app.nutrition.day.refreshNutritionData(true)
  // Sets an error in the middle of the refresh, as another operation would. The refresh succeeds
  // afterwards and must not clear an error that isn't its own.
  app.update({ error: 'refused' })
  plans.release()
  await refresh
  expect(app.state).toMatchObject({
    data: { athletes: { length: 1 }, nutrition: { facilities: [{ id: 'new' }] } },
    error: 'refused',
  })
})

describe('the busy flag', () => {
  // Each case has a text for the test name and a change that is made while the refresh waits for
  // the plans.
  const cases: [string, (app: MobileApp) => void][] = [
    ['another athlete', app => app.dayChoice.updateSelectedDayDate(todayValue(), undefined, 'boris')],
    ['another day', app => app.dayChoice.updateSelectedDayDate('2024-02-29')],
    [
      'a training write',
      app => {
        // Training reads compare this counter with its value at their start, so adding one is
        // enough to make the running ones outdated.
        app.assignedSessionMutationGeneration += 1
      },
    ],
    ['a newer refresh', app => app.refresh.refreshData(true)],
  ]
  it.each(cases)(
    'clears the busy flag if the refresh that set it is outdated by %s',
    async (_case, overtake) => {
      const plans = coach.server.hold('GET /plans/assigned')
      const refresh = app.refresh.refreshData()
      await settle(coach.server)
      expect([app.state.isBusy, app.root.dataset['busyWith']]).toEqual([true, 'refreshData'])

      // The result isn't awaited, so a newer refresh can still be running when the older one ends.
      overtake(app)
      plans.release()
      await refresh
      expect([app.state.isBusy, app.root.dataset['busyWith']]).toEqual([false, ''])
    },
  )

  it.each([true, false])(
    'keeps the busy flag if another operation has set it during the refresh (silent refresh: %s)',
    async isSilent => {
      const plans = coach.server.hold('GET /plans/assigned')
      const refresh = app.refresh.refreshData(isSilent)
      await settle(coach.server)
      // If the refresh isn't silent, the flag is already true here and its value doesn't change.
      // The refresh must still notice that the flag now belongs to somebody else, so looking at
      // the value alone is not enough.
      app.update({ isBusy: true })
      plans.release()
      await refresh
      expect(app.state.isBusy).toBe(true)
    },
  )
})

it('shows the selected athlete even if the storage is full', async () => {
  const storage = new WebStorage()
  // Copies the session before the storage becomes full, so that the coach is still signed in with
  // the replaced storage.
  storage.setItem(SESSION_KEY, localStorage.getItem(SESSION_KEY) ?? '')
  storage.isFull = true
  vi.stubGlobal('localStorage', storage)
  coach.records['/coach/athletes'] = { athletes: [{ athleteId: 'anna' }, { athleteId: 'boris' }] }
  coach.records['/coach/athletes/boris/execution'] = { results: [] }
  await app.refresh.refreshData()
  expect(app.state).toMatchObject({ error: null, data: { athletes: { length: 2 } } })

  app.update({ selectedScreen: 'plans' })
  const select = document.querySelector<HTMLSelectElement>('[data-athlete-select]')
  if (!select) throw new Error('The page offers no athletes')
  // Setting the value in a script fires no event, so the change event is dispatched by hand. If
  // the list had no option for this athlete, the value would become empty and the last check would
  // fail.
  select.value = 'boris'
  select.dispatchEvent(new Event('change', { bubbles: true }))
  expect(app.state.selectedAthleteId).toBe('boris')
})

it('fetches the plan history of the athlete whom the first refresh selects for a coach', async () => {
  // On the results screen a coach can select days from the plan history, so this screen needs the
  // history although it isn't open. Without a selected athlete there is nobody to fetch it for
  // until the refresh selects one.
  app.update({ selectedAthleteId: null, selectedScreen: 'results' })
  await app.refresh.refreshData(true)
  await settle(coach.server)
  const scopes = coach.server.seen('GET /plans/assigned').map(({ query }) => query.get('scope'))
  expect([app.state.selectedAthleteId, scopes.at(-1)]).toEqual(['anna', 'history'])
})

it('repeats the request for meals if it was sent before the refresh has selected an athlete', async () => {
  app.update({ selectedAthleteId: null, selectedScreen: 'nutrition' })
  const refresh = app.refresh.refreshData(true)
  // Not awaited, so that the request starts before the refresh has received the athletes. The
  // check looks at the last request, because this early one can't contain the right athlete.
  app.nutrition.day.refreshNutritionData(true)
  await refresh
  await settle(coach.server)
  const athletes = coach.server.seen('GET /nutrition/day').map(({ query }) => query.get('athleteId'))
  expect(athletes.at(-1)).toBe('anna')
})

it('keeps the stored data and shows an error if the server responds with another user', async () => {
  const savedAt = '2026-03-11T08:00:00.000Z'
  app.update({ data: { ...app.state.data, savedAt } })
  // The request itself succeeds, but the id differs from that of the signed-in user. The app must
  // treat this like a failed read and apply nothing from the server.
  coach.records['/auth/me'] = { user: { ...COACH, id: 'somebody' } }
  await app.refresh.refreshData()

  expect(app.state).toMatchObject({
    connection: { session: 'unverified', failedReads: ['/auth/me'] },
    error: 'Нет соединения с сервером. Можно работать с сохранёнными данными.',
    isBusy: false,
  })
  expect(app.state.message).toMatch(/^Показаны сохранённые данные от 11 мар/)
  // An unchanged time shows that the refresh has not saved its data over the stored data.
  expect(app.state.data.savedAt).toBe(savedAt)
})

it('refreshes the whole team only after a running refresh of one athlete has ended', async () => {
  coach.records['/coach/athletes'] = { athletes: [{ athleteId: 'anna' }, { athleteId: 'boris' }] }
  const answer = coach.server.hold('GET /plans/assigned')
  const refresh = app.refresh.refreshData(true)
  await settle(coach.server)
  app.root.querySelector<HTMLElement>('.bottom-nav [data-screen=dashboard]')?.click()
  // The click must not reset the time while the refresh is running. The value becomes 0 when the
  // refresh ends, which makes the next full refresh due at once.
  expect(app.lastFullRefreshAt).toBeGreaterThan(0)
  answer.release()
  await refresh
  expect(app.lastFullRefreshAt).toBe(0)
})

it('refreshes the whole team at once if only an outdated refresh is still running', async () => {
  coach.records['/coach/athletes'] = { athletes: [{ athleteId: 'anna' }, { athleteId: 'boris' }] }
  const answer = coach.server.hold('GET /plans/assigned')
  const overtaken = app.refresh.refreshData(true)
  await settle(coach.server)
  // This refresh overtakes the held one and ends before it. The older one is still waiting at the
  // click but no longer counts as running, so the time is reset immediately.
  await app.refresh.refreshData()
  app.root.querySelector<HTMLElement>('.bottom-nav [data-screen=dashboard]')?.click()
  expect(app.lastFullRefreshAt).toBe(0)
  answer.release()
  await overtaken
})

describe('the status lines', () => {
  it('removes the status texts of a failed refresh after the next refresh has succeeded', async () => {
    app.update({ data: { ...app.state.data, savedAt: '2026-03-11T08:00:00.000Z' } })
    // Affects one request, so the first refresh fails and the second one succeeds.
    coach.server.refuse('GET /auth/me', 503)
    await app.refresh.refreshData(true)
    expect(app.state.message).toMatch(/^Показаны сохранённые данные/)
    await app.refresh.refreshData(true)
    expect(app.state).toMatchObject({ error: null, message: null })
  })

  it('keeps the error of an operation that has ended during the refresh', async () => {
    const plans = coach.server.hold('GET /plans/assigned')
    const refresh = app.refresh.refreshData(true)
    await settle(coach.server)
    app.update({ error: 'Задание изменилось' })
    plans.release()
    await refresh
    expect(app.state.error).toBe('Задание изменилось')
  })

  // The first text is the same one that a failed refresh shows. The app therefore can't decide by
  // the text whether an error belongs to a refresh or to a write.
  it.each([
    'Нет соединения с сервером. Можно работать с сохранёнными данными.',
    'Сервер не ответил вовремя. Проверьте интернет и повторите действие.',
  ])('keeps the error of a failed write after later refreshes: %s', async error => {
    const failToRefresh = () => {
      coach.server.lose('GET /auth/me')
      return app.refresh.refreshData(true)
    }
    await failToRefresh()
    // Ends a write with an error between two failed refreshes. From here on, neither a failed nor
    // a successful refresh may replace or remove it.
    beginOperation(app, 'write').end({ error, message: null })
    await failToRefresh()
    expect(app.state).toMatchObject({ error, message: null })
    await app.refresh.refreshData(true)
    expect(app.state.error).toBe(error)
  })

  it('removes the status message after another athlete was selected', () => {
    app.update({ message: 'Сохранено на сервере' })
    app.dayChoice.updateSelectedDayDate(todayValue(), undefined, 'boris')
    expect(app.state.message).toBeNull()
  })
})

it.each(['another day', 'a write'])(
  'repeats a refresh with the next live refresh if it is outdated by %s',
  async by => {
    const plans = coach.server.hold('GET /plans/assigned')
    const refresh = app.refresh.refreshData(true)
    await settle(coach.server)
    if (by === 'a write') app.assignedSessionMutationGeneration += 1
    else app.setQuietly({ selectedDayDate: '2024-02-29' })
    plans.release()
    await refresh
    // With 0 as the time of the last full refresh, the next live refresh fetches everything again
    // instead of waiting for the interval.
    expect(app.lastFullRefreshAt).toBe(0)
  },
)

describe('the deletion of the account', () => {
  const requestOf = (status: string) => ({
    request: { status, requestedAt: '2024-03-01T10:00:00.000Z', scheduledDeletionAt: null },
  })

  // The second value tells if the confirmation must still be open. Only an active request closes
  // it: a cancelled one counts like none.
  it.each([
    ['none', true],
    ['cancelled', true],
    ['requested', false],
  ])(
    'keeps the confirmation of the account deletion open during a silent refresh (state of the request: %s): %s',
    async (status, isOpen) => {
      if (status !== 'none') coach.records['/account/deletion-request'] = requestOf(status)
      app.update({ accountDeletionConfirmationOpen: true })
      await app.refresh.refreshData(true)
      expect(app.state.accountDeletionConfirmationOpen).toBe(isOpen)
    },
  )

  it('keeps the request to delete the account if a refresh that began before the request ends after it', async () => {
    const plans = coach.server.hold('GET /plans/assigned')
    const refresh = app.refresh.refreshData(true)
    await settle(coach.server)
    coach.server.answer('POST /account/deletion-request', requestOf('requested'))
    // The request is made and answered while the refresh is still waiting for the plans. What the
    // refresh read about the account before this is outdated and must not replace the new status.
    await app.account.requestAccountDeletion()
    plans.release()
    await refresh
    expect(app.state.accountDeletionRequest?.status).toBe('requested')
  })
})
