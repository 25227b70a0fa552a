/*
 * Drives the coach's week editor: planning days, saving them together as drafts, resolving
 * conflicts with another coach, importing tables, and using templates. Most tests begin with
 * `startWeek`, fill days with `planDay` or `openDay`, and then read the status texts, the requests
 * the server has seen, or the stored record. `NAME` refers to the day that is open in the editor,
 * so the day opened last decides which dish an edit changes. The other coach acts through `post`,
 * and the app meets those changes at its next save or refresh.
 */
import { expect, it, vi } from 'vitest'
import type { NutritionWeekWorkspace } from '../../src/types/nutrition-week'
import { MENU } from '../team-at-table'
import { startApp, type TestApp } from './harness'

const SAVE = '[data-nutrition-week-save]'
/**
 * The tests read and overwrite the record under this key directly, so it must be the key that the
 * app uses for the signed-in coach.
 */
const WEEKS = 'kaldrin.mobile.nutritionWeeks.v1.user-trener'
const SEND_WEEK = 'POST /nutrition/week/drafts'
/**
 * The day form has fields with the same attribute, so the selector is limited to the week editor.
 */
const NAME = '[data-nutrition-week-editor] [data-nutrition-item-field=name]'
const ATHLETE = '[data-nutrition-week-athlete]'
/** The demo data has a draft for Friday, and no menus from Saturday on. */
const FRIDAY = '2026-03-13'
const SATURDAY = '2026-03-14'
const SUNDAY = '2026-03-15'

it('saves a week only once if the response was lost and the coach saves it again', async () => {
  const app = await startWeek()
  await planDay(app, SATURDAY, 'Рис')
  await app.fill('[data-nutrition-week-copy-target]', SUNDAY)
  // The refresh comes between choosing the target day and copying, because the choice must survive
  // it. The two changed days are Saturday and its copy on Sunday.
  await app.press('[data-refresh]')
  await app.press('[data-nutrition-week-copy-day]')
  expect(app.text('[data-nutrition-week-dirty]')).toBe('Изменено дней: 2')

  app.server.lose(SEND_WEEK)
  await app.press(SAVE)
  await app.press(SAVE)
  expect(app.text('[data-status-message]')).toContain('Неделя сохранена как черновики.')
  const keys = app.server.seen(SEND_WEEK).map(({ headers }) => headers.get('Idempotency-Key'))
  // The expected array also fixes the number of requests: the lost one and one repetition, both
  // with the first key.
  expect(keys).toEqual([expect.stringMatching(/^nutrition-week-/), keys[0]])
  expect([SATURDAY, SUNDAY].map(date => describeDay(app, date))).toEqual(Array(2).fill('1 блюдо · Черновик'))
})

it('asks only about the changed day if the coach edits the week after a save whose response was lost', async () => {
  const app = await startWeek()
  await planDay(app, SATURDAY, 'Рис')
  await planDay(app, SUNDAY, 'Рис')
  app.server.lose(SEND_WEEK)
  await app.press(SAVE)
  // Sunday was planned last and is still open, so this changes Sunday. The server already has both
  // days from the save whose response was lost, and Saturday still equals its copy there.
  await app.fill(NAME, 'Плов')
  await app.press(SAVE)
  expect(app.text('[data-status-error]')).toContain('Неделя изменилась на сервере.')
  expect(document.activeElement).toBe(app.find('details[open] [data-nutrition-week-refresh]'))

  await app.close()
  await app.open()
  await openWeek(app)
  // The difference must survive a restart: Saturday counts as a saved draft, while Sunday has
  // edits that still need a decision.
  expect([SATURDAY, SUNDAY].map(date => describeDay(app, date))).toEqual([
    '1 блюдо · Черновик',
    '1 блюдо · Правки',
  ])

  await openDay(app, SUNDAY)
  await app.press('[data-nutrition-week-keep-day]')
  await app.press(SAVE)
  expect(app.text('[data-status-message]')).toContain('Неделя сохранена как черновики.')
  expect(app.find(NAME)).toMatchObject({ value: 'Плов' })
})

