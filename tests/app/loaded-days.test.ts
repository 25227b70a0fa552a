/*
 * Checks which day the app shows and how it tells data that are missing from data that are not
 * loaded yet. The tests control two things: the clock, which they jump or let run, and the server,
 * whose answers they hold back, lose, refuse or replace before the app asks for them. Waiting then
 * gives the app's timers the chance to refresh. The last group leaves the app open past midnight,
 * where it should move to the new day unless the user is in the middle of something. Many tests
 * check that a misleading text is absent as well as that the right one is present.
 */
import { describe, expect, it, vi } from 'vitest'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import { GOOD_MORNING } from '../records'
import { startApp, type TestApp } from './harness'

/** By this time, the athlete Ilya has reported pain. */
const EVENING = '2026-03-11T20:30:00'
const ILYA = '[data-coach-priority-athlete=athlete-ilya]'

/**
 * The pain level comes after the spread, so it replaces the one of the good morning.
 */
const PAINFUL_MORNING = { ...GOOD_MORNING, painLevel: 8 }

it('shows the stored reports of today offline after the coach has looked at yesterday', async () => {
  const app = await startApp({ as: 'coach', now: EVENING })
  // The whole text is kept as the reference, so that losing any part of the reports is noticed,
  // not just the pain.
  const today = app.text(ILYA)
  expect(today).toContain('Спортсмен сообщил о боли')
  await app.press('[data-coach-day-shift="-1"]')
  // Gives the app time to load yesterday, which could push the reports of today out of the store.
  await app.wait(10_000)
  await app.goOffline()
  await app.press('[data-coach-day-shift=today]')
  expect(app.text(ILYA)).toBe(today)

  // The first check could still be met from memory. After a restart without a network, only stored
  // data are left.
  await app.close()
  await app.open()
  expect(app.text(ILYA)).toBe(today)
})

it('keeps the plans of today if the server’s list of plans begins tomorrow', async () => {
  const app = await startApp({ as: 'coach' })
  // The full list is fetched before the server is made to answer with a part of it.
  const { assignedPlans } = (await app.elsewhere('coach', 'GET /plans/assigned')) as MobileDataSnapshot
  await app.pickUpPhoneOf('coach', '2026-03-11T09:00:00')
  await app.wait(70_000)
  expect(app.text('.screen-head')).toContain('планы 12/12')

  // ISO dates sort as text in the order of time: '2026-03-12' is greater than '2026-03-11', while
  // March 11 itself is not and drops out.
  const ofLaterDays = assignedPlans.filter(({ day }) => day.dayDate > '2026-03-11')
  app.server.answer('GET /plans/assigned', { assignedPlans: ofLaterDays })
  await app.press('[data-refresh]')
  // The answer had no plan for today, yet the count must not fall to 0/12.
  expect(app.text('.screen-head')).toContain('планы 12/12')
})

it('shows the team on a new phone even if nobody has a plan today', async () => {
  const app = await startApp({ as: 'coach' })
  const dayOff = '2026-03-16T08:00:00'
  await app.pickUpPhoneOf('coach', dayOff)
  await app.wait(70_000)
  // The 12 proves that the athletes were loaded, although none of them has a plan on this day.
  expect(app.text('.screen-head')).toContain('готовность 0/12 · планы 0/12')
})

it('does not call readiness and reports of tomorrow missing before midnight', async () => {
  const app = await startApp({ as: 'coach', now: '2026-03-11T23:57:00' })
  const missingRecords = /Попросите спортсмена отправить готовность|Не выполнено/
  // Returns two signs of missing data: a text that asks for records, and a team member marked as
  // insufficient. Both must be false before midnight and true after it.
  const readTeam = () => [
    missingRecords.test(app.text('main')),
    app.has('[data-coach-priority-athlete].is-insufficient'),
  ]
  // It is 23:57 on March 11, so this selects March 12, for which nobody can have reported yet.
  await app.press('[data-coach-day-shift="1"]')
  expect(readTeam()).toEqual([false, false])

  await app.press('[data-coach-priority-open]')
  expect(app.text('main')).toContain('Предстоит')
  expect(app.text('main')).not.toMatch(missingRecords)

  // Four minutes lead from 23:57 to 00:01. The selected day is now today, and its records may be
  // called missing.
  await app.wait(4 * 60_000)
  expect(app.text('main')).toMatch(missingRecords)
  expect(app.text('main')).not.toContain('Предстоит')
  await app.press('[data-screen=dashboard]')
  expect(readTeam()).toEqual([true, true])
})

