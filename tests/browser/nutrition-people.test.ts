/*
 * Takes one menu through the hands of three people, each on a page of their own: a coach writes
 * and sends it, a canteen worker accepts and issues it, and an athlete reports that it was eaten.
 * The pages stay open side by side, so the test presses refresh on one before it looks there for
 * what another person has done. `confirmAndSend` brings both versions of the menu from the coach's
 * form to the canteen.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserRun, settled } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start(new Date('2026-03-11T12:30:00'))
})
afterAll(() => run.stop())

const EDITOR = '[data-nutrition-draft-form]'

test('the canteen sees a new version of a menu beside the accepted one, and can’t accept it after issuing a meal', async () => {
  const { page: coach } = await run.visit({ as: 'coach' })
  await coach.getByRole('button', { name: 'Питание', exact: true }).click()
  await coach.locator('[data-athlete-select]').selectOption('athlete-timur')
  // Waits for the form of this athlete, not just for a form, because the edits below could
  // otherwise land in the menu of the athlete shown before.
  await coach.locator(`${EDITOR}[data-nutrition-athlete-id=athlete-timur]`).waitFor()
  const editor = coach.locator(EDITOR)
  // Locators are resolved anew on each use, so the second call removes the meal that has become
  // the last one.
  await editor.getByRole('button', { name: 'Удалить приём' }).last().click()
  await editor.getByRole('button', { name: 'Удалить приём' }).last().click()
  await editor.getByLabel('Блюдо', { exact: true }).fill('Гречка с грибами')
  await editor.getByLabel('Граммы').fill('150,5')
  await editor.getByLabel('Рецептура / источник').fill('Сборник базы')
  await editor.getByLabel('Версия рецептуры').fill('3')
  await confirmAndSend(coach, 'Создать черновик')

  const { page: cook, errors } = await run.visit({ as: 'canteen' })
  const cards = cook.locator('[data-nutrition-canteen-order]').filter({ hasText: 'Гречка с грибами' })
  await cards.getByRole('button', { name: 'Принять версию 1' }).click()
  await cook.getByText('Заказ принят столовой.').waitFor()

  await coach.locator('[data-refresh]').first().dispatchEvent('click')
  await coach.getByRole('button', { name: 'Изменить рацион' }).click()
  await editor.getByLabel('Граммы').fill('200')
  await confirmAndSend(coach, 'Сохранить новую версию')

  await cook.locator('[data-refresh]').first().dispatchEvent('click')
  await expect.poll(() => cards.count()).toBe(2)
  await settled(cook)
  // Expects 150,5 g, then the button for version 2, then 200 g. The `s` flag lets `.*` run across
  // the line breaks within the cards.
  expect((await cards.allInnerTexts()).join()).toMatch(/150,5 г.*Принять версию 2.*200 г/s)
  await cards.getByRole('button', { name: 'Отметить выдачу' }).first().click()
  await cook.getByText('Выдача отмечена.').waitFor()

  // The server refuses a new version after a meal of the old one was issued.
  await cards.getByRole('button', { name: 'Принять версию 2' }).click()
  await cook.getByText('Новую версию нельзя принять').waitFor()
  // The browser logs the refusal as an error.
  expect(errors.splice(0)).toHaveLength(1)

  const { page: athlete } = await run.visit({ as: 'timur@kaldrin.example' })
  await athlete.getByRole('button', { name: 'Питание', exact: true }).click()
  await athlete.getByRole('button', { name: 'Всё', exact: true }).click()
  await athlete.getByText('Съедено полностью. Отметка сохранена.').waitFor()
  await coach.locator('[data-refresh]').first().dispatchEvent('click')
  await coach.getByText('Съедено полностью').waitFor()
})

/** Checks all confirmations of the menu, saves it with the button named `save`, and sends it to the canteen. */
async function confirmAndSend(coach: Page, save: string): Promise<void> {
  const editor = coach.locator(EDITOR)
  await editor.getByLabel('Эта рецептура проверена').check()
  await editor.getByLabel('Аллергены этого блюда проверены').check()
  // `all()` doesn't wait for elements. The two checks above do, so the form is there when the
  // boxes are listed.
  for (const box of await editor.locator('[data-nutrition-confirmation]').all()) await box.check()
  await editor.getByRole('button', { name: save }).click()
  await coach.getByRole('button', { name: 'Отправить в столовую' }).click()
  await coach.getByText('Рацион отправлен в столовую.').waitFor()
}