it('keeps the restrictions of both coaches if two of them have changed the same day', async () => {
  const app = await startWeek()
  await openDay(app, FRIDAY)
  await app.fill(NAME, 'Плов')
  // The stored week maps dates to drafts, and a draft names the order it came from. The other
  // coach's requests need that order's id.
  const [week] = app.stored<{ workspaces: NutritionWeekWorkspace[] }>(WEEKS)?.workspaces ?? []
  const order = `orders/${week?.drafts[FRIDAY]?.sourceOrderId}`
  await post(`${order}/versions`, { ...MENU, expectedVersion: 1 })
  await app.press('[data-nutrition-week-refresh]')
  await app.press('[data-nutrition-week-keep-day]')

  // This coach never pressed this restriction. Keeping the own version of the day must not drop
  // it, or the kitchen could serve fish to an athlete who must not get it.
  expect(app.find('[data-nutrition-kitchen-restriction=fish_free]')).toMatchObject({ checked: true })
})

it('lets the coach discard the changes of a day that another coach has sent to the canteen', async () => {
  const app = await startWeek()
  await openDay(app, FRIDAY)
  await app.fill(NAME, 'Плов')
  const [week] = app.stored<{ workspaces: NutritionWeekWorkspace[] }>(WEEKS)?.workspaces ?? []
  const order = `orders/${week?.drafts[FRIDAY]?.sourceOrderId}`
  await post(`${order}/versions`, { ...MENU, expectedVersion: 1 })
  // The revision above has raised the order from version 1 to 2, so sending it has to expect 2.
  await post(`${order}/send`, { expectedVersion: 2 })
  await app.press('[data-nutrition-week-refresh]')
  expect(app.text('[data-nutrition-week]')).toContain('Этот день уже отправлен или принят.')
  expect(app.text('[data-nutrition-week-undecided]')).toContain('Плов')

  vi.stubGlobal('confirm', () => true)
  await app.press('[data-nutrition-week-discard-day]')
  expect(app.text('[data-nutrition-week-dirty]')).toBe('Изменено дней: 0')
})

it('moves the changes of a day to the day screen if another coach has sent its menu, and saves the week', async () => {
  const app = await startWeek()
  await openDay(app, FRIDAY)
  await app.fill(NAME, 'Плов')
  await app.press('[data-nutrition-week-editor] [data-nutrition-kitchen-restriction=egg_free]')
  await planDay(app, SATURDAY, 'Рис')
  const [week] = app.stored<{ workspaces: NutritionWeekWorkspace[] }>(WEEKS)?.workspaces ?? []
  const order = `orders/${week?.drafts[FRIDAY]?.sourceOrderId}`
  await post(`${order}/versions`, { ...MENU, expectedVersion: 1 })
  await post(`${order}/send`, { expectedVersion: 2 })
  // The first save runs into the other coach's change. After the refresh the app knows the new
  // state, but the second save must still stop until the coach has decided about Friday.
  await app.press(SAVE)
  await app.press('[data-nutrition-week-refresh]')
  await app.press(SAVE)
  expect(app.text('[data-status-error]')).toMatch(/^13\.03: день изменился на сервере/)
  expect(app.text('[data-nutrition-week-undecided]')).toMatch(/Без яиц.*Плов/)

  // Moving has to store the changes for the day screen. While that is impossible, they must stay
  // in the list of undecided changes, or the typed dish would be lost.
  app.storage.isFull = true
  await app.press('[data-nutrition-week-move-day]')
  expect(app.text('[data-nutrition-week-undecided]')).toContain('Плов')
  app.storage.isFull = false
  await app.press('[data-nutrition-week-move-day]')
  // Friday no longer waits for a decision, so the rest of the week, here Saturday, can be saved.
  await app.press(SAVE)
  expect(app.text('[data-status-message]')).toContain('Неделя сохранена как черновики.')

  await openDay(app, FRIDAY)
  await app.press('[data-nutrition-week-open-day]')
  expect(app.find('[data-nutrition-draft-form] [data-nutrition-item-field=name]')).toMatchObject({
    value: 'Плов',
  })

  // This coach pressed `egg_free` but not `fish_free`, so the moved draft has to combine the own
  // restrictions with those of the order.
  for (const code of ['egg_free', 'fish_free']) {
    expect(app.find(`[data-nutrition-kitchen-restriction=${code}]`)).toMatchObject({ checked: true })
  }
  // Confirmations are not taken over: the coach has to tick them again for the combined menu.
  expect(app.has('[data-nutrition-draft-form] [data-nutrition-confirmation]:checked')).toBe(false)
})

