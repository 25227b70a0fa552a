/*
 * Drives the running app through a simulated phone and server to check push notifications: the
 * reasons they can't be enabled, switching them on and off, and where a tap on one leads. A test
 * starts the app, changes how the phone or the server will behave, acts through data attributes in
 * the page, and then compares the visible text with what storage and the server have recorded.
 * Behaviour has to be arranged before the request or phone call it affects, so tests about
 * starting up go through `reopen`, which arranges while the app is closed. That helper ends on the
 * privacy screen, because the notification settings are read there.
 */
import { describe, expect, it } from 'vitest'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import type { ExecutionResult } from '../../src/types/training'
import { startApp, type TestApp } from './harness'

const SNAPSHOT = 'kaldrin.mobile.snapshot'
const ENABLE = '[data-push-enable]'
const ADD_DEVICE = 'POST /notifications/devices'
/**
 * The star matches the part of the path that names the device, so a test can count removals
 * without knowing that value.
 */
const REMOVE_DEVICE = 'DELETE /notifications/devices/*'

describe('the notification settings explain why notifications can’t be enabled', () => {
  // Each row holds a title, an arrangement and the expected status. The first two rows share a
  // message because the server or the build has given a definite no, while a lost request leaves
  // the question open and asks for another try. `phone &&` is needed because the phone is optional
  // in `TestApp`.
  it.each<[string, (app: TestApp) => void, string]>([
    [
      'in a build without push',
      ({ phone }) => phone && Object.assign(phone.pushSetup, { isAvailable: false }),
      'Доставка уведомлений пока не подключена для этой сборки',
    ],
    [
      'if the server supports only another platform',
      ({ server }) => server.answer('GET /notifications/capabilities', { platforms: { ios: true } }),
      'Доставка уведомлений пока не подключена для этой сборки',
    ],
    [
      'if the server does not respond',
      ({ server }) => server.lose('GET /notifications/capabilities'),
      'Не удалось проверить подключение уведомлений. Повторите при наличии интернета',
    ],
  ])('%s', async (_case, arrange, message) => {
    const app = await startApp({ as: 'athlete', phone: 'android' })
    await reopen(app, arrange)
    // The button offers another check instead of enabling, since nothing can be enabled until a
    // check has succeeded.
    expect(readSettings(app)).toEqual([message, 'Проверить подключение'])
  })

  it('in a plain browser', async () => {
    const app = await startApp({ as: 'athlete' })
    await app.press('[data-open-privacy]')
    // Without a phone there is nothing to press, so the text of the button is expected to be
    // empty.
    expect(readSettings(app)).toEqual(['Уведомления доступны в мобильном приложении', ''])
  })
})

describe('enabling notifications', () => {
  // The failures come from different stages: the permission, the token, the phone itself and the
  // server. `register` resolves here without delivering a token, and `checkPermissions` returns a
  // promise that never settles, so neither of them reports an error the app could catch.
  it.each<[string, (app: TestApp) => void, string]>([
    [
      'the user denies the permission',
      ({ phone }) => phone && Object.assign(phone.push, { choice: 'denied' }),
      'Уведомления запрещены в настройках телефона',
    ],
    [
      'the phone gets no token',
      ({ phone }) => phone && Object.assign(phone.push, { register: async () => {} }),
      'Не удалось включить уведомления. Проверьте интернет и повторите',
    ],
    [
      'the phone never answers',
      ({ phone }) => phone && Object.assign(phone.push, { checkPermissions: () => new Promise(() => {}) }),
      'Не удалось включить уведомления. Проверьте интернет и повторите',
    ],
    [
      'the server rejects the phone',
      ({ server }) => server.refuse(ADD_DEVICE, 500),
      'Не удалось включить уведомления. Проверьте интернет и повторите',
    ],
  ])('fails if %s', async (_case, arrange, message) => {
    const app = await startApp({ as: 'athlete', phone: 'android' })
    arrange(app)
    await app.press('[data-open-privacy]')
    await app.press(ENABLE)
    // A phone that never answers can be noticed only by a time limit in the app, so this wait has
    // to be longer than that limit.
    await app.wait(20_000)

    expect(readSettings(app)).toEqual([message, 'Включить уведомления'])
    // The opt-in may be stored only once the whole chain has succeeded. One left behind here would
    // contradict the button, which still offers to enable.
    expect(readOptIn(app)).toBeNull()
  })

  it('keeps notifications enabled until the permission is denied in the settings of the phone', async () => {
    const app = await startApp({ as: 'athlete', phone: 'android' })
    await app.press('[data-open-privacy]')
    await app.press(ENABLE)
    expect(readSettings(app)).toEqual(['Уведомления включены', 'Выключить уведомления'])
    // `toMatchObject` ignores further fields of the channel but not further channels, so exactly
    // one has to exist.
    expect(app.phone?.push.channels).toMatchObject([{ id: 'kaldrin_updates', visibility: 0 }])

    await reopen(app)
    expect(readSettings(app)).toEqual(['Уведомления включены', 'Выключить уведомления'])
    // The restart has to register the device a second time with an identical body. Without that
    // second request `second` would be undefined and the comparison would fail.
    const [first, second] = app.server.seen(ADD_DEVICE).map(({ body }) => body)
    expect(second).toEqual(first)

    // The permission changes while the app is closed, so the app learns of it only at its next
    // start. It then has to drop the stored opt-in and tell the server once to remove the device.
    await reopen(app, ({ phone }) => phone && Object.assign(phone.push, { permission: 'denied' }))
    expect(readSettings(app)).toEqual(['Уведомления запрещены в настройках телефона', 'Включить уведомления'])
    expect(readOptIn(app)).toBeNull()
    expect(app.server.seen(REMOVE_DEVICE)).toHaveLength(1)
  })

  it('waits until the running check of the server has ended', async () => {
    const app = await startApp({ as: 'athlete', phone: 'android' })
    // The hold has to be placed while the app is closed, inside the callback, but its handle is
    // needed afterwards. The empty `release` gives the variable a value until then.
    let check = { release: () => {} }
    await reopen(app, ({ server }) => {
      check = server.hold('GET /notifications/capabilities')
    })
    expect(readSettings(app)).toEqual(['Проверяем подключение уведомлений…', 'Включить уведомления'])

    // Pressed while the check is still held: the wish to enable must be remembered and carried out
    // after the release, with no second press.
    await app.press(ENABLE)
    check.release()
    await app.settled()
    expect(readSettings(app)).toEqual(['Уведомления включены', 'Выключить уведомления'])
  })

  it('disables notifications again if the user signs out before the server has responded', async () => {
    const app = await startApp({ as: 'athlete', phone: 'android' })
    await app.press('[data-open-privacy]')
    // Holding the registration puts the sign-out between the request and its response.
    const registration = app.server.hold(ADD_DEVICE)
    await app.press(ENABLE)
    await app.press('[data-logout]')
    expect(app.has('[data-login-form]')).toBe(true)

    // Signing out may already have sent removals, so only the difference after the late response
    // counts. With one removal here, two are expected at the end.
    const removals = app.server.seen(REMOVE_DEVICE).length

    registration.release()
    await app.settled()
    expect(app.server.seen(REMOVE_DEVICE)).toHaveLength(removals + 1)
    expect(readOptIn(app)).toBeNull()
  })
})

