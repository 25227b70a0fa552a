import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createPendingAction } from '../../src/sync/pending-action'
import type { PendingSyncAction } from '../../src/types/sync'
import { BrowserRun, TODAY } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start()
})
afterAll(() => run.stop())

const ATHLETE = 'athlete-artyom'
/** Takes ten seconds to type, at five letters a second. The network is lost and restored with each word. */
const TEXT = 'Локоть прижать, шаг короче, темп держать до конца.'
const LETTER_MS = 200

test('no field loses the focus or a letter while the network comes and goes, writes are sent and data arrives', async () => {
  const { page: guest } = await run.visit()
  const { page: athlete } = await run.visit({ as: 'athlete' })
  const sessions = athlete.locator('[data-execution-session-key] > summary')
  await athlete.getByRole('button', { name: 'Факт', exact: true }).click()
  await sessions.first().click()
  const assignedPlanId = await athlete.locator('[name=assignedPlanId]').first().inputValue()
  const assignedBlockId = await athlete.locator('[name=assignedBlockId]').first().inputValue()
  await athlete.getByRole('button', { name: 'По плану' }).click()
  await athlete.getByRole('button', { name: 'Сохранить тренировку' }).click()
  await athlete.getByText('Отчёт сохранён').waitFor()
  await sessions.nth(1).click()

  const [plans, correction, comment, menu] = await Promise.all([
    openAsCoach('Планы'),
    openAsCoach('Факт'),
    openAsCoach('Факт'),
    openAsCoach('Питание'),
  ])
  await menu.getByRole('button', { name: 'Изменить рацион' }).click()
  await plans.locator('[data-mobile-plan-session] > summary').first().click()
  await plans.getByText('Изменить задание').first().click()
  await correction.getByText('Исправить факт выполнения').first().click()

  const createReport = () => {
    const report = { assignedPlanId, assignedBlockId, completed: true, notes: '' }
    return createPendingAction('execution', report, 'user-artyom', 'athlete')
  }
  const createComment = () => {
    const day = { athleteId: ATHLETE, assignedPlanId, entryDate: TODAY, scope: 'day' }
    return createPendingAction('coach-diary', { ...day, notes: 'Молодец' }, 'user-trener', 'coach')
  }
  await Promise.all([
    typeAmidEvents(guest.getByLabel('Логин')),
    typeAmidEvents(athlete.getByLabel('Что важно знать тренеру?'), createReport),
    typeAmidEvents(plans.getByLabel('Уточнение тренера').first(), createComment),
    typeAmidEvents(correction.getByLabel('Причина исправления').first(), createComment),
    typeAmidEvents(comment.getByLabel('Комментарий'), createComment),
    typeAmidEvents(menu.getByLabel('Примечание к приёму пищи').first(), createComment),
  ])
})

async function openAsCoach(tab: string): Promise<Page> {
  const { page } = await run.visit({ as: 'coach' })
  await page.getByRole('button', { name: tab, exact: true }).click()
  await page.locator('[data-athlete-select]').first().selectOption(ATHLETE)
  return page
}

/**
 * Types the text between two parentheses while the network is lost again and again. If a render moved the caret, the
 * letters would be out of order.
 */
async function typeAmidEvents(field: Locator, createWrite?: () => PendingSyncAction): Promise<void> {
  const page = field.page()
  await field.fill('()')
  await field.press('ArrowLeft')
  const element = await field.elementHandle()
  for (const word of TEXT.split(/(?<= )/)) {
    await Promise.all([
      page.keyboard.type(word, { delay: LETTER_MS }),
      loseNetworkForAMoment(page, createWrite?.()),
    ])
  }
  const isFocused = await element?.evaluate(input => input === document.activeElement)
  expect([isFocused, await field.inputValue()]).toEqual([true, `(${TEXT})`])
  // The queue is empty when all writes were sent.
  await expect.poll(() => page.evaluate(() => localStorage['kaldrin.mobile.syncQueue'] ?? '[]')).toBe('[]')
}

/**
 * Switches the network off, adds the write to the queue, and switches the network on again. The application then sends
 * the write and refreshes the training plans, whose response this function waits for.
 */
async function loseNetworkForAMoment(page: Page, write?: PendingSyncAction): Promise<void> {
  await page.context().setOffline(true)
  await page.evaluate(added => {
    const queue = JSON.parse(localStorage['kaldrin.mobile.syncQueue'] ?? '[]')
    if (added) localStorage['kaldrin.mobile.syncQueue'] = JSON.stringify([...queue, added])
  }, write)
  const refreshed = write && page.waitForResponse(/\/plans\/assigned(\?|$)/)
  await page.context().setOffline(false)
  await refreshed
}
