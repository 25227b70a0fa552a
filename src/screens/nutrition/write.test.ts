// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { COACH, openSignedInApp, settle } from '../../../tests/signed-in-app'
import { NUTRITION_DRAFT_FAULT_ERROR } from '../../lib/nutrition/messages'
import { createDefaultNutritionCoachDraft } from '../../lib/nutrition/order/order-draft'
import type { NutritionCoachDay, NutritionOrder } from '../../types/nutrition'
import type { NutritionCoachDraft } from '../../types/nutrition-draft'

const DAY = '2026-03-11'
const KEY = `new:anna:${DAY}`

const createOrder = (id: string, currentVersion: number): NutritionOrder => ({
  id,
  athleteId: 'anna',
  canteenId: 'kitchen',
  serviceDate: DAY,
  currentVersion,
  publishedVersion: null,
  versions: [],
})
const createDay = (...orders: NutritionOrder[]): NutritionCoachDay => ({
  role: 'coach',
  date: DAY,
  facilities: [],
  dailyTargets: [],
  orders: orders.map(order => ({ order, progress: [], publishedProgress: [] })),
})

/** A coach has pressed the save of a menu; the day that is read after it holds these orders. */
function openSave(...orders: NutritionOrder[]) {
  const draft: NutritionCoachDraft = {
    ...createDefaultNutritionCoachDraft(KEY, 'anna', 'kitchen', DAY),
    restrictionNotes: 'typed',
  }
  const opened = openSignedInApp(COACH, {
    nutritionDrafts: { [KEY]: draft },
    selectedAthleteId: 'anna',
    selectedDayDate: DAY,
    selectedScreen: 'nutrition',
  })
  const { app, records, server } = opened
  records['/nutrition/day'] = { nutrition: createDay(...orders) }
  records['/nutrition/orders'] = {}
  const save = () =>
    app.nutrition.writes.runNutritionMutation('Сохранено.', api => api.createNutritionOrder({}, 'k'), draft)
  const drafts = () => app.state.nutritionDrafts
  return { app, drafts, records, save, server }
}

it('a saved menu leaves the phone when the fresh day is there, and what was typed since stays', async () => {
  const { app, save } = openSave(createOrder('o1', 1))
  expect(await save()).toEqual({})
  expect(app.state).toMatchObject({ isBusy: false, message: 'Сохранено.', nutritionDrafts: {} })

  const second = openSave(createOrder('o1', 1))
  const answer = second.server.hold('POST /nutrition/orders')
  const saving = second.save()
  const typed = { ...second.drafts()[KEY], restrictionNotes: 'more' } as NutritionCoachDraft
  second.app.setQuietly({ nutritionDrafts: { [KEY]: typed } })
  expect(await second.save()).toBeNull()
  answer.release()
  await saving
  expect(second.drafts()[KEY]).toMatchObject({ hasVersionConflict: true, restrictionNotes: 'more' })
  expect(second.app.state.message).toContain('Есть более новые несохранённые правки')
})

it.each([
  ['one order stands against it', [createOrder('o1', 2)], 'o1', 2],
  ['two do', [createOrder('o1', 2), createOrder('o2', 1)], KEY, null],
])('a refused menu is kept: %s', async (_case, orders, key, conflictServerVersion) => {
  const { app, drafts, save, server } = openSave(...orders)
  server.refuse('POST /nutrition/orders', 409, 'Version conflict')
  expect(await save()).toBeNull()
  expect(drafts()).toMatchObject({
    [key]: { baseVersion: 0, conflictServerVersion, hasVersionConflict: true, restrictionNotes: 'typed' },
  })
  expect(app.state.error).toContain('Рацион уже обновлён на другом устройстве или другим тренером.')
})

it('a menu that nothing newer stands against can be edited again', async () => {
  const { app, drafts, records, save, server } = openSave()
  server.refuse('POST /nutrition/orders', 409, 'recipe soup is retired')
  await save()
  expect(drafts()[KEY]?.hasVersionConflict).toBe(false)
  expect(app.state.error).toContain('Выберите актуальную проверенную рецептуру')

  server.refuse('POST /nutrition/orders', 409, 'Conflict')
  await save()
  expect(drafts()[KEY]?.hasVersionConflict).toBe(true)
  await app.nutrition.conflicts.refreshNutritionDraftConflict(KEY)
  expect(drafts()[KEY]?.hasVersionConflict).toBe(false)
  expect(app.state.message).toBe('На сервере нет более новой версии. Черновик снова можно править.')

  records['/nutrition/day'] = { nutrition: createDay(createOrder('o1', 3)) }
  server.refuse('POST /nutrition/orders', 409, 'Conflict')
  await save()
  app.nutrition.conflicts.startNutritionEditAfresh('o1')
  expect(drafts()).toMatchObject({ o1: { hasVersionConflict: false, restrictionNotes: '' } })
})

