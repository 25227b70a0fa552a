/*
 * Drives the whole app through its screen to check what happens to the session, the local data and
 * the queued records when users sign in, sign out or accept an invitation. A test starts an app
 * with the harness, types and presses by selector, then reads the status text, the phone's storage
 * or the requests that the server has seen. Much of it is about timing: an answer is held, the
 * user signs out, and the answer arrives later. Such a hold has to be set before the press that
 * sends the request, and app.settled() has to follow the release before the result is checked.
 */
import { describe, expect, it, vi } from 'vitest'
import { createPendingAction } from '../../src/sync/pending-action'
import { startApp, type TestApp } from './harness'

const ATHLETE = 'artyom@kaldrin.example'
const COACH = 'trener@kaldrin.example'
/**
 * The second key holds the id of the user to whom the snapshot belongs. Both have to be gone after
 * a sign-out, and neither may change when a late response for someone else comes in.
 */
const SNAPSHOT_KEYS = ['kaldrin.mobile.snapshot', 'kaldrin.mobile.snapshotOwnerUserId']

/**
 * A valid answer to the invitation needs this role together with a session token. The cases below
 * break one of the two at a time, so that the refusal can have no other cause.
 */
const INVITED = {
  id: 'new',
  fullName: 'Анна',
  email: 'anna@kaldrin.example',
  role: 'canteen',
  athleteId: null,
}

describe('signing in', () => {
  it('sends the password with its spaces, and explains why the sign-in has failed', async () => {
    const app = await startApp()
    await signIn(app, ATHLETE, ' wrong ')
    // The spaces may be part of the password, so they must reach the server as typed. The
    // invitation code is treated differently: its spaces are removed.
    expect(app.server.seen('POST /auth/login')[0]?.body).toEqual({ email: ATHLETE, password: ' wrong ' })
    expect(app.text('.status-error')).toBe('Неверный логин или пароль.')
    // The button has to work again after a refusal, or the user could not correct the password.
    expect(app.find<HTMLButtonElement>('[data-login-form] [type=submit]').disabled).toBe(false)
  })

  it('says that the storage is full if the session can’t be stored', async () => {
    const app = await startApp()
    // Set after the start, so that the sign-in is the first thing to meet the full storage.
    app.storage.isFull = true
    await signIn(app, ATHLETE)
    expect(app.text('.status-error')).toBe('На телефоне закончилось место. Освободите его и повторите.')
  })

  it('keeps the typed email when the network is lost and comes back', async () => {
    const app = await startApp()
    await app.fill('[data-login-form] [name=email]', ATHLETE)
    await app.goOffline()
    await app.goOnline()
    expect(app.text('.status-message')).toBe('Интернет появился')
    expect(app.find<HTMLInputElement>('[data-login-form] [name=email]').value).toBe(ATHLETE)
  })
})

it('signs in, skips the consent and signs out within seconds, even if the phone never answers calls about the watch', async () => {
  const app = await startApp({ phone: 'android' })
  // With an infinite delay these calls neither succeed nor fail, so the app gets past them only if
  // it stops waiting by itself. The waits of 6000 ms below are the time it has for that at each
  // step.
  if (app.phone) app.phone.directWatch.delayMs = Number.POSITIVE_INFINITY
  await signIn(app, ATHLETE)
  await app.wait(6000)
  await app.press('[data-health-onboarding-skip]')
  await app.wait(6000)
  expect(app.find('[data-screen=dashboard]').getAttribute('aria-current')).toBe('page')
  await app.press('[data-logout]')
  await app.wait(6000)
  expect(app.text('.status-message')).toBe('Вы вышли из приложения')
})

it('cancels a running refresh when the user signs out', async () => {
  const app = await startApp({ as: 'coach' })
  app.server.stall('GET /coach/athletes')
  // Long enough for the app to start a refresh by itself. Its request for the athletes then hangs,
  // and the empty list below shows that nothing had cancelled it before the sign-out.
  await app.wait(65_000)
  expect(app.server.cancelledDownloads).toEqual([])
  await app.press('[data-logout]')
  expect(app.server.cancelledDownloads).toHaveLength(1)
  expect(app.text('.status-message')).toBe('Вы вышли из приложения')
})

