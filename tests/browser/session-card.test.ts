import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserRun, findBarriers, getTop, settled } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start()
})
afterAll(() => run.stop())

const HEAD = '[data-execution-session-key] > summary'
const FACTS = '.mobile-execution-row-details'

test('a saved report can be edited, though its minutes were shared out among the blocks', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  const head = page.locator(HEAD).first()
  await openResults(page)
  await head.click()
  expect(await page.getByRole('button', { name: 'Сохранить тренировку' }).evaluate(isHitTwice)).toBe(false)
  await page.getByText('Выберите, как прошла тренировка').waitFor()
  // The question that lacks an answer comes from far away, and keyboards go on there.
  await expect.poll(() => getTop(page.getByText('Как прошла тренировка?'))).toBeGreaterThan(0)
  await page.keyboard.press('Tab')
  expect(await page.evaluate(() => document.activeElement?.matches('[data-diary-completion]'))).toBe(true)
  await page.getByRole('button', { name: 'По плану' }).click()
  await page.locator('[data-diary-duration]').fill('70')
  await page.getByRole('button', { name: 'Сохранить тренировку' }).click()
  await expect.poll(() => head.textContent()).toContain('Отчёт сохранён')

  expect(await page.getByRole('button', { name: 'Редактировать отчёт' }).evaluate(isHitTwice)).toBe(false)
  const minutes = page.locator('[name="durationMinutes"]').first()
  expect(await minutes.inputValue()).toMatch(/^23\.3/)
  await minutes.evaluate((field: HTMLInputElement) => {
    field.value = '-1'
    field.dispatchEvent(new Event('input', { bubbles: true }))
  })
  const save = page.getByRole('button', { name: 'Сохранить изменения тренировки' })
  await save.click()
  // The field stood in a closed section, where nobody could see what is wrong with it.
  await expect.poll(() => minutes.evaluate(field => field === document.activeElement)).toBe(true)

  await minutes.fill('23.33')
  await save.click()
  await page.getByRole('button', { name: 'Редактировать отчёт' }).waitFor()
})

test('the line that an athlete is writing lies over the button that sends the report', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await openResults(page)
  // The first session has its report.
  await page.locator(HEAD).nth(1).click()
  await page.getByRole('button', { name: 'По плану' }).click()
  const comment = page.locator('[data-execution-session-key][open] textarea')
  const isLastLineSeen = () =>
    comment.evaluate(field => {
      const save = document.querySelector('[data-execution-session-key][open] [data-execution-save-session]')
      field.focus({ preventScroll: true })
      const end = () => field.getBoundingClientRect().bottom
      window.scrollBy({ top: end() - (save?.getBoundingClientRect().bottom ?? 0), behavior: 'instant' })
      return document.elementFromPoint(field.getBoundingClientRect().left + 50, end() - 20) === field
    })
  await expect.poll(isLastLineSeen).toBe(true)
})

test('a press that was on its way when the button that sends a report came to hand hits nothing', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await openResults(page)
  await page.locator(HEAD).nth(1).click()
  const readHit = (isPressed: boolean) => {
    const card = document.querySelector('[data-execution-session-key][open]')
    const [answer, save] = ['[data-diary-completion]', '[data-execution-save-session]'].map(hook =>
      card?.querySelector<HTMLElement>(hook),
    )
    if (isPressed) {
      answer?.scrollIntoView({ block: 'center', behavior: 'instant' })
      answer?.click()
    }
    const { left = 0, top = 0 } = save?.getBoundingClientRect() ?? {}
    const hit = document.elementFromPoint(left + 20, top + 20)
    return hit?.closest('button, label, input, select, textarea, summary, fieldset')?.textContent
  }
  expect(await page.evaluate(readHit, true)).toBeUndefined()
  await expect.poll(() => page.evaluate(readHit, false)).toBe('Сохранить тренировку')
})

test('the head of a card stays under the finger while another card closes above it', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  const [first, second] = [page.locator(HEAD).nth(0), page.locator(HEAD).nth(1)]
  // So low that the head has room to stay in place: the page above it is short.
  await page.setViewportSize({ width: 390, height: 500 })
  await openResults(page)
  await first.click()
  await page.locator(FACTS).first().locator('summary').click()
  expect(await findBarriers(page)).toEqual([])

  // Brings it into view, also when a read draws the page anew meanwhile.
  await second.hover()
  const top = await getTop(second)
  await second.click()
  await expect.poll(() => page.locator('[data-execution-session-key][open]').count()).toBe(1)
  // Browsers scroll by whole pixels.
  await expect.poll(async () => Math.abs((await getTop(second)) - top)).toBeLessThan(1)
  await second.click()
  await expect.poll(() => page.locator('[data-execution-session-key][open]').count()).toBe(0)
})

test('the head of the next session stays in sight when it is opened right after a report', async () => {
  const { page } = await run.visit({ as: 'timur@kaldrin.example' })
  const next = page.locator(HEAD).nth(1)
  await openResults(page)
  await page.locator(HEAD).first().click()
  await page.getByRole('button', { name: 'По плану' }).click()
  await page.getByRole('button', { name: 'Сохранить тренировку' }).click()
  await page.getByRole('button', { name: 'Редактировать отчёт' }).waitFor()
  await settled(page)
  await next.click()
  await expect.poll(() => next.evaluate(head => head.parentElement?.hasAttribute('open'))).toBe(true)
  expect(await getTop(next)).toBeGreaterThanOrEqual(0)
})

test.each([
  ['ticked exercise, low on the screen', 0.7],
  ['exercise that is about to be ticked', 0.3],
])('workouts of a watch that arrive leave a %s where it is', async (what, height) => {
  const { page } = await run.visit({ as: 'athlete' })
  const workouts = /device-health\/workouts/
  await page.route(workouts, route => route.fulfill({ json: { workouts: [], links: [] } }))
  await page.reload()
  await openResults(page)
  await settled(page)
  await page.locator(HEAD).nth(1).click()
  const box = page.locator('[data-execution-form] [type=checkbox]').last()
  await box.evaluate((element, part) => {
    const { top } = element.getBoundingClientRect()
    window.scrollBy({ top: top - window.innerHeight * part, behavior: 'instant' })
  }, height)

  let release = () => {}
  const released = new Promise<void>(resolve => {
    release = resolve
  })
  await page.route(workouts, route => released.then(() => route.continue()))
  await page.locator('[data-refresh]').first().dispatchEvent('click')
  if (what.startsWith('ticked')) await box.click()
  // Not every engine gives the focus to what is tapped.
  await page.evaluate(() => document.activeElement instanceof HTMLElement && document.activeElement.blur())
  const top = await getTop(box)
  release()
  await page.locator('.athlete-device-workout-link').first().waitFor()
  expect(Math.abs((await getTop(box)) - top)).toBeLessThan(2)
})

/** Presses a button that leads elsewhere on the page, and tells whether a second tap would hit what has come there. */
function isHitTwice(button: HTMLElement): boolean {
  button.scrollIntoView({ block: 'center', behavior: 'instant' })
  const { left, top } = button.getBoundingClientRect()
  button.click()
  return Boolean(document.elementFromPoint(left + 20, top + 20)?.closest('.screen-panel'))
}

async function openResults(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Факт', exact: true }).click()
  await page.locator(HEAD).first().waitFor()
}
