/*
 * Walks through the application as a whole for each role, and tests how it copes with a lost
 * network, a failing server and a full local storage. The walk signs in through the form and
 * passes each screen to `expectUsableScreen`. The other tests start signed in, write a comment or
 * a report, and follow it from the queue on the device to the server. They compare what the screen
 * says with what the server returns, because either could be wrong alone.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserRun, findBarriers, settled, TODAY } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start()
})
afterAll(() => run.stop())

/** Buttons that open another view over a tab. */
const OPENERS = ['[data-watch-detail=steps]', '[data-watch-workouts-open]', '[data-watch-settings-open]']
const CURRENT_TAB = '.bottom-nav [aria-current=page]'

test.for([
  ['a coach', 'trener@kaldrin.example'],
  ['an athlete', 'artyom@kaldrin.example'],
  ['a canteen', 'stolovaya@kaldrin.example'],
] as const)(
  'every screen of %s fits a narrow phone without accessibility errors, and "back" leaves the privacy screen',
  async ([role, login]) => {
    // Without a user, the visit starts at the sign-in form, which the test fills in itself.
    const { page } = await run.visit()
    await page.setViewportSize({ width: 360, height: 740 })
    await page.getByLabel('Логин').fill(login)
    await page.getByLabel('Пароль').first().fill('demo')
    await page.getByRole('button', { name: 'Войти', exact: true }).click()
    if (role === 'an athlete')
      await page.getByRole('button', { name: 'Продолжить без синхронизации' }).click()
    const loaded = page.locator('[data-connection-detail]', { hasText: 'Локальная копия:' })
    // Being in the document is enough here. The default would wait until the text is visible,
    // which fails if it is inside a closed section.
    await loaded.waitFor({ state: 'attached' })
    await settled(page)

    // `all` doesn't wait: it lists the buttons that exist at this moment. The tabs must therefore
    // be complete before, which the waits above take care of.
    for (const tab of await page.locator('.bottom-nav button').all()) {
      await tab.click()
      await expectUsableScreen(page)
      for (const opener of OPENERS) {
        // A tab has some of these buttons or none. `count` doesn't wait either, but
        // `expectUsableScreen` has already let the screen settle.
        if ((await page.locator(opener).count()) === 0) continue
        await page.locator(opener).click()
        await expectUsableScreen(page)
        await page.goBack()
        // Going back must restore the tab with its button, otherwise the next opener would be
        // searched on the wrong screen.
        await page.locator(opener).waitFor()
      }
    }

    const lastTab = await page.locator(CURRENT_TAB).textContent()
    await page.locator('summary:has([data-connection-status])').click()
    await page.getByRole('button', { name: 'Конфиденциальность' }).click()
    await page.getByRole('heading', { name: 'Конфиденциальность' }).waitFor()
    await expectUsableScreen(page)
    await page.goBack()
    await expect.poll(() => page.locator(CURRENT_TAB).textContent()).toBe(lastTab)
  },
)

/** Opens all sections of the screen, then checks its width and its accessibility. */
async function expectUsableScreen(page: Page): Promise<void> {
  await settled(page)
  // Content in closed sections takes up no width, so something too wide in them would go unnoticed
  // unless they are opened first.
  await page.locator('.screen-panel details').evaluateAll(sections => {
    for (const section of sections) section.setAttribute('open', '')
  })
  const name = await page.getByRole('heading').allTextContents()
  // Callers must have set the viewport to a width of 360. The scroll width is never below that of
  // the viewport, so 360 means that nothing sticks out, while 372 would mean an overflow of 12
  // pixels. The headings in the message tell which screen has failed.
  expect(await page.evaluate('document.scrollingElement.scrollWidth'), `width of ${name}`).toBe(360)
  expect(await findBarriers(page), `barriers of ${name}`).toEqual([])
}

test('a coach’s comment that was saved offline is sent when the network is back', async () => {
  const { page } = await run.visit({ as: 'coach' })
  const comment = 'Завтра начинаем на полчаса позже'
  // Asks the server from the test instead of the page's own code, which also works while the page
  // is offline.
  const fetchComments = async () => {
    const response = await page.request.get(`/api/v1/coach/diary?entryDate=${TODAY}`)
    return response.text()
  }

  await page.getByRole('button', { name: 'Факт', exact: true }).click()
  await page.getByLabel('Выбрать спортсмена').selectOption('athlete-artyom')
  await page.context().setOffline(true)
  await page.getByLabel('Комментарий').fill(comment)
  await page.getByRole('button', { name: 'Сохранить запись' }).click()
  await page.getByText('Отправка записей: 1').waitFor()
  expect(await fetchComments()).not.toContain(comment)

  await page.context().setOffline(false)
  await page.getByText('Синхронизировано: 1').waitFor()
  await page.getByText('Отправка записей').waitFor({ state: 'detached' })
  expect(await fetchComments()).toContain(comment)
})

