/*
 * Tests the coach's menu editor: creating and sending a menu, typing with live checks, and keeping
 * unsaved work through a reload or a version saved elsewhere. `openDay` signs in a coach in a
 * small window, selects an athlete and waits for the menu, and the tests then work on the page it
 * returns. They use different athletes, except for two that share one. Text is mostly typed letter
 * by letter, because a rendering between two letters could disturb the field.
 */
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserRun, findBarriers, getTop, measure, settled } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start()
})
afterAll(() => run.stop())

const EDITOR = '[data-nutrition-draft-form]'

test('a coach can save and send a menu with a dish from the recipe catalog and a dish typed by hand', async () => {
  const page = await openDay('athlete-timur')
  const editor = page.locator(EDITOR)
  // Each removal makes another meal the last one, so the same line twice removes two different
  // meals.
  await editor.getByRole('button', { name: 'Удалить приём' }).last().click()
  await editor.getByRole('button', { name: 'Удалить приём' }).last().click()
  const dishes = editor.locator('[data-nutrition-draft-item]')
  await dishes.first().getByLabel('Проверенная рецептура каталога').selectOption({ index: 1 })
  await page.getByText('Проверенная версия выбрана.').waitFor()
  await typeInto(dishes.first().getByLabel('Граммы'), '250')

  await editor.getByRole('button', { name: 'Добавить блюдо' }).click()
  // The locator is evaluated on each use, so it now finds the added dish behind the first one.
  const typedDish = dishes.nth(1)
  await typeInto(typedDish.getByLabel('Блюдо', { exact: true }), 'Гречка с грибами')
  await typeInto(typedDish.getByLabel('Граммы'), '150,5')
  await typeInto(typedDish.getByLabel('Рецептура / источник'), 'Сборник базы')
  await typeInto(typedDish.getByLabel('Версия рецептуры'), '3')
  await typedDish.getByLabel('Эта рецептура проверена').check()
  await typedDish.getByLabel('Аллергены этого блюда проверены').check()
  // Ticked after the dishes are complete, because changing a dish can clear the confirmations, as
  // the next test shows.
  for (const box of await editor.locator('[data-nutrition-confirmation]').all()) await box.check()
  expect(await findBarriers(page)).toEqual([])

  // Enter saves the menu like the save button. The saved menu then replaces the form and its focused field.
  await typedDish.getByLabel('Версия рецептуры').press('Enter')

  await page.getByText('Черновик рациона создан.', { exact: true }).waitFor()
  const send = page.getByRole('button', { name: 'Отправить в столовую' })
  // Checked repeatedly, because the page may still be moving to the button after the message has
  // appeared.
  await expect.poll(() => isInView(send)).toBe(true)
  await send.click()
  await page.getByText('Рацион отправлен в столовую.').waitFor()
  await settled(page)
  const order = page.locator('[data-nutrition-order-card]')
  // The `s` flag lets `.` match line breaks, so the pattern checks the status and both dishes in
  // this order across several lines.
  expect(await order.innerText()).toMatch(/Отправлено.*250 г.*Гречка с грибами\s+150,5 г/s)
  expect(await editor.count()).toBe(0)
  expect(await findBarriers(page)).toEqual([])
})

test('typing a restricted dish keeps the caret in place, shows a warning and unchecks the confirmations', async () => {
  const page = await openDay('athlete-ruslan')
  const editor = page.locator(EDITOR)
  for (const box of await editor.locator('[data-nutrition-confirmation]').all()) await box.check()
  await editor.getByLabel('Без рыбы').check()
  // `check` leaves a ticked box as it is, so this box is certainly ticked before the typing
  // starts, whatever the restriction above has changed.
  await editor.getByLabel('Рецептуры и их версии сверены').check()

  const name = editor.getByLabel('Блюдо', { exact: true }).first()
  await typeInto(name, 'Треска  отварная')
  await name.press('Home')
  // Shows whether the caret stays: if a rendering moved it to the end after the first letter, «С»
  // would stand in front and the rest behind the old text.
  await page.keyboard.type('Свежая ')

  // The two spaces inside the name have to survive, so the field must not be refilled with a
  // tidied text.
  expect(await name.inputValue()).toBe('Свежая Треска  отварная')
  // Playwright's text search treats several spaces as one, so the single space here matches either
  // spelling.
  await editor.getByText('Проверьте вручную: «Свежая Треска отварная» — Без рыбы').waitFor()
  const boxes = editor.locator('[data-nutrition-confirmation]')
  // The exact list also checks that there are three confirmations, and not only that those found
  // are cleared.
  expect(await boxes.evaluateAll(found => found.map(box => (box as HTMLInputElement).checked))).toEqual([
    false,
    false,
    false,
  ])
})

