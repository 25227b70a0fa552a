/*
 * Tests the ways into the application and out of it: sign-in by keyboard, invitations, an expired
 * session, and a change of user in another tab. Pages of one context share cookies and local
 * storage, and the last tests use this to let one tab change the user under the other. `signIn`
 * loads the start page and then calls `submitSignIn`, which works on a form that is already open.
 * Text that wasn't sent must survive a new sign-in of its author, but must not go out under
 * another user.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserRun, findBarriers, measure, settled } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start()
})
afterAll(() => run.stop())

test('a coach can sign in by keyboard, and signs out to accept an invitation whose code is filled in', async () => {
  const { page } = await run.visit()
  await page.getByLabel('Логин').waitFor()
  // Nothing is clicked, so this relies on the order of the focus: the first Tab has to reach the
  // login, the second the password.
  for (const text of ['trener@kaldrin.example', 'demo']) {
    await page.keyboard.press('Tab')
    await page.keyboard.type(text)
  }
  await page.keyboard.press('Enter')
  await page.locator('.bottom-nav').waitFor()

  await page.goto('/?nutritionInvitation=ABC-123')
  // Waits for requests in flight. The server would refuse them after the sign-out, which logs errors in the console.
  await settled(page)
  await page.getByRole('button', { name: 'Выйти и принять приглашение' }).click()
  expect(await page.getByLabel('Одноразовый код').inputValue()).toBe('ABC-123')
  // The code has moved from the address into the form, so the address no longer reveals it.
  expect(page.url()).not.toContain('ABC-123')
  expect(await findBarriers(page)).toEqual([])
})

test('the reason why a sign-up is refused is on the screen, although the form is far down', async () => {
  const { page } = await run.visit()
  await page.setViewportSize({ width: 360, height: 640 })
  await page.getByText('Войти как сотрудник столовой по приглашению').click()
  await page.getByLabel('Одноразовый код').fill('ABC-123')
  await page.getByLabel('Имя сотрудника').fill('Надежда Громова')
  await page.getByLabel('Новый пароль').fill('borsch-2026')
  await page.getByLabel('Повторите пароль').fill('borsch-2025')
  await page.getByRole('button', { name: 'Принять приглашение и войти' }).click()
  // The position is relative to the viewport, so 0 and the height of 640 set above are the limits
  // of what is on the screen.
  const { bottom, top } = await measure(page.getByText('Пароли не совпадают.'))
  expect(top).toBeGreaterThanOrEqual(0)
  expect(bottom).toBeLessThanOrEqual(640)
})

test('after a login session has expired, signing in again leads back to the form with its unsaved comment', async () => {
  const { page, errors } = await run.visit()
  await signIn(page, 'trener')
  await page.getByRole('button', { name: 'Факт', exact: true }).click()
  await page.getByLabel('Выбрать спортсмена').selectOption('athlete-artyom')
  await page.getByLabel('Комментарий').fill('Начинаем позже')

  // Without its cookie, the page is no longer signed in for the server. The local storage isn't
  // touched, so the unsaved comment can outlast the reload.
  await page.context().clearCookies()
  await page.reload()
  await page.getByRole('button', { name: 'Факт', exact: true }).click()
  await page.getByText('Сессия истекла. Войдите снова.').waitFor()
  await page.evaluate(() => window.scrollTo(0, 400))

  await page.getByRole('button', { name: 'Войти', exact: true }).click()
  // The button above opens the form. `signIn` wouldn't do here, because it would load the start
  // page instead of going on from the current one.
  await submitSignIn(page, 'trener')
  await page.getByText('Сессия истекла. Войдите снова.').waitFor({ state: 'detached' })
  expect(await page.getByLabel('Комментарий').inputValue()).toBe('Начинаем позже')
  errors.length = 0
})

test.for(['an active tab', 'a suspended tab'])(
  '%s switches to a user who signs in elsewhere, and doesn’t send the queued comment of the previous user',
  async state => {
    const { page, errors } = await run.visit()
    // Belongs to the same context, so it is signed in as soon as the first page is.
    const otherTab = await page.context().newPage()
    if (state === 'a suspended tab') {
      // A suspended tab isn't notified of changes in the local storage.
      await otherTab.addInitScript(() => {
        // An init script runs before the scripts of the page, so this listener is the first one
        // and keeps the event from those added later. It must be in place before `goto`, since it
        // applies only to pages loaded after it.
        window.addEventListener('storage', event => event.stopImmediatePropagation())
      })
    }

    await signIn(page, 'trener')
    await otherTab.goto('/')
    // The server fails to save the coach's comment, which therefore stays in the queue.
    const diary = '**/api/v1/coach/diary'
    await otherTab.route(diary, route =>
      route.request().method() === 'POST' ? route.fulfill({ status: 503 }) : route.continue(),
    )
    await otherTab.getByRole('button', { name: 'Факт', exact: true }).click()
    await otherTab.getByLabel('Выбрать спортсмена').selectOption('athlete-artyom')
    await otherTab.getByLabel('Комментарий').fill('Начинаем позже')
    await otherTab.getByRole('button', { name: 'Сохранить запись' }).click()
    await otherTab.getByText('Отправка записей: 1').waitFor()
    const sent: string[] = []
    otherTab.on('request', request => sent.push(`${request.method()} ${new URL(request.url()).pathname}`))

    await signOut(page)
    await signIn(page, 'stolovaya')
    // Forgets what the tab sent while the coach was still signed in. From here on, any request to
    // a coach's path is an error.
    sent.length = 0
    // The server can accept comments again, so a tab that wrongly sent the queue would now succeed
    // in it.
    await otherTab.unroute(diary)
    const orders = otherTab.getByLabel('Заказы', { exact: true })
    if (state === 'a suspended tab') {
      // If the tab has noticed the sign-out before the new sign-in, it shows the sign-in screen and needs a
      // reload to find the new user. An active tab reloads itself.
      await orders.or(otherTab.getByLabel('Логин')).waitFor()
      if (!(await orders.isVisible())) await otherTab.reload()
    }
    await orders.waitFor()
    expect(sent.filter(request => request.includes('/coach/'))).toEqual([])
    expect(await otherTab.evaluate(() => localStorage['kaldrin.mobile.snapshotOwnerUserId'])).not.toBe(
      'user-trener',
    )

    // The comment is sent when the coach signs in again. Closes the other tab first, because Chromium can
    // hang if a tab is closed while it reloads itself.
    await otherTab.close()
    await signOut(page)
    await signIn(page, 'trener')
    // Shows that the change of user has only held the comment back and not deleted it. Sending
    // takes place after the sign-in, hence the polling.
    await expect
      .poll(async () => (await page.request.get('/api/v1/coach/diary')).text())
      .toContain('Начинаем позже')
    errors.length = 0
  },
)

async function signIn(page: Page, login: string): Promise<void> {
  // The browser must be signed out at this point, otherwise the start page has no form to fill in.
  await page.goto('/')
  await submitSignIn(page, login)
}

async function submitSignIn(page: Page, login: string): Promise<void> {
  await page.getByLabel('Логин').fill(`${login}@kaldrin.example`)
  // The label also matches those of the new and the repeated password in the invitation forms, so
  // the first match is taken. For the same reason, the button below needs `exact`: another one
  // ends with the same word.
  await page.getByLabel('Пароль').first().fill('demo')
  await page.getByRole('button', { name: 'Войти', exact: true }).click()
  await page.locator('.bottom-nav').waitFor()
}

async function signOut(page: Page): Promise<void> {
  // The button is in a section that has to be opened first. Its name must match exactly, because
  // the button that accepts an invitation begins with the same word.
  await page.locator('summary:has([data-connection-status])').click()
  await page.getByRole('button', { name: 'Выйти', exact: true }).click()
  await page.getByText('Вы вышли из приложения').waitFor()
}
