// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import { COACH, openSignedInApp, settle } from '../../../tests/signed-in-app'
import { NUTRITION_DRAFT_FAULT_ERROR } from '../../lib/nutrition/messages'
import { createDefaultNutritionCoachDraft } from '../../lib/nutrition/order/order-draft'
import type { NutritionCoachDay, NutritionOrder } from '../../types/nutrition'
import type { NutritionCoachDraft } from '../../types/nutrition-draft'

const DAY = '2026-03-11'
/**
 * The key of a draft that has no order on the server yet. Once it is matched to an order, the
 * draft is stored under the order's id instead, such as 'o1'.
 */
const KEY = `new:anna:${DAY}`

/**
 * `versions` stays empty because these tests need only the id and the number of the current
 * version. A draft created from such an order has no notes.
 */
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

/** Signs in a coach with an unsaved menu. `save` sends it, and the refresh that follows returns `orders`. */
function openUnsavedMenu(...orders: NutritionOrder[]) {
  // The typed note tells this draft apart from a default one, so the tests can see whether the
  // coach's text survived.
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
  // The records are what the fake server answers with. They are set before `save` is called,
  // because the write is followed by a refresh of the day.
  records['/nutrition/day'] = { nutrition: createDay(...orders) }
  records['/nutrition/orders'] = {}
  // Passes the draft as it was at the start. If a test changes the draft in the state during the
  // request, the submitted one stays the same and the two can be compared.
  const save = () =>
    app.nutrition.writes.runNutritionMutation('Сохранено.', api => api.createNutritionOrder({}, 'k'), draft)
  // Reads the state at each call, because the drafts are replaced by new objects and a saved
  // reference would become outdated.
  const drafts = () => app.state.nutritionDrafts
  return { app, drafts, records, save, server }
}

it('deletes the draft after it was saved and the day was refreshed', async () => {
  const { app, save } = openUnsavedMenu(createOrder('o1', 1))
  // The empty object is the recorded response to the POST. A failed write would return null.
  expect(await save()).toEqual({})
  expect(app.state).toMatchObject({ isBusy: false, message: 'Сохранено.', nutritionDrafts: {} })
})

it('keeps the draft locked if the coach has changed it during the request', async () => {
  const { app, drafts, save, server } = openUnsavedMenu(createOrder('o1', 1))
  // Holds the response back, so that the next steps happen while the write is still running.
  const response = server.hold('POST /nutrition/orders')
  const saving = save()
  // Changes only the stored draft. The submitted one still says 'typed', so the comparison after
  // the write finds newer changes and keeps them.
  const changedDraft = { ...drafts()[KEY], restrictionNotes: 'more' } as NutritionCoachDraft
  app.setQuietly({ nutritionDrafts: { [KEY]: changedDraft } })
  // Must run before the release: the first write keeps the app busy, and the second one returns
  // null without sending anything.
  const secondSave = await save()
  response.release()
  await saving
  expect(secondSave).toBeNull()
  expect(drafts()[KEY]).toMatchObject({ hasVersionConflict: true, restrictionNotes: 'more' })
  expect(app.state.message).toContain('Есть более новые несохранённые правки')
})

// With one order for the day, the draft can be matched to it: it moves to 'o1' and records server
// version 2. With two orders the match is ambiguous, so the key stays and the server version is
// null. In both cases `baseVersion` remains 0, because the draft was started without an order.
it.each([
  ['under the key of the order if the athlete has one order that day', [createOrder('o1', 2)], 'o1', 2],
  [
    'under its old key if the athlete has two orders that day',
    [createOrder('o1', 2), createOrder('o2', 1)],
    KEY,
    null,
  ],
])('keeps a refused draft %s', async (_case, orders, key, conflictServerVersion) => {
  const { app, drafts, save, server } = openUnsavedMenu(...orders)
  server.refuse('POST /nutrition/orders', 409, 'Version conflict')
  expect(await save()).toBeNull()
  expect(drafts()).toMatchObject({
    [key]: { baseVersion: 0, conflictServerVersion, hasVersionConflict: true, restrictionNotes: 'typed' },
  })
  expect(app.state.error).toContain('Рацион уже обновлён на другом устройстве или другим тренером.')
})

