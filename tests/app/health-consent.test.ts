/*
 * Runs the whole app against a simulated phone and server, and checks when an athlete's health
 * data may reach the server. Two facts decide this: the athlete's consent and, on a shared phone,
 * the answer to whose phone it is. The tests press buttons, fill in forms, restart the app or move
 * the clock, and then ask the server which day summaries the visitor has there. The order in which
 * the athletes sign in matters, because the first one counts as the owner of the phone. The last
 * tests start from stored consents and a filled queue instead of building that state through the
 * screens.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import {
  grantHealthDataConsent,
  HEALTH_DATA_CONSENT_STORAGE_PREFIX,
} from '../../src/privacy/health-data-consent'
import { listKeys } from '../../src/storage/json-records'
import { createPendingAction } from '../../src/sync/pending-action'
import type { DeviceHealthDailySummary } from '../../src/types/device-health'
import type { PendingSyncAction } from '../../src/types/sync'
import { makeSummary } from '../records'
import { startApp, type TestApp } from './harness'

/**
 * In the tests with two athletes, the owner uses the phone first and the visitor signs in later.
 * The tests with a single athlete sign in as the visitor, because the fetch helpers below read
 * only that account.
 */
const [OWNER, VISITOR] = ['artyom@kaldrin.example', 'timur@kaldrin.example'] as const
const QUESTION = 'Это ваш телефон?'
const GRANT = '[data-health-consent-grant]'
const MINUTE = 60_000

// Hides the log of the health data sync.
beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
})

/**
 * Somebody must be signed in already, because the logout button is pressed first. The app isn't
 * restarted, so whatever it holds in memory goes over to the next user.
 */
async function signIn(app: TestApp, email: string): Promise<void> {
  await app.press('[data-logout]')
  await submitSignIn(app, email)
}

/**
 * Needs the login form on the screen. A test that has logged out by itself calls this instead of
 * `signIn`.
 */
async function submitSignIn(app: TestApp, email: string): Promise<void> {
  await app.fill('[data-login-form] [name=email]', email)
  await app.fill('[data-login-form] [name=password]', 'demo')
  await app.press('[data-login-form] [type=submit]')
  // Gives the app time for what it starts by itself after the sign-in. Without it, a later check
  // that nothing was sent could pass just because it came too early.
  await app.wait(5000)
}

/**
 * Closes and opens the same `app`, so the tests can check what outlives a restart. The clock isn't
 * set here.
 */
async function reopen(app: TestApp): Promise<void> {
  await app.close()
  await app.open()
  await app.wait(5000)
}

/** Returns the visitor's day summaries on the server. The demo data has none, so all come from this phone. */
async function fetchSummaries(app: TestApp): Promise<DeviceHealthDailySummary[]> {
  const answer = await app.elsewhere(VISITOR, 'GET /device-health/daily-summaries')
  return (answer as { summaries: DeviceHealthDailySummary[] }).summaries
}

const fetchSummaryDates = async (app: TestApp) =>
  (await fetchSummaries(app)).map(({ entryDate }) => entryDate)

/**
 * Gives undefined if the server has no summary for that date. A changed time means that the day
 * was sent again.
 */
const fetchSyncTime = async (app: TestApp, date: string) =>
  (await fetchSummaries(app)).find(({ entryDate }) => entryDate === date)?.syncedAt

/**
 * The clock jumps only while the app is closed, so the running app doesn't see it. `reopen` then
 * closes the app once more, so `close` must accept an app that is already closed. A time without a
 * zone is local time.
 */
async function reopenAt(app: TestApp, time: string): Promise<void> {
  await app.close()
  vi.setSystemTime(new Date(time))
  await reopen(app)
}

