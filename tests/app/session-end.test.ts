/*
 * Checks what becomes of unsaved and queued work when the server no longer accepts the login
 * session. The tests end a session by replacing the cookie in `app.server`, so the app learns of
 * it only from the answers to its next requests. They then sign in as the same person or as
 * somebody else, and use `app.elsewhere` to read from the server whose record the entry ended up
 * in. A lost sign-in response matters because `app.server` already holds the new cookie while the
 * app has seen a failure.
 */
import { expect, it } from 'vitest'
import { createPendingAction } from '../../src/sync/pending-action'
import { GOOD_MORNING } from '../records'
import { startApp, type TestApp } from './harness'

const EXPIRED_MESSAGE = '.status-lines.is-expired [data-status-error]'
const DIARY = '[data-execution-session-key]'
const NOTE = `${DIARY} textarea`
const TODAY = '2026-03-11'
/**
 * The weight of 74.3 marks this entry: if it turns up under another athlete, the entry was sent in
 * the wrong session.
 */
const READINESS = { ...GOOD_MORNING, entryDate: TODAY, bodyWeight: 74.3 }

/** Opens a half-typed report that could not be saved, because the server has ended the login session. */
async function writeWithoutSession(): Promise<TestApp> {
  const app = await startApp({ as: 'artyom@kaldrin.example' })
  await app.press('[data-screen=results]')
  await app.press(`${DIARY} > summary`)
  await app.press('[data-diary-completion=completed]')
  await app.fill(NOTE, 'Колено не болело')
  // The app isn't told about the change. It finds out when the save below is answered.
  app.server.cookie = 'kaldrin_session=ended'
  await app.press('[data-execution-save-session]')
  await app.wait(6000)
  return app
}

/**
 * Expects a visible sign-in form, so open it with `data-sign-in-open` or sign out first. The wait
 * gives the app time to load the user's data and send what was left over.
 */
async function signIn(app: TestApp, email: string): Promise<void> {
  await app.fill('[data-login-form] [name=email]', email)
  await app.fill('[data-login-form] [name=password]', 'demo')
  await app.press('[data-login-form] [type=submit]')
  await app.wait(6000)
}

it('keeps the open screen and the unsaved report, whether or not the athlete signs in again', async () => {
  const app = await writeWithoutSession()
  expect(app.text(EXPIRED_MESSAGE)).toBe('Сессия истекла. Войдите снова.')
  await app.press('[data-sign-in-open]')
  // The navigation is hidden while the sign-in form is open, and closing the form leads back to
  // the report.
  expect(app.has('.bottom-nav')).toBe(false)

  await app.press('[data-sign-in-close]')
  expect(app.find<HTMLTextAreaElement>(NOTE).value).toBe('Колено не болело')

  await app.press('[data-sign-in-open]')
  await signIn(app, 'artyom@kaldrin.example')
  expect(app.has(EXPIRED_MESSAGE)).toBe(false)
  expect(app.find('[aria-current=page]').dataset['screen']).toBe('results')
  expect(app.find<HTMLDetailsElement>(DIARY).open).toBe(true)
  expect(app.find<HTMLTextAreaElement>(NOTE).value).toBe('Колено не болело')

  // The draft has to be usable as well as visible: the save that failed before now goes through.
  await app.press('[data-execution-save-session]')
  expect(app.text(DIARY)).toContain('Отчёт сохранён')
})

it('hides the unsaved report from another user who signs in, and restores it for its author', async () => {
  const app = await writeWithoutSession()
  await app.press('[data-sign-in-open]')
  await signIn(app, 'trener@kaldrin.example')
  expect(app.text('.coach-utility-menu')).toContain('Аксёнов')
  // Searches the text of the whole page, since the note must not show up anywhere for the coach.
  expect(app.text()).not.toContain('Колено не болело')

  await app.press('[data-logout]')
  await signIn(app, 'artyom@kaldrin.example')
  await app.press('[data-screen=results]')
  await app.press(`${DIARY} > summary`)
  expect(app.find<HTMLTextAreaElement>(NOTE).value).toBe('Колено не болело')
})

