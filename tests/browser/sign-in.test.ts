import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserRun, findBarriers, settled } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start()
})
afterAll(() => run.stop())

test('a coach signs in by keyboard, stays signed in and gives way to an invitation', async () => {
  const { page } = await run.visit()
  await page.getByLabel('Логин').waitFor()
  for (const text of ['trener@kaldrin.example', 'demo']) {
    await page.keyboard.press('Tab')
    await page.keyboard.type(text)
  }
  await page.keyboard.press('Enter')
  await page.locator('.bottom-nav').waitFor()

  await page.goto('/?nutritionInvitation=ABC-123')
  // The server refuses reads that the sign-out overtakes, and the console shows it as an error.
  await settled(page)
  await page.getByRole('button', { name: 'Выйти и принять приглашение' }).click()
  expect(await page.getByLabel('Одноразовый код').inputValue()).toBe('ABC-123')
  expect(page.url()).not.toContain('ABC-123')
  expect(await findBarriers(page)).toEqual([])
})

test('the line that tells of an ended session leads to the sign-in, and back to the page as it was', async () => {
  const { page, errors } = await run.visit()
  await signIn(page, 'trener')
  await page.getByRole('button', { name: 'Факт', exact: true }).click()
  await page.getByLabel('Выбрать спортсмена').selectOption('athlete-artyom')
  await page.getByLabel('Комментарий').fill('Начинаем позже')
  await page.context().clearCookies()
  await page.reload()
  await page.getByRole('button', { name: 'Факт', exact: true }).click()
  await page.getByText('Сессия истекла. Войдите снова.').waitFor()
  await page.evaluate(() => window.scrollTo(0, 400))
  await page.getByRole('button', { name: 'Войти', exact: true }).click()
  await signInHere(page, 'trener')
  await page.getByText('Сессия истекла. Войдите снова.').waitFor({ state: 'detached' })
  expect(await page.getByLabel('Комментарий').inputValue()).toBe('Начинаем позже')
  errors.length = 0
})

test.for(['is awake', 'sleeps'])(
  'a tab that %s when another user signs in sends, shows and stores nothing of theirs for the former one',
  async state => {
    const { page, errors } = await run.visit()
    const old = await page.context().newPage()
    if (state === 'sleeps') {
      await old.addInitScript(() => {
        window.addEventListener('storage', event => event.stopImmediatePropagation())
      })
    }
    await signIn(page, 'trener')
    await old.goto('/')
    // What he writes here waits for a server that fails.
    const diary = '**/api/v1/coach/diary'
    await old.route(diary, route =>
      route.request().method() === 'POST' ? route.fulfill({ status: 503 }) : route.continue(),
    )
    await old.getByRole('button', { name: 'Факт', exact: true }).click()
    await old.getByLabel('Выбрать спортсмена').selectOption('athlete-artyom')
    await old.getByLabel('Комментарий').fill('Начинаем позже')
    await old.getByRole('button', { name: 'Сохранить запись' }).click()
    await old.getByText('Отправка записей: 1').waitFor()
    const sent: string[] = []
    old.on('request', request => sent.push(`${request.method()} ${new URL(request.url()).pathname}`))

    await signOut(page)
    await signIn(page, 'stolovaya')
    sent.length = 0
    await old.unroute(diary)
    const orders = old.getByLabel('Заказы', { exact: true })
    await orders.or(old.getByLabel('Логин')).waitFor()
    // Between the two it may have found nobody signed in, and hears of no other sign-in while it sleeps.
    if (!(await orders.isVisible())) await old.reload()
    await orders.waitFor()
    expect(sent.filter(request => request.includes('/coach/'))).toEqual([])
    expect(await old.evaluate(() => localStorage['kaldrin.mobile.snapshotOwnerUserId'])).not.toBe(
      'user-trener',
    )

    await signOut(page)
    await signIn(page, 'trener')
    await expect
      .poll(async () => (await page.request.get('/api/v1/coach/diary')).text())
      .toContain('Начинаем позже')
    errors.length = 0
  },
)

async function signIn(page: Page, login: string): Promise<void> {
  await page.goto('/')
  await signInHere(page, login)
}

async function signInHere(page: Page, login: string): Promise<void> {
  await page.getByLabel('Логин').fill(`${login}@kaldrin.example`)
  await page.getByLabel('Пароль').first().fill('demo')
  await page.getByRole('button', { name: 'Войти', exact: true }).click()
  await page.locator('.bottom-nav').waitFor()
}

async function signOut(page: Page): Promise<void> {
  await page.locator('summary:has([data-connection-status])').click()
  await page.getByRole('button', { name: 'Выйти', exact: true }).click()
  await page.getByText('Вы вышли из приложения').waitFor()
}
