/*
 * Tests the readiness form of an athlete on a phone: filling it in offline, restarting,
 * correcting, validation, answering by tap, and scrolling. Answers are pairs of a visible label
 * and a value, which `fillIn` enters one by one with taps and keys. `openReadiness` brings a page
 * to the form, and `expectInView` checks where the scrolling has stopped. The first test also
 * follows the saved values to the coach's screen.
 */
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserRun, findBarriers, getTop, settled } from './harness'

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start()
})
afterAll(() => run.stop())

/** Labels and values of the readiness form, in the order of the screen. */
const FIRST_HALF = { 'Пульс покоя': '51', 'Вес, кг': '73,4', 'Сон, часов': '7,5', 'Качество сна': 'хорошее' }
const SECOND_HALF = {
  Самочувствие: 'нормально',
  Усталость: 'лёгкая',
  Боль: '0 — нет боли',
  Мышцы: 'лёгкая',
  Мотивация: 'высокая',
  'Есть симптомы болезни': 'Нет',
  'Есть температура': 'Нет',
}

test('a readiness form that is begun, saved and corrected offline survives a restart and reaches the coach later', async () => {
  const { page } = await run.visit({ as: 'athlete' })
  // The context outlives its pages and keeps their storage, so closing the page and opening a new
  // one acts as a restart of the application.
  const context = page.context()
  // The native shell has the application's files on the phone. Here, the server also delivers them offline.
  await context.route(
    url => !url.pathname.startsWith('/api/'),
    async route => route.fulfill({ response: await route.fetch() }),
  )

  await openReadiness(page)
  // Goes offline before the first answer, so the half-filled form can't have come back from the
  // server after the restart.
  await context.setOffline(true)
  await fillIn(page, FIRST_HALF)
  await page.close()

  const reopened = await context.newPage()
  await reopened.setViewportSize({ width: 360, height: 740 })
  await reopened.goto('/')
  await openReadiness(reopened)
  expect(await reopened.getByLabel('Вес, кг').inputValue()).toBe('73,4')
  await fillIn(reopened, SECOND_HALF)
  await reopened.getByRole('button', { name: 'Сохранить готовность' }).tap()
  await reopened.getByText(/^Сегодня: .* Ожидает отправки$/).waitFor()
  // The saved form is locked while it waits to be sent, until the edit button opens it again.
  await expect.poll(() => reopened.getByLabel('Вес, кг').isDisabled()).toBe(true)
  expect(await findBarriers(reopened)).toEqual([])

  await reopened.getByRole('button', { name: 'Редактировать готовность' }).tap()
  await fillIn(reopened, { Боль: '2/10' })
  await reopened.getByRole('button', { name: 'Сохранить изменения' }).tap()
  await reopened.getByRole('button', { name: 'Редактировать готовность' }).waitFor()
  // The connection returns after both saves. The coach below must see the pain value 2/10 of the
  // correction, not the 0 that was saved first.
  await context.setOffline(false)
  await reopened.getByText(/^Сегодня: .* Индекс \d+\/100/).waitFor()
  expect(await findBarriers(reopened)).toEqual([])

  const { page: coach } = await run.visit({ as: 'coach' })
  await coach.getByRole('button', { name: 'Атлет', exact: true }).tap()
  await coach.getByLabel('Выбрать спортсмена').selectOption('Артём Гаджиев')
  const readiness = coach.getByLabel('Готовность спортсмена')
  // Weight and sleep were typed with a comma, as `73,4` and `7,5`, and are shown here with a
  // point.
  await expect
    .poll(() => readiness.textContent())
    .toMatch(/Пульс покоя 51 .*Вес 73\.4 .*Сон 7\.5 .*Боль 2\/10/s)
})

