/*
 * Exercises the coach's week planner in the browser: importing a table, keeping a template,
 * copying a week, opening a day for sending, and typing during a refresh. The clock is set to 11
 * March 2026, and the dates in the tests are counted from there: the planned week runs from 11.03
 * to 17.03 and its copy from 18.03 to 24.03. `openDay` is the common way to pick a day, and it
 * returns once that day is marked as pressed.
 */
import { setTimeout } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { MENU } from '../team-at-table'
import { BrowserRun, findBarriers, getTop, settled } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start(new Date('2026-03-11T08:00:00'))
})
afterAll(() => run.stop())

/** A lunch ("Обед") with rice ("Рис") on the fourth day, in the format that a Russian spreadsheet program exports. */
const TABLE = 'день;приём;время;блюдо;граммы\r\n4;Обед;13:00;Рис;150,5\r\n'

test('a coach can import a week of menus from a spreadsheet, store it as a template and copy it to the next week', async () => {
  const { page } = await run.visit({ as: 'coach' })
  // Without a listener, Playwright dismisses a dialog, which answers a confirmation with "no".
  page.on('dialog', dialog => dialog.accept())
  await page.setViewportSize({ width: 360, height: 740 })
  await page.getByRole('button', { name: 'Питание', exact: true }).click()
  await page.locator('[data-athlete-select]').selectOption('athlete-timur')
  await page.locator('[data-nutrition-draft-form]').waitFor()
  await page.getByRole('button', { name: 'Неделя столовой' }).click()
  const save = page.getByRole('button', { name: 'Сохранить неделю' })
  await expect.poll(() => save.isEnabled()).toBe(true)
  expect(await findBarriers(page)).toEqual([])

  await page.getByText('Шаблоны и импорт').click()
  // The bytes are windows-1251 and not UTF-8, so the names `Обед` and `Рис` come out right below
  // only if the import reads that encoding.
  const file = { name: 'Меню.csv', mimeType: 'text/csv', buffer: encodeWindows1251(TABLE) }
  await page.locator('[data-nutrition-week-file]').setInputFiles(file)
  await page.getByRole('button', { name: 'Проверить импорт' }).click()
  // Day 4 counts from the first day of the week: 11, 12, 13, 14 March. The decimal comma of
  // `150,5` has become a point.
  await page.getByText('2026-03-14 · Обед · Рис · 150.5 г').waitFor()
  expect(await findBarriers(page)).toEqual([])
  await page.getByRole('button', { name: 'Применить к черновику' }).click()
  await page.getByText('Изменено дней: 1').waitFor()

  await page.getByLabel('Название шаблона').fill('Подводка')
  await page.getByRole('button', { name: 'Сохранить шаблон' }).click()
  await expect.poll(() => page.getByLabel('Мои шаблоны').innerText()).toContain('Подводка')
  await save.click()
  await page.getByText('Неделя сохранена как черновики.').waitFor()

  // Delays the data of the day, so that it arrives after the screen of the day has opened.
  await page.route('**/nutrition/day*', async route => {
    await setTimeout(1500)
    await route.continue()
  })
  await openDay(page, '2026-03-14')
  await page.getByRole('button', { name: 'Открыть день для отправки' }).click()
  const send = page.getByRole('button', { name: 'Отправить в столовую' })
  // Polls, because the late data can still move the button after it has appeared. In a window 740
  // pixels high, a top of less than 700 leaves more than 40 pixels for the button.
  await expect.poll(() => getTop(send)).toBeLessThan(700)
  await page.getByRole('button', { name: 'Неделя столовой' }).click()
  await settled(page)

  // Selecting the last day of the week scrolls the row of days, which is wider than the screen.
  await openDay(page, '2026-03-17')
  await expect.poll(() => isInView(page, '[data-nutrition-week-day="2026-03-17"]')).toBe(true)
  await page.getByText('11.03 – 17.03').click()
  await page.getByRole('button', { name: 'Копировать на следующую неделю' }).click()
  await page.getByText('18.03 – 24.03').waitFor()
  await page.getByText('Изменено дней: 1').waitFor()
  // The change imported for 14 March is copied seven days on, to 21 March, and marks that day as
  // edited.
  await expect
    .poll(() => page.locator('[data-nutrition-week-day="2026-03-21"]').innerText())
    .toContain('Правки')
})

