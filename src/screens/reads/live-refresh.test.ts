// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { ATHLETE, COACH, openSignedInApp, type SignedInApp, settle } from '../../../tests/signed-in-app'
import { MobileApiClient } from '../../api/client'
import { TIME_OUT_MESSAGE } from '../../api/request'
import { addDays, todayValue } from '../../lib/dates'
import { html, setMarkup } from '../../lib/markup'
import type { SyncFlushResult } from '../../types/sync'
import type { MobileApp } from '../app/mobile-app'
import type { ScreenId } from '../common/state'
import { beginOperation } from '../common/user-operation'

const TICK_MS = 5_000
const REPORTS = 'GET /coach/athletes/*/execution'
const TEAM = Array.from({ length: 10 }, (_, index) => ({ athleteId: `a${index}`, fullName: '' }))

let coach: SignedInApp
let app: MobileApp

beforeEach(() => {
  // Must come before the app opens, so that its interval and its dates use the fake clock.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  coach = openSignedInApp(COACH, { selectedAthleteId: 'a0' })
  app = coach.app
  // Makes the first full refresh due only after a minute. Otherwise the first tick would start
  // one, and its requests would mix with those that a test counts.
  app.lastFullRefreshAt = Date.now()
  app.live.startLiveDataRefreshLifecycle()
})

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * Moves the clock in steps of one tick and lets the responses arrive after each step:
 * `wait(12_000)` moves it by 5, 5 and 2 seconds. In a single jump, later ticks would run while the
 * flush of the first one is still pending, and `refreshLiveData` would skip them.
 */
async function wait(milliseconds: number): Promise<void> {
  for (let left = milliseconds; left > 0; left -= TICK_MS) {
    vi.advanceTimersByTime(Math.min(left, TICK_MS))
    await settle(coach.server)
  }
}

/** Lists the requests for the reports of a day, one for each athlete. */
function listReportRequests(day: string): string[] {
  const ofDay = coach.server.seen(REPORTS).filter(({ query }) => query.get('entryDate') === day)
  // Counts repeated requests for an athlete once, so the length shows how many athletes were
  // covered, not how often.
  return [...new Set(ofDay.map(({ name }) => name))]
}

