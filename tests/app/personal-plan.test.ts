/*
 * Drives the week view of the personal nutrition plan through the rendered screen and reads the
 * results back from the DOM. The tests start an app, go to the week with `openWeek`, and then
 * disturb the loading: they refuse an answer, hold it back or go offline. A refusal or a hold has
 * to be set before the action that sends the request, because it can't affect an answer that has
 * already arrived.
 */
import { expect, it } from 'vitest'
import { startApp, type TestApp } from './harness'

const VERA = 'vera@kaldrin.example'
const REFRESH = '[data-nutrition-personal-week-refresh]'
/**
 * Drops the first two words of a day's text, so 'x y 4 приёма' becomes '4 приёма'. A text without
 * two leading words stays as it is.
 */
const listDays = (): string[] =>
  [...document.querySelectorAll('[data-nutrition-personal-day]')].map(
    day => day.textContent?.replace(/^\S+ \S+ /, '') ?? '',
  )

async function openWeek(app: TestApp): Promise<void> {
  await app.press('[data-screen=nutrition]')
  await app.press('[data-nutrition-view=plan-week]')
}

it('keeps showing the week of the personal plan if a refresh fails', async () => {
  const app = await startApp({ as: VERA })
  await openWeek(app)
  expect(listDays().slice(0, 4)).toEqual(['4 приёма', '4 приёма', 'Не назначено', 'Не назначено'])

  app.server.refuse('GET /nutrition/athlete-plan/week', 503)
  await app.press(REFRESH)
  expect(app.text('[data-nutrition-personal-week] [role=alert]')).toContain(
    'Дневной экран по-прежнему доступен.',
  )
  expect(listDays()[0]).toBe('4 приёма')
})

it('stays on the day that the athlete has opened while the week was being loaded', async () => {
  const app = await startApp({ as: VERA })
  await openWeek(app)
  const answer = app.server.hold('GET /nutrition/athlete-plan/week')
  await app.press(REFRESH)
  await app.press('[data-nutrition-personal-day="2026-03-12"]')
  answer.release()
  await app.settled()

  expect(app.find<HTMLInputElement>('[data-nutrition-date]').value).toBe('2026-03-12')
})

it('shows no data when the week is opened offline, and disables the refresh', async () => {
  const app = await startApp({ as: VERA })
  await openWeek(app)
  await app.press('[data-nutrition-personal-day="2026-03-12"]')
  await app.goOffline()
  await app.press('[data-nutrition-view=plan-week]')

  expect(listDays()[0]).toBe('Нет данных')
  expect(app.find<HTMLButtonElement>(REFRESH).disabled).toBe(true)
})

it('shows a coach the plan of the selected athlete, even if that of another one arrives later', async () => {
  const app = await startApp({ as: 'coach' })
  await openWeek(app)
  await app.fill('[data-nutrition-personal-week-athlete]', 'athlete-vera')
  expect(listDays()[0]).toBe('4 приёма')

  // Set before the first of the two selections and released after the second, so that the earlier
  // athlete's answer can arrive last.
  const answer = app.server.hold('GET /nutrition/athlete-plan/week')
  await app.fill('[data-nutrition-personal-week-athlete]', 'athlete-artyom')
  await app.fill('[data-nutrition-personal-week-athlete]', 'athlete-timur')
  answer.release()
  await app.settled()
  expect(app.find('[data-nutrition-personal-week-athlete]')).toMatchObject({ value: 'athlete-timur' })
  // The set merges equal labels, so one differing day makes this fail, and so does an empty list.
  expect(new Set(listDays())).toEqual(new Set(['Не назначено']))
})

it('rejects a week that ends after the year 9999', async () => {
  const app = await startApp({ as: 'coach' })
  await openWeek(app)
  // Seven days from this date end on 10000-01-05. The field then has to return to the start it had
  // before.
  await app.fill('[data-nutrition-personal-week-start]', '9999-12-30')
  expect(app.text('[data-status-error]')).toBe('Неделя выходит за поддерживаемый диапазон дат.')
  expect(app.find<HTMLInputElement>('[data-nutrition-personal-week-start]').value).toBe('2026-03-11')
})