describe.each(['ios', 'android'] as const)('on an athlete’s own phone (%s)', phone => {
  it('sends the health data of all days except those between a revoked and a new consent', async () => {
    const app = await startApp({ as: VISITOR, phone, healthConsent: 'not asked', now: '2026-03-11T15:00:00' })
    // Nothing is sent before the first consent.
    await app.press('[data-health-onboarding-skip]')
    await reopenAt(app, '2026-03-11T15:30:00')
    expect(await fetchSummaryDates(app)).toEqual([])

    await app.press('[data-open-privacy]')
    await app.press(GRANT)
    // No sync button is pressed here: granting the consent has to send today's data by itself.
    expect(await fetchSummaryDates(app)).toContain('2026-03-11')

    // A consent that was revoked for ten minutes excludes no day, even over midnight.
    await reopenAt(app, '2026-03-12T23:55:00')
    await app.press('[data-open-privacy]')
    await app.press('[data-health-consent-revoke]')
    await reopenAt(app, '2026-03-13T00:05:00')
    await app.press('[data-open-privacy]')
    await app.press(GRANT)
    // Read after the new consent, so that only the start at 13:00 can still change it. If the ten
    // minutes without consent excluded 12 March, its sync time would stay the same.
    const syncedAt = await fetchSyncTime(app, '2026-03-12')
    await reopenAt(app, '2026-03-13T13:00:00')
    expect(await fetchSyncTime(app, '2026-03-12')).not.toBe(syncedAt)

    // The consent is missing from 13 to 16 March, so that the automatic sync leaves out 14 and 15 March, and
    // the rest of 13 March.
    await app.press('[data-open-privacy]')
    await app.press('[data-health-consent-revoke]')
    // Taken after the revocation. Until the consent is granted again on 16 March, the server must
    // keep exactly these dates.
    const datesBefore = await fetchSummaryDates(app)
    const lastSyncedAt = await fetchSyncTime(app, '2026-03-13')
    // Opens the app once on each day without consent, so that an automatic sync would have its
    // chance to send something.
    for (const day of ['14', '15', '16']) await reopenAt(app, `2026-03-${day}T13:00:00`)
    expect(await fetchSummaryDates(app)).toEqual(datesBefore)

    await app.press('[data-open-privacy]')
    await app.press(GRANT)
    await reopenAt(app, '2026-03-17T13:00:00')
    // Exactly two dates may be added. This also proves that 14 and 15 March are missing and that
    // no date is there twice. Both sides are sorted because the order of the server's answer
    // doesn't matter.
    expect((await fetchSummaryDates(app)).sort()).toEqual([...datesBefore, '2026-03-16', '2026-03-17'].sort())
    // 13 March is on the server from before the revocation. Sending it again would add hours
    // without consent, so its sync time must not change.
    expect(await fetchSyncTime(app, '2026-03-13')).toBe(lastSyncedAt)

    // A manual sync sends the selected day, but no other day without consent.
    await app.press('[data-screen=results]')
    // 15 March lies in the gap without consent. Selecting it by hand allows this one day, while
    // its neighbour 14 March must stay out.
    await app.fill('[data-athlete-execution-date]', '2026-03-15')
    await app.press('[data-device-health-sync]')
    expect(await fetchSummaryDates(app)).toContain('2026-03-15')
    expect(await fetchSummaryDates(app)).not.toContain('2026-03-14')
  })
})