describe('the live refresh', () => {
  const firstButton = () => app.root.querySelector('button') as HTMLButtonElement
  const cases: [string, () => void, () => void][] = [
    [
      'the app is hidden',
      () => vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden'),
      () => vi.restoreAllMocks(),
    ],
    ['an operation runs', () => app.update({ isBusy: true }), () => app.update({ isBusy: false })],
    ['a button has the focus', () => firstButton().focus(), () => firstButton().blur()],
    ['a finger is on the page', () => press(firstButton()), () => dispatch(app.root, 'click')],
  ]
  it.each(cases)('waits while %s', async (_case, begin, end) => {
    begin()
    await wait(2 * TICK_MS)
    expect(coach.server.requests).toEqual([])
    end()
    // Leaves time for one more tick, because not every case sends an event when it ends.
    await wait(TICK_MS)
    expect(coach.server.requests).not.toEqual([])
  })

  it('does not fetch data after a flush that has sent something, because the flush does it', async () => {
    const flush = vi.spyOn(app.queue, 'tryFlushQueue')
    // Only the first flush reports a sent write. The second tick uses the real queue, which has
    // nothing to send, so the data is fetched then.
    flush.mockResolvedValueOnce({ syncedCount: 1 } as SyncFlushResult)
    // Makes a full refresh due as well, so that the empty list of requests shows that it is
    // skipped too.
    app.lastFullRefreshAt = 0
    await wait(TICK_MS)
    expect(flush).toHaveBeenCalledWith({ silent: true })
    expect(coach.server.requests).toEqual([])
    await wait(TICK_MS)
    expect(coach.server.requests).not.toEqual([])
  })

  it('fetches the data of the selected athlete, and then of three others at a time', async () => {
    app.update({ data: { ...app.state.data, athletes: TEAM } })
    // Holds back one response per athlete, so that no report request can end and the limit of
    // parallel requests becomes visible.
    const answers = TEAM.map(() => coach.server.hold(REPORTS))
    await wait(2 * TICK_MS)
    const chosenAndThree = ['a0', 'a1', 'a2', 'a3'].map(id => `GET /coach/athletes/${id}/execution`)
    // Even after two ticks, only four requests are on their way: `a0` for the selected athlete,
    // and `a1` to `a3` for the team.
    expect(coach.server.seen(REPORTS).map(request => request.name)).toEqual(chosenAndThree)
    for (const answer of answers) answer.release()
    await settle(coach.server)
    const ofToday = (name: string) =>
      coach.server.seen(name).filter(({ query }) => query.get('entryDate') === todayValue())
    expect(ofToday(REPORTS)).toHaveLength(TEAM.length)
    const answered = ofToday('GET /coach/diary').map(({ query }) => query.get('athleteId'))
    expect(new Set(answered)).toEqual(new Set(TEAM.map(({ athleteId }) => athleteId)))
  })

  // `null` stands for today. Selecting `a1` refreshes the team directly through `fetchDay`,
  // without waiting for a tick.
  const chooseAthlete = () => app.dayChoice.updateSelectedDayDate(null, 'inbox', 'a1')
  it.each([
    ['a minute has passed', 55_000, () => {}],
    ['an athlete is selected', 20_000, chooseAthlete],
  ])(
    'fetches no single athletes during a refresh of the whole team until %s',
    async (_end, milliseconds, end) => {
      app.update({ data: { ...app.state.data, athletes: TEAM } })
      // Never answers the first request of the full refresh, so the refresh can't finish.
      vi.spyOn(MobileApiClient.prototype, 'me').mockReturnValue(new Promise(() => {}))
      app.refresh.refreshData(true)
      await wait(milliseconds)
      expect(listReportRequests(todayValue())).toEqual(['GET /coach/athletes/a0/execution'])
      end()
      await wait(TICK_MS)
      expect(listReportRequests(todayValue())).toHaveLength(TEAM.length)
    },
  )

  it('renders one time for a new report of a team member', async () => {
    app.update({ data: { ...app.state.data, athletes: TEAM } })
    for (const { athleteId } of TEAM) {
      coach.records[`/coach/athletes/${athleteId}/execution`] = { results: [] }
      coach.records[`/coach/athletes/${athleteId}/readiness`] = { entries: [] }
    }
    coach.records['/coach/diary'] = { entries: [] }
    await wait(2 * TICK_MS)
    const entryDate = todayValue()
    const note = { id: 'note', athleteId: 'a1', entryDate, updatedAt: `${entryDate}T08:00:00Z`, notes: '' }
    coach.records['/coach/diary'] = { entries: [{ ...note, assignedBlockIds: [], assignedExerciseIds: [] }] }
    // Starts to count here, so that renders of the first load are left out.
    const render = vi.spyOn(app, 'render')
    await wait(2 * TICK_MS)
    expect(app.state.data.coachDiaryEntries).toHaveLength(1)
    expect(render).toHaveBeenCalledTimes(1)
  })

  describe('on a slow connection', () => {
    const athletes = Array.from({ length: 30 }, (_, index) => ({ athleteId: `a${index}`, fullName: '' }))

    /** Opens each screen for 15 seconds. The server responds after `responseMs` milliseconds. */
    async function openScreens(
      selectedDayDate: string,
      screens: ScreenId[],
      responseMs: number,
    ): Promise<void> {
      const { fetch } = coach.server
      // Passes the request to the test server only after the delay, which runs on the fake clock.
      const answerLate = (...request: Parameters<typeof fetch>) =>
        new Promise<Response>(resolve => setTimeout(() => resolve(fetch(...request)), responseMs))
      vi.stubGlobal('fetch', answerLate)
      app.update({ data: { ...app.state.data, athletes }, selectedDayDate })
      for (const selectedScreen of screens) {
        app.update({ selectedScreen })
        // Uses steps of one second instead of `wait`, because a response can trigger the next
        // request. In steps of five seconds, each response would seem to take at least that long.
        for (let second = 0; second < 15; second += 1) {
          vi.advanceTimersByTime(1_000)
          await settle(coach.server)
        }
      }
    }

    it('fetches all reports of yesterday while the coach changes the screen every 15 seconds', async () => {
      // Five screens of 15 seconds give 75 seconds, so the work must go on across the changes
      // instead of beginning again on each screen.
      await openScreens(todayValue(), ['inbox', 'athletes', 'dashboard', 'inbox', 'athletes'], 1_000)
      expect(listReportRequests(addDays(todayValue(), -1))).toHaveLength(athletes.length)
    })

    it('fetches all reports of the last days while the coach looks at tomorrow', async () => {
      // 20 times 15 seconds give five minutes for four days of 30 athletes, which are 120 report
      // requests. Today is one of these four days, because it is not the selected day here.
      await openScreens(addDays(todayValue(), 1), Array(20).fill('dashboard'), 3_000)
      const counts = [0, -1, -2, -3].map(days => listReportRequests(addDays(todayValue(), days)).length)
      expect(counts).toEqual(Array(4).fill(athletes.length))
    })
  })

  it('fetches yesterday again after a minute if one of its requests has failed, even if a refresh has repeated this request', async () => {
    const athletes = TEAM.slice(0, 1)
    app.update({ data: { ...app.state.data, athletes } })
    // Contains no readiness of `a0`, so this request fails at first, while the reports of the same
    // day load.
    Object.assign(coach.records, {
      '/coach/athletes': { athletes },
      '/coach/athletes/a0/execution': { results: [] },
      '/coach/diary': { entries: [] },
      '/plans/assigned': { assignedPlans: [] },
    })
    const yesterday = addDays(todayValue(), -1)
    const countReads = () =>
      coach.server.seen(REPORTS).filter(({ query }) => query.get('entryDate') === yesterday).length
    await wait(55_000)
    expect(countReads()).toBe(1)
    // From now on the readiness loads, also for a full refresh that asks for it. The team refresh
    // still treats yesterday as incomplete and reads its reports a second time.
    coach.records['/coach/athletes/a0/readiness'] = { entries: [] }
    await wait(60_000)
    expect(countReads()).toBe(2)
  })

  it('fetches the data of a day again after midnight', async () => {
    const day = todayValue()
    vi.setSystemTime(new Date(`${day}T23:59:30`))
    app.update({ data: { ...app.state.data, athletes: TEAM } })
    await wait(25_000)
    expect(listReportRequests(day)).toHaveLength(TEAM.length)
    coach.server.requests.length = 0
    // The clock goes from 23:59:55 to 00:00:15. `day` is yesterday by then, and what was read
    // before midnight may lack its last reports.
    await wait(20_000)
    expect(todayValue()).not.toBe(day)
    expect(listReportRequests(day)).toHaveLength(TEAM.length)
  })

  it('starts a full refresh once a minute', async () => {
    const countRefreshes = () => coach.server.seen('GET /auth/me').length
    await wait(55_000)
    expect(countRefreshes()).toBe(0)
    await wait(TICK_MS)
    expect(countRefreshes()).toBe(1)
    // Ends 115 seconds after the start, 5 seconds before the second refresh is due.
    await wait(55_000)
    expect(countRefreshes()).toBe(1)
  })
})

