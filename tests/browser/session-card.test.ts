import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserRun, findBarriers, getTop, settled } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start()
})
afterAll(() => run.stop())

const HEADER = '[data-execution-session-key] > summary'
const FACTS = '.mobile-execution-row-details'

test('saving a report without the required answer scrolls to the question, and the next Tab leads to its answers', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await openResults(page)
  await page.locator(HEADER).first().click()
  const save = page.getByRole('button', { name: 'Сохранить тренировку' })
  expect(await save.evaluate(pressAndTestSecondTap)).toBe(false)
  await page.getByText('Выберите, как прошла тренировка').waitFor()
  await expect.poll(() => getTop(page.getByText('Как прошла тренировка?'))).toBeGreaterThan(0)
  await page.keyboard.press('Tab')
  expect(await page.evaluate(() => document.activeElement?.matches('[data-diary-completion]'))).toBe(true)
})

test('a saved report can be edited, and an invalid duration in its closed section is focused', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  const header = page.locator(HEADER).first()
  await openResults(page)
  await header.click()
  await page.getByRole('button', { name: 'По плану' }).click()
  await page.locator('[data-diary-duration]').fill('70')
  await page.getByRole('button', { name: 'Сохранить тренировку' }).click()
  await expect.poll(() => header.textContent()).toContain('Отчёт сохранён')

  const edit = page.getByRole('button', { name: 'Редактировать отчёт' })
  expect(await edit.evaluate(pressAndTestSecondTap)).toBe(false)
  const minutes = page.locator('[name="durationMinutes"]').first()
  // The 70 minutes were divided among three blocks.
  expect(await minutes.inputValue()).toMatch(/^23\.3/)

  await minutes.evaluate((field: HTMLInputElement) => {
    field.value = '-1'
    field.dispatchEvent(new Event('input', { bubbles: true }))
  })
  const save = page.getByRole('button', { name: 'Сохранить изменения тренировки' })
  await save.click()
  // A field can take the focus only after its section was opened.
  await expect.poll(() => minutes.evaluate(field => field === document.activeElement)).toBe(true)

  await minutes.fill('23.33')
  await save.click()
  await page.getByRole('button', { name: 'Редактировать отчёт' }).waitFor()
})

test('the save button doesn’t cover the last line of the comment that the athlete is typing', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await openResults(page)
  // The first session was reported by the test before.
  await page.locator(HEADER).nth(1).click()
  await page.getByRole('button', { name: 'По плану' }).click()
  const comment = page.locator('[data-execution-session-key][open] textarea')
  /** Scrolls the end of the comment to the save button. Returns true if the comment is in front of the button. */
  const isLastLineVisible = () =>
    comment.evaluate(field => {
      const save = document.querySelector('[data-execution-session-key][open] [data-execution-save-session]')
      field.focus({ preventScroll: true })
      const end = () => field.getBoundingClientRect().bottom
      window.scrollBy({ top: end() - (save?.getBoundingClientRect().bottom ?? 0), behavior: 'instant' })
      return document.elementFromPoint(field.getBoundingClientRect().left + 50, end() - 20) === field
    })
  await expect.poll(isLastLineVisible).toBe(true)
})

test('the save button of a report ignores taps for a moment after it has moved into view', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await openResults(page)
  await page.locator(HEADER).nth(1).click()
  /** Returns the text of the control that a tap at the place of the save button would hit. */
  const findTapTarget = ({ afterAnswering }: { afterAnswering: boolean }) => {
    const card = document.querySelector('[data-execution-session-key][open]')
    const answer = card?.querySelector<HTMLElement>('[data-diary-completion]')
    const save = card?.querySelector('[data-execution-save-session]')
    if (afterAnswering) {
      answer?.scrollIntoView({ block: 'center', behavior: 'instant' })
      answer?.click()
    }
    const { left = 0, top = 0 } = save?.getBoundingClientRect() ?? {}
    const target = document.elementFromPoint(left + 20, top + 20)
    return target?.closest('button, label, input, select, textarea, summary, fieldset')?.textContent
  }

  expect(await page.evaluate(findTapTarget, { afterAnswering: true })).toBeUndefined()
  await expect
    .poll(() => page.evaluate(findTapTarget, { afterAnswering: false }))
    .toBe('Сохранить тренировку')
})