it('names the day and the dish of an error, and focuses the field', async () => {
  const app = await startWeek()
  await planDay(app, SATURDAY, 'Рис')
  await planDay(app, SUNDAY, 'Чай на воде')
  await openDay(app, SATURDAY)
  // A function, because the focused element has to be read anew after each step.
  const getFocusedField = () => document.activeElement as HTMLInputElement
  await app.fill(
    '[data-nutrition-week-editor] [data-nutrition-item-field=note]',
    'Исключить молоко, чай на воде',
  )
  // Another day is opened before saving, so the error has to bring the editor back to Saturday and
  // open the section that contains the note.
  await openDay(app, SUNDAY)
  await app.press(SAVE)
  expect(app.text('[data-status-error]')).toMatch(/^14\.03: Обед, «Рис»\. Текст содержит/)
  expect([getFocusedField().value, getFocusedField().closest('details')?.open]).toEqual([
    'Исключить молоко, чай на воде',
    true,
  ])

  // The failed save has left Saturday open, so this clears Saturday's note without `openDay`.
  await app.fill('[data-nutrition-week-editor] [data-nutrition-item-field=note]', '')
  await openDay(app, SUNDAY)
  await app.fill(NAME, 'Уха с рыбой')
  await app.press('[data-nutrition-week-editor] [data-nutrition-kitchen-restriction=fish_free]')
  // Sunday now has a fish dish and a fish-free restriction. Opening Saturday first shows again
  // that the error itself switches the day.
  await openDay(app, SATURDAY)
  await app.press(SAVE)
  expect(app.text('[data-status-error]')).toMatch(/^15\.03: Обед, «Уха с рыбой»\. Блюдо конфликтует/)
  expect(getFocusedField().value).toBe('Уха с рыбой')

  await app.fill(NAME, 'Сауна')
  await openDay(app, SATURDAY)
  await app.fill('[data-nutrition-template-name]', 'База')
  // Saving a template checks the days too, and its errors lead to the field in the same way as
  // those of a saved week.
  await app.press('[data-nutrition-template-save]')
  expect(app.text('[data-status-error]')).toMatch(/^15\.03: Обед, «Сауна»\. Заполните безопасное меню/)
  expect(getFocusedField().value).toBe('Сауна')
})

it('names the unfinished weeks if there are already 20 of them', async () => {
  const app = await startWeek()
  await planDay(app, SATURDAY, 'Рис')
  const record = app.stored<{ workspaces: NutritionWeekWorkspace[] }>(WEEKS)
  const [week] = record?.workspaces ?? []
  // The copies differ in the athlete's id, which is replaced in the JSON text wherever it occurs.
  // Index 0 becomes `athlete-vera`, and 1 to 19 become `former-1` to `former-19`, which stand for
  // athletes the coach no longer has.
  const workspaces = Array.from({ length: 20 }, (_, index) =>
    JSON.parse(
      JSON.stringify(week).replaceAll(week?.athleteId ?? '', index ? `former-${index}` : 'athlete-vera'),
    ),
  )
  app.storage.setItem(WEEKS, JSON.stringify({ ...record, workspaces }))
  // The open week is not among the 20 stored ones, so storing this edit would make it the 21st.
  await app.fill(NAME, 'Плов')

  // Vera's week is listed by name and dates. An id without a known athlete gets the general word
  // instead of a name.
  expect(app.text('[data-status-error]')).toMatch(
    /уже 20 незавершённых недель.*Вера.* 11\.03–17\.03, Спортсмен/,
  )
})