it('stores and renders the data of the team only once a minute while nothing happens', async () => {
  const app = await startApp({ as: 'coach', now: EVENING })
  // Lets the work after the start finish before the counting begins.
  await app.wait(60_000)
  const store = vi.spyOn(app.storage, 'setItem')
  const onRender = vi.fn()
  // Only direct children of #app are observed, so changes deeper in the screen do not count.
  // Changes made in one go reach the callback as a single call.
  new MutationObserver(onRender).observe(app.find('#app'), { childList: true })
  await app.wait(180_000)

  // Three minutes with one refresh a minute make three writes of the snapshot and three renders.
  // Writes under other keys are left out.
  expect(store.mock.calls.filter(([key]) => key === 'kaldrin.mobile.snapshot')).toHaveLength(3)
  expect(onRender).toHaveBeenCalledTimes(3)
})

it('does not call reports and plans of the team missing before they were loaded', async () => {
  const app = await startApp({ as: 'coach' })
  // Held before the restart, so that the app comes up while the list of athletes is still
  // outstanding.
  const answer = app.server.hold('GET /coach/athletes')
  await reopenWithoutData(app)
  expect(app.text('.screen-head')).toContain('Загружаю…')

  await app.press('[data-screen=inbox]')
  expect(app.text('main')).toContain('Загружаю…')
  // With no athletes loaded, a count would read 0/0 and the inbox would look empty. Both would be
  // false statements at this point.
  expect(app.text('main')).not.toMatch(/0\/0|Входящих отчётов нет|нужен ответ/)
  answer.release()
  await app.settled()
  expect(app.text('main')).toContain('Входящих отчётов нет')

  // The reports of yesterday are loaded one athlete after another.
  const reports = Array.from({ length: 12 }, () => app.server.hold('GET /coach/athletes/*/execution'))
  // One hold was set up for each of the 12 athletes, so no report of yesterday gets through before
  // the check.
  await app.press('[data-screen=dashboard]')
  await app.press('[data-coach-day-shift="-1"]')
  expect(app.text('main')).not.toMatch(/Не выполнено|Не получен отчёт/)

  for (const report of reports) report.release()
  await app.settled()
  // The readiness count may be any number, but all 12 plans and at least one completed session
  // must show once the reports have arrived.
  expect(app.text('main')).toMatch(/готовность \d+\/12 · планы 12\/12.*Выполнено/)
})

it('says offline that the team’s data are not on the phone if nothing is stored', async () => {
  const app = await startApp({ as: 'coach' })
  // The connection is cut before the restart, so the app never gets a first answer to show.
  app.server.isConnected = false
  await reopenWithoutData(app)
  expect(app.text('.screen-head')).toContain('Не загружено на телефон')
  await app.press('[data-screen=inbox]')
  expect(app.text('main')).toContain('Не загружено на телефон')
})

it('says offline that the athlete’s data are not on the phone if nothing is stored', async () => {
  const app = await startApp({ as: 'athlete', healthConsent: 'granted' })
  app.server.isConnected = false
  await reopenWithoutData(app)
  for (const screen of ['results', 'messages', 'watches']) {
    await app.press(`.bottom-nav [data-screen=${screen}]`)
    expect(app.text('.screen-panel')).toMatch(/не загружено на телефон/i)
    // The app knows nothing about tasks, messages or watch data here, so it must not claim that
    // there are none.
    expect(app.text('.screen-panel')).not.toMatch(/нет заданий|0 всего сообщений|не приш|нет данных/)
  }
})

it('shows the stored plan offline in the morning, and that its results are not loaded', async () => {
  const app = await startApp({ as: 'athlete' })
  await app.close()
  // The night passes while the app is closed. The plan of March 12 was stored the day before, but
  // its results were not.
  vi.setSystemTime(new Date('2026-03-12T07:00:00'))
  app.server.isConnected = false
  await app.open()
  expect(app.text('.home-card h3')).toBe('Отметки не загружены')

  await app.press('.bottom-nav [data-screen=results]')
  expect(app.text('.session-card .chip')).toBe('Отметки не загружены')
  // The plan itself is on the phone, so the general message would be wrong for this screen.
  expect(app.text('.screen-panel')).not.toContain('Не загружено на телефон')
})

