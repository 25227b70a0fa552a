/*
 * Checks that people who use only a keyboard keep their place when the application replaces parts
 * of the page. Most tests open a screen, press a control, wait for the new rendering and then look
 * at `document.activeElement` after the next key. `pressWithFocus` and `renderByLosingNetwork`
 * control when the page is rendered, because a rendering at another moment would test something
 * else.
 */
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DemoUser } from '../demo-session'
import { BrowserRun, settled } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start(new Date('2026-03-11T07:30:00'))
})
afterAll(() => run.stop())

/** The height of the browser's window, in which `BrowserRun` opens the application. */
const SCREEN_HEIGHT = 844

const openTab = (page: Page, name: string) =>
  page.locator('.bottom-nav').getByRole('button', { name }).click()

test.each<[string, DemoUser, string]>([
  ['Принять версию', 'canteen', 'Заказы'],
  ['Отметить выдачу', 'canteen', 'Заказы'],
  ['Ознакомился', 'athlete', 'Тренер'],
])(
  'if a press by keyboard removes «%s», the next Tab leads to a control near its place',
  async (name, as, tab) => {
    const { page } = await run.visit({ as })
    // Without a listener, Playwright dismisses dialogs, which would cancel an action that asks for
    // confirmation.
    page.on('dialog', dialog => dialog.accept())
    await openTab(page, tab)
    await settled(page)
    const button = page.getByRole('button', { name }).last()
    // Several buttons can have the same name, so the removal shows as a smaller count and not as
    // zero. The count has to be taken before the press.
    const count = await page.getByRole('button', { name }).count()

    await button.press('Enter')
    await expect.poll(() => page.getByRole('button', { name }).count()).toBeLessThan(count)
    await settled(page)
    // Read after the page has settled, so that the distance contains only the scrolling caused by
    // Tab. From 1200 to 1500, for example, it is 300, which is less than one screen.
    const scrollY = await page.evaluate(() => window.scrollY)
    await page.keyboard.press('Tab')
    const distance = await page.evaluate(from => Math.abs(window.scrollY - from), scrollY)

    expect(distance).toBeLessThan(SCREEN_HEIGHT)
    // Without a place to continue from, Tab leads to the first control of the page, which is in the header.
    const header = await page.evaluate(() =>
      document.activeElement?.closest('.app-topbar, .coach-utility-menu'),
    )
    expect(header).toBeNull()
  },
)

test.each<[name: string, as: DemoUser, tab: string, outcome: string, nameAfterwards: string]>([
  ['Загрузить историю', 'athlete', 'Факт', 'Загрузить ещё 20 дней', 'Загрузить ещё 20 дней'],
  ['Сохранить черновик цели', 'coach', 'Питание', 'сохранена как черновик', 'Сохранить черновик цели'],
])(
  'after a press of «%s», the next Tab leads to the same button again',
  async (name, as, tab, outcome, nameAfterwards) => {
    const { page } = await run.visit({ as })
    await openTab(page, tab)
    // Includes hidden buttons, because the button can be in a closed section, which
    // `pressWithFocus` opens.
    const button = page.getByRole('button', { name, includeHidden: true })
    // Tries again while the button is disabled. An attempt that returns false has not clicked, so
    // the button is pressed exactly once.
    await expect.poll(() => button.evaluate(pressWithFocus)).toBe(true)
    await page.getByText(outcome).first().waitFor()
    await settled(page)
    await page.keyboard.press('Tab')
    await expect
      .poll(() => page.evaluate(() => document.activeElement?.textContent?.trim()))
      .toBe(nameAfterwards)
  },
)

/**
 * Runs in the browser. Focuses and presses the button in one step, because responses that arrive in between would
 * render the page again. Returns false if the button is still disabled.
 */
function pressWithFocus(button: HTMLElement): boolean {
  // Opens the sections around the button, since the content of a closed one can't take the focus.
  // `||=` leaves sections that are already open as they are.
  for (const section of document.querySelectorAll('details')) section.open ||= section.contains(button)
  button.focus()
  // A disabled button doesn't accept the focus, so the active element shows whether the click
  // would have an effect.
  const hasFocus = document.activeElement === button
  if (hasFocus) button.click()
  return hasFocus
}

test('after a button has opened a form, the next Tab leads into the form, even if the page was rendered again', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await openTab(page, 'Питание')
  await settled(page)
  await page.getByRole('button', { name: 'Изменить рацион' }).press('Enter')
  const form = page.locator('form[data-nutrition-draft-form]')
  await renderByLosingNetwork(page, form)
  await page.keyboard.press('Tab')
  expect(await form.evaluate(element => element.contains(document.activeElement))).toBe(true)
})

test('a focused section header keeps the focus when the page is rendered again, so that Enter opens the section', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await openTab(page, 'Факт')
  await settled(page)
  const header = page.locator('.session-card:not([open]) > summary').first()
  await header.focus()
  await renderByLosingNetwork(page, header)
  await page.keyboard.press('Enter')
  // Exactly one open section means that none was open before, and that Enter reached the focused
  // header.
  expect(await page.locator('.session-card[open]').count()).toBe(1)
})

/** Switches the network off, and waits until the application has rendered the page again and replaced the element. */
async function renderByLosingNetwork(page: Page, replaced: Locator): Promise<void> {
  // The handle stays bound to this one element, whereas the locator would find its replacement and
  // never report it as disconnected.
  const element = await replaced.elementHandle()
  await page.context().setOffline(true)
  await expect.poll(() => element?.evaluate(({ isConnected }) => isConnected)).toBe(false)
}

test('the arrow keys and End select the period of a watch chart and keep the focus on its tab', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await openTab(page, 'Часы')
  await page.getByRole('button', { name: /^Шаги/ }).click()
  await page.getByRole('tab', { name: 'День' }).focus()

  // The last step starts at the last period, so it checks that the arrow key wraps around to the
  // first.
  for (const [key, name] of [
    ['ArrowRight', 'Неделя'],
    ['End', 'Месяц'],
    ['ArrowRight', 'День'],
  ] as const) {
    await page.keyboard.press(key)
    const tab = page.getByRole('tab', { name, selected: true })
    await expect.poll(() => tab.evaluate(button => button === document.activeElement)).toBe(true)
  }
})

test.each<[as: DemoUser, tab: string]>([
  ['athlete', 'Питание'],
  ['coach', 'Питание'],
  ['canteen', 'Заказы'],
])('on the food screen of the %s, Tab never moves up the screen', async (as, tab) => {
  const { page } = await run.visit({ as })
  await openTab(page, tab)
  await settled(page)
  await page.locator('.top-bar > summary').focus()
  let previousTop = 0
  for (let stop = 0; stop < 14; stop++) {
    await page.keyboard.press('Tab')
    // Tab can scroll the page, so the scroll offset is added to get positions in the document,
    // which stay comparable.
    const { bottom, name, top } = await page.evaluate(() => {
      const control = document.activeElement ?? document.body
      const box = control.getBoundingClientRect()
      return { bottom: box.bottom + scrollY, name: control.textContent?.trim(), top: box.top + scrollY }
    })
    // Compares the bottom with the previous top, so that controls in one row may differ in height.
    // After a top of 500, a control from 490 to 530 passes, but one from 400 to 440 fails.
    expect(bottom, `position of «${name}»`).toBeGreaterThan(previousTop)
    previousTop = top
  }
})