test('a comment that the server fails to save is sent again every few seconds, not in an endless loop', async () => {
  const { page, errors } = await run.visit({ as: 'coach' })
  let sends = 0
  await page.route('**/api/v1/coach/diary', route => {
    // Only writes fail and count. Reads go on to the server, so the screen still gets its data.
    if (route.request().method() !== 'POST') return route.continue()
    sends += 1
    return route.fulfill({ status: 503 })
  })

  await page.getByRole('button', { name: 'Факт', exact: true }).click()
  await page.getByLabel('Выбрать спортсмена').selectOption('athlete-artyom')
  await page.getByLabel('Комментарий').fill('Завтра начинаем позже')
  await page.getByRole('button', { name: 'Сохранить запись' }).click()
  await page.getByText('Отправка записей: 1').waitFor()

  await page.getByRole('button', { name: 'Команда', exact: true }).click()
  await page.waitForTimeout(1000)
  // The application sends queued writes again every five seconds: one or two times while the test waits.
  sends = 0
  await page.waitForTimeout(6_000)
  // Polls because an attempt may come shortly after the wait has ended. The limit below leaves
  // room for a slow machine, whereas a loop without pauses would exceed it at once.
  await expect.poll(() => sends).toBeGreaterThan(0)
  expect(sends).toBeLessThan(5)
  // Empties the array in place, so that anyone else who holds it sees it empty too.
  errors.length = 0
})

test('with full storage, the application starts, warns that a draft isn’t stored, and keeps its text until it is sent', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  const text = 'Мат был скользкий'
  const notes = page.getByLabel('Что важно знать тренеру?')
  const report = page.locator('[data-execution-session-key]').first()
  await page.locator('.bottom-nav').waitFor()
  // Fills the storage before the reload, so the application has to start without room to write.
  await page.evaluate(fillStorage)
  await page.reload()
  await page.getByRole('button', { name: 'Факт', exact: true }).click()
  await report.locator('summary').first().click()
  // Removes the local data and fills its space. Otherwise the application would delete it to make room for the draft.
  await settled(page)
  await page.evaluate(() => localStorage.removeItem('kaldrin.mobile.snapshot'))
  await page.evaluate(fillStorage)

  await page.getByRole('button', { name: 'По плану' }).click()
  await notes.fill(text)
  await page.getByText('Черновик только в памяти приложения').first().waitFor()
  await page.context().setOffline(true)
  const save = page.getByRole('button', { name: 'Сохранить тренировку' })
  await save.click()
  await page.getByText('Черновик остаётся только в памяти приложения').waitFor()
  expect(await notes.inputValue()).toBe(text)

  await page.evaluate(() => {
    // Deletes only the entries made by `fillStorage` and leaves the application's own.
    // `Object.keys` returns a separate list, so removing entries during the loop skips none.
    for (const key of Object.keys(localStorage)) if (key.startsWith('photo')) localStorage.removeItem(key)
  })
  // The same press that failed before now succeeds, because the report fits into the storage while
  // the page is still offline.
  await save.click()
  await report.getByText('Ожидает отправки').first().waitFor()
  await page.context().setOffline(false)
  await report.getByText('Отчёт сохранён').waitFor()
  const response = await page.request.get('/api/v1/execution')
  expect(await response.text()).toContain(text)
})

/** Runs in the browser. Fills the local storage until not even one more letter fits. */
function fillStorage(): void {
  // Writes entries of 4,194,304 letters until one fails, then of half that size, and so on down to
  // a single letter. Only the error of a full storage ends the inner loop. The random keys make
  // each write a new entry instead of replacing an old one. The function is sent to the browser as
  // text, so it can't use anything from this module.
  for (let size = 2 ** 22; size >= 1; size /= 2) {
    try {
      for (;;) localStorage.setItem(`photo ${Math.random()}`, 'x'.repeat(size))
    } catch {
      // The storage has no room for a text of this size. The next, smaller one may still fit.
    }
  }
}