it('does not count a day as changed after the coach has undone the change', async () => {
  const app = await startWeek()
  await openDay(app, SATURDAY)
  await app.fill(NAME, 'Р')
  expect(app.text('[data-nutrition-week-dirty]')).toBe('Изменено дней: 1')
  // The count has to come from a comparison with the original day, not from the fact that
  // something was typed.
  await app.fill(NAME, '')
  expect(app.text('[data-nutrition-week-dirty]')).toBe('Изменено дней: 0')
})

it('restores a half-typed day after an offline restart, and lets the coach discard it', async () => {
  const app = await startWeek()
  await openDay(app, SATURDAY)
  await app.fill(NAME, 'Ри')
  await app.close()
  // The connection is cut before the start, so the app has just the stored week and nothing from
  // the server.
  app.server.isConnected = false
  await app.open()
  await openWeek(app)
  await openDay(app, SATURDAY)
  expect(app.find(NAME)).toMatchObject({ value: 'Ри' })
  // Friday has a draft in the demo data. Offline it must be shown as unknown, not as an empty day,
  // and saving stays disabled.
  expect(describeDay(app, FRIDAY)).toBe('0 блюд · Нет данных')
  expect(app.find(SAVE)).toMatchObject({ disabled: true })

  await app.goOnline()
  await openWeek(app)
  await app.press(SAVE)
  // Online, the save gets as far as checking the days and stops at 14.03, because a dish name
  // alone is no complete menu.
  expect(app.text('[data-status-error]')).toMatch(/^14\.03: /)

  vi.stubGlobal('confirm', () => true)
  await app.press('[data-nutrition-week-discard-day]')
  expect(app.find(NAME)).toMatchObject({ value: '' })
})

it('clears the error after the coach has corrected the day', async () => {
  const app = await startWeek()
  await openDay(app, SATURDAY)
  await app.fill('[data-nutrition-new-meal-label]', '')
  await app.press('[data-nutrition-add-meal]')
  expect(app.text('[data-status-error]')).toContain('Для нового приёма пищи')

  await app.fill('[data-nutrition-new-meal-label]', 'Перекус')
  await app.press('[data-nutrition-add-meal]')
  expect(app.text('[data-status-error]')).toBe('')
})

it('asks before it creates a second template of the same name, but not when it repeats a lost request', async () => {
  const app = await startWeek()
  await planDay(app, SATURDAY, 'Рис')
  const create = 'POST /nutrition/weekly-templates'
  const confirm = vi.fn(() => false)
  // This replaces the agreeing `confirm` from `startWeek`, so it has to come after it.
  vi.stubGlobal('confirm', confirm)
  await app.fill('[data-nutrition-template-name]', 'База')
  app.server.lose(create)
  await app.press('[data-nutrition-template-save]')
  // The first request created the template, but its response was lost. This press repeats that
  // request, so the template of the same name is no reason to ask.
  await app.press('[data-nutrition-template-save]')
  expect(confirm).not.toHaveBeenCalled()

  await app.press('[data-nutrition-template-save]')
  expect(confirm).toHaveBeenCalledWith('Шаблон «База» уже есть. Сохранить ещё один с тем же названием?')
  // The third press would create another template. The coach declines, so the count stays at the
  // lost request and its repetition.
  expect(app.server.seen(create)).toHaveLength(2)
})

it('names the daily targets that are still unsaved when the week is saved', async () => {
  const app = await startWeek()
  await openDay(app, SUNDAY)
  expect(app.text('[data-nutrition-daily-target-card]')).toContain('новую версию рациона на дневном экране')
  await app.fill('[data-nutrition-daily-target-form] [name=energyKcal]', '2450')
  await app.press(SAVE)
  const unsaved = 'Суточные цели не сохранены: 15.03.'
  expect(app.text('[data-status-error]')).toContain(unsaved)

  // With a menu to save, the save succeeds. The reminder about Sunday's target then has to be part
  // of the success message, or the coach would take the target for saved.
  await planDay(app, SATURDAY, 'Рис')
  await app.press(SAVE)
  expect(app.text('[data-status-message]')).toContain(unsaved)
})

