/*
 * Checks which day the app shows and what it claims to know about it: after a look at another day,
 * without a network, after lost or late answers, and past midnight. The rule behind many of these
 * tests is that "nothing there" may be said only of what has been read, while anything else is
 * "loading" or "not loaded". Time is moved in two ways. `vi.setSystemTime` changes the date
 * without running timers, and `app.wait` lets time pass so that the app can notice, which is why a
 * jump of the clock is followed by a wait or a new start. Tests that remove the stored copy do so
 * while the app is closed.
 */
import { describe, expect, it, vi } from 'vitest'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import { GOOD_MORNING } from '../records'
import { startApp, type TestApp } from './harness'

/** One athlete has reported a pain this morning. */
const EVENING = '2026-03-11T20:30:00'
const ILYA = '[data-coach-priority-athlete=athlete-ilya]'

/**
 * The high pain level makes this report recognisable later as the text "Боль 8".
 */
const MORNING = { ...GOOD_MORNING, painLevel: 8 }

it('a coach who has looked at yesterday finds today as it was read, without a network too', async () => {
  const app = await startApp({ as: 'coach', now: EVENING })
  const today = app.text(ILYA)
  expect(today).toContain('Спортсмен сообщил о боли')
  await app.press('[data-coach-day-shift="-1"]')
  // Gives refreshes time to run while yesterday is on the screen, since they could push today's
  // data out of the copy.
  await app.wait(10_000)
  await app.goOffline()
  await app.press('[data-coach-day-shift=today]')
  expect(app.text(ILYA)).toBe(today)

  // Still offline, so after this restart the card can be drawn only from storage.
  await app.close()
  await app.open()
  expect(app.text(ILYA)).toBe(today)
})

it('a new phone shows the team on its day off, and keeps its plans of today whatever the list of a team lacks', async () => {
  const app = await startApp({ as: 'coach' })
  const open = async (now: string) => {
    await app.pickUpPhoneOf('coach', now)
    // Longer than a minute, so that a regular refresh has also run before the heading is read.
    await app.wait(70_000)
    return app.text('.screen-head')
  }
  const { assignedPlans } = (await app.elsewhere('coach', 'GET /plans/assigned')) as MobileDataSnapshot
  expect(await open('2026-03-11T09:00:00')).toContain('планы 12/12')
  // Dates written as year, month and day sort correctly as strings, so `>` keeps just the plans
  // after 11 March.
  const ofLaterDays = assignedPlans.filter(({ day }) => day.dayDate > '2026-03-11')
  app.server.answer('GET /plans/assigned', { assignedPlans: ofLaterDays })
  // The list now lacks today's plans altogether. The refresh must not take that as their removal,
  // so the heading stays at 12 of 12.
  await app.press('[data-refresh]')
  expect(app.text('.screen-head')).toContain('планы 12/12')

  // Without the old copy, the zeros of the day off have to come from what the new phone reads.
  app.storage.removeItem('kaldrin.mobile.snapshot')
  expect(await open('2026-03-16T08:00:00')).toContain('готовность 0/12 · планы 0/12')
})

it('asks for nothing of a day to come before it has begun', async () => {
  const app = await startApp({ as: 'coach', now: '2026-03-11T23:57:00' })
  // Matches the texts that demand something from an athlete or call it not done, neither of which
  // fits a day that hasn't begun.
  const owed = /Попросите спортсмена отправить готовность|Не выполнено/
  const readTeam = () => [
    owed.test(app.text('main')),
    app.has('[data-coach-priority-athlete].is-insufficient'),
  ]
  // One day ahead of 11 March, 23:57, so the screen shows 12 March while it is still in the
  // future.
  await app.press('[data-coach-day-shift="1"]')
  expect(readTeam()).toEqual([false, false])
  await app.press('[data-coach-priority-open]')
  expect(app.text('main')).toContain('Предстоит')
  expect(app.text('main')).not.toMatch(owed)

  // Four minutes lead to 00:01 on 12 March. The day on the screen hasn't changed, but it is now
  // today, so the same view has to start asking for what is due.
  await app.wait(4 * 60_000)
  expect(app.text('main')).toMatch(owed)
  expect(app.text('main')).not.toContain('Предстоит')
  await app.press('[data-screen=dashboard]')
  expect(readTeam()).toEqual([true, true])
})