describe.each(['ios', 'android'] as const)('on a phone that two athletes use (%s)', phone => {
  /** Syncs the health data of the phone's owner. Then the visitor signs in. */
  async function openAsVisitor(): Promise<TestApp> {
    const app = await startApp({ as: OWNER, phone, healthConsent: 'granted', now: '2026-03-11T21:00:00' })
    await app.press('[data-screen=results]')
    await app.press('[data-device-health-sync]')
    // Fails early if the owner's sync didn't work, because the tests that follow need a phone
    // whose health data has already been sent for somebody else.
    expect(app.text('.status-error')).toBe('')
    await signIn(app, VISITOR)
    return app
  }

  it('sends no health data for the visitor until they say whose phone it is', async () => {
    const app = await openAsVisitor()
    // The question comes only after the visitor's consent, not at the sign-in.
    expect(app.text()).not.toContain(QUESTION)
    await app.press(GRANT)
    expect(app.text()).toContain(QUESTION)

    // A restart must neither drop the open question nor count as an answer to it.
    await reopen(app)
    expect(app.text()).toContain(QUESTION)
    expect(await fetchSummaryDates(app)).toEqual([])
  })

  it('sends no health data for a visitor who has borrowed the phone, and does not ask them again', async () => {
    const app = await openAsVisitor()
    await app.press(GRANT)
    await app.press('[data-health-phone=borrowed]')
    await reopen(app)
    expect(app.text()).not.toContain(QUESTION)

    // The message doesn't ask the visitor to answer the question, which could lead them to a wrong answer.
    await app.press('[data-screen=watches]')
    expect(app.text('.watch-source')).toContain('Телефон чужой')
    // The visitor has consented, yet a sync by hand is refused as well, with the same reason shown
    // as an error.
    await app.press('[data-device-health-sync]')
    expect(app.text('.status-error')).toContain('Телефон чужой')
    expect(app.text('.status-error')).not.toContain('ответьте')

    // The answer about the phone has to outlive the consent. If revoking deleted it, the question
    // would come back after the next grant.
    await app.press('[data-open-privacy]')
    await app.press('[data-health-consent-revoke]')
    await app.press(GRANT)
    expect(app.text()).not.toContain(QUESTION)
    expect(await fetchSummaryDates(app)).toEqual([])
  })

  it('treats the first athlete as the owner, even if they refused the consent and the visitor claimed the phone', async () => {
    const app = await startApp({ as: OWNER, phone, healthConsent: 'not asked', now: '2026-03-11T21:00:00' })
    // The owner's refusal is the only trace they leave on the phone. It must be enough for the
    // visitor to be asked.
    await app.press('[data-health-onboarding-skip]')
    await signIn(app, VISITOR)
    await app.press(GRANT)
    expect(app.text()).toContain(QUESTION)
    expect(await fetchSummaryDates(app)).toEqual([])

    await app.press('[data-health-phone=own]')

    await signIn(app, OWNER)
    await app.press('[data-open-privacy]')
    await app.press(GRANT)
    expect(app.text()).not.toContain(QUESTION)
    // Either text means that the owner's grant led to a successful sync. The pattern accepts both
    // because the test runs for both kinds of phone.
    expect(app.text('.status-message')).toMatch(/Сохранено на сервере|Health Connect синхронизирован/)
  })

  it('asks the visitor whose phone it is, even after both athletes have refused the old and the new terms', async () => {
    const app = await startApp({ as: OWNER, phone, healthConsent: 'not asked', now: '2026-03-11T21:00:00' })
    await app.press('[data-health-onboarding-skip]')
    // Only the owner has answered so far. Giving the record an older version makes the app ask for
    // the consent again, as it does when the terms change.
    for (const key of listKeys(HEALTH_DATA_CONSENT_STORAGE_PREFIX, app.storage)) {
      const stored = JSON.parse(app.storage.getItem(key) ?? '')
      app.storage.setItem(key, JSON.stringify({ ...stored, version: '2025-01-01.v1' }))
    }
    // The visitor refuses before the owner refuses the new terms. The owner's latest refusal is
    // thus the newer one, and an app that compared only the latest answers would take the visitor
    // for the first athlete.
    for (const athlete of [VISITOR, OWNER]) {
      await signIn(app, athlete)
      await app.press('[data-health-onboarding-skip]')
    }
    await signIn(app, VISITOR)
    await app.press('[data-open-privacy]')
    await app.press(GRANT)

    expect(app.text()).toContain(QUESTION)
    expect(await fetchSummaryDates(app)).toEqual([])
  })

  it('sends health data for the visitor after they change the answer from "borrowed" to "own"', async () => {
    const app = await openAsVisitor()
    await app.press(GRANT)
    await app.press('[data-health-phone=borrowed]')
    await app.press('[data-open-privacy]')
    // "Borrowed" is first withdrawn, and only then is "own" chosen. That last answer alone must
    // start the sync.
    await app.press('[data-health-phone=unanswered]')
    await app.press('[data-health-phone=own]')

    expect(await fetchSummaryDates(app)).toContain('2026-03-11')
  })

  it('does not send queued health data after the visitor has withdrawn the answer "own"', async () => {
    const app = await openAsVisitor()
    await app.press(GRANT)
    // The phone goes offline before the answer, so that the sync started by it ends up in the
    // queue. The message below proves this. Without queued data the final check would show
    // nothing.
    await app.goOffline()
    await app.press('[data-health-phone=own]')
    expect(app.text('.status-message')).toContain('сохранены локально')

    await app.press('[data-open-privacy]')
    await app.press('[data-health-phone=unanswered]')
    await app.goOnline()
    // Gives the queue time to be sent, now that the network is back.
    await app.wait(5000)
    expect(await fetchSummaryDates(app)).toEqual([])
  })

  it('stops reading health data after the visitor has withdrawn the answer "own", even if the storage is full', async () => {
    const app = await openAsVisitor()
    await app.press(GRANT)
    await app.press('[data-health-phone=own]')
    // Keeps the whole summaries, sync times included, so that sending the same day again would
    // show up as a difference.
    const before = await fetchSummaries(app)
    // From here on the withdrawal can't be saved. The app must report that and still obey the new
    // answer.
    app.storage.isFull = true
    await app.press('[data-open-privacy]')
    await app.press('[data-health-phone=unanswered]')
    expect(app.text('.status-error')).toContain('не смог сохранить')

    await app.press('[data-health-phone=borrowed]')
    await app.press('[data-screen=watches]')
    await app.press('[data-device-health-sync]')
    expect(app.text('.status-error')).toContain('Телефон чужой')

    // The restart clears the app's memory, so a withdrawal obeyed only there would be lost. On the
    // next morning there would also be a new day to send, but the server's data must stay as they
    // were.
    app.storage.isFull = false
    await reopenAt(app, '2026-03-12T09:00:00')
    expect(await fetchSummaries(app)).toEqual(before)
  })

  it('never asks the owner whose phone it is, even if the visitor has claimed it', async () => {
    const app = await openAsVisitor()
    await app.press(GRANT)
    await app.press('[data-health-phone=own]')
    await signIn(app, OWNER)
    expect(app.text()).not.toContain(QUESTION)

    await app.press('[data-open-privacy]')
    await app.press('[data-health-consent-revoke]')
    await app.wait(1000)
    await app.press(GRANT)
    expect(app.text()).not.toContain(QUESTION)
    expect(app.text('.status-message')).toMatch(/Сохранено на сервере|Health Connect синхронизирован/)
  })
})