test('the pressed header of a session stays in place on the screen while the open session above it closes', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  const [first, second] = [page.locator(HEADER).nth(0), page.locator(HEADER).nth(1)]
  // On a low screen, the header is near the upper end. Further down, it could not stay in place: after the first session
  // has closed, the content above the header is too short.
  await page.setViewportSize({ width: 390, height: 500 })
  await openResults(page)
  await first.click()
  await page.locator(FACTS).first().locator('summary').click()
  expect(await findBarriers(page)).toEqual([])

  // Scrolls to the header. Unlike `scrollIntoView`, this tries again if a render replaces the header meanwhile.
  await second.hover()
  const top = await getTop(second)
  await second.click()
  await expect.poll(() => page.locator('[data-execution-session-key][open]').count()).toBe(1)
  // Allows a difference below one pixel, because browsers scroll by whole pixels.
  await expect.poll(async () => Math.abs((await getTop(second)) - top)).toBeLessThan(1)
  await second.click()
  await expect.poll(() => page.locator('[data-execution-session-key][open]').count()).toBe(0)
})

test('the header of the next session stays in view when it is opened right after a report was saved', async () => {
  const { page } = await run.visit({ as: 'timur@kaldrin.example' })
  const next = page.locator(HEADER).nth(1)
  await openResults(page)
  await page.locator(HEADER).first().click()
  await page.getByRole('button', { name: 'По плану' }).click()
  await page.getByRole('button', { name: 'Сохранить тренировку' }).click()
  await page.getByRole('button', { name: 'Редактировать отчёт' }).waitFor()
  await settled(page)

  await next.click()
  await expect.poll(() => next.evaluate(header => header.parentElement?.hasAttribute('open'))).toBe(true)
  expect(await getTop(next)).toBeGreaterThanOrEqual(0)
})

test.each([
  ['a checked exercise in the lower part of the screen', { isChecked: true, position: 0.7 }],
  ['an unchecked exercise at the top of the screen', { isChecked: false, position: 0.1 }],
])('workouts that arrive from a watch don’t move %s', async (_name, { isChecked, position }) => {
  const { page } = await run.visit({ as: 'athlete' })
  const workouts = /device-health\/workouts/
  await page.route(workouts, route => route.fulfill({ json: { workouts: [], links: [] } }))
  await page.reload()
  await openResults(page)
  await settled(page)
  await page.locator(HEADER).nth(1).click()
  const checkbox = page.locator('[data-execution-form] [type=checkbox]').last()
  await checkbox.evaluate((element, part) => {
    const { top } = element.getBoundingClientRect()
    window.scrollBy({ top: top - window.innerHeight * part, behavior: 'instant' })
  }, position)

  let deliverWorkouts = () => {}
  const delivery = new Promise<void>(resolve => {
    deliverWorkouts = resolve
  })
  await page.route(workouts, route => delivery.then(() => route.continue()))
  await page.locator('[data-refresh]').first().dispatchEvent('click')
  if (isChecked) await checkbox.click()
  // Removes the focus, because some browsers don't focus a tapped checkbox.
  await page.evaluate(() => document.activeElement instanceof HTMLElement && document.activeElement.blur())
  const top = await getTop(checkbox)

  deliverWorkouts()
  await page.locator('.athlete-device-workout-link').first().waitFor()
  expect(Math.abs((await getTop(checkbox)) - top)).toBeLessThan(2)
})

/**
 * Runs in the browser. Presses a button that scrolls to another part of the screen. Returns true if a second tap at the
 * same point would hit the content that has moved there.
 */
function pressAndTestSecondTap(button: HTMLElement): boolean {
  button.scrollIntoView({ block: 'center', behavior: 'instant' })
  const { left, top } = button.getBoundingClientRect()
  button.click()
  return Boolean(document.elementFromPoint(left + 20, top + 20)?.closest('.screen-panel'))
}

async function openResults(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Факт', exact: true }).click()
  await page.locator(HEADER).first().waitFor()
}
