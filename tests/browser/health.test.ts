/*
 * Follows workouts from the health store of a phone to the screens of the athlete and the coach.
 * Both visits of a case go to the server in `run`, so the coach's page can show what the athlete's
 * page has just sent. Each case uses another athlete.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserRun, findBarriers } from './harness'

/** By this time, both workouts of the day are in the phone's health store. */
const EVENING = new Date('2026-03-11T21:00:00')

let run: BrowserRun
beforeAll(async () => {
  run = await BrowserRun.start(EVENING)
})
afterAll(() => run.stop())

test.each([
  ['ios', 'timur', 'Сохранено на сервере.'],
  ['android', 'nikita', 'Health Connect синхронизирован.'],
] as const)(
  'after the athlete allows access on %s, the day’s workouts from the phone are shown to athlete and coach',
  async (phone, login, message) => {
    const { page } = await run.visit({ as: `${login}@kaldrin.example`, healthConsent: 'not asked', phone })
    await page.locator('[data-health-consent-grant]').click()
    await page.getByText(message).waitFor()
    await page.locator('.bottom-nav').getByRole('button', { name: 'Факт' }).click()
    await page.getByText('За выбранный день загружено 2 тренировок.').waitFor()
    await page.getByRole('button', { name: 'Обновить тренировку' }).click()
    await page.getByText(message).waitFor()
    expect(await findBarriers(page)).toEqual([])

    const { page: coach } = await run.visit({ as: 'coach' })
    await coach.locator('.bottom-nav').getByRole('button', { name: 'Факт' }).click()
    await coach.getByLabel('Выбрать спортсмена').selectOption(`athlete-${login}`)
    await coach.getByText('2 тренировок пришло').waitFor()
  },
)
