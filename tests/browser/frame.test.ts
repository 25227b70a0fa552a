/*
 * Tests what surrounds the content of the tabs: status messages, focus, the bottom bar and the
 * layout with enlarged text. The message tests scroll an element to the place where messages
 * usually appear and then compare rectangles. The tests at 200 % set a root font size of 32 pixels
 * on a viewport 360 pixels wide, and look for words split across lines or for content wider than
 * the screen. They wait with `settled` before they measure, because a later render could move what
 * they look at.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DemoUser } from '../demo-session'
import { BrowserRun, measure, settled } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start()
})
afterAll(() => run.stop())

const MESSAGE = '.status-message'
/**
 * Needs the exact name, so that a button whose label merely contains the name of the tab isn't
 * pressed.
 */
const openTab = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

test('the message after a save doesn’t cover the save button, and stays until the pointer has left the message', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await page.setViewportSize({ width: 360, height: 740 })
  await openTab(page, 'Факт')
  const comment = page.getByLabel('Комментарий')
  const save = page.getByRole('button', { name: 'Сохранить запись' })
  await comment.fill('Завтра начинаем позже')
  // Makes the page long enough to scroll the button to the place where the message usually appears.
  await page.addStyleTag({ content: '.screen-panel { padding-block-end: 740px }' })
  await settled(page)
  // Brings the lower edge of the button to 76 pixels above the bottom of the window. With a height
  // of 740 and an edge at 900, the page scrolls by 236 and the edge ends at 664.
  await save.evaluate(button => window.scrollBy(0, button.getBoundingClientRect().bottom - innerHeight + 76))
  // Measured before the save, so the message is compared with the place where the button was
  // pressed.
  const button = await measure(save)

  await save.click()
  // Puts the pointer on the message right away, which keeps it on the screen for the measurements
  // and the wait below.
  await page.locator(MESSAGE).hover()
  const message = await measure(page.locator(MESSAGE))
  // Ending exactly at the upper edge of the button is allowed. Together with the next check, the
  // message has to fit between the top of the screen and the button.
  expect(message.bottom).toBeLessThanOrEqual(button.top)
  expect(message.top).toBeGreaterThan(0)

  // Without a pointer on it, this message would disappear after less than five seconds.
  await page.waitForTimeout(6_000)
  expect(await page.locator(MESSAGE).count()).toBe(1)
  // Moves the pointer off the message, after which it has to disappear by itself.
  await page.mouse.move(0, 700)
  await page.locator(MESSAGE).waitFor({ state: 'detached' })
})

test('an error about a short form covers neither its field nor its button', async () => {
  const { page } = await run.visit({ as: 'athlete', healthConsent: 'granted', phone: 'android' })
  await page.setViewportSize({ width: 360, height: 740 })
  await openTab(page, 'Часы')
  await page.getByRole('button', { name: /^Настройка часов/ }).click()
  await page.getByText('Настройка', { exact: true }).click()
  const field = page.getByLabel('Ключ часов')
  // Four characters instead of the required 32, so pressing the button leads to the error.
  await field.fill('12ab')
  const save = page.getByRole('button', { name: 'Сохранить ключ' })
  await settled(page)
  // Scrolls the button to the place where the error usually appears.
  await save.evaluate(button => window.scrollBy(0, button.getBoundingClientRect().bottom - innerHeight + 76))
  await save.click()
  const error = await measure(page.getByText('Ключ часов должен быть 32 hex-символа.'))
  // The field is above the button, so an error that ends above the field covers neither of them.
  expect(error.bottom).toBeLessThanOrEqual((await measure(field)).top)
  expect(error.top).toBeGreaterThan(0)
})

test.each<[string, DemoUser, string, string[], string]>([
  [
    'the back button of a report',
    'coach',
    'Входящие',
    ['[data-coach-day-shift="-1"]', '[data-coach-inbox-signal]'],
    '[data-coach-inbox-back]',
  ],
  [
    'the header of an open training session',
    'athlete',
    'Факт',
    ['.session-card > summary'],
    '.session-card[open] > summary',
  ],
])('a status message appears above %s instead of covering it', async (_case, as, tab, openers, uncovered) => {
  const { page } = await run.visit({ as })
  await openTab(page, tab)
  // Pressed in the given order: the second selector of the first case opens a signal of the day
  // that the first one has chosen.
  for (const opener of openers) await page.locator(opener).first().click()
  await page.locator(uncovered).waitFor()
  await settled(page)
  const readGap = () =>
    page.evaluate(
      ([messageSelector = '', uncoveredSelector = '']) => {
        const message = document.querySelector(messageSelector)?.getBoundingClientRect()
        const element = document.querySelector(uncoveredSelector)?.getBoundingClientRect()
        // As long as the message or the element is missing, the gap is NaN. No comparison with NaN
        // is true, so the poll below goes on until both exist.
        return message && element ? element.top - message.bottom : Number.NaN
      },
      [MESSAGE, uncovered],
    )
  // Adds space above and below the content, so that the element can be scrolled to the wanted
  // height wherever it is on the page.
  await page.addStyleTag({ content: '.screen-panel { padding-block: 740px }' })
  await page.evaluate(selector => {
    // Scrolls the element to the place where a message usually appears.
    const bottom = document.querySelector(selector)?.getBoundingClientRect().bottom ?? 0
    // Puts the lower edge of the element 76 pixels above the bottom of the window.
    window.scrollBy(0, bottom - innerHeight + 76)
    // The last pressed and the focused control are never covered. This test is about an element that is neither.
    document.querySelector<HTMLElement>('.screen-panel h2')?.click()
    // A scripted click doesn't move the focus away, so the control pressed last has to lose it
    // separately.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  }, uncovered)

  // The application reports the lost network with a message.
  await page.context().setOffline(true)
  // Polled, because the message appears some time after the network is gone.
  await expect.poll(readGap).toBeGreaterThan(0)
})

test('the heading of a newly opened tab has the focus, and keeps it when the data of the tab has loaded', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await openTab(page, 'Планы')
  await page.getByText('Текущие назначения').waitFor()
  // Opens the tab with the keyboard, for which the position of the focus matters most.
  await page.getByRole('button', { name: 'Факт', exact: true }).focus()
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Выполнение' }).waitFor()
  await settled(page)
  // Read after the page has settled, so a render that replaced the heading without restoring its
  // focus would be noticed.
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Выполнение')
})

test('with text at 200 %, the coach’s results break no word in two and are not wider than the phone', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await page.setViewportSize({ width: 360, height: 740 })
  // Twice the usual browser default of 16 pixels. Sizes given in `rem` grow with it, while the
  // width of the screen stays the same.
  await page.addStyleTag({ content: 'html { font-size: 32px }' })
  await openTab(page, 'Факт')
  await page.getByLabel('Выбрать спортсмена').waitFor()
  await settled(page)
  const headings = '.top-bar-name, [data-connection-primary], h2, .card-head h3'
  // Playwright sends the source of `findBrokenWords` to the browser, so that function must not use
  // anything from this file.
  expect(await page.evaluate(findBrokenWords, headings)).toEqual([])
  // Checks the button of the open tab separately, because a bar that scrolls on its own wouldn't
  // make the document wider.
  expect((await measure(page.locator('.bottom-nav [aria-current=page]'))).right).toBeLessThanOrEqual(360)

  // All data of yesterday has arrived. The line that says so has a number beside its heading.
  await page.getByLabel('Единый день').selectOption('2026-03-10')
  await page.locator('.day-figures > summary').click()
  await page.locator('.day-support.is-complete > summary').waitFor()
  await settled(page)
  // The scroll width is never smaller than the visible width, so exactly 360 means that nothing
  // sticks out sideways.
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(360)
})