// The server's text matches the pattern for retired recipes. As the refreshed day has no order,
// there is nothing to compare with, and the coach can replace the recipe in the same draft at
// once.
it('keeps the draft unlocked if a retired recipe was refused and there is no newer version', async () => {
  const { app, drafts, save, server } = openUnsavedMenu()
  server.refuse('POST /nutrition/orders', 409, 'recipe soup is retired')
  await save()
  expect(drafts()[KEY]?.hasVersionConflict).toBe(false)
  expect(app.state.error).toContain('Выберите актуальную проверенную рецептуру')
})

// Unlike a retired recipe, an unexplained conflict locks the draft even though the refreshed day
// has no order. Only the explicit refresh of the conflict releases it.
it('unlocks the draft if a refresh finds no newer version', async () => {
  const { app, drafts, save, server } = openUnsavedMenu()
  server.refuse('POST /nutrition/orders', 409, 'Conflict')
  await save()
  expect(drafts()[KEY]?.hasVersionConflict).toBe(true)
  await app.nutrition.conflicts.refreshNutritionDraftConflict(KEY)
  expect(drafts()[KEY]?.hasVersionConflict).toBe(false)
  expect(app.state.message).toBe('На сервере нет более новой версии. Черновик снова можно править.')
})

// The refusal has moved the draft to the key 'o1', so this id is used to start again. The empty
// note shows that the typed text was replaced.
it('replaces the locked draft with the version on the server if the coach starts again', async () => {
  const { app, drafts, save, server } = openUnsavedMenu(createOrder('o1', 3))
  server.refuse('POST /nutrition/orders', 409, 'Conflict')
  await save()
  app.nutrition.conflicts.replaceDraftWithServerVersion('o1')
  expect(drafts()).toMatchObject({ o1: { hasVersionConflict: false, restrictionNotes: '' } })
})

// The first two texts match the pattern for issued meals, in Russian and in English. The third
// case has the same text as the first, but the write is about a meal, so the general message
// appears. The last text matches no pattern and ends in the general message too.
it.each([
  ['уже выданы', false, 'Новую версию нельзя принять'],
  ['Published menu already has issued meals', false, 'Новую версию нельзя принять'],
  ['уже выданы', true, 'Рацион уже обновлён — данные перезагружены'],
  ['Expected version 2', false, 'Рацион уже обновлён — данные перезагружены'],
])('explains the refusal %j (write is about a meal: %j) with %j', async (serverText, isAboutMeal, error) => {
  const { app, server } = openUnsavedMenu()
  server.refuse('POST /nutrition/orders/*/accept', 409, serverText)
  // No draft is submitted here, which selects the message that asks the user to repeat the action
  // rather than the one about a kept draft.
  await app.nutrition.writes.runNutritionMutation('', api => api.acceptNutritionOrder('o1', 1, 'k'), null, {
    isAboutMeal,
  })
  expect(app.state.error).toContain(error)
})

// The write itself succeeds, but the screen no longer shows its day. The day is not refreshed
// then, so the server version is unknown (null) and the draft stays locked until it can be
// compared.
it('locks the draft if the coach switches to another day during the request', async () => {
  const { app, drafts, save, server } = openUnsavedMenu(createOrder('o1', 1))
  const answer = server.hold('POST /nutrition/orders')
  const saving = save()
  app.update({ selectedDayDate: '2026-03-12' })
  answer.release()
  await saving
  expect(app.state).toMatchObject({ isBusy: false, error: expect.stringContaining('вы сменили день') })
  expect(drafts()[KEY]).toMatchObject({ hasVersionConflict: true, conflictServerVersion: null })
})

it('shows nothing to a user who has signed in during the request', async () => {
  const { app, save, server } = openUnsavedMenu(createOrder('o1', 1))
  const response = server.hold('POST /nutrition/orders')
  const saving = save()
  app.update({ error: null, nutritionDrafts: {} })
  // Raising the generation makes the running operation belong to a former session. The write then
  // returns null even though the server accepted it, and leaves the state of the new user alone.
  app.sessionGeneration += 1
  response.release()
  expect(await saving).toBeNull()
  expect(app.state).toMatchObject({ error: null, nutritionDrafts: {} })
})