describe('continues after two minutes if the body of a response stalls', () => {
  it('during a full refresh that the user waits for', async () => {
    coach.records['/plans/assigned'] = { assignedPlans: [] }
    coach.server.stall('GET /plans/assigned')
    app.refresh.refreshData()
    // While `isBusy` is set, the ticks fetch nothing, so they can't end the wait early.
    await wait(115_000)
    expect(app.state.isBusy).toBe(true)
    await wait(TICK_MS)
    expect(app.state).toMatchObject({ isBusy: false, error: TIME_OUT_MESSAGE })
    // The app is idle again, so the next tick refreshes the data, which also clears the error.
    await wait(TICK_MS)
    expect(app.state.error).toBeNull()
  })

  it('during the requests for the team', async () => {
    app.update({ data: { ...app.state.data, athletes: TEAM }, selectedScreen: 'inbox' })
    coach.server.stall('GET /coach/athletes/a5/execution')
    await wait(120_000)
    coach.server.requests.length = 0
    await wait(2 * TICK_MS)
    expect(listReportRequests(todayValue())).toHaveLength(TEAM.length)
  })
})

describe('a full refresh on a slow network', () => {
  const countRefreshes = () => coach.server.seen('GET /auth/me').length

  beforeEach(() => {
    coach.records['/plans/assigned'] = { assignedPlans: [] }
    coach.records['/coach/athletes'] = { athletes: TEAM }
    for (const { athleteId } of TEAM)
      coach.records[`/coach/athletes/${athleteId}/execution`] = { results: [] }
  })

  it.each([
    ['in the background', () => app.refresh.refreshData(true)],
    ['that the user waits for', () => app.refresh.refreshData()],
    [
      'that another operation waits for',
      async () => {
        // The operation ends only after the refresh. Without a limit, a slow refresh would keep
        // the app busy for as long as it runs.
        const operation = beginOperation(app, 'acknowledgePrescriptionChange')
        await app.refresh.refreshData(true)
        operation.end()
      },
    ],
  ])('ends after five minutes, but blocks the app for only two: a refresh %s', async (_case, begin) => {
    coach.server.drip('GET /coach/athletes', 100_000)
    // Isn't awaited, because the refresh ends only while `wait` moves the clock.
    begin()
    await wait(125_000)
    expect(app.state).toMatchObject({ isBusy: false, error: null, data: { athletes: [] } })
    // Reaches 305 seconds. The athletes then come from the same refresh, as the single `GET
    // /auth/me` shows.
    await wait(180_000)
    expect(app.state.data.athletes).toHaveLength(TEAM.length)
    expect(countRefreshes()).toBe(1)
  })

  it('does not time out if one of its requests waits until others have loaded', async () => {
    coach.server.drip('GET /coach/athletes', 25_000)
    const delayed = coach.server.hold('GET /plans/assigned')
    app.refresh.refreshData(true)
    // Sends the requests of the refresh before those of the first live refresh.
    await settle(coach.server)
    // Passes the minute after which a new full refresh is due, so the final count also shows that
    // the running one was kept.
    await wait(90_000)
    delayed.release()
    await settle(coach.server)
    expect(app.state.data.athletes).toHaveLength(TEAM.length)
    expect(countRefreshes()).toBe(1)
  })

  it.each([
    ['another athlete is selected', () => app.dayChoice.updateSelectedDayDate(null, 'inbox', 'a1')],
    [
      'training data has changed',
      () => {
        // Marks reads that began earlier as outdated. `fetchHistory`, for example, drops its pages
        // if this number has changed.
        app.assignedSessionMutationGeneration += 1
      },
    ],
  ])('is cancelled and repeated if %s', async (_case, change) => {
    coach.server.drip('GET /coach/athletes', 100_000)
    app.refresh.refreshData(true)
    await wait(60_000)
    expect(countRefreshes()).toBe(1)
    change()
    await wait(TICK_MS)
    expect(countRefreshes()).toBe(2)
    expect(coach.server.cancelledDownloads.map(({ name }) => name)).toEqual(['GET /coach/athletes'])
  })

  it('is not replaced before its first response arrives', async () => {
    const first = coach.server.hold('GET /auth/me')
    app.refresh.refreshData(true)
    // Lets the next live refresh start a full one.
    app.lastFullRefreshAt = 0
    await wait(2 * TICK_MS)
    expect(countRefreshes()).toBe(1)
    first.release()
  })

  it('shows an error after two minutes without data', async () => {
    // The second stall catches a repeat of the refresh, whose answer could clear the error before
    // the check.
    for (let count = 0; count < 2; count += 1) coach.server.stall('GET /auth/me')
    // Lets the next live refresh start a full one.
    app.lastFullRefreshAt = 0
    await wait(130_000)
    expect(app.state.error).toBe(TIME_OUT_MESSAGE)
  })

  it('is cancelled and repeated when the user returns to the app after an hour', async () => {
    coach.server.stall('GET /coach/athletes')
    app.refresh.refreshData(true)
    await wait(TICK_MS)
    // Changes the time without running the timers, as if the phone had been asleep.
    vi.setSystemTime(Date.now() + 3_600_000)
    // This tick finds a refresh that began over an hour ago and replaces it. The second request
    // for the athletes is answered.
    await wait(TICK_MS)
    expect(countRefreshes()).toBe(2)
    expect(app.state).toMatchObject({ error: null, data: { athletes: { length: TEAM.length } } })
  })

  it('is cancelled and repeated after two minutes without data, although small requests succeed', async () => {
    coach.server.stall('GET /coach/athletes')
    coach.server.stall('GET /competitions')
    app.refresh.refreshData(true)
    await wait(115_000)
    // Just before the limit, nothing is replaced yet. After 125 seconds, both stalled downloads
    // are cancelled and the refresh has begun again.
    expect([countRefreshes(), coach.server.cancelledDownloads.length]).toEqual([1, 0])
    await wait(2 * TICK_MS)
    expect([countRefreshes(), coach.server.cancelledDownloads.length]).toEqual([2, 2])
    expect(app.state).toMatchObject({ error: null, data: { athletes: { length: TEAM.length } } })
  })
})

