import { afterAll, beforeAll, expect, test } from 'vitest'
import { addDays } from '../../src/lib/dates'
import { BrowserRun, findBarriers, getTop } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start()
})
afterAll(() => run.stop())

test('an episode of the journal moves to an earlier week, and a render leaves its reader in place', async () => {
  const { page } = await run.visit({ as: 'vera@kaldrin.example' })
  await page.getByRole('button', { name: 'Готовность', exact: true }).click()
  await page.getByRole('button', { name: 'Открыть личный журнал' }).click()
  await page.getByRole('button', { name: 'Редактировать', exact: true }).first().click()
  expect(await findBarriers(page)).toEqual([])

  expect(await page.getByLabel('Влияние на тренировку').inputValue()).toBe('moderate')
  const [start, end] = [page.getByLabel('Первый день'), page.getByLabel('Последний день')]
  const first = addDays(await start.inputValue(), -7)
  await start.fill(first)
  await end.fill(addDays(first, -1))
  const save = page.getByRole('button', { name: 'Сохранить запись' })
  await save.click()
  expect(await end.evaluate((field: HTMLInputElement) => field.validity.valid)).toBe(false)
  await end.fill(addDays(first, 4))
  await save.click()
  const episode = page.getByText(`${first} — ${addDays(first, 4)}`)
  await episode.waitFor()
  await page.getByText('Влияние на тренировку: Умеренное').waitFor()

  // What is wrong stands above the forms, and the button below them.
  await page.route(/\/episodes\//, route => route.fulfill({ json: {} }))
  await start.fill(first)
  await save.click()
  const alert = page.getByText('Не удалось сохранить или загрузить журнал')
  await alert.waitFor()
  await expect.poll(() => getTop(alert)).toBeGreaterThan(0)

  // Without a network the whole page is drawn anew, and the journal after it.
  await episode.evaluate(title => title.scrollIntoView({ block: 'center' }))
  const place = await page.evaluate(() => window.scrollY)
  await page.context().setOffline(true)
  await page.getByText('Для работы с журналом подключитесь к интернету.').waitFor()
  expect(await page.evaluate(() => window.scrollY)).toBe(place)
})