it('ignores a response for the previous user if it arrives after the next one has signed in', async () => {
  const app = await startApp({ as: 'athlete' })
  const plans = app.server.hold('GET /plans/assigned')
  // The start may already have read the plans, so the test compares counts instead of looking for
  // a first request. A higher count proves that opening the results has sent a new one, which is
  // now held.
  const earlierReads = app.server.seen('GET /plans/assigned').length
  await app.press('[data-screen=results]')
  expect(app.server.seen('GET /plans/assigned').length).toBeGreaterThan(earlierReads)

  await app.press('[data-logout]')
  await signIn(app, COACH)
  // Takes the visible text and both stored values together, so that a late response is noticed
  // whether it changes the screen or just the storage.
  const readAll = () => [app.text(), ...SNAPSHOT_KEYS.map(key => app.storage.getItem(key))]
  const ofCoach = readAll()
  // toContain compares whole elements of the array, so one stored value has to be exactly this id.
  // It proves that the coach's data were in place before the old response is released.
  expect(ofCoach).toContain('user-trener')

  plans.release()
  await app.settled()
  expect(readAll()).toEqual(ofCoach)
})

describe('signing out', () => {
  it('asks for a confirmation that names the unsaved input', async () => {
    const app = await startApp({ as: 'coach' })
    await app.press('[data-screen=plans]')
    app.find<HTMLDetailsElement>('[data-mobile-plan-session]').open = true
    // A details element reports its toggle event asynchronously, so the app needs a moment to
    // react before the field is filled.
    await app.settled()
    await app.fill('[data-assigned-session-status] [name=reason]', 'Зал закрыт')
    // Leaves the screen with the input, so the question has to cover input that is no longer on
    // the current screen.
    await app.press('[data-screen=dashboard]')
    // Returning false means that the user declines. The navigation must then still be there,
    // because the sign-out has been abandoned.
    const confirm = vi.fn(() => false)
    vi.stubGlobal('confirm', confirm)
    await app.press('[data-logout]')

    expect(confirm).toHaveBeenCalledWith(
      'Не сохранено на сервере: причина отмены или возврата тренировки. При выходе это удалится с телефона. Выйти?',
    )
    expect(app.has('.bottom-nav')).toBe(true)
  })

  it('shows how many queued records can only be sent if their author signs in again', async () => {
    const kinds = ['readiness', 'execution', 'device-health'] as const
    // The records carry the id and role of their author and are stored before the start. As the
    // app is offline, they stay queued: the panel counts 3, while the note after the sign-out
    // counts 2.
    const queue = kinds.map(kind => createPendingAction(kind, {}, 'user-artyom', 'athlete'))
    const stored = { 'kaldrin.mobile.syncQueue': queue }
    const app = await startApp({ as: 'athlete', healthConsent: 'granted', isOffline: true, stored })
    expect(app.text('.queue-panel')).toContain('Отправка записей: 3')

    await app.press('[data-logout]')
    expect(app.text('.status-message')).toBe('Вы вышли из приложения')
    // The health data are not counted.
    expect(app.text('main .note')).toBe(
      'Не отправлено с этого телефона: 2 записи. Для отправки автор должен войти здесь.',
    )
  })

  // The selector of the form, the presses inside it that come before typing, and the count
  // expected in the note. One report is sent as three records, a coach's comment as one.
  const REPORT = [
    '[data-execution-session-key]',
    ['summary', '[data-diary-completion=missed]'],
    '3 записи',
  ] as const
  const COMMENT = ['[data-coach-diary-form]', [], '1 запись'] as const
  it.each([
    ['athlete', 'their requests fail afterwards', REPORT],
    ['athlete', 'the app is closed', REPORT],
    ['coach', 'their requests fail afterwards', COMMENT],
  ] as const)(
    'keeps the records that the %s was sending in the queue if %s',
    async (role, end, [form, presses, records]) => {
      const app = await startApp({ as: role })
      await app.press('[data-screen=results]')
      for (const press of presses) await app.press(`${form} ${press}`)
      await app.fill(`${form} textarea`, 'Сегодня без ковра')
      // Both addresses are held because the role decides which one is used; the hold for the other
      // simply goes unused.
      const answers = ['POST /execution', 'POST /coach/diary'].map(name => app.server.hold(name, 503))
      await app.press(`${form} .primary-action`)
      await app.press('[data-logout]')
      // The requests are still running at this point, so nothing may be reported as unsent yet.
      expect(app.has('main .note')).toBe(false)

      if (end === 'their requests fail afterwards') {
        for (const answer of answers) answer.release()
        await app.settled()
      } else {
        // The held answers are never released here. The records can be counted after reopening
        // only if they were stored before the app was closed.
        await app.close()
        await app.open()
      }
      expect(app.text('main .note')).toContain(`Не отправлено с этого телефона: ${records}.`)
    },
  )

  it.each(['first', 'last'])(
    'deletes the draft of a report even if its %s block is saved afterwards',
    async block => {
      const app = await startApp({ as: 'athlete' })
      await app.press('[data-screen=results]')
      const card = '[data-execution-session-key]'
      await app.press(`${card} summary`)
      await app.press(`${card} [data-diary-completion=missed]`)
      // A report takes three requests. Letting the first two through at once leaves the third for
      // the hold below; without this loop, that hold catches the first.
      if (block === 'last') for (const _ of [1, 2]) app.server.hold('POST /execution').release()
      const answer = app.server.hold('POST /execution')
      await app.press(`${card} .primary-action`)
      await app.press('[data-logout]')
      answer.release()
      await app.settled()
      await signIn(app, ATHLETE)
      await app.wait(5000)
      await app.press('[data-screen=results]')

      // The answer came after the sign-out, yet the same athlete must find the report saved, not a
      // draft that could be sent again.
      expect(app.text(card)).toContain('Отчёт сохранён')
    },
  )

  it('does not replace a newer report with an older one whose request fails afterwards', async () => {
    const app = await startApp({ as: 'athlete' })
    const card = '[data-execution-session-key]'
    const report = async (comment: string) => {
      await app.press('[data-screen=results]')
      await app.press(`${card} summary`)
      await app.press(`${card} [data-diary-completion=completed]`)
      await app.fill(`${card} textarea`, comment)
      await app.press(`${card} .primary-action`)
    }
    // Catches one request of the old report and makes it fail later, when a newer report for the
    // same training is already waiting.
    const old = app.server.hold('POST /execution', 503)
    await report('Старое')
    await app.press('[data-logout]')
    await signIn(app, ATHLETE)
    // Offline, the new report has to wait in the queue. When the old request then fails, its
    // record must not take the place of the newer one.
    await app.goOffline()
    await app.wait(1000)
    await report('Новое')
    old.release()
    await app.settled()
    await app.goOnline()

    const answer = await app.elsewhere('athlete', 'GET /execution?scope=all&entryDate=2026-03-11')
    // Asks the server instead of the screen. The comment is expected once for each of the three
    // records, so a single old record that had won would show up in the list as the old word.
    expect(JSON.stringify(answer).match(/Старое|Новое/g)).toEqual(['Новое', 'Новое', 'Новое'])
  })

  it.each([
    ['saved', undefined],
    ['queued', 503],
  ])(
    'deletes the draft of a comment that is %s afterwards, so that the coach does not send it twice',
    async (_, refusal) => {
      const app = await startApp({ as: 'coach' })
      await app.press('[data-screen=results]')
      const form = '[data-coach-diary-form]'
      await app.fill(`${form} textarea`, 'Сегодня без ковра')
      const answer = app.server.hold('POST /coach/diary', refusal)
      await app.press(`${form} .primary-action`)
      await app.press('[data-logout]')
      answer.release()
      await app.settled()
      await signIn(app, COACH)
      await app.press('[data-screen=results]')

      expect(app.find(`${form} textarea`)).toMatchObject({ value: '' })
    },
  )

  it('ends the session on the server in a browser, which has a cookie instead of a token', async () => {
    const app = await startApp({ as: 'athlete' })
    await app.press('[data-logout]')
    expect(app.text('.status-message')).toBe('Вы вышли из приложения')

    const [request] = app.server.seen('POST /auth/logout')
    // If no request had been sent, the optional chain would give undefined and not false, so this
    // line also proves that the server was told.
    expect(request?.headers.has('Authorization')).toBe(false)
  })

  it('deletes the local data before the server has responded', async () => {
    const app = await startApp({ as: 'athlete', phone: 'android' })
    const answer = app.server.hold('POST /auth/logout')
    await app.press('[data-logout]')
    expect(app.text('.status-message')).toBe('Завершаем выход...')
    // Matches :disabled instead of reading the property, because a button inside a disabled
    // fieldset is disabled while its own property stays false.
    expect(app.find('[data-login-form] [type=submit]').matches(':disabled')).toBe(true)
    // Lists the keys that still have a value, so a failure names what was left behind while the
    // server's answer is pending.
    expect(SNAPSHOT_KEYS.filter(key => app.storage.getItem(key) !== null)).toEqual([])

    answer.release()
    await app.settled()
    expect(app.text('.status-message')).toBe('Вы вышли из приложения')
    expect(app.find('[data-login-form] [type=submit]').matches(':disabled')).toBe(false)
    expect(app.server.seen('POST /auth/logout')[0]?.headers.has('Authorization')).toBe(true)
  })

  it('keeps the user signed out if the app is closed before the server has responded', async () => {
    const app = await startApp({ as: 'athlete', phone: 'android' })
    // This answer is never released, so reopening must lead to the sign-in form without any
    // confirmation from the server.
    app.server.hold('POST /auth/logout')
    await app.press('[data-logout]')
    await app.close()
    await app.open()
    expect(app.has('[data-login-form]')).toBe(true)
  })

  it('lets the next user sign in even if the push service of the phone never responds', async () => {
    const app = await startApp({ as: 'athlete', phone: 'android' })
    // A promise that never settles can't be caught as an error; the sign-out has to stop waiting
    // for it within the 30 seconds below.
    if (app.phone) app.phone.push.unregister = () => new Promise(() => {})
    await app.press('[data-logout]')
    await app.wait(30_000)
    await signIn(app, COACH)
    expect(app.text('.coach-utility-menu')).toContain('Аксёнов')
  })

  it('works offline, and shows an error if the secure storage fails', async () => {
    const app = await startApp({ as: 'athlete', phone: 'android', isOffline: true })
    // The session can't be removed from the secure storage. The user has to be told, and the app
    // must still open signed out afterwards.
    if (app.phone) app.phone.secureStorage.remove = () => Promise.reject(new Error('locked'))
    await app.press('[data-logout]')
    expect(app.text('.status-error')).toContain('Защищённое хранилище телефона не ответило.')

    await app.close()
    await app.open()
    expect(app.has('[data-login-form]')).toBe(true)
  })
})