it('does not send a queued entry as another athlete, even if the response to their sign-in was lost', async () => {
  const queuedEntry = createPendingAction('readiness', READINESS, 'user-artyom', 'athlete')
  const stored = { 'kaldrin.mobile.syncQueue': [queuedEntry] }
  // Starting offline keeps the entry in the queue until the cookie has been replaced.
  const app = await startApp({ as: 'artyom@kaldrin.example', isOffline: true, stored })
  app.server.cookie = 'kaldrin_session=ended'
  await app.goOnline()
  await app.press('[data-sign-in-open]')
  // The server does sign Magomed in, and his cookie is kept before the connection breaks. From
  // here on, requests run in his session, although the app takes the sign-in as failed.
  app.server.lose('POST /auth/login')
  await signIn(app, 'magomed@kaldrin.example')
  await app.press('[data-sign-in-close]')
  // A minute gives the app time to try the queue again under the wrong cookie.
  await app.wait(60_000)
  const ofMagomed = await app.elsewhere('magomed@kaldrin.example', `GET /readiness/day?date=${TODAY}`)
  // Also passes if Magomed has no entry at all for this day.
  expect(ofMagomed).not.toMatchObject({ entry: { bodyWeight: READINESS.bodyWeight } })
  expect(app.text(EXPIRED_MESSAGE)).toBe('Сессия истекла. Войдите снова.')

  await app.press('[data-sign-in-open]')
  await signIn(app, 'artyom@kaldrin.example')
  const ofArtyom = await app.elsewhere('artyom@kaldrin.example', `GET /readiness/day?date=${TODAY}`)
  expect(ofArtyom).toMatchObject({ entry: { bodyWeight: READINESS.bodyWeight } })
})

it('does not send a queued entry as the next athlete if its author signs out during the flush', async () => {
  // Describes an earlier request for the same record that never got an answer. Its key differs
  // from that of the queued entry, which makes the flush send two requests.
  const unanswered = { recordKey: `user-artyom|readiness|${TODAY}`, idempotencyKey: 'old', createdAt: '' }
  const stored = {
    'kaldrin.mobile.syncQueue': [createPendingAction('readiness', READINESS, 'user-artyom', 'athlete')],
    'kaldrin.mobile.unansweredWrites': [unanswered],
  }
  const app = await startApp({ as: 'artyom@kaldrin.example', isOffline: true, stored })
  // The flush sends the entry under the old key first, and then under its own.
  const firstResponse = app.server.hold('POST /readiness')
  // The flush is now stopped between its two requests, and the sign-out falls into this gap.
  await app.goOnline()
  await app.press('[data-logout]')
  app.server.lose('POST /auth/login')
  await signIn(app, 'magomed@kaldrin.example')
  // The flush continues while the cookie is already Magomed's. Its second request would store
  // Artyom's entry for him.
  firstResponse.release()
  await app.settled()

  const ofMagomed = await app.elsewhere('magomed@kaldrin.example', `GET /readiness/day?date=${TODAY}`)
  expect(ofMagomed).not.toMatchObject({ entry: { bodyWeight: READINESS.bodyWeight } })
  // The entry stays in the queue for its author and is not dropped.
  expect(app.stored('kaldrin.mobile.syncQueue')).toHaveLength(1)
})

it('sends only a few requests a minute after the session has expired, and refreshes when it is valid again', async () => {
  const app = await startApp({ as: 'coach' })
  // Keeps the valid cookie, so that the same session can come back later without a sign-in.
  const { cookie } = app.server
  app.server.cookie = 'kaldrin_session=ended'
  await app.wait(10_000)
  // Counting starts after ten seconds, so the requests made just after the session ended don't
  // affect the limit.
  const oldRequestCount = app.server.requests.length
  await app.wait(60_000)
  expect(app.server.requests.length - oldRequestCount).toBeLessThan(20)

  app.server.cookie = cookie
  const oldReadinessCount = app.server.seen('GET /coach/athletes/*/readiness').length
  await app.wait(20_000)
  // The `*` matches any athlete, so the coach's refresh counts once for each athlete's readiness
  // that it loads.
  expect(app.server.seen('GET /coach/athletes/*/readiness').length - oldReadinessCount).toBeGreaterThan(5)
})
