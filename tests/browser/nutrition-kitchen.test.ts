/*
 * Tests the work of the canteen together with the coach and the athlete: an invitation that
 * becomes an account, an order that is issued and then eaten, and daily targets that are saved
 * before they are published. Each test plays its roles in separate browser profiles on the server
 * in `run`, so a step in one page prepares what the next page shows.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserRun, findBarriers, getTop, settled } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start(new Date('2026-03-11T12:30:00'))
})
afterAll(() => run.stop())

test('a canteen worker can register with the code of a coach’s invitation, which doesn’t stay in the address', async () => {
  const { page: coach } = await run.visit({ as: 'coach' })
  await coach.getByRole('button', { name: 'Питание', exact: true }).click()
  await coach.getByText('Приглашение сотрудника столовой').click()
  // The capital letter is intended: the last step of this test expects the login in lower case.
  await coach.getByLabel('Email сотрудника').fill('Povar@kaldrin.example')
  await coach.getByRole('button', { name: 'Создать приглашение' }).click()
  // The code has to be read before it is hidden, because the page must not contain it afterwards.
  const code = await coach.getByLabel('Одноразовый код').inputValue()
  expect(await findBarriers(coach)).toEqual([])
  await coach.getByRole('button', { name: 'Скрыть код' }).click()
  expect(await coach.content()).not.toContain(code)

  const { page: cook } = await run.visit()
  await cook.goto(`/?nutritionInvitation=${code}`)
  await cook.getByLabel('Имя сотрудника').fill('Надежда Громова')
  // Checked only after the registration form could be filled in, when the application has already
  // read the code from the address.
  expect(cook.url()).not.toContain(code)
  await cook.getByLabel('Новый пароль').fill('borsch-2026')
  await cook.getByLabel('Повторите пароль').fill('borsch-2026')
  await cook.getByRole('button', { name: 'Принять приглашение и войти' }).click()
  await cook.getByText('К приготовлению').waitFor()
  await cook.getByTitle('Открыть действия профиля').click()
  // The worker needs this login for the next sign-in, but has never typed it.
  await cook.getByText('povar@kaldrin.example').waitFor()
})

test('an order stays in view after its meal was issued, and the athlete can then mark the meal as partly eaten', async () => {
  const { page } = await run.visit({ as: 'canteen' })
  await page.setViewportSize({ width: 360, height: 740 })
  // Found by the order number and not by its button, because the button disappears when the meal
  // is issued.
  const card = page.locator('[data-nutrition-canteen-order]').filter({ hasText: 'К-101' })
  const button = card.getByRole('button', { name: 'Отметить выдачу' })
  // Waits before scrolling, since a late rendering could change the position again.
  await settled(page)
  // Scrolls down to the button, so that the header of the order is above the screen.
  await button.evaluate(found => window.scrollBy(0, found.getBoundingClientRect().top - 200))
  // Confirms the starting point: the card begins more than 64 pixels above the window. Otherwise
  // the checks after the click would pass without the page having to move.
  expect(await getTop(card)).toBeLessThan(-64)

  await button.click()
  await page.getByText('Выдача отмечена.').waitFor()
  await settled(page)

  expect(await card.getByRole('button', { name: 'Отметить выдачу' }).count()).toBe(0)
  // Rounded, because positions can be fractions: a top of -0.3 still counts as the edge of the
  // window. The next check uses the window's height of 740.
  expect(Math.round(await getTop(card))).toBeGreaterThanOrEqual(0)
  expect(await getTop(card)).toBeLessThan(740)
  expect(await findBarriers(page)).toEqual([])

  const { page: athlete } = await run.visit({ as: 'athlete' })
  await athlete.getByRole('button', { name: 'Питание', exact: true }).click()
  const lunch = athlete.locator('.meal').filter({ hasText: 'Обед' })
  await lunch.getByRole('button', { name: 'Часть' }).click()
  await lunch.getByText('Съедено частично').waitFor()
  expect(await findBarriers(athlete)).toEqual([])
})

test('daily targets with unsaved changes can’t be published until they are saved, even after a refresh', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await page.getByRole('button', { name: 'Питание', exact: true }).click()
  await page.locator('[data-nutrition-date]').fill('2026-03-13')
  await page.locator('[data-nutrition-date]').blur()
  const publish = page.getByRole('button', { name: 'Опубликовать цель спортсмену' })
  await publish.waitFor()
  await settled(page)

  await page.getByLabel('Энергия, ккал').fill('2450,5')
  expect(await publish.isDisabled()).toBe(true)
  await page.locator('[data-refresh]').first().dispatchEvent('click')
  // `isDisabled` answers at once, so the responses to the refresh have to be rendered before it is
  // asked again.
  await settled(page)
  expect(await publish.isDisabled()).toBe(true)
  expect(await findBarriers(page)).toEqual([])

  await page.getByRole('button', { name: 'Сохранить черновик цели' }).click()
  await page.getByText('Новая версия суточной цели сохранена как черновик.').waitFor()
  await publish.click()
  await page.getByText('Суточная цель опубликована спортсмену.').waitFor()
  // `\s` also matches the non-breaking spaces that number formats put between thousands, so the
  // check doesn't depend on the kind of space.
  await expect
    .poll(() => page.locator('[data-nutrition-daily-target-values]').innerText())
    .toMatch(/2\s450,5/)
})