describe('the invitation of canteen staff', () => {
  it.each([
    [
      'a code that was already used',
      { message: 'Gone' },
      410,
      'Приглашение недействительно. Попросите тренера создать новый одноразовый код.',
    ],
    [
      'an account of another role',
      { sessionToken: 't', user: { ...INVITED, role: 'coach' } },
      200,
      'Сервер не создал безопасную мобильную сессию столовой.',
    ],
    [
      'an account without a session',
      { user: INVITED },
      200,
      'Сервер не создал безопасную мобильную сессию столовой.',
    ],
  ])('does not sign in with %s', async (_case, answer, status, error) => {
    const app = await startApp()
    app.server.answer('POST /nutrition/invitations/accept', answer, status)
    await accept(app)
    expect(app.text('.status-error')).toBe(error)
    // The code stays in the form after a refusal, so the user need not type it again. It was typed
    // with spaces around it and is kept without them.
    expect(app.find<HTMLInputElement>('[name=invitationToken]').value).toBe('ABC-123')
  })

  it('asks for a normal sign-in if an earlier attempt without a response may have used the code', async () => {
    const app = await startApp()
    // After a 503 the app can't know whether the server has accepted the code. The 410 that
    // follows may therefore mean that the first attempt worked, so the message differs from the
    // one for a code that is refused at once.
    app.server.refuse('POST /nutrition/invitations/accept', 503)
    await accept(app)
    app.server.answer('POST /nutrition/invitations/accept', { message: 'Gone' }, 410)
    await accept(app)
    expect(app.text('.status-error')).toContain('уже принято, а ответ не дошёл. Войдите с email')
  })

  it('shows an error if the phone can’t store the new session', async () => {
    const app = await startApp({ phone: 'android' })
    // The answer itself is valid, with a token and the right role, so the error can come only from
    // storing the session.
    app.server.answer('POST /nutrition/invitations/accept', { sessionToken: 't', user: INVITED })
    const store = app.phone?.secureStorage
    if (store) store.set = () => Promise.reject(new Error('Хранилище заблокировано'))
    await accept(app)

    expect(app.text('.status-error')).toBe('Хранилище заблокировано')
    // The label is back to its normal text, which shows that the form isn't stuck in the middle of
    // sending.
    expect(app.text('[data-nutrition-invitation-accept-form] [type=submit]')).toBe(
      'Принять приглашение и войти',
    )
  })
})

/**
 * Doesn't check the result, so it serves for refused sign-ins too. The default password is the one
 * that the accounts of these tests accept.
 */
async function signIn(app: TestApp, email: string, password = 'demo'): Promise<void> {
  await app.fill('[data-login-form] [name=email]', email)
  await app.fill('[data-login-form] [name=password]', password)
  await app.press('[data-login-form] [type=submit]')
}

async function accept(app: TestApp): Promise<void> {
  const form = '[data-nutrition-invitation-accept-form]'
  // The spaces imitate a code pasted carelessly; the test of refused invitations relies on them to
  // show that they are removed.
  await app.fill(`${form} [name=invitationToken]`, ' ABC-123 ')
  await app.fill(`${form} [name=fullName]`, 'Анна')
  await app.fill(`${form} [name=password]`, 'longenough')
  await app.fill(`${form} [name=passwordConfirmation]`, 'longenough')
  await app.press(`${form} [type=submit]`)
}