test('a double tap on the button that opens a day for sending doesn’t send the day', async () => {
  const { page } = await run.visit({ as: 'coach' })
  const order = { ...MENU, athleteId: 'athlete-timur', canteenId: 'canteen-olimp', serviceDate: '2026-03-15' }
  const url = new URL('/api/v1/nutrition/orders', page.url()).href
  // `page.request` shares the cookies of the page, so the order is stored with the coach's
  // sign-in. The day then has a menu to send without a detour through the form.
  const response = await page.request.post(url, { data: order, headers: { 'X-Kaldrin-Mobile': '1' } })
  expect(response.ok()).toBe(true)

  await page.getByRole('button', { name: 'Питание', exact: true }).click()
  await page.locator('[data-athlete-select]').selectOption('athlete-timur')
  await page.locator('[data-nutrition-draft-form]').waitFor()
  await page.getByRole('button', { name: 'Неделя столовой' }).click()
  await settled(page)
  await openDay(page, '2026-03-15')
  await settled(page)

  const open = page.getByRole('button', { name: 'Открыть день для отправки' })
  // Runs the whole sequence inside the page, because Playwright's own click would wait until the
  // button can be hit and so hide the delay under test. The loop looks every 100 ms, so the check
  // comes soon after the button appears.
  const isSendTappable = await open.evaluate(async (button: HTMLElement) => {
    button.click()
    let send: Element | null = null
    while (!send) {
      await new Promise(done => window.setTimeout(done, 100))
      send = document.querySelector('[data-nutrition-send]')
    }
    // `elementFromPoint` returns what a tap at this point would hit. The point lies 20 pixels
    // inside the button's corner, so the result differs from `send` if something covers the button
    // or it takes no pointer events.
    const { left, top } = send.getBoundingClientRect()
    return document.elementFromPoint(left + 20, top + 20) === send
  })
  // The send button ignores taps right after it has appeared, and takes them later.
  expect(isSendTappable).toBe(false)
  // This click waits until the button receives pointer events, so it needs no pause before it.
  await page.getByRole('button', { name: 'Отправить в столовую' }).click()
  await page.getByText('Рацион отправлен в столовую.').waitFor()
})

test('typing a dish in the week planner isn’t interrupted by a refresh, and the screen fits the phone’s width', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await page.setViewportSize({ width: 360, height: 740 })
  await page.getByRole('button', { name: 'Питание', exact: true }).click()
  await page.locator('[data-nutrition-order-card], [data-nutrition-draft-form]').first().waitFor()
  await page.getByRole('button', { name: 'Неделя', exact: true }).click()
  await page.getByText('Показаны опубликованные назначения').waitFor()
  expect(await findBarriers(page)).toEqual([])
  await page.getByRole('button', { name: 'Неделя столовой' }).click()
  // Today's menu was already sent to the canteen, so the week planner shows it without a form.
  await page.getByRole('heading', { name: 'Меню на сервере' }).waitFor()
  expect(await findBarriers(page)).toEqual([])

  await openDay(page, '2026-03-14')
  const name = page.locator('[data-nutrition-week-editor] [data-nutrition-item-field=name]').first()
  await name.click()
  await page.keyboard.type('Рис с ')
  // Starts a refresh, whose responses must not replace the field.
  await page.evaluate(() => window.dispatchEvent(new Event('online')))
  await settled(page)
  // Goes to whatever has the focus. If the refresh had replaced the field, these letters would be
  // lost and the value would end after the first half.
  await page.keyboard.type('овощами')

  expect(await name.inputValue()).toBe('Рис с овощами')
  // Content wider than the window would raise `scrollWidth` above 360.
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(360)
  expect(await findBarriers(page)).toEqual([])
})

async function openDay(page: Page, date: string): Promise<void> {
  const day = page.locator(`[data-nutrition-week-day="${date}"]`)
  await day.click()
  await expect.poll(() => day.getAttribute('aria-pressed')).toBe('true')
}

/**
 * Checks the horizontal edges alone, since the row of days scrolls sideways. A day that is cut off
 * at either side counts as out of view.
 */
function isInView(page: Page, selector: string): Promise<boolean> {
  return page.locator(selector).evaluate(day => {
    const { left, right } = day.getBoundingClientRect()
    return left >= 0 && right <= window.innerWidth
  })
}

/** Encodes the text as Russian spreadsheet programs do. */
function encodeWindows1251(text: string): Buffer {
  // `TextEncoder` writes nothing but UTF-8, so the table is built backwards: each of the 256 bytes
  // is decoded, and the resulting letter becomes the key for that byte. `Рис` turns into 208, 232,
  // 241.
  const decoder = new TextDecoder('windows-1251')
  const bytes = new Map(Array.from({ length: 256 }, (_, byte) => [decoder.decode(Uint8Array.of(byte)), byte]))
  // A letter that the encoding lacks becomes byte 0 without an error, so tables for these tests
  // have to keep to characters that windows-1251 contains.
  return Buffer.from(Array.from(text, letter => bytes.get(letter) ?? 0))
}
