import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserRun, findBarriers } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start()
})
afterAll(() => run.stop())

test('an athlete’s home, messages and starts have no barriers', async () => {
  const { page } = await run.visit({ as: 'ruslan@kaldrin.example' })
  const tabs = page.locator('.bottom-nav')
  await page.locator('.readiness-trend-svg').waitFor()
  expect(await findBarriers(page)).toEqual([])

  await tabs.getByRole('button', { name: 'Тренер' }).click()
  await page.getByRole('button', { name: 'Открыть тренировку' }).first().waitFor()
  expect(await findBarriers(page)).toEqual([])

  await tabs.getByRole('button', { name: 'Старты' }).click()
  await page.getByText('Кубок Поволжья').waitFor()
  expect(await findBarriers(page)).toEqual([])
})

test('a coach enters the result of a start', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await page.getByRole('button', { name: 'Старты' }).click()
  await page.locator('[name=competitionPlanId]').selectOption('Открытый турнир памяти Ивана Рогова')
  await page.getByLabel('Вес на взвешивании').fill('56.9')
  expect(await findBarriers(page)).toEqual([])

  const save = page.getByRole('button', { name: 'Сохранить результат' })
  await page.getByLabel('Место').fill('0')
  await save.click()
  expect(await page.locator('input:invalid').getAttribute('name')).toBe('finalPlace')
  await page.getByLabel('Место').fill('3')
  await save.click()
  await page.getByText('Сохранено на сервере').waitFor()
})
