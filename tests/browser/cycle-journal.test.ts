/*
 * Tests the personal journal of one athlete: editing an episode's dates, showing an error after a
 * failed save, and keeping the scroll position when the network is lost. Each test starts with
 * `openJournal`, which returns once the first episode can be edited. The position checks first
 * assert that the page is scrolled, so that they can't pass on an unscrolled page.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { addDays } from '../../src/lib/dates'
import { BrowserRun, findBarriers, getTop } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start()
})
afterAll(() => run.stop())

test('an episode can be moved to an earlier week, but cannot end before its first day', async () => {
  const page = await openJournal()
  await page.getByRole('button', { name: 'Редактировать', exact: true }).first().click()
  expect(await findBarriers(page)).toEqual([])

  expect(await page.getByLabel('Влияние на тренировку').inputValue()).toBe('moderate')
  const start = page.getByLabel('Первый день')
  const end = page.getByLabel('Последний день')
  const save = page.getByRole('button', { name: 'Сохранить запись' })
  // Moves the start back by a week. If the first day was the 20th, the new one is the 13th: an end
  // on the 12th is refused, and one on the 17th is accepted.
  const newStart = addDays(await start.inputValue(), -7)
  await start.fill(newStart)
  await end.fill(addDays(newStart, -1))
  await save.click()
  // Reads the browser's own validity state, so the refusal belongs to this field and not to the
  // form in general.
  expect(await end.evaluate((field: HTMLInputElement) => field.validity.valid)).toBe(false)

  await end.fill(addDays(newStart, 4))
  await save.click()
  await page.getByText(`${newStart} — ${addDays(newStart, 4)}`).waitFor()
  await page.getByText('Влияние на тренировку: Умеренное').waitFor()
})

test('if an episode can’t be saved, the error above the forms is scrolled into view', async () => {
  const page = await openJournal()
  // The response is not a journal.
  await page.route(/\/episodes\//, route => route.fulfill({ json: {} }))
  await page.getByLabel('Первый день').fill('2026-01-05')
  const save = page.getByRole('button', { name: 'Сохранить запись' })
  // Places the top of the button 200 pixels below the top of the window, which pushes the
  // beginning of the journal out of view.
  await save.evaluate(button => window.scrollBy(0, button.getBoundingClientRect().top - 200))
  expect(await getTop(page.locator('[data-journal-load]'))).toBeLessThan(0)

  await save.click()
  const error = page.getByText('Не удалось сохранить или загрузить журнал')
  await error.waitFor()
  // Polled, because the scrolling may end later than the text appears.
  await expect.poll(() => getTop(error)).toBeGreaterThan(0)
})

test('the journal stays at its scroll position when the lost network renders the page again', async () => {
  const page = await openJournal()
  const lastEpisode = page.getByRole('button', { name: 'Редактировать', exact: true }).last()
  await lastEpisode.evaluate(button => button.scrollIntoView({ block: 'center' }))
  const scrollY = await page.evaluate(() => window.scrollY)
  // At position 0, the comparison below would also hold for a page that jumps to its top.
  expect(scrollY).toBeGreaterThan(0)

  await page.context().setOffline(true)
  await page.getByText('Для работы с журналом подключитесь к интернету.').waitFor()
  // The message has appeared by now, so the page has already been rendered again when the position
  // is read.
  expect(await page.evaluate(() => window.scrollY)).toBe(scrollY)
})

/**
 * The personal journal is reached through the readiness tab. Waiting for an edit button makes sure
 * that the episodes have loaded, not only the empty screen.
 */
async function openJournal(): Promise<Page> {
  const { page } = await run.visit({ as: 'vera@kaldrin.example' })
  await page.getByRole('button', { name: 'Готовность', exact: true }).click()
  await page.getByRole('button', { name: 'Открыть личный журнал' }).click()
  await page.getByRole('button', { name: 'Редактировать', exact: true }).first().waitFor()
  return page
}