it('continues to fetch data after the clock of the phone was set back', async () => {
  await wait(TICK_MS)
  // Times stored before this change now lie in the future. At the next tick, `lastFullRefreshAt`
  // has an age of -3,590,000 milliseconds. If such an age counted as recent, the app would wait
  // about an hour for its next full refresh.
  vi.setSystemTime(Date.now() - 3_600_000)
  const earlier = coach.server.requests.length
  await wait(TICK_MS)
  expect(coach.server.requests.length).toBeGreaterThan(earlier)
})

it('selects the new day on the home screen of an athlete after midnight', async () => {
  vi.setSystemTime(new Date('2026-03-11T23:59:58'))
  // Opens after the clock is set, so March 11 is the selected day. The tick comes at 00:00:03.
  const athlete = openSignedInApp(ATHLETE)
  athlete.app.live.startLiveDataRefreshLifecycle()
  await wait(TICK_MS)
  expect(athlete.app.state.selectedDayDate).toBe('2026-03-12')
})

it('does not replace a pressed button until its click was handled', () => {
  const panel = app.root.querySelector('.screen-panel') as HTMLElement
  // This button isn't part of the screen's own content, so the next render removes it.
  // `isConnected` thus shows if a render has taken place.
  setMarkup(panel, html`<button type="button">Сохранить</button>`)
  const button = panel.querySelector('button') as HTMLButtonElement
  button.addEventListener('click', () => app.update({ message: 'Сохранено' }))
  press(button)
  dispatch(window, 'pointerup')
  vi.advanceTimersByTime(300)
  // Would normally render at once. This render must wait, or the button would be gone before its
  // click.
  app.update({ message: 'Интернет появился' })
  expect(button.isConnected).toBe(true)
  button.click()
  expect(button.isConnected).toBe(false)
})

function press(button: HTMLElement): void {
  dispatch(button, 'pointerdown')
}

function dispatch(target: EventTarget, type: string): void {
  // Must bubble, so that the event also reaches listeners on the elements around the target.
  target.dispatchEvent(new Event(type, { bubbles: true }))
}