it('stores the copy of a team and draws it once a minute while nothing happens', async () => {
  const app = await startApp({ as: 'coach', now: EVENING })
  // The first minute lets the work of the start finish before anything is counted.
  await app.wait(60_000)
  const store = vi.spyOn(app.storage, 'setItem')
  const draw = vi.fn()
  // Without `subtree` only direct children of the root count, so small changes deeper in the page
  // are ignored. Changes made in one go arrive as a single call.
  new MutationObserver(draw).observe(app.find('#app'), { childList: true })
  await app.wait(180_000)
  // Three minutes at one store a minute give 3. Other keys are filtered out because `setItem`
  // serves them too.
  expect(store.mock.calls.filter(([key]) => key === 'kaldrin.mobile.snapshot')).toHaveLength(3)
  expect(draw).toHaveBeenCalledTimes(3)
})

it('says that nobody has reported, or has a plan, only when that day has been read', async () => {
  const app = await startApp({ as: 'coach' })
  const openWithoutCopy = async () => {
    await app.close()
    app.storage.removeItem('kaldrin.mobile.snapshot')
    await app.open()
  }
  const answer = app.server.hold('GET /coach/athletes')
  await openWithoutCopy()
  expect(app.text('.screen-head')).toContain('Загружаю…')
  await app.press('[data-screen=inbox]')
  expect(app.text('main')).toContain('Загружаю…')
  // Zero counts and an empty inbox would be claims about a team that hasn't been read yet.
  expect(app.text('main')).not.toMatch(/0\/0|Входящих отчётов нет|нужен ответ/)
  answer.release()
  await app.settled()
  expect(app.text('main')).toContain('Входящих отчётов нет')

  // The reports of the next day come one by one.
  const reports = Array.from({ length: 12 }, () => app.server.hold('GET /coach/athletes/*/execution'))
  await app.press('[data-screen=dashboard]')
  await app.press('[data-coach-day-shift="-1"]')
  // All twelve reports are still held, so nothing may be called undone. After the releases the
  // same view can tell what was completed.
  expect(app.text('main')).not.toMatch(/Не выполнено|Не получен отчёт/)
  for (const report of reports) report.release()
  await app.settled()
  expect(app.text('main')).toMatch(/готовность \d+\/12 · планы 12\/12.*Выполнено/)

  // With neither a copy nor a server, waiting is pointless, so the text has to change from loading
  // to not loaded.
  app.server.isConnected = false
  await openWithoutCopy()
  expect(app.text('.screen-head')).toContain('Не загружено на телефон')
  await app.press('[data-screen=inbox]')
  expect(app.text('main')).toContain('Не загружено на телефон')
})

it('tells an athlete that there is nothing only of what has been read', async () => {
  const app = await startApp({ as: 'athlete', healthConsent: 'granted' })
  await app.close()
  app.storage.removeItem('kaldrin.mobile.snapshot')
  app.server.isConnected = false
  await app.open()
  for (const screen of ['results', 'messages', 'watches']) {
    await app.press(`.bottom-nav [data-screen=${screen}]`)
    // The capital letter is ignored because the phrase may also stand inside a sentence.
    expect(app.text('.screen-panel')).toMatch(/не загружено на телефон/i)
    expect(app.text('.screen-panel')).not.toMatch(/нет заданий|0 всего сообщений|не приш|нет данных/)
  }
})

it('says on a morning without a network that only the results of the loaded plan are missing', async () => {
  const app = await startApp({ as: 'athlete' })
  await app.close()
  // The date changes while the app is closed, so it starts on 12 March with a copy from 11 March.
  // That copy holds the plan of the new day but not its results.
  vi.setSystemTime(new Date('2026-03-12T07:00:00'))
  app.server.isConnected = false
  await app.open()
  expect(app.text('.home-card h3')).toBe('Отметки не загружены')
  await app.press('.bottom-nav [data-screen=results]')
  expect(app.text('.session-card .chip')).toBe('Отметки не загружены')
  // The plan itself is available, so the screen as a whole must not be reported as not loaded.
  expect(app.text('.screen-panel')).not.toContain('Не загружено на телефон')
})

