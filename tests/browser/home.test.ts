import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserRun, findBarriers, getTop, measure, settled } from './harness'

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

test('before the check-in both next steps are on the first screen', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  await page.setViewportSize({ width: 360, height: 740 })
  const { bottom } = await measure(page.getByRole('button', { name: 'Заполнить готовность' }))
  expect(bottom).toBeLessThan(await getTop(page.locator('.bottom-nav')))
})

test('a new answer pushes no other one under the finger', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  const { page: coach } = await run.visit({ as: 'coach' })
  const answer = (message: string) => coach.evaluate(answerReport, message)
  await answer('Стоп')
  await answer('Так держать')
  await page.locator('[data-refresh]').first().dispatchEvent('click')
  await page.locator('.bottom-nav [data-screen=messages]').click()
  await settled(page)
  const cards = page.locator('[data-athlete-coach-message]:has([data-ack-coach-response])')
  expect(await findBarriers(page)).toEqual([])
  const card = page.locator(
    `[data-athlete-coach-message="${await cards.nth(1).getAttribute('data-athlete-coach-message')}"]`,
  )
  await card.evaluate(element => element.scrollIntoView({ block: 'center' }))
  const top = await getTop(card)

  await answer('И ещё')
  await page.locator('[data-refresh]').first().dispatchEvent('click')
  await page.getByText('И ещё').waitFor()
  expect(Math.abs((await getTop(card)) - top)).toBeLessThan(2)

  await page.locator('.bottom-nav [data-screen=dashboard]').click()
  await page.locator('[data-standing-stop]').first().waitFor()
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

/** Runs in a coach's page. */
async function answerReport(message: string): Promise<void> {
  const headers = { 'X-Kaldrin-Mobile': '1', 'Content-Type': 'application/json' }
  const { athletes } = await (await fetch('/api/v1/coach/athletes', { headers })).json()
  const { athleteId } = athletes.find((athlete: { fullName: string }) => athlete.fullName.startsWith('Артём'))
  const day = '2026-03-10'
  const reports = `/api/v1/coach/athletes/${athleteId}/execution?scope=all&entryDate=${day}`
  const { results } = await (await fetch(reports, { headers })).json()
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
  if (!sent.ok) throw new Error(await sent.text())
}
