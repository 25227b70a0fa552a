/*
 * Checks the application's frame rather than one feature: the sign-in screen, the content security
 * policy, the simulated phones, and the screens for consent and privacy. The tests share one
 * `BrowserRun`, and each asks `run.visit` for a page with the user, phone or consent state that it
 * needs.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserRun, findBarriers } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start()
})
afterAll(() => run.stop())

test('the sign-in screen has no console errors and no accessibility errors', async () => {
  const { page } = await run.visit()

  await page.getByRole('button', { name: 'Войти', exact: true }).waitFor()
  expect(await findBarriers(page)).toEqual([])
})

test('the content security policy blocks inline scripts and requests to unknown servers', async () => {
  const { page, errors } = await run.visit()
  await page.evaluate(async () => {
    const script = document.createElement('script')
    script.textContent = 'document.title = "broken in"'
    document.head.append(script)
    // The blocked request rejects. Catching that keeps `evaluate` from failing, and the block is
    // read from the collected errors instead.
    await fetch('https://foreign.example/').catch(() => {})
  })

  // Needs both messages in this order, which holds because the script is added before the request
  // is sent.
  await expect
    .poll(() => errors.join(' '))
    .toMatch(/inline script.+Content Security Policy.+foreign\.example.+Content Security Policy/)
  // Changing the title is all that the script would do, so the usual title shows that it didn't
  // run.
  expect(await page.title()).toBe('KALDRIN QEV')
  errors.length = 0
})

test.for(['android', 'ios'] as const)(
  'the address parameter "phone=%s" starts the application on this simulated phone',
  async phone => {
    const { page } = await run.visit({ phone })

    // As a string, the expression is evaluated in the page and needs no type for the global
    // `Capacitor`.
    expect(await page.evaluate('Capacitor.getPlatform()')).toBe(phone)
  },
)

test('the screens for health consent and privacy have no accessibility errors, and the privacy policy opens', async () => {
  const { page } = await run.visit({ as: 'athlete', healthConsent: 'not asked' })
  await page.getByRole('heading', { level: 1, name: 'Подключите данные здоровья' }).waitFor()
  expect(await findBarriers(page)).toEqual([])

  await page.getByRole('button', { name: 'Продолжить без синхронизации' }).click()
  await page.getByLabel('Открыть действия профиля').click()
  await page.getByRole('button', { name: 'Конфиденциальность' }).click()
  await page.getByRole('button', { name: 'Удалить аккаунт и связанные данные' }).click()
  await page.getByText('Подтвердите удаление всего аккаунта').waitFor()
  expect(await findBarriers(page)).toEqual([])

  const policy = await page.request.get((await page.locator('.links a').first().getAttribute('href')) ?? '')
  expect(await policy.text()).toContain('Политика конфиденциальности')
})