it('says of a day that the server does not give that it is not here, and waits for the next one all the same', async () => {
  const app = await startApp({ as: 'athlete' })
  await app.press('[data-screen=readiness]')
  const open = async (day: string) => {
    await app.fill('[data-readiness-date]', day)
    return app.text('.empty-state')
  }
  // An answer without a usable entry and the 404 below have to lead to the same text, because
  // neither shows that the day is empty.
  app.server.answer('GET /readiness/day', { entry: 'none' })
  expect(await open('2025-12-01')).toBe('Не загружено на телефон')
  app.server.refuse('GET /readiness/day', 404)
  expect(await open('2025-12-02')).toBe('Не загружено на телефон')
  await app.press('[data-readiness-today]')
  await app.wait(70_000)
  // Held so that the loading state can be seen. The earlier failures must not make the app give up
  // on a day it hasn't asked for yet.
  app.server.hold('GET /readiness/day')
  expect(await open('2025-12-03')).toBe('Загружаю…')
})

it('knows what a watch has measured today while the athlete looks at another day', async () => {
  const app = await startApp({ as: 'athlete', now: EVENING, healthConsent: 'granted' })
  await app.press('[data-screen=results]')
  // The chosen day is 9 March and the clock then moves on to 12 March, so today's watch data has
  // to be read apart from the day on the screen. Otherwise the watch screen would stay at loading.
  await app.fill('[data-athlete-execution-date]', '2026-03-09')
  vi.setSystemTime(new Date('2026-03-12T07:00:00'))
  await app.press('[data-screen=watches]')
  await app.wait(70_000)
  expect(app.text('.screen-panel')).not.toContain('Загружаю…')
})

it('keeps what a refresh has brought when an older answer comes after it', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('.bottom-nav [data-screen=athletes]')
  await app.fill('[data-athlete-select]', 'athlete-artyom')
  await app.wait(7000)
  // Catches the next regular read, which goes out during the following wait, before the athlete
  // has reported the pain.
  const older = app.server.hold('GET /coach/athletes/athlete-artyom/readiness')
  await app.wait(6000)
  await app.elsewhere('athlete', 'POST /readiness', { entryDate: '2026-03-11', ...MORNING })
  await app.press('[data-refresh]')
  const refreshed = app.text('.screen-panel')
  expect(refreshed).toContain('Боль 8')
  // Its answer arrives last but was asked for first, so it must not replace the newer report on
  // the screen.
  older.release()
  await app.settled()
  expect(app.text('.screen-panel')).toBe(refreshed)
})

it('asks once more for what a refresh has lost on its way, and a server that goes on failing once a minute', async () => {
  const app = await startApp({ as: 'athlete' })
  // Counts requests to `/auth/me` as the sign of a refresh. `lost` says how many reads of the
  // competitions get no answer, so that many refreshes stay incomplete.
  const countRefreshes = async (lost: number, milliseconds: number) => {
    for (let time = 0; time < lost; time += 1) app.server.lose('GET /competitions')
    const before = app.server.seen('GET /auth/me').length
    await app.press('[data-refresh]')
    await app.wait(milliseconds)
    return app.server.seen('GET /auth/me').length - before
  }
  // In 50 seconds no regular refresh is due, which leaves only the pressed one. With one loss a
  // single repeat follows, making 2. With nine losses every attempt fails: the pressed one, one
  // quick repeat and one in each of the two full minutes within 170 seconds give 4.
  expect(await countRefreshes(0, 50_000)).toBe(1)
  expect(await countRefreshes(1, 50_000)).toBe(2)
  expect(await countRefreshes(9, 170_000)).toBe(4)
})

it('reports a complete refresh in the morning after the menu was opened without a network in the evening', async () => {
  const app = await startApp({ as: 'athlete', now: EVENING })
  await app.goOffline()
  // Opening the menu offline leaves the evening's day unread, and the next morning the app still
  // tries to fetch it.
  await app.press('.bottom-nav [data-screen=nutrition]')
  await app.press('.bottom-nav [data-screen=dashboard]')
  vi.setSystemTime(new Date('2026-03-12T07:00:00'))
  // The first refresh asks for today's menu, then for yesterday's.
  app.server.refuse('GET /nutrition/day', 503)
  app.server.refuse('GET /nutrition/day', 503)
  await app.goOnline()
  await app.wait(10_000)
  expect(app.text('[data-connection-primary]')).toBe('Some data could not refresh')
  // A minute later nothing is refused any more, so the status must not stay at incomplete.
  await app.wait(60_000)
  expect(app.text('[data-connection-primary]')).toBe('Sign-in verified')
})