// Covers both kinds of refresh: the one that follows a write and one started on its own. Each must
// end its busy state although its day is no longer the selected one.
it('ends the busy state if another day is selected while the day is refreshed', async () => {
  const { app, drafts, save, server } = openUnsavedMenu(createOrder('o1', 1))
  const leaveDuring = async (action: () => Promise<unknown>, nextDay: string) => {
    const answer = server.hold('GET /nutrition/day')
    const acting = action()
    // Lets the app get as far as the held request for the day. Switching earlier would test a
    // change during the write instead of during the refresh.
    await settle(server)
    expect(app.state.isBusy).toBe(true)
    app.update({ selectedDayDate: nextDay })
    answer.release()
    await acting
    expect(app.state.isBusy).toBe(false)
  }
  await leaveDuring(save, '2026-03-12')
  expect(drafts()[KEY]).toMatchObject({ hasVersionConflict: true, restrictionNotes: 'typed' })
  // Starts on the 12th, where the first run has ended, and switches back, so the day changes in
  // this run as well.
  await leaveDuring(() => app.nutrition.day.refreshNutritionData(), DAY)
})

// The older refresh reports null, which means that it was replaced, not that it failed. A write
// relies on this difference when it decides whether to read the day a second time.
it('ignores the response to an older refresh if it arrives after the newer one', async () => {
  const { app, records, server } = openUnsavedMenu(createOrder('o1', 1))
  const first = server.hold('GET /nutrition/day')
  const early = app.nutrition.day.refreshNutritionData(true)
  await settle(server)
  // Only the first request is held. The second one is answered at once with 'o2', so the responses
  // arrive in reverse order.
  records['/nutrition/day'] = { nutrition: createDay(createOrder('o2', 1)) }
  expect(await app.nutrition.day.refreshNutritionData(true)).toBe(true)
  first.release()
  expect(await early).toBeNull()
  expect(app.state.data.nutrition?.orders).toMatchObject([{ order: { id: 'o2' } }])
})

it('keeps the stored day on the screen if the refresh fails', async () => {
  const { app, server } = openUnsavedMenu(createOrder('o1', 1))
  // Loads the day once, so that there is a stored menu to fall back on when the next request is
  // refused.
  await app.nutrition.day.refreshNutritionData(true)

  server.refuse('GET /nutrition/day', 503)
  expect(await app.nutrition.day.refreshNutritionData(false)).toBe(false)
  expect(app.state).toMatchObject({
    isBusy: false,
    message: expect.stringContaining('Показано сохранённое меню от'),
    data: { nutrition: { orders: [{ order: { id: 'o1' } }] } },
  })
})

// 'old' exists before the refresh starts and may be removed by it; 'new' appears while it runs and
// must survive. The second refresh finds 'new' already present at its start and removes it.
it('keeps an error that appears during a refresh, and removes an older one', async () => {
  const { app, server } = openUnsavedMenu()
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

// The write is refused at once, and it is the refresh after the refusal that is held. The coach
// leaves the day during that refresh, yet must still learn that the menu was not sent.
it('shows the refusal even if the coach has switched to another day', async () => {
  const { app, server } = openUnsavedMenu()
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

it('still shows the input error of another draft after a menu was saved', async () => {
  const { app, drafts, save } = openUnsavedMenu(createOrder('o1', 1))
  const other = createDefaultNutritionCoachDraft('other', 'timur', 'kitchen', DAY)
  // Meals without a serving time make the other athlete's draft faulty, while the submitted draft
  // has no such error.
  const meals = other.meals.map(meal => ({ ...meal, serviceTime: '' }))
  app.update({ nutritionDrafts: { ...drafts(), other: { ...other, meals } } })
  await save()
  // Error and success message appear together: the saved menu is confirmed, and the error belongs
  // to the draft that is still there.
  expect(app.state).toMatchObject({ error: NUTRITION_DRAFT_FAULT_ERROR, message: 'Сохранено.' })
  expect(Object.keys(drafts())).toEqual(['other'])
})

// With no athlete selected, the request covers the whole team, so its answer also serves the
// athlete who is selected meanwhile. The refresh therefore returns true, not null as for a
// replaced one.
it('accepts the day of the whole team if an athlete is selected during the request', async () => {
  const { app, server } = openUnsavedMenu(createOrder('o1', 1))
  app.update({ selectedAthleteId: null })
  const answer = server.hold('GET /nutrition/day')
  const reading = app.nutrition.day.refreshNutritionData(true)
  app.update({ selectedAthleteId: 'anna' })
  answer.release()
  expect(await reading).toBe(true)
  expect(app.state.data.nutrition?.orders).toHaveLength(1)
})