test('with text at 200 %, the coach’s messages break no word in two, and the sign-out button fits the screen', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await page.setViewportSize({ width: 360, height: 740 })
  await page.addStyleTag({ content: 'html { font-size: 32px }' })
  await page.locator('[data-screen=messages]').click()
  await page.locator('dl > .row').first().waitFor()
  await settled(page)
  expect(await page.evaluate(findBrokenWords, '.card-head, dl > .row')).toEqual([])

  // Opens the top bar first, because the sign-out button is inside it and has no rectangle while
  // it is closed.
  await page.locator('.app-topbar > summary').click()
  expect((await measure(page.getByRole('button', { name: 'Выйти' }))).right).toBeLessThanOrEqual(360)
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(360)
})

test.each([
  ['the browser enlarges the text', 'html { font-size: 32px }'],
  ['the phone enlarges all text', '.bottom-nav.is-dense > button { font-size: 14px !important }'],
])('all seven tabs stay in view if %s', async (_case, content) => {
  const { page } = await run.visit({ as: 'athlete' })
  await page.setViewportSize({ width: 360, height: 740 })
  await page.addStyleTag({ content })
  await page.locator('.bottom-nav').waitFor()
  await settled(page)
  // Measures the bar and not the document: tabs beyond its right edge would raise its own scroll
  // width above 360.
  expect(await page.locator('.bottom-nav').evaluate(bar => bar.scrollWidth)).toBe(360)
})

test('with text at 200 %, a long word in the name of a canteen wraps', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await page.setViewportSize({ width: 360, height: 740 })
  await page.addStyleTag({ content: 'html { font-size: 32px }' })
  await openTab(page, 'Питание')
  await page.locator('[data-nutrition-order-card]').waitFor()
  await settled(page)
  await page
    .locator('[data-nutrition-order-card] header strong')
    .first()
    .evaluate(name => {
      // Replaces the name only after the page has settled, because a new render could put the old
      // one back before the width is read.
      name.textContent = 'Спорткомплекс «Предсоревновательный»'
    })
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(360)
})

test('the next Tab after a save by keyboard leads to the save button, although the page was rendered again', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await openTab(page, 'Факт')
  await page.getByLabel('Комментарий', { exact: true }).fill('Хорошо держал темп')
  // Moves from the comment field to the save button, which Enter then presses.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.locator(MESSAGE, { hasText: 'Сохранено на сервере' }).waitFor()
  await settled(page)
  // If the render had lost the place of the focus, this Tab would start from somewhere else and
  // reach another control.
  await page.keyboard.press('Tab')
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Сохранить запись')
})

/** Runs in the browser. Returns the words in the selected elements that are broken across two lines or more. */
function findBrokenWords(selector: string): string[] {
  // Collects words, not elements, so that a failed test names the text that needs more room.
  const brokenWords: string[] = []
  for (const element of document.querySelectorAll(selector)) {
    const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
    for (let text = texts.nextNode(); text; text = texts.nextNode()) {
      // `\p{L}` covers letters of all scripts, including Cyrillic. Digits, spaces and hyphens end
      // a word, so a line break after a hyphen is not reported.
      for (const { 0: word, index } of (text.textContent ?? '').matchAll(/\p{L}+/gu)) {
        // The range covers just the word: in «Факт дня», the second word has index 5 and ends at
        // 8. Offsets count within this text node, as the index does.
        const range = document.createRange()
        range.setStart(text, index)
        range.setEnd(text, index + word.length)
        // A range has one rectangle for each line that it touches, so more than one means that the
        // word is split.
        if (range.getClientRects().length > 1) brokenWords.push(word)
      }
    }
  }
  return brokenWords
}