test('a finger answers each question with one tap, and the scales show the answers after a restart', async () => {
  const answers = {
    sleepQuality: '4',
    generalFeeling: '1',
    fatigueLevel: '5',
    painLevel: '10',
    muscleSoreness: '2',
    motivationLevel: '3',
    illnessFlag: 'false',
    feverFlag: 'true',
  }
  const { page } = await run.visit({ as: 'timur@kaldrin.example' })
  await page.setViewportSize({ width: 360, height: 740 })
  await openReadiness(page)
  // Questions 0, 2, 4 and 6 are answered offline, and 1, 3, 5 and 7 online. The last tap therefore
  // leaves the connection on, which the reload below needs.
  for (const [index, [name, value]] of Object.entries(answers).entries()) {
    // Renders the page before each tap.
    await page.context().setOffline(index % 2 === 0)
    // The scale is a later sibling of its field, so the field's name leads to the button for the
    // value.
    await page.locator(`[name=${name}] ~ [data-answer-scale] [data-answer="${value}"]`).tap()
  }
  await page.reload()
  await openReadiness(page)

  const shown = await page.locator('.has-scale').evaluateAll(questions =>
    questions.map(question => {
      const select = question.querySelector('select')
      const step = question.querySelector<HTMLElement>('.is-active')
      return [select?.name, select?.value, step?.dataset['answer']]
    }),
  )
  // The value is expected twice: once from the `select`, which holds the answer, and once from the
  // highlighted step, which shows it. A scale that wasn't drawn again after the reload would
  // differ in the third place.
  expect(shown).toEqual(Object.entries(answers).map(([name, value]) => [name, value, value]))
  expect(await findBarriers(page)).toEqual([])
})

test('saving the readiness form opens a collapsed section and focuses the first field without a value', async () => {
  const { page } = await run.visit({ as: 'timur@kaldrin.example' })
  await openReadiness(page)
  // This tap collapses the section, so that saving has to open it before a field in it can take
  // the focus.
  await page.locator('[data-readiness-form] summary').tap()
  await page.getByRole('button', { name: 'Сохранить готовность' }).tap()
  await page.getByText('Проверьте значение этого поля.').first().waitFor()
  await expect.poll(() => page.locator(':focus').getAttribute('name')).toBe('restingHr')
})

test('the three number fields stay in one line if one of them is invalid', async () => {
  const { page } = await run.visit({ as: 'timur@kaldrin.example' })
  await page.setViewportSize({ width: 360, height: 740 })
  await openReadiness(page)
  // The later `Вес, кг` replaces the value but keeps the key's original place, so the fields are
  // still filled in the order of the screen.
  await fillIn(page, { ...FIRST_HALF, ...SECOND_HALF, 'Вес, кг': '7' })
  await page.getByRole('button', { name: 'Сохранить готовность' }).tap()
  // Without `first()`, Playwright fails if several messages match, so this also shows that the
  // weight is the single invalid field.
  await page.getByText('Проверьте значение этого поля.').waitFor()
  const labels = ['Пульс покоя', 'Вес, кг', 'Сон, часов']
  const tops = await Promise.all(labels.map(label => getTop(page.getByLabel(label))))
  // Equal tops collapse into one entry. A message that pushed its field to another height would
  // add a second.
  expect(new Set(tops).size).toBe(1)
})

test('opening or editing the readiness form scrolls to its first question, and saving scrolls to the result', async () => {
  const { page } = await run.visit({ as: 'timur@kaldrin.example' })
  await page.setViewportSize({ width: 360, height: 740 })
  const question = page.getByLabel('Пульс покоя')
  await page.getByRole('button', { name: 'Заполнить готовность' }).tap()
  await expectInView(question)

  await fillIn(page, { ...FIRST_HALF, ...SECOND_HALF })
  const confirmation = page.getByLabel('Подтверждаю значения с часов')
  // `count()` answers at once, so a missing confirmation is skipped and not waited for.
  if (await confirmation.count()) await confirmation.tap()
  await page.getByRole('button', { name: 'Сохранить готовность' }).tap()
  await expectInView(page.locator('.readiness-card .ring'))

  await page.getByRole('button', { name: 'Редактировать готовность' }).tap()
  await expectInView(question)
})

/** Expects the element in the upper two thirds of the screen, which is 740 pixels high. */
async function expectInView(element: Locator): Promise<void> {
  await settled(element.page())
  // A negative top means that the element has been scrolled out above the screen. Two thirds of
  // 740 are about 493, hence the limit of 500 below.
  await expect.poll(() => getTop(element)).toBeGreaterThan(0)
  expect(await getTop(element)).toBeLessThan(500)
}

async function openReadiness(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Готовность', exact: true }).tap()
  await page.getByRole('heading', { name: 'Готовность', exact: true }).waitFor()
}

async function fillIn(page: Page, answers: Record<string, string>): Promise<void> {
  for (const [label, answer] of Object.entries(answers)) {
    const control = page.getByLabel(label)
    await control.tap()
    // Drop-down lists take the answer by its visible text, the other fields by single key presses.
    if (await control.evaluate(element => element instanceof HTMLSelectElement)) {
      await control.selectOption(answer)
    } else {
      // Typing adds to what is there, so a field that already has a value must be emptied first.
      await control.fill('')
      await control.pressSequentially(answer)
    }
  }
}