test('a meal and a dish that were added while a field had the focus are still there after a reload', async () => {
  const page = await openDay('athlete-ruslan')
  await page.getByText('Новый приём пищи').click()
  const meal = page.locator('[data-nutrition-new-meal-label]')
  await typeInto(meal, ' к ужину')
  await meal.press('Enter')
  const meals = page.locator('[data-nutrition-draft-meal]')
  // Index 3 is the fourth meal, the one just added.
  await typeInto(meals.nth(3).getByLabel('Блюдо', { exact: true }), 'Кефир')
  // On some phones, a tap on a button doesn't take the focus from the field. `dispatchEvent` doesn't either.
  await meals.nth(3).getByRole('button', { name: 'Добавить блюдо' }).dispatchEvent('click')

  await page.reload()
  // The reloaded page needs the screen and the athlete to be selected again before the menu can
  // appear.
  await showAthlete(page, 'athlete-ruslan')
  await meals.nth(3).waitFor()
  await settled(page)

  const dishes = meals.nth(3).getByLabel('Блюдо', { exact: true })
  // The second dish is the one added by the button. Its presence shows that the click was kept as
  // well as the typed name.
  expect([await dishes.first().inputValue(), await dishes.count()]).toEqual(['Кефир', 2])
})

test('a field of an edited menu keeps its value and place when another coach’s version appears above it', async () => {
  // Waits for the edit button instead of the form, because this athlete's menu is already saved
  // and the form opens only on request.
  const page = await openDay('athlete-artyom', '[data-nutrition-edit]')
  await page.locator('[data-nutrition-edit]').click()
  const dinner = page.locator(EDITOR).getByLabel('Граммы').last()
  await dinner.fill('205')
  await dinner.blur()
  await settled(page)
  const top = await getTop(dinner)

  await page.evaluate(saveAsOtherCoach)
  await page.locator('[data-refresh]').first().dispatchEvent('click')
  // Version 2 on the page proves that the refresh has brought the other menu. Only then do the
  // value and the position say anything.
  await page.locator('[data-nutrition-current-version="2"]').waitFor()
  await settled(page)

  expect(await dinner.inputValue()).toBe('205')
  // With 0 digits, `toBeCloseTo` allows a difference of less than half a pixel.
  expect(await getTop(dinner)).toBeCloseTo(top, 0)
})

/** Runs in the browser. Saves the shown menu without changes as version 2. */
async function saveAsOtherCoach(): Promise<void> {
  // The edit button carries the id of the order, which selects the same order in the server's
  // answer below.
  const orderId = document.querySelector<HTMLElement>('[data-nutrition-edit]')?.dataset['nutritionEdit']
  const day = await (await fetch('/api/v1/nutrition/day', { headers: { 'X-Kaldrin-Mobile': '1' } })).json()
  const { order } = day.nutrition.orders.find(
    (found: { order: { id: string } }) => found.order.id === orderId,
  )
  await fetch(`/api/v1/nutrition/orders/${orderId}/versions`, {
    method: 'POST',
    headers: { 'X-Kaldrin-Mobile': '1' },
    body: JSON.stringify({ ...order.versions[0], expectedVersion: 1 }),
  })
}

/** Opens today's menu of the athlete, and waits until an element with the selector `shown` is there. */
async function openDay(
  athleteId: string,
  shown = `${EDITOR}[data-nutrition-athlete-id=${athleteId}]`,
): Promise<Page> {
  const { page } = await run.visit({ as: 'coach' })
  await page.setViewportSize({ width: 360, height: 740 })
  await showAthlete(page, athleteId)
  await page.locator(shown).waitFor()
  await settled(page)
  return page
}

async function showAthlete(page: Page, athleteId: string): Promise<void> {
  await page.getByRole('button', { name: 'Питание', exact: true }).click()
  await page.locator('[data-athlete-select]').selectOption(athleteId)
}

/** Types letter by letter, as people do. `fill` would change the field in one step. */
async function typeInto(field: Locator, text: string): Promise<void> {
  await field.click()
  await field.pressSequentially(text)
}

async function isInView(element: Locator): Promise<boolean> {
  const { bottom, top } = await measure(element)
  // 740 is the window height that `openDay` sets, so both have to change together. A button from
  // 700 to 745 is cut off at the bottom and doesn't count.
  return top > 0 && bottom < 740
}