describe('disabling notifications', () => {
  // Offline, the server can't be told to forget the device, so the outcome depends on whether the
  // phone itself unregisters the app. Only the message differs: in both cases the opt-in is gone
  // and the button offers to enable again.
  it.each([
    ['succeeds offline if the phone unregisters the app', false, 'Уведомления выключены'],
    [
      'fails offline if the phone does not unregister the app',
      true,
      'Не удалось отключить уведомления. Выключите их в настройках телефона и повторите при наличии интернета',
    ],
  ])('%s', async (_case, isRefused, message) => {
    const app = await startApp({ as: 'coach', phone: 'ios' })
    await app.press('[data-open-privacy]')
    await app.press(ENABLE)
    // Replaced only after enabling has succeeded, so that the rejection affects nothing but the
    // disabling.
    if (isRefused && app.phone) app.phone.push.unregister = () => Promise.reject(new Error('no service'))
    await app.goOffline()
    await app.press('[data-push-disable]')

    expect(readSettings(app)).toEqual([message, 'Включить уведомления'])
    expect(readOptIn(app)).toBeNull()
  })
})

describe('a tapped notification', () => {
  const notificationId = '3f2b8c1e-5d4a-4b6f-9c7d-0123456789ab'
  // Shared by the tests below, which spread it and override only the kind, the source or the plan
  // that matters to them.
  const target = {
    athleteId: 'athlete-artyom',
    assignedPlanId: 'plan-artyom-2026-03-10',
    entryDate: '2026-03-10',
    sourceId: 'answer-plan-artyom-2026-03-10-1',
    kind: 'coach_response',
  }

  it.each([
    ['athlete', 'messages'],
    ['coach', 'inbox'],
  ] as const)(
    'opens the closed app on the screen, athlete and date of its target: %s',
    async (role, screen) => {
      const app = await startApp({ as: role, phone: 'android' })
      // The tap arrives while the app is closed, so the app has to pick it up during its start.
      // The answer for the target must be in place before `open`.
      await app.close()
      app.server.answer('GET /notifications/*/target', { target })
      app.phone?.push.tap({ notificationId })
      await app.open()

      expect(app.find('[aria-current=page]').dataset['screen']).toBe(screen)
      expect(app.storage.getItem('kaldrin.mobile.selectedAthleteId')).toBe(target.athleteId)
      // The results screen wasn't the one opened, so its date field shows that the date of the
      // target applies beyond a single screen.
      await app.press('[data-screen=results]')
      expect(app.find('[type=date]')).toMatchObject({ value: target.entryDate })
    },
  )

  it.each([
    ['coach_response', 'data-coach-diary-entry-id'],
    ['assignment_changed', 'data-prescription-change'],
  ])('focuses the card of its target: %s', async (kind, attribute) => {
    const app = await startApp({ as: 'athlete', phone: 'android' })
    await app.press('[data-screen=messages]')
    // The ID comes from a card that is really in the page. Going back to the dashboard then forces
    // the tap to change the screen before it can focus anything.
    const sourceId = app.find(`[${attribute}]`).getAttribute(attribute)
    await app.press('[data-screen=dashboard]')
    app.server.answer('GET /notifications/*/target', { target: { ...target, kind, sourceId } })
    app.phone?.push.tap({ notificationId })
    await app.settled()

    expect(document.activeElement?.getAttribute(attribute)).toBe(sourceId)
  })

  it('focuses a new message as soon as a slow refresh has loaded it', async () => {
    const app = await startApp({ as: 'athlete', phone: 'android' })
    await app.press('[data-screen=messages]')
    const sourceId = app.find('[data-prescription-change]').getAttribute('data-prescription-change')
    await app.close()
    // The stored copy loses its prescription changes, so the card can't exist until a refresh
    // brings it.
    const snapshot = { ...app.stored<MobileDataSnapshot>(SNAPSHOT), prescriptionChanges: [] }
    app.storage.setItem(SNAPSHOT, JSON.stringify(snapshot))

    // The refresh at the start never gets a response, the next one only after six seconds.
    app.server.hold('GET /auth/me')
    await app.open()
    const answer = app.server.hold('GET /auth/me')
    // This third hold is never released, so no later refresh can be what delivers the card.
    app.server.hold('GET /auth/me')
    const messageTarget = { ...target, kind: 'assignment_changed', sourceId }
    app.server.answer('GET /notifications/*/target', { target: messageTarget })
    app.phone?.push.tap({ notificationId })
    await app.wait(6000)
    answer.release()
    await app.settled()
    expect(document.activeElement?.getAttribute('data-prescription-change')).toBe(sourceId)
  })

  it('opens the report of a session, whichever of its blocks is the target', async () => {
    const app = await startApp({ as: 'coach', phone: 'android' })
    const day = `/coach/athletes/${target.athleteId}/execution?scope=all&entryDate=${target.entryDate}`
    const { results } = (await app.elsewhere('coach', `GET ${day}`)) as { results: ExecutionResult[] }
    // Guards the loop below, which would pass without checking anything if the list were empty.
    expect(results.length).toBeGreaterThan(2)

    for (const { id } of results) {
      const report = { ...target, kind: 'execution_report', sourceId: id }
      app.server.answer('GET /notifications/*/target', { target: report })
      app.phone?.push.tap({ notificationId })
      await app.settled()
      expect(app.has('[data-coach-inbox-back]')).toBe(true)
      await app.press('[data-coach-inbox-back]')
    }
  })

  it('keeps the coach’s athlete and date, and shows an error if the plan no longer exists', async () => {
    const app = await startApp({ as: 'coach', phone: 'android' })
    await app.press('[data-screen=results]')
    // The heading is kept for comparison: if the app switched to the athlete or date of the target
    // before finding that the plan is gone, the text would differ.
    const place = app.text('.screen-head')
    app.server.answer('GET /notifications/*/target', { target: { ...target, assignedPlanId: 'gone' } })
    app.phone?.push.tap({ notificationId })
    await app.settled()

    expect(app.text('.status-error')).toBe('Тренировка из уведомления больше недоступна. Обновите данные.')
    expect(app.text('.screen-head')).toBe(place)
  })

  it('stays on the current screen if a tapped notification or its plan no longer exists', async () => {
    const app = await startApp({ as: 'athlete', phone: 'android' })
    await app.press('[data-open-privacy]')
    // An ID of the wrong form has to be dropped without asking the server at all.
    app.phone?.push.tap({ notificationId: 'no id' })
    await app.settled()
    expect(app.server.seen('GET /notifications/*/target')).toHaveLength(0)

    // Well-formed this time, but no target was arranged for it, so the refusal shows up as a
    // message on the screen that is already open.
    app.phone?.push.tap({ notificationId })
    await app.settled()
    expect(readSettings(app)[0]).toBe('Это уведомление больше недоступно для текущего аккаунта')

    app.server.answer('GET /notifications/*/target', { target: { ...target, assignedPlanId: 'gone' } })
    app.phone?.push.tap({ notificationId })
    await app.settled()
    expect(app.text('.status-error')).toBe('Тренировка из уведомления больше недоступна. Обновите данные.')
    expect(app.has('[data-push-settings]')).toBe(true)
  })
})

/**
 * Closes, arranges, opens, in that order, so the new behaviour is in place for the first request
 * of the start. Without `arrange` it is a plain restart.
 */
async function reopen(app: TestApp, arrange: (app: TestApp) => void = () => {}): Promise<void> {
  await app.close()
  arrange(app)
  await app.open()
  await app.press('[data-open-privacy]')
}

/** Returns the status text and the button of the notification settings. */
function readSettings(app: TestApp): string[] {
  return [app.text('[data-push-settings] [role=status]'), app.text('[data-push-settings] button')]
}

/**
 * The key contains the user's ID, so an opt-in belongs to one account on the phone. The result is
 * null when nothing is stored.
 */
function readOptIn(app: TestApp): string | null {
  return app.storage.getItem(`kaldrin.push.opt-in.${app.user?.id}`)
}