it('shows whether the readiness entry of a past day is being loaded or could not be loaded', async () => {
  const app = await startApp({ as: 'athlete' })
  await app.press('[data-screen=readiness]')
  // Each call uses a different day, so that a result for an earlier one cannot be shown again.
  const openDay = async (day: string) => {
    await app.fill('[data-readiness-date]', day)
    return app.text('.empty-state')
  }
  // The entry is a word instead of a record. The screen must treat this like a failed request, not
  // like a day without an entry.
  app.server.answer('GET /readiness/day', { entry: 'none' })
  expect(await openDay('2025-12-01')).toBe('Не загружено на телефон')

  app.server.refuse('GET /readiness/day', 404)
  expect(await openDay('2025-12-02')).toBe('Не загружено на телефон')
  await app.press('[data-readiness-today]')
  await app.wait(70_000)
  // This answer is never released, so the screen stays in the loading state.
  app.server.hold('GET /readiness/day')
  expect(await openDay('2025-12-03')).toBe('Загружаю…')
})

it('loads the watch data of today even if the athlete has selected another day', async () => {
  const app = await startApp({ as: 'athlete', now: EVENING, healthConsent: 'granted' })
  await app.press('[data-screen=results]')
  await app.fill('[data-athlete-execution-date]', '2026-03-09')
  // Three days are in play: the selected March 9, the March 11 of the start, and March 12, which
  // is now today.
  vi.setSystemTime(new Date('2026-03-12T07:00:00'))
  await app.press('[data-screen=watches]')
  await app.wait(70_000)

  expect(app.text('.screen-panel')).not.toContain('Загружаю…')
})

it('keeps the refreshed data if the response to an older request arrives later', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('.bottom-nav [data-screen=athletes]')
  await app.fill('[data-athlete-select]', 'athlete-artyom')
  await app.wait(7000)
  // The hold is set after seven seconds and catches the request that the app sends by itself in
  // the next six.
  const older = app.server.hold('GET /coach/athletes/athlete-artyom/readiness')
  await app.wait(6000)
  // The athlete reports pain after the older request has started, so only the refresh is sure to
  // bring it.
  await app.elsewhere('athlete', 'POST /readiness', { entryDate: '2026-03-11', ...PAINFUL_MORNING })
  await app.press('[data-refresh]')
  const refreshed = app.text('.screen-panel')
  expect(refreshed).toContain('Боль 8')

  older.release()
  await app.settled()
  // The late answer must change nothing, or the pain of 8 could vanish from the screen again.
  expect(app.text('.screen-panel')).toBe(refreshed)
})

it('repeats a refresh at once if a response was lost, and then once a minute', async () => {
  const app = await startApp({ as: 'athlete' })
  // Each refresh asks for GET /auth/me once, so the growth of that number counts the refreshes.
  // The lost answers belong to another request, GET /competitions.
  const countRefreshes = async (lost: number, milliseconds: number) => {
    for (let time = 0; time < lost; time += 1) app.server.lose('GET /competitions')
    const before = app.server.seen('GET /auth/me').length
    await app.press('[data-refresh]')
    await app.wait(milliseconds)
    return app.server.seen('GET /auth/me').length - before
  }
  // The arguments are the number of lost responses and the waiting time.
  expect(await countRefreshes(0, 50_000)).toBe(1)
  // One lost answer: the refresh by hand and the immediate repeat make 2, and 50 seconds are too
  // short for the next regular one.
  expect(await countRefreshes(1, 50_000)).toBe(2)
  // Nine lost answers outlast all attempts: one by hand, one at once, then one after about 60 and
  // one after about 120 seconds make 4 within 170.
  expect(await countRefreshes(9, 170_000)).toBe(4)
})

it('removes the connection warning after the next refresh, even if yesterday’s menu could not be loaded', async () => {
  const app = await startApp({ as: 'athlete', now: EVENING })
  await app.goOffline()
  await app.press('.bottom-nav [data-screen=nutrition]')
  await app.press('.bottom-nav [data-screen=dashboard]')
  vi.setSystemTime(new Date('2026-03-12T07:00:00'))
  // The first refresh asks for today's menu, then for yesterday's.
  app.server.refuse('GET /nutrition/day', 503)
  // Both refusals are used up by the first refresh, so the one a minute later can succeed and
  // clear the warning.
  app.server.refuse('GET /nutrition/day', 503)
  await app.goOnline()
  await app.wait(10_000)
  expect(app.text('[data-connection-primary]')).toBe('Some data could not refresh')

  await app.wait(60_000)
  expect(app.text('[data-connection-primary]')).toBe('Sign-in verified')
})

