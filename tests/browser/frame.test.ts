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
const openTab = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

test('what was saved is said in view, beside the control in use, and steps back by itself', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await page.setViewportSize({ width: 360, height: 740 })
  await openTab(page, 'Факт')
  const comment = page.getByLabel('Комментарий')
  const save = page.getByRole('button', { name: 'Сохранить запись' })
  await comment.fill('Завтра начинаем позже')
  // The button stands where the message would come.
  await page.addStyleTag({ content: '.screen-panel { padding-block-end: 740px }' })
  await settled(page)
  await save.evaluate(button => window.scrollBy(0, button.getBoundingClientRect().top - 12))
  const place = await measure(save)
  await save.click()
  // A message that is touched does not step back.
  await page.locator(MESSAGE).hover()
  const message = await measure(page.locator(MESSAGE))
  expect(message.top).toBeGreaterThanOrEqual(place.bottom)
  expect(message.bottom).toBeLessThan((await measure(page.locator('.bottom-nav'))).top)

  await page.waitForTimeout(6_000)
  expect(await page.locator(MESSAGE).count()).toBe(1)
  await page.mouse.move(0, 700)
  await page.locator(MESSAGE).waitFor({ state: 'detached' })
})

test.each<[string, DemoUser, string, string[], string]>([
  [
    'the way back from an answered report',
    'coach',
    'Входящие',
    ['[data-coach-day-shift="-1"]', '[data-coach-inbox-signal]'],
    '[data-coach-inbox-back]',
  ],
  [
    'the head of an open session',
    'athlete',
    'Факт',
    ['.session-card > summary'],
    '.session-card[open] > summary',
  ],
])('a message steps below %s', async (_case, as, tab, openers, wanted) => {
  const { page } = await run.visit({ as })
  await openTab(page, tab)
  for (const opener of openers) await page.locator(opener).first().click()
  await page.locator(wanted).waitFor()
  await settled(page)
  const readGap = () =>
    page.evaluate(
      ([message = '', place = '']) => {
        const [top, bottom] = [document.querySelector(message), document.querySelector(place)].map(element =>
          element?.getBoundingClientRect(),
        )
        return top && bottom ? top.top - bottom.bottom : Number.NaN
      },
      [MESSAGE, wanted],
    )
  // Where the message would come otherwise.
  await page.evaluate(place => {
    const top = document.querySelector(place)?.getBoundingClientRect().top ?? 0
    window.scrollBy(0, top - 12)
    // Neither pressed nor focused any more, it is spared all the same.
    document.querySelector<HTMLElement>('.screen-panel h2')?.click()
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  }, wanted)
  await page.context().setOffline(true)
  await expect.poll(readGap).toBeGreaterThan(0)
})

test('a new tab is read from its heading, also after its first reads', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await openTab(page, 'Планы')
  await page.getByText('Текущие назначения').waitFor()
  await page.getByRole('button', { name: 'Факт', exact: true }).focus()
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Выполнение' }).waitFor()
  await settled(page)
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Выполнение')
})

test('with text at 200 % no name is torn, and the open tab stays in the bar', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await page.setViewportSize({ width: 360, height: 740 })
  await page.addStyleTag({ content: 'html { font-size: 32px }' })
  await openTab(page, 'Факт')
  await page.getByLabel('Выбрать спортсмена').waitFor()
  await settled(page)
  const names = '.top-bar-name, [data-connection-primary], h2, .card-head h3'
  expect(await page.evaluate(findTornWords, names)).toEqual([])
  expect((await measure(page.locator('.bottom-nav [aria-current=page]'))).right).toBeLessThanOrEqual(360)

  // Of yesterday the coach has all: that card is folded, with its figure.
  await page.getByLabel('Единый день').selectOption('2026-03-10')
  await page.locator('.day-support.is-complete > summary').waitFor()
  await settled(page)
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(360)
})

test('with text at 200 % a message is read in whole words, and the menu leads to every action', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await page.setViewportSize({ width: 360, height: 740 })
  await page.addStyleTag({ content: 'html { font-size: 32px }' })
  await page.locator('[data-screen=messages]').click()
  await page.locator('dl > .row').first().waitFor()
  await settled(page)
  expect(await page.evaluate(findTornWords, '.card-head, dl > .row')).toEqual([])

  await page.locator('.app-topbar > summary').click()
  expect((await measure(page.getByRole('button', { name: 'Выйти' }))).right).toBeLessThanOrEqual(360)
})

test('a keyboard goes on from the button whose save has drawn the page anew', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await openTab(page, 'Факт')
  await page.getByLabel('Комментарий', { exact: true }).fill('Хорошо держал темп')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.locator(MESSAGE, { hasText: 'Сохранено на сервере' }).waitFor()
  await settled(page)
  await page.keyboard.press('Tab')
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Сохранить запись')
})

/** Runs in the page: the words that stand on more than one line. */
function findTornWords(selector: string): string[] {
  const torn: string[] = []
  for (const element of document.querySelectorAll(selector)) {
    const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
    for (let text = texts.nextNode(); text; text = texts.nextNode()) {
      for (const { 0: word, index } of (text.textContent ?? '').matchAll(/\p{L}+/gu)) {
        const range = document.createRange()
        range.setStart(text, index)
        range.setEnd(text, index + word.length)
        if (range.getClientRects().length > 1) torn.push(word)
      }
    }
  }
  return torn
}