it('does not import a table if one row is invalid', async () => {
  const app = await startWeek()
  // Day 8 does not exist in a week of seven days. The error says row 2 because the header is not
  // counted, and the valid first row is not offered for import either.
  const rows = ['day,meal,time,dish,grams', '4,Обед,13:00,Рис,200', '8,Обед,13:00,Плов,200']
  await app.fill('[data-nutrition-week-import]', rows.join('\n'))
  await app.press('[data-nutrition-import-preview]')
  expect(app.text('[data-nutrition-import-preview-result]')).toMatch(/^Строка 2: проверьте день/)
  expect(app.has('[data-nutrition-import-apply]')).toBe(false)
})

it('shows the allergens and the ignored columns of a table before it is imported', async () => {
  const app = await startWeek()
  // The allergen column is read, the one for ingredients is not. The preview has to say so, or the
  // coach might rely on ingredients that were never imported.
  const rows = ['day,meal,time,dish,grams,Аллерген,Состав', '4,Обед,13:00,Уха,200,рыба,сом']
  await app.fill('[data-nutrition-week-import]', rows.join('\n'))
  await app.press('[data-nutrition-import-preview]')
  expect(app.text('[data-nutrition-import-preview-result]')).toContain('200 г · Аллергены: рыба')
  expect(app.text('[data-nutrition-import-preview-result]')).toContain('Не прочитаны колонки: состав.')
})

it('selects a canteen for the week even if the list begins with a personal plan', async () => {
  // `startWeek` would open the week with the demo data. Here the prepared answer has to be loaded
  // by a refresh before the week is opened.
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=nutrition]')
  const facilities = [
    { id: 'athlete-plan:home', name: 'Личный план' },
    { id: 'canteen-olimp', name: 'Олимп' },
  ]
  const day = { role: 'coach', date: '2026-03-11', orders: [], dailyTargets: [], facilities }
  app.server.answer('GET /nutrition/day', { nutrition: day })
  await app.press('[data-refresh]')
  await openWeek(app)

  expect(app.find('[data-nutrition-week-canteen]')).toMatchObject({ value: 'canteen-olimp' })
})

it('keeps the selected athlete if the coach does not want to discard a typed table', async () => {
  const app = await startWeek()
  const { value } = app.find<HTMLSelectElement>(ATHLETE)
  await app.fill('[data-nutrition-week-import]', 'day')
  // The table's text is typed before the coach declines. The browser has already changed the
  // select by the time the question appears, so the app must set it back to the old athlete.
  vi.stubGlobal('confirm', () => false)
  await app.fill(ATHLETE, 'athlete-vera')

  expect(app.find(ATHLETE)).toMatchObject({ value })
  expect(app.find('[data-nutrition-week-import]')).toMatchObject({ value: 'day' })
})

it('neither saves the week nor changes the athlete while the storage is full', async () => {
  const app = await startWeek()
  const { value } = app.find<HTMLSelectElement>(ATHLETE)
  await planDay(app, SATURDAY, 'Рис')
  // Saturday with its first dish is stored before the storage fills up, so the rename to the
  // second dish is the edit that can't be stored.
  app.storage.isFull = true
  await app.fill(NAME, 'Плов')
  await app.fill(ATHLETE, 'athlete-vera')
  await app.press(SAVE)
  expect(app.server.seen(SEND_WEEK)).toEqual([])
  expect(app.text('[data-status-error]')).toContain('Неделю не удалось сохранить на устройстве.')
  expect(app.find(ATHLETE)).toMatchObject({ value })
  expect(app.find(NAME)).toMatchObject({ value: 'Плов' })

  // The error must come back after a change of screen, since the week is still not stored. Once
  // there is room, opening another day is enough to clear it.
  await app.press('[data-screen=plans]')
  await app.press('[data-screen=nutrition]')
  expect(app.text('[data-status-error]')).toContain('Неделю не удалось сохранить на устройстве.')
  app.storage.isFull = false
  await app.press(`[data-nutrition-week-day="${SUNDAY}"]`)
  expect(app.text('[data-status-error]')).toBe('')
})