it.each([
  ['уже выданы', false, 'Новую версию нельзя принять'],
  ['Published menu already has issued meals', false, 'Новую версию нельзя принять'],
  ['уже выданы', true, 'Рацион уже обновлён — данные перезагружены'],
  ['Expected version 2', false, 'Рацион уже обновлён — данные перезагружены'],
])('a refusal that says %j is explained', async (words, isAboutMeal, error) => {
  const { app, server } = openSave()
  server.refuse('POST /nutrition/orders/*/accept', 409, words)
  await app.nutrition.writes.runNutritionMutation('', api => api.acceptNutritionOrder('o1', 1, 'k'), null, {
    isAboutMeal,
  })
  expect(app.state.error).toContain(error)
})

it('a write is theirs who made it, and never leaves the page busy', async () => {
  const { app, drafts, save, server } = openSave(createOrder('o1', 1))
  const answer = server.hold('POST /nutrition/orders')
  const saving = save()
  app.update({ selectedDayDate: '2026-03-12' })
  answer.release()
  await saving
  expect(app.state).toMatchObject({ isBusy: false, error: expect.stringContaining('вы сменили день') })
  expect(drafts()[KEY]).toMatchObject({ hasVersionConflict: true, conflictServerVersion: null })

  const next = server.hold('POST /nutrition/orders')
  const late = save()
  app.update({ error: null, nutritionDrafts: {} })
  app.sessionGeneration += 1
  next.release()
  expect(await late).toBeNull()
  expect(app.state).toMatchObject({ error: null, nutritionDrafts: {} })
})

it('a day that nobody looks at any more leaves the page free', async () => {
  const { app, drafts, save, server } = openSave(createOrder('o1', 1))
  const leaveDuring = async (action: () => Promise<unknown>, nextDay: string) => {
    const answer = server.hold('GET /nutrition/day')
    const acting = action()
    await settle(server)
    expect(app.state.isBusy).toBe(true)
    app.update({ selectedDayDate: nextDay })
    answer.release()
    await acting
    expect(app.state.isBusy).toBe(false)
  }
  await leaveDuring(save, '2026-03-12')
  expect(drafts()[KEY]).toMatchObject({ hasVersionConflict: true, restrictionNotes: 'typed' })
  await leaveDuring(() => app.nutrition.day.refreshNutritionData(), DAY)
})

it('of two reads only the later one is shown, and a failed one leaves what is there', async () => {
  const { app, records, server } = openSave(createOrder('o1', 1))
  const first = server.hold('GET /nutrition/day')
  const early = app.nutrition.day.refreshNutritionData(true)
  await settle(server)
  records['/nutrition/day'] = { nutrition: createDay(createOrder('o2', 1)) }
  expect(await app.nutrition.day.refreshNutritionData(true)).toBe(true)
  first.release()
  expect(await early).toBeNull()
  expect(app.state.data.nutrition?.orders).toMatchObject([{ order: { id: 'o2' } }])

  server.refuse('GET /nutrition/day', 503)
  expect(await app.nutrition.day.refreshNutritionData(false)).toBe(false)
  expect(app.state).toMatchObject({
    isBusy: false,
    message: expect.stringContaining('Показано сохранённое меню от'),
    data: { nutrition: { orders: [{ order: { id: 'o2' } }] } },
  })
})

it('what is refused while the day is read stays to be seen', async () => {
  const { app, server } = openSave()
  app.update({ error: 'old' })
  const answer = server.hold('GET /nutrition/day')
  const reading = app.nutrition.day.refreshNutritionData(true)
  app.update({ error: 'new' })
  answer.release()
  await reading
  expect(app.state.error).toBe('new')
  await app.nutrition.day.refreshNutritionData(true)
  expect(app.state.error).toBeNull()
})

it('a refusal is told to whoever has gone on to another day meanwhile', async () => {
  const { app, server } = openSave()
  server.refuse('POST /nutrition/orders/*/send', 409, 'Expected version 2')
  const answer = server.hold('GET /nutrition/day')
  const sending = app.nutrition.writes.runNutritionMutation('', api => api.sendNutritionOrder('o1', 1, 'k'))
  await settle(server)
  app.dayChoice.updateSelectedDayDate('2026-03-12', 'nutrition')
  answer.release()
  await sending
  await settle(server)
  expect(app.state).toMatchObject({ isBusy: false, error: expect.stringContaining('Рацион уже обновлён') })
})

it('a saved menu leaves the mistake in another one to be told', async () => {
  const { app, drafts, save } = openSave(createOrder('o1', 1))
  const other = createDefaultNutritionCoachDraft('other', 'timur', 'kitchen', DAY)
  const meals = other.meals.map(meal => ({ ...meal, serviceTime: '' }))
  app.update({ nutritionDrafts: { ...drafts(), other: { ...other, meals } } })
  await save()
  expect(app.state).toMatchObject({ error: NUTRITION_DRAFT_FAULT_ERROR, message: 'Сохранено.' })
  expect(Object.keys(drafts())).toEqual(['other'])
})

it('a day that was read for the whole team stays when an athlete is chosen meanwhile', async () => {
  const { app, server } = openSave(createOrder('o1', 1))
  app.update({ selectedAthleteId: null })
  const answer = server.hold('GET /nutrition/day')
  const reading = app.nutrition.day.refreshNutritionData(true)
  app.update({ selectedAthleteId: 'anna' })
  answer.release()
  expect(await reading).toBe(true)
  expect(app.state.data.nutrition?.orders).toHaveLength(1)
})
