import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserRun, findBarriers } from './harness'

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
  await page.waitForLoadState('networkidle')
  await page.getByRole('button', { name: 'Выйти и принять приглашение' }).click()
  expect(await page.getByLabel('Одноразовый код').inputValue()).toBe('ABC-123')
  expect(page.url()).not.toContain('ABC-123')
  expect(await findBarriers(page)).toEqual([])
})
