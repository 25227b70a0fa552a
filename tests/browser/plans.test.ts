/*
 * Tests the coach's training plans in the browser, above all what a refresh or a further batch of
 * history may change on the screen and what it has to leave alone. `openPlans` and `openHistory`
 * bring a page to the starting point, and `refresh` fetches its data again and waits until the
 * page has settled. Where the number of requests matters, `trackPlanQueries` records them from the
 * moment it is called, so the tests call it after the screen has loaded.
 */
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserRun, findBarriers, settled } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start()
})
afterAll(() => run.stop())

const SESSION = '[data-mobile-plan-session]'
const DAY = '[data-mobile-assigned-plan-history-day]'
const MONTH = '[data-mobile-assigned-plan-history-month]'
const REASON = 'textarea[name="reason"]'

test('opening a training session closes the open one, whose typed reason is kept until the session’s status changes', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await openPlans(page)
  // These locators stand for positions in the list, not for elements, so they keep working when a
  // refresh renders the sessions again.
  const [first, second] = [page.locator(SESSION).nth(0), page.locator(SESSION).nth(1)]
  const openSessions = page.locator(`${SESSION}[open]`)

  await first.locator('summary').first().click()
  await first.locator('[data-session-status-action] > summary').click()
  await first.locator(REASON).fill('Болит плечо')
  expect(await findBarriers(page)).toEqual([])

  await second.locator('summary').first().click()
  await second.locator('table').waitFor()
  await refresh(page)
  // The refresh must neither reopen the first session nor drop the loaded table of the second.
  expect(await openSessions.count()).toBe(1)
  expect(await second.locator('table').count()).toBe(1)

  await first.locator('summary').first().click()
  expect(await first.locator(REASON).inputValue()).toBe('Болит плечо')

  // Two changes raise the revision from 0 to 2. The reason typed for revision 0 then has to be
  // gone, although the session is scheduled again.
  await cancelAndRestoreElsewhere(first)
  await refresh(page)
  await expect.poll(() => first.getAttribute('data-session-status-revision')).toBe('2')
  expect(await first.locator(REASON).inputValue()).toBe('')
})

test('the plan history adds stored days without a request, keeps the shown ones and groups all by month', async () => {
  const { page } = await run.visit({ as: 'coach' })
  const days = page.locator(DAY)
  const more = page.getByRole('button', { name: 'Показать ещё 20' })
  // Stores the first 40 days on the phone. After the reload, 20 of them are shown.
  await openHistory(page)
  await more.click()
  await expect.poll(() => days.count()).toBe(40)
  await page.reload()
  await openHistory(page)
  await expect.poll(() => days.count()).toBe(20)

  const queries = trackPlanQueries(page)
  // Handles hold on to the DOM nodes themselves, where a locator would find replacements without
  // notice. `isConnected` is false for a node that was taken out of the page.
  const shownDays = await days.elementHandles()
  await more.click()
  await expect.poll(() => days.count()).toBe(40)
  expect(queries.filter(query => query.startsWith('scope=history'))).toEqual([])
  for (const day of shownDays) expect(await day.evaluate(({ isConnected }) => isConnected)).toBe(true)

  const months = await page.locator(MONTH).all()
  const names = await Promise.all(months.map(month => month.getByRole('heading').textContent()))
  // If the added days started groups of their own, a month that spans both batches would appear
  // twice. Three headings with two different names, for instance, give a set of 2 and fail here.
  expect(new Set(names).size).toBe(months.length)
  for (const month of months) {
    const count = await month.locator('[data-mobile-plan-month-count]').textContent()
    expect(await month.locator(DAY).count()).toBe(Number(count))
  }
})

test('an open day of the plan history is fetched when it is opened, but not again with every refresh', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await openHistory(page)
  const queries = trackPlanQueries(page)
  const day = page.locator(DAY).nth(2)
  const date = await day.locator('time').getAttribute('datetime')

  await day.locator('summary').first().click()
  await day.locator(SESSION).first().waitFor()
  await refresh(page)
  await day.locator(SESSION).first().waitFor()

  // The one match is the request made on opening the day. The refresh must not add a second.
  expect(queries.filter(query => query.startsWith('scope=all') && query.endsWith(`${date}`))).toHaveLength(1)
  expect(await findBarriers(page)).toEqual([])
})

test('the duration of an exercise can be saved as a fraction of a minute', async () => {
  const { page } = await run.visit({ as: 'coach' })
  await openPlans(page)
  await page.locator(`${SESSION} > summary`).first().click()
  // `:has(>` picks the `details` that directly contains the edit form, not one further out, such
  // as the session around it.
  const editor = page.locator('details:has(> [data-assigned-exercise-edit])').first()
  await editor.locator('summary').click()
  await editor.getByLabel('Минуты').fill('1.67')
  await editor.getByRole('button', { name: 'Сохранить задание' }).click()
  await page.locator('[data-plan-exercise]').first().getByText('1.67 мин.').waitFor()
})

async function openPlans(page: Page): Promise<void> {
  await page.locator('[data-screen="plans"]').click()
  await page.locator(SESSION).first().waitFor()
}

async function openHistory(page: Page): Promise<void> {
  await openPlans(page)
  await page.getByRole('button', { name: /^История/ }).click()
  await page.locator(DAY).first().waitFor()
  await settled(page)
}

/** Collects the query strings of all requests for training plans that the page sends from now on. */
function trackPlanQueries(page: Page): string[] {
  const queries: string[] = []
  // Leaves just the query string, which starts with `scope=history` for the history. The address
  // of an unrelated request doesn't match and stays whole, so the filters by `scope=` pass over
  // it.
  page.on('request', request => queries.push(request.url().replace(/.*\/plans\/assigned\?/, '')))
  return queries
}

/** Presses "refresh" in the menu, which fetches all data of the screen again. */
async function refresh(page: Page): Promise<void> {
  await page.locator('.coach-utility-menu > summary').click()
  await page.locator('[data-refresh]').click()
  await settled(page)
}

/** Cancels and restores the session on the server only, as another coach would. */
async function cancelAndRestoreElsewhere(session: Locator): Promise<void> {
  // Runs in the page, so that `fetch` sends the coach's cookies but bypasses the application's own
  // code. `dataset` supplies both ids from the `data-` attributes of the session.
  await session.evaluate(async ({ dataset }) => {
    const { assignedPlanId, mobilePlanSession } = dataset
    const address = `/api/v1/plans/assigned/${assignedPlanId}/sessions/${mobilePlanSession}/status`
    // The index serves as the expected revision: 0 for `cancelled`, then 1 for `scheduled`. The
    // requests must run one after the other, since the second builds on the revision that the
    // first creates. A refusal by the server doesn't throw here; it shows when the test waits for
    // revision 2 in vain.
    for (const [expectedRevision, status] of ['cancelled', 'scheduled'].entries()) {
      const headers = { 'Content-Type': 'application/json', 'X-Kaldrin-Mobile': '1' }
      await fetch(address, { method: 'PATCH', headers, body: JSON.stringify({ status, expectedRevision }) })
    }
  })
}