it('keeps the athlete of the week when the coach selects another one on another tab', async () => {
  const app = await startWeek()
  await app.fill(ATHLETE, 'athlete-vera')
  await app.press('[data-screen=plans]')
  await app.fill('[data-athlete-select]', 'athlete-timur')
  await app.press('[data-screen=nutrition]')
  // Loading another week is the moment at which the athlete from the other tab could slip in.
  await app.fill('[data-nutrition-week-start]', '2026-03-18')
  expect(app.find(ATHLETE)).toMatchObject({ value: 'athlete-vera' })

  await app.press('[data-screen=plans]')
  await app.fill('[data-athlete-select]', 'athlete-timur')
  await app.press('[data-screen=nutrition]')
  // In the other direction the week decides: opening a day from it replaces the athlete selected
  // on the other tab.
  await app.press('[data-nutrition-week-open-day]')
  expect(app.find('[data-athlete-select]')).toMatchObject({ value: 'athlete-vera' })
})

it('shows an error and a refresh button if the week could not be loaded', async () => {
  const app = await startWeek()
  // The answer for the day is held, so the week fails first. The day's later success must not
  // clear the error of the week.
  const day = app.server.hold('GET /nutrition/day')
  app.server.refuse('GET /nutrition/week', 500)
  await app.press('[data-nutrition-week-refresh]')
  const error = app.text('[data-status-error]')
  day.release()
  await app.settled()

  expect([error, app.text('[data-status-error]')]).toEqual([expect.stringMatching(/./), error])
  expect(app.has('details[open] [data-nutrition-week-refresh]')).toBe(true)
})

it('stores large weeks after a pause in typing or when the app is closed, not at each keystroke', async () => {
  const app = await startWeek()
  await planDay(app, SATURDAY, 'Рис')
  // Gives undefined rather than false if there is no record, so `toBe(false)` below also requires
  // that one exists.
  const isStored = (dish: string) => app.storage.getItem(WEEKS)?.includes(dish)
  // Adds the filler again before each edit, so that the record is large at that moment, whatever
  // the app wrote last.
  const typeWithLargeStore = (dish: string) => {
    const weeks = { ...app.stored<object>(WEEKS), others: 'я'.repeat(100_000) }
    app.storage.setItem(WEEKS, JSON.stringify(weeks))
    return app.fill(NAME, dish)
  }

  await typeWithLargeStore('Плов')
  expect(isStored('Плов')).toBe(false)
  await app.wait(1000)
  expect(isStored('Плов')).toBe(true)

  await typeWithLargeStore('Суп')
  // There is no `await` before the check: the week has to be stored while the event is handled,
  // because a closing page may get no later chance.
  window.dispatchEvent(new Event('pagehide'))
  expect(isStored('Суп')).toBe(true)
})

it('does not apply a template to a week whose orders were sent to the canteen', async () => {
  const app = await startWeek()
  await app.press('[data-nutrition-week-copy]')
  expect(app.find('[data-nutrition-week-start]')).toMatchObject({ value: '2026-03-18' })
  // The copy goes to the week that begins seven days later, on 18 March. Its changes are the menus
  // of Wednesday to Friday and don't count for the original week below.
  expect(app.text('[data-nutrition-week-dirty]')).toBe('Изменено дней: 3')

  await app.fill('[data-nutrition-week-start]', '2026-03-11')
  await app.fill('[data-nutrition-template-select]', 'template-olimp-1')
  await app.press('[data-nutrition-template-apply]')
  expect(app.text('[data-status-error]')).toContain('Отправленный или принятый рацион нельзя заменять')
  expect(app.text('[data-nutrition-week-dirty]')).toBe('Изменено дней: 0')
})