it('keeps a consent that is given again while a slow phone still stops the watch sync', async () => {
  const app = await startApp({ as: OWNER, phone: 'android', healthConsent: 'granted' })
  if (!app.phone) throw new Error('This needs a phone')
  const { directWatch } = app.phone
  const stopSync = vi.spyOn(directWatch, 'stopSyncService')
  // The revocation starts at 0 seconds and a call to the watch plugin answers after 2 seconds, but
  // the new consent comes at 1 second. By the time of that answer the consent is valid again, so
  // the service must not be stopped.
  directWatch.delayMs = 2000
  await app.press('[data-open-privacy]')
  await app.press('[data-health-consent-revoke]')
  await app.wait(1000)
  await app.press(GRANT)
  await app.wait(10_000)
  expect(stopSync).not.toHaveBeenCalled()
  // The late end of the revocation must not replace what the screen shows for the new consent.
  expect(app.text()).not.toContain('Согласие отозвано')
})

it('stops the watch sync of the former user on a slow phone, although the next user has consented to health data', async () => {
  const app = await startApp({ as: OWNER, phone: 'android', healthConsent: 'granted' })
  await signIn(app, VISITOR)
  await app.press('[data-health-onboarding-skip]')
  if (!app.phone) throw new Error('This needs a phone')
  const { directWatch } = app.phone
  const clearResult = vi.spyOn(directWatch, 'clearBackgroundSyncResult')
  // The logout starts at 0 seconds and the next user signs in after 6, while the plugin is still
  // busy until second 7. Unlike in the test above, the new consent belongs to somebody else, so
  // the cleanup has to run to its end.
  directWatch.delayMs = 7000
  await app.press('[data-logout]')
  await app.wait(6000)
  await submitSignIn(app, OWNER)
  // Leaves room for several calls of 7 seconds one after the other.
  await app.wait(60_000)
  expect(clearResult).toHaveBeenCalled()
})

describe('with the consents of two athletes from an old version that did not ask whose phone it is', () => {
  const DAY = '2026-02-27'
  const CONSENT = 'kaldrin.mobile.healthDataConsent'
  // The first athlete's consent is a month older than the second one's, so the phone counts as
  // theirs. The queued summary belongs to the second athlete and has to wait for an answer.
  const stored = {
    [`${CONSENT}.user-artyom`]: grantHealthDataConsent('2026-01-12T08:00:00.000Z'),
    [`${CONSENT}.user-timur`]: grantHealthDataConsent('2026-02-12T08:00:00.000Z'),
    'kaldrin.mobile.syncQueue': [
      createPendingAction(
        'device-health',
        makeSummary({ entryDate: DAY, provider: 'apple-health' }),
        'user-timur',
        'athlete',
      ),
    ],
  }

  it('does not render the screen again while queued health data wait for the answer', async () => {
    const app = await startApp({ as: VISITOR, phone: 'ios', stored })
    await app.wait(2 * MINUTE)
    // Holds on to the element itself. If the app rendered the screen again, this element would
    // leave the document and `isConnected` would be false. The two minutes before let the work at
    // the start finish.
    const panel = app.find('.screen-panel')
    await app.wait(MINUTE / 4)
    expect(panel.isConnected).toBe(true)
  })

  // The first column only completes the test name. The last one lists what the server must hold
  // for the queued day.
  it.each([
    ['sends', 'own', 'at the start', [DAY]],
    ['sends', 'own', 'after signing in', [DAY]],
    ['deletes', 'borrowed', 'after signing in', []],
  ])(
    '%s the queued health data of the second athlete after the answer "%s" %s',
    async (_, answer, moment, sent) => {
      const isStart = moment === 'at the start'
      const app = await startApp({ as: isStart ? VISITOR : OWNER, phone: 'ios', stored })
      if (!isStart) await signIn(app, VISITOR)
      await app.wait(2 * MINUTE)
      expect(app.text()).toContain(QUESTION)
      expect(await fetchSummaryDates(app)).toEqual([])

      await app.press(`[data-health-phone=${answer}]`)
      await app.wait(2 * MINUTE)
      // Looks only at the queued day, because the answer "own" may send other days as well. The
      // day must be there exactly once.
      expect((await fetchSummaryDates(app)).filter(day => day === DAY)).toEqual(sent)
      // The queue ends up empty in each case. For "borrowed", nothing has arrived either, so the
      // entry was deleted and not sent.
      expect(app.stored<PendingSyncAction[]>('kaldrin.mobile.syncQueue')).toEqual([])
    },
  )
})
