/*
 * Tests the athlete's home screen and the screens next to it, and the coach's form for competition
 * results. The tests share the server in `run`, while each visit opens its own browser profile, so
 * coach and athlete can be signed in side by side. Where an athlete has to see a contact stop,
 * `stopContactTraining` sends it through the API from the coach's page, and the athlete's page
 * gets it on loading or by a refresh.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserRun, findBarriers, getTop, measure, settled } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start()
})
afterAll(() => run.stop())

test('an athlete’s home screen, coach messages and competitions have no accessibility errors', async () => {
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

test('the button that opens today’s readiness form is visible on the home screen without scrolling', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await page.setViewportSize({ width: 360, height: 740 })
  // Both edges are measured from the top of the window. The button has to end above the navigation
  // bar, because a button behind the bar would be within the window but covered.
  const { bottom } = await measure(page.getByRole('button', { name: 'Заполнить готовность' }))
  expect(bottom).toBeLessThan(await getTop(page.locator('.bottom-nav')))
})

test('a new coach response doesn’t move the response that the athlete is reading', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  const { page: coach } = await run.visit({ as: 'coach' })
  // Two responses are sent first, so that the list has a second card, with another one above it.
  await coach.evaluate(stopContactTraining, 'Стоп')
  await coach.evaluate(stopContactTraining, 'Так держать')
  await page.locator('[data-refresh]').first().dispatchEvent('click')
  await page.locator('.bottom-nav [data-screen=messages]').click()
  await settled(page)

  const cards = page.locator('[data-athlete-coach-message]:has([data-ack-coach-response])')
  expect(await findBarriers(page)).toEqual([])
  // Finds the card by its own id from here on. `cards.nth(1)` is evaluated on each use, so it
  // would mean a different card as soon as a new response is inserted above.
  const card = page.locator(
    `[data-athlete-coach-message="${await cards.nth(1).getAttribute('data-athlete-coach-message')}"]`,
  )
  await card.evaluate(element => element.scrollIntoView({ block: 'center' }))
  const top = await getTop(card)

  await coach.evaluate(stopContactTraining, 'И ещё')
  await page.locator('[data-refresh]').first().dispatchEvent('click')
  // The position may be compared only after the new response is rendered. Before that, the card
  // would not have moved in any case.
  await page.getByText('И ещё').waitFor()
  expect(Math.abs((await getTop(card)) - top)).toBeLessThan(2)
})

test('the home screen shows a contact stop without accessibility errors', async () => {
  const { page: coach } = await run.visit({ as: 'coach' })
  // The stop is sent before the athlete's visit, so no refresh is needed to see it.
  await coach.evaluate(stopContactTraining, 'Без борьбы')
  const { page } = await run.visit({ as: 'athlete' })
  await page.locator('[data-standing-stop]').first().waitFor()
  expect(await findBarriers(page)).toEqual([])
})

test('a coach can save the result of a competition, but not with final place 0', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await page.getByRole('button', { name: 'Старты' }).click()
  await page.locator('[name=competitionPlanId]').selectOption('Открытый турнир памяти Ивана Рогова')
  await page.getByLabel('Вес на взвешивании').fill('56.9')
  expect(await findBarriers(page)).toEqual([])

  const save = page.getByRole('button', { name: 'Сохранить результат' })
  await page.getByLabel('Место').fill('0')
  await save.click()
  // `getAttribute` fails if several elements match, so this also checks that no other input is
  // invalid.
  expect(await page.locator('input:invalid').getAttribute('name')).toBe('finalPlace')
  await page.getByLabel('Место').fill('3')
  await save.click()
  await page.getByText('Сохранено на сервере').waitFor()
})

/** Runs in a coach's browser. Responds to a report that Artyom has sent yesterday with a contact stop. */
async function stopContactTraining(message: string): Promise<void> {
  // Playwright sends only the source of this function to the browser, so it can't use constants or
  // imports of this module. The message has to come in as an argument.
  const headers = { 'X-Kaldrin-Mobile': '1', 'Content-Type': 'application/json' }
  const { athletes } = await (await fetch('/api/v1/coach/athletes', { headers })).json()
  const { athleteId } = athletes.find((athlete: { fullName: string }) => athlete.fullName.startsWith('Артём'))
  const day = '2026-03-10'
  const reports = `/api/v1/coach/athletes/${athleteId}/execution?scope=all&entryDate=${day}`
  const { results } = await (await fetch(reports, { headers })).json()
  // Takes the first report of that day. An empty list makes the destructuring throw, which fails
  // the test here.
  const [{ assignedBlockId, assignedPlanId, id }] = results
  const response = {
    recordType: 'coach_diary_response',
    schemaVersion: 1,
    sourceExecutionResultId: id,
    decision: 'stop_contact_work',
    message,
    sourceAuthority: 'coach_entered',
    requiresAcknowledgement: true,
    noAutoApply: true,
  }
  const body = {
    athleteId,
    assignedPlanId,
    entryDate: day,
    scope: 'tasks',
    assignedBlockIds: [assignedBlockId],
    assignedExerciseIds: [],
    notes: `KALDRIN_COACH_RESPONSE_V1:${JSON.stringify(response)}`,
  }
  const sent = await fetch('/api/v1/coach/diary', { method: 'POST', headers, body: JSON.stringify(body) })
  // An error thrown in the browser rejects `evaluate`, so the test stops with the server's answer
  // instead of waiting in vain for the message.
  if (!sent.ok) throw new Error(await sent.text())
}