it('saves a template with only those days of the week that have a menu', async () => {
  const app = await startWeek()
  await planDay(app, SATURDAY, 'Рис')
  await app.fill('[data-nutrition-template-name]', 'Суббота')
  await app.press('[data-nutrition-template-save]')
  expect(app.text('[data-status-message]')).toContain('Личный шаблон сохранён')
  const [sent] = app.server.seen('POST /nutrition/weekly-templates')
  // The week begins on Wednesday. Its first three days have menus from the demo data.
  const days = [0, 1, 2, 3].map(dayOffset => ({ dayOffset }))
  // `toMatchObject` requires arrays of equal length, so an additional empty day would fail.
  // Saturday, 14 March, is offset 3 from Wednesday, 11 March.
  expect(sent?.body).toMatchObject({ name: 'Суббота', days })
})

it('ignores days of a template that are not in the week', async () => {
  const app = await startWeek()
  await planDay(app, SATURDAY, 'Рис')
  const meal = { id: 'm', kind: 'lunch', label: 'Обед', serviceTime: '13:00', items: [{ name: 'Плов' }] }
  // Counted from 11 March, offset 4 is Sunday, 15 March. Offsets 7 and -1 are 18 and 10 March,
  // outside the week, so just Sunday joins the already planned Saturday.
  const days = [4, 7, -1].map(dayOffset => ({ dayOffset, menu: { meals: [meal] } }))
  const template = { id: 'odd', name: 'Чужая неделя', canteenId: 'canteen-olimp', days }
  app.server.answer('GET /nutrition/weekly-templates', { templates: [template] })
  await app.press('[data-nutrition-week-refresh]')
  await app.fill('[data-nutrition-template-select]', 'odd')
  await app.press('[data-nutrition-template-apply]')

  expect(app.text('[data-nutrition-week-dirty]')).toBe('Изменено дней: 2')
  expect(describeDay(app, SUNDAY)).toBe('1 блюдо · Правки')
  expect(app.text('[data-status-error]')).toBe('')
})

it('asks before a sign-out deletes an unsaved week', async () => {
  const app = await startWeek()
  await planDay(app, SATURDAY, 'Рис')
  const confirm = vi.fn(() => false)
  vi.stubGlobal('confirm', confirm)
  await app.press('[data-logout]')
  expect(confirm).toHaveBeenCalledWith(expect.stringContaining('недель — 1'))
  expect(app.has('[data-nutrition-week]')).toBe(true)

  vi.stubGlobal('confirm', () => true)
  await app.press('[data-logout]')
  expect(app.storage.getItem(WEEKS)).toBeNull()
})

async function startWeek(): Promise<TestApp> {
  // Questions are answered with yes unless a test stubs `confirm` again after this call.
  vi.stubGlobal('confirm', () => true)
  const app = await startApp({ as: 'coach' })
  await openWeek(app)
  return app
}

async function openWeek(app: TestApp): Promise<void> {
  // The tab is pressed just when another screen is open, so this also works after a restart or
  // from the day view.
  if (!app.has('[data-nutrition-screen]')) await app.press('[data-screen=nutrition]')
  await app.press('[data-nutrition-view=week]')
}

const openDay = (app: TestApp, date: string) => app.press(`[data-nutrition-week-day="${date}"]`)

/** Returns the number of dishes and the status of a day, for example "9 блюд · Правки". */
const describeDay = (app: TestApp, date: string) =>
  app.text(`[data-nutrition-week-day="${date}"]`).replace(/^\S+ \S+ /, '')

/** Opens a day and imports a table with one dish for it. */
async function planDay(app: TestApp, date: string, dish: string): Promise<void> {
  // Leaves the day open, so that `NAME` refers to the imported dish afterwards.
  await openDay(app, date)
  await app.fill('[data-nutrition-week-import]', `day,meal,time,dish,grams\n${date},Обед,13:00,${dish},200`)
  await app.press('[data-nutrition-import-preview]')
  await app.press('[data-nutrition-import-apply]')
}

/** Sends a request without the app, as another coach would. */
async function post(path: string, body: object): Promise<void> {
  const answer = await fetch(`${location.origin}/api/v1/nutrition/${path}`, {
    method: 'POST',
    headers: { 'X-Kaldrin-Mobile': '1' },
    body: JSON.stringify(body),
  })
  // A refused request stops the test here, before a later assertion fails for a less obvious
  // reason.
  expect(answer.status).toBe(200)
}