it('goes on with the team when the chosen athlete has left it', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('.bottom-nav [data-screen=calendar]')
  await app.fill('[data-athlete-select]', 'athlete-ilya')
  await app.wait(2000)
  const athletes = [{ athleteId: 'athlete-vera', fullName: 'Вера Ким' }]
  // The refresh may still ask for the chosen athlete and be turned away. That has to move the
  // choice to someone who is in the team, not end in an error.
  app.server.refuse('GET /coach/athletes/athlete-ilya/execution', 403)
  app.server.answer('GET /coach/athletes', { athletes })
  // Arranged twice so that a second read of the list doesn't bring the old team back.
  app.server.answer('GET /coach/athletes', { athletes })
  await app.press('[data-refresh]')
  expect(app.find('[data-athlete-select]')).toMatchObject({ value: 'athlete-vera' })
  expect(app.text('[data-status-error]')).toBe('')
})

describe('a page that stays open overnight', () => {
  // Jumps to seven in the morning of 12 March, then gives the app ten seconds to notice the new
  // date.
  const sleep = async (app: TestApp) => {
    vi.setSystemTime(new Date('2026-03-12T07:00:00'))
    await app.wait(10_000)
  }

  it('shows a coach the team of the new day, and a day that was chosen as what it is', async () => {
    const app = await startApp({ as: 'coach', now: EVENING })
    // The pressed tab keeps the focus all night.
    app.find('[data-screen=inbox]').focus()
    await app.press('[data-screen=inbox]')
    expect(app.has('[data-other-day]')).toBe(false)
    await sleep(app)
    expect(app.text('.screen-head')).toContain('12 мар.')
    await app.press('[data-coach-day-shift="-1"]')
    expect(app.text('[data-other-day]')).toBe('Это не сегодня · Вчера · 11 мар. 2026 г.')
    // Now 11 March is two days back. It was chosen by hand, so unlike the default day it must not
    // move along with the clock.
    vi.setSystemTime(new Date('2026-03-13T07:00:00'))
    await app.wait(10_000)
    expect(app.text('.screen-head')).toContain('11 мар.')
    await app.press('[data-coach-day-shift="1"]')
    await app.press('[data-coach-day-shift="1"]')
    // Three steps from 11 March lead to 14 March, which is tomorrow for a clock on 13 March, so
    // nothing can be called undone yet.
    await app.press('[data-coach-day-shift="1"]')
    expect(app.text('main')).not.toContain('Не выполнено')
  })

  it('has the whole team a moment after its tab was opened, though the morning began on another', async () => {
    const app = await startApp({ as: 'coach', now: EVENING })
    await app.press('[data-screen=results]')
    await sleep(app)
    await app.press('[data-screen=dashboard]')
    // The new day began on the results tab, so the rest of the team may be unread when this tab
    // opens. Six seconds have to be enough to fetch it.
    await app.wait(6_000)
    expect(app.text('main')).not.toContain('Загружаю…')
  })

  it('stays on the day of an answer that was begun, until it is sent', async () => {
    const app = await startApp({ as: 'coach', now: EVENING })
    await app.press(`${ILYA} [data-coach-priority-open]`)
    await app.fill('[data-coach-inbox-response-form] [name=notes]', 'Сегодня только руки')
    await sleep(app)
    // Moving to the new day would replace the form and lose the text, so the unsent answer holds
    // the page on 11 March.
    expect(app.find<HTMLTextAreaElement>('[data-coach-inbox-response-form] [name=notes]').value).toBe(
      'Сегодня только руки',
    )
    await app.press('[data-coach-inbox-response-form] [value=no_change]')
    await app.press('[data-coach-inbox-response-form] .primary-action')
    await app.press('[data-coach-inbox-back]')
    // Once the answer is sent and the report closed, nothing keeps the old day any longer and the
    // page has to catch up.
    await app.wait(10_000)
    expect(app.text('.screen-head')).toContain('12 мар.')
  })

  // Each row opens something at 23:50 and names what the heading has to show at 00:01. A report
  // merely left under another tab doesn't hold the day back, but an open correction or a
  // half-filled menu does. "Вчера" is 11 March as seen from the 12th.
  it.each<[what: string, shown: RegExp, open: (app: TestApp) => Promise<void>]>([
    [
      'a report that was left open under another tab: the new day',
      /12 мар\./,
      async app => {
        await app.press(`${ILYA} [data-coach-priority-open]`)
        await app.press('.bottom-nav [data-screen=dashboard]')
      },
    ],
    [
      'a correction that is open: its own day',
      /11 мар\./,
      async app => {
        await app.press('.bottom-nav [data-screen=results]')
        await app.fill('[data-athlete-select]', 'athlete-ilya')
        await app.press('[data-keep^="correction "] > summary')
      },
    ],
    [
      'a menu begun in the week of the canteen: its own day',
      /Вчера/,
      async app => {
        await app.press('.bottom-nav [data-screen=nutrition]')
        await app.press('[data-nutrition-view=week]')
        await app.fill('[data-nutrition-week-athlete]', 'athlete-vera')
        await app.fill('[data-nutrition-week-editor] [data-nutrition-item-field=name]', 'Плов')
      },
    ],
  ])('shows a coach at midnight, with %s', async (_what, shown, open) => {
    const app = await startApp({ as: 'coach', now: '2026-03-11T23:50:00' })
    await open(app)
    vi.setSystemTime(new Date('2026-03-12T00:01:00'))
    await app.wait(10_000)
    expect(app.text('.screen-head')).toMatch(shown)
  })

  it('leaves a coach at midnight with the plan that is being changed', async () => {
    const app = await startApp({ as: 'coach', now: '2026-03-11T23:50:00' })
    await app.press('.bottom-nav [data-screen=plans]')
    app.find<HTMLDetailsElement>('[data-mobile-plan-session]').open = true
    await app.settled()
    const sets = '[data-assigned-exercise-edit] [name=targetSets]'
    await app.fill(sets, '7')
    vi.setSystemTime(new Date('2026-03-12T00:01:00'))
    // Longer than a minute, so the typed value has to outlast a regular refresh as well as the
    // change of the date.
    await app.wait(70_000)
    expect(app.find(sets)).toMatchObject({ value: '7' })
  })

  it('leaves an athlete at midnight with the report and the answers that are open, and begins the morning anew', async () => {
    const app = await startApp({ as: 'athlete', now: '2026-03-11T23:58:00' })
    await app.press('[data-screen=results]')
    await app.press('[data-execution-session-key] > summary')
    vi.setSystemTime(new Date('2026-03-12T00:01:00'))
    await app.wait(20_000)
    // Shortly after midnight the open report still belongs to the evening, so the day stays.
    expect(app.text('.screen-head')).toContain('11 мар.')
    expect(app.has('[data-execution-save-session]')).toBe(true)
    // By seven the same open report no longer holds the day, and the page moves to 12 March.
    await sleep(app)
    expect(app.text('.screen-head')).toContain('12 мар.')

    vi.setSystemTime(new Date('2026-03-12T23:58:00'))
    await app.press('[data-screen=readiness]')
    await app.fill('[data-readiness-form] [name=bodyWeight]', '71')
    vi.setSystemTime(new Date('2026-03-13T00:01:00'))
    await app.wait(20_000)
    // Looks the field up anew on each call, because drawing the page again can replace the
    // element.
    const weight = () => app.find<HTMLInputElement>('[data-readiness-form] [name=bodyWeight]').value
    expect(weight()).toBe('71')
    vi.setSystemTime(new Date('2026-03-13T07:00:00'))
    await app.wait(10_000)
    // In the morning the form starts empty for 13 March, and a notice has to tell the athlete that
    // yesterday's 71 was never sent.
    expect([weight(), app.has('[data-readiness-unsent]')]).toEqual(['', true])
  })
})