it('selects another athlete if the selected one has left the team', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('.bottom-nav [data-screen=calendar]')
  await app.fill('[data-athlete-select]', 'athlete-ilya')
  await app.wait(2000)
  const athletes = [{ athleteId: 'athlete-vera', fullName: 'Вера Ким' }]
  app.server.refuse('GET /coach/athletes/athlete-ilya/execution', 403)
  // The smaller team is queued twice, so that a second request for the list does not bring the old
  // team back.
  app.server.answer('GET /coach/athletes', { athletes })
  app.server.answer('GET /coach/athletes', { athletes })
  await app.press('[data-refresh]')

  // The selected athlete is no longer in the list, so the selection moves to the one who is left.
  // The 403 for the old selection must not appear as an error.
  expect(app.find('[data-athlete-select]')).toMatchObject({ value: 'athlete-vera' })
  expect(app.text('[data-status-error]')).toBe('')
})

describe('if the app stays open overnight', () => {
  const waitUntilMorning = async (app: TestApp) => {
    // Setting the clock runs no timers. The ten seconds after it give the app the chance to notice
    // the new day.
    vi.setSystemTime(new Date('2026-03-12T07:00:00'))
    await app.wait(10_000)
  }

  it('shows the coach the new day, but stays on a date that the coach has selected', async () => {
    const app = await startApp({ as: 'coach', now: EVENING })
    // The focus on the tab must not keep the screen on the old day.
    app.find('[data-screen=inbox]').focus()
    await app.press('[data-screen=inbox]')
    expect(app.has('[data-other-day]')).toBe(false)

    await waitUntilMorning(app)
    expect(app.text('.screen-head')).toContain('12 мар.')
    // Choosing a day by hand makes the difference: March 11 now has to stay when the clock moves
    // on to March 13.
    await app.press('[data-coach-day-shift="-1"]')
    expect(app.text('[data-other-day]')).toBe('Это не сегодня · Вчера · 11 мар. 2026 г.')

    vi.setSystemTime(new Date('2026-03-13T07:00:00'))
    await app.wait(10_000)
    expect(app.text('.screen-head')).toContain('11 мар.')
    // Three steps lead from March 11 to March 14, which is tomorrow, so nothing can be called
    // missing there.
    await app.press('[data-coach-day-shift="1"]')
    await app.press('[data-coach-day-shift="1"]')
    await app.press('[data-coach-day-shift="1"]')
    expect(app.text('main')).not.toContain('Не выполнено')
  })

  it('loads the whole team within seconds when the coach opens its tab in the morning', async () => {
    const app = await startApp({ as: 'coach', now: EVENING })
    // The night is spent on another tab, so the team's data for the new day have to be loaded when
    // the dashboard opens.
    await app.press('[data-screen=results]')
    await waitUntilMorning(app)
    await app.press('[data-screen=dashboard]')
    await app.wait(6_000)
    expect(app.text('main')).not.toContain('Загружаю…')
  })

  it('stays on the old day until the coach has sent a half-typed response', async () => {
    const app = await startApp({ as: 'coach', now: EVENING })
    // This athlete has reported pain by the evening, so there is a report to open and answer.
    await app.press(`${ILYA} [data-coach-priority-open]`)
    await app.fill('[data-coach-inbox-response-form] [name=notes]', 'Сегодня только руки')
    await waitUntilMorning(app)
    expect(app.find<HTMLTextAreaElement>('[data-coach-inbox-response-form] [name=notes]').value).toBe(
      'Сегодня только руки',
    )

    // Once the response is sent and the report is closed, nothing holds the old day any more, and
    // the head moves to March 12.
    await app.press('[data-coach-inbox-response-form] [value=no_change]')
    await app.press('[data-coach-inbox-response-form] .primary-action')
    await app.press('[data-coach-inbox-back]')
    await app.wait(10_000)
    expect(app.text('.screen-head')).toContain('12 мар.')
  })

  // Each row gives the end of the test's name, the pattern that the head must match after
  // midnight, and the steps that bring the app into its state beforehand.
  it.each<[what: string, shown: RegExp, open: (app: TestApp) => Promise<void>]>([
    [
      'the new day if a report is open only on another tab',
      /12 мар\./,
      async app => {
        await app.press(`${ILYA} [data-coach-priority-open]`)
        await app.press('.bottom-nav [data-screen=dashboard]')
      },
    ],
    [
      'the old day if a correction is open',
      /11 мар\./,
      async app => {
        await app.press('.bottom-nav [data-screen=results]')
        await app.fill('[data-athlete-select]', 'athlete-ilya')
        await app.press('[data-keep^="correction "] > summary')
      },
    ],
    [
      'the old day if the week planner has an unsaved menu',
      /Вчера/,
      async app => {
        await app.press('.bottom-nav [data-screen=nutrition]')
        await app.press('[data-nutrition-view=week]')
        await app.fill('[data-nutrition-week-athlete]', 'athlete-vera')
        await app.fill('[data-nutrition-week-editor] [data-nutrition-item-field=name]', 'Плов')
      },
    ],
  ])('shows the coach at midnight %s', async (_what, shown, open) => {
    const app = await startApp({ as: 'coach', now: '2026-03-11T23:50:00' })
    await open(app)
    vi.setSystemTime(new Date('2026-03-12T00:01:00'))
    await app.wait(10_000)
    expect(app.text('.screen-head')).toMatch(shown)
  })

  it('keeps the plan that the coach is changing at midnight', async () => {
    const app = await startApp({ as: 'coach', now: '2026-03-11T23:50:00' })
    await app.press('.bottom-nav [data-screen=plans]')
    // The section is opened through its property, not by a click, and its toggle event follows
    // later, so the test waits for the app to settle.
    app.find<HTMLDetailsElement>('[data-mobile-plan-session]').open = true
    await app.settled()
    const sets = '[data-assigned-exercise-edit] [name=targetSets]'
    await app.fill(sets, '7')
    vi.setSystemTime(new Date('2026-03-12T00:01:00'))
    // More than a minute passes, so a regular refresh falls into this time and must not overwrite
    // the typed 7.
    await app.wait(70_000)

    expect(app.find(sets)).toMatchObject({ value: '7' })
  })

  it('keeps the open report of an athlete at midnight, and shows the new day in the morning', async () => {
    const app = await startApp({ as: 'athlete', now: '2026-03-11T23:58:00' })
    await app.press('[data-screen=results]')
    await app.press('[data-execution-session-key] > summary')
    vi.setSystemTime(new Date('2026-03-12T00:01:00'))
    // Nothing has been typed, yet the unfolded report is enough to keep March 11 just after
    // midnight. By seven in the morning it no longer is.
    await app.wait(20_000)
    expect(app.text('.screen-head')).toContain('11 мар.')
    expect(app.has('[data-execution-save-session]')).toBe(true)

    await waitUntilMorning(app)
    expect(app.text('.screen-head')).toContain('12 мар.')
  })

  it('confirms a report that the athlete saves after midnight, although the app then shows the new day', async () => {
    const app = await startApp({ as: 'athlete', now: '2026-03-11T23:58:00' })
    await app.press('[data-screen=results]')
    await app.press('[data-execution-session-key] > summary')
    await app.press('[data-diary-completion="completed"]')
    // The time runs from 23:58 to 00:03 here instead of jumping, so the app's timers fire on the
    // way over midnight.
    await app.wait(5 * 60_000)
    await app.press('[data-execution-save-session]')
    expect(app.text('.screen-head')).toContain('12 мар.')
    // Saving ends the work that held the old day. The move to March 12 must not wipe out the
    // confirmation.
    expect(app.text('.status-message')).toBe('Сохранено выполнение тренировки.')
  })

  it('keeps unsaved readiness answers at midnight, and shows an empty form in the morning', async () => {
    const app = await startApp({ as: 'athlete', now: '2026-03-11T23:58:00' })
    await app.press('[data-screen=readiness]')
    await app.fill('[data-readiness-form] [name=bodyWeight]', '71')
    vi.setSystemTime(new Date('2026-03-12T00:01:00'))
    await app.wait(20_000)
    // Looks the field up anew on each call, because a render may have replaced the form.
    const getWeight = () => app.find<HTMLInputElement>('[data-readiness-form] [name=bodyWeight]').value
    expect(getWeight()).toBe('71')

    await waitUntilMorning(app)
    // The 71 belongs to March 11 and must not slip into the form of March 12, but a notice says
    // that answers were not sent.
    expect([getWeight(), app.has('[data-readiness-unsent]')]).toEqual(['', true])
  })
})

/** Restarts the app as if the user had just signed in, without stored data. */
async function reopenWithoutData(app: TestApp): Promise<void> {
  // The app is closed before the snapshot is removed, so that it cannot store it again in between.
  // Other stored keys are left alone.
  await app.close()
  app.storage.removeItem('kaldrin.mobile.snapshot')
  await app.open()
}
