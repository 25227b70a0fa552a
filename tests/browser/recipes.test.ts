/*
 * Tests the recipe catalogue in the browser for two roles. A coach takes a recipe from draft to
 * verified, calculates a portion, adds a version and withdraws the old one, while a canteen worker
 * has fewer rights and goes offline. `openRecipes` brings both to the catalogue and returns once a
 * recipe is listed. Recipes and versions are elements that open and close, so the tests open one
 * before they use its buttons.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserRun, findBarriers, getTop, settled } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start()
})
afterAll(() => run.stop())

const OPEN_VERSION = '[data-nutrition-recipe-version][open]'

test('a coach can create and verify a recipe, calculate a portion, add a second version and withdraw the first', async () => {
  const { page } = await run.visit({ as: 'coach' })
  // Accepts dialogs, which Playwright would dismiss without a listener, so that a confirmation
  // doesn't stop the action.
  page.on('dialog', dialog => dialog.accept())
  await openRecipes(page, 'Питание')
  await page.locator('summary', { hasText: 'Суп куриный' }).click()
  await page.locator(OPEN_VERSION).getByText('Морковь').waitFor()
  expect(await findBarriers(page)).toEqual([])

  await page.getByRole('button', { name: 'Новая рецептура' }).click()
  await page.getByLabel('Название блюда').fill('Плов с говядиной')
  await page.getByLabel('Выход блюда, г').fill('1000,5')
  await page.getByLabel('Ингредиент').fill('Рис')
  await page.getByLabel('Граммы').fill('400')
  await page.getByRole('button', { name: 'Добавить', exact: true }).click()
  // The new ingredient has the focus.
  const secondIngredient = page.getByLabel('Ингредиент').nth(1)
  await expect.poll(() => secondIngredient.evaluate(field => field === document.activeElement)).toBe(true)
  // Typed without choosing a field, so the text reaches the new ingredient through its focus
  // alone.
  await page.keyboard.type('Говядина')
  await page.getByLabel('Граммы').nth(1).fill('300')
  await page.getByLabel('Название источника').fill('Технологическая карта 7')
  await page.getByLabel('Аллергены проверены по источнику').check()
  await page.getByLabel('Источник подтверждает состав').check()
  await page.getByLabel('Источник подтверждает аллергены').check()
  expect(await findBarriers(page)).toEqual([])

  await page.getByRole('button', { name: 'Создать черновик' }).click()
  await page.getByText('Черновик рецептуры создан.').waitFor()
  await page.getByRole('button', { name: 'Проверить' }).click()
  await page.getByText('Рецептура проверена.').waitFor()

  await page.getByLabel('Порция, г').fill('150,5')
  await page.getByRole('button', { name: 'Рассчитать на сервере' }).click()
  await page.getByText('Расчёт сервера · 150,5 г').waitFor()

  await page.getByRole('button', { name: 'Новая версия' }).click()
  // The yield is the one field changed here; the rest of the form stays as it opened.
  await page.getByLabel('Выход блюда, г').fill('900')
  await page.getByRole('button', { name: 'Сохранить новую версию' }).click()
  await page.getByText('Новая версия рецептуры создана.').waitFor()
  // The new version is at the top of the screen, about 80 pixels down. Waits first, so that a smooth scroll has ended.
  await page.waitForTimeout(1000)
  await settled(page)
  // A precision of -2 accepts a difference of less than 50 pixels, so a top between 30 and 130
  // passes.
  expect(await getTop(page.getByText('Последняя версия 2'))).toBeCloseTo(80, -2)

  // The new version is open, so the closed one is version 1. It has to be opened before its button
  // can be clicked.
  await page.locator('[data-nutrition-recipe-version]:not([open]) > summary').click()
  await page.getByRole('button', { name: 'Вывести версию' }).click()
  await page.getByText('Версия выведена из использования.').waitFor()
  await expect
    .poll(() => page.locator('[data-nutrition-recipe][open]').innerText())
    .toMatch(/2 версии[\s\S]*Выведено/)
})

test('a canteen worker can add a version of a recipe but not withdraw one, and can only read recipes offline', async () => {
  const { page } = await run.visit({ as: 'canteen' })
  await openRecipes(page, 'Заказы')
  await page.locator('[data-nutrition-recipe] > summary').first().click()
  await page.locator(OPEN_VERSION).getByRole('button', { name: 'Новая версия' }).waitFor()
  // `count()` doesn't wait, so the line above first makes sure that the buttons of the version are
  // drawn. Otherwise, 0 could just mean that nothing has loaded yet.
  expect(await page.getByRole('button', { name: 'Вывести версию' }).count()).toBe(0)

  await page.context().setOffline(true)
  await page.getByText('Офлайн: сохранённый каталог доступен только для чтения.').waitFor()
  // `isDisabled()` reads the state once. The offline notice awaited above shows that the screen
  // has already reacted to the lost connection.
  expect(await page.getByRole('button', { name: 'Новая рецептура' }).isDisabled()).toBe(true)
  expect(await page.locator(OPEN_VERSION).getByRole('button', { name: 'Новая версия' }).isDisabled()).toBe(
    true,
  )
})

async function openRecipes(page: Page, tab: string): Promise<void> {
  // The way to the catalogue depends on the role: the coach comes from `Питание`, the canteen
  // worker from `Заказы`.
  await page.getByRole('button', { name: tab, exact: true }).first().click()
  await page.getByRole('button', { name: 'Рецептуры' }).click()
  await page.locator('[data-nutrition-recipe]').first().waitFor()
}
