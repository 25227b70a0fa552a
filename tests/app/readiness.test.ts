/*
 * Drives the app through its readiness screen as an athlete and compares the visible text, the
 * form fields, the phone's storage and the requests that reached `app.server`. A test starts the
 * app, types the answers of `MORNING` or a few replacements, and saves online or offline. What
 * `hold`, `answer`, `refuse` or `delay` sets up applies to the next matching request, so it has to
 * be called before the press that sends it. Day changes come from `vi.setSystemTime`, followed by
 * a wait in which the app can notice the new date.
 */
import { expect, it, vi } from 'vitest'
import { addDays } from '../../src/lib/dates'
import type { ReadinessEntry } from '../../src/types/readiness'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import { startApp, type TestApp } from './harness'

/**
 * The tests prefix their field selectors with the form, so that an element with the same `name`
 * elsewhere on the page can't match.
 */
const FORM = '[data-readiness-form]'
const SAVE = `${FORM} .primary-action`
const WRITE = 'POST /readiness'
const SNAPSHOT = 'kaldrin.mobile.snapshot'
/**
 * The values are strings as an athlete types them. The decimal comma in `72,45` is deliberate
 * input: a saved or queued entry shows `72.45`, while a draft or a rejected entry keeps the comma.
 * The tests use this difference to tell the two states apart.
 */
const MORNING = {
  restingHr: '52',
  bodyWeight: '72,45',
  sleepHours: '8',
  sleepQuality: '4',
  generalFeeling: '4',
  fatigueLevel: '2',
  painLevel: '0',
  muscleSoreness: '2',
  motivationLevel: '4',
  illnessFlag: 'false',
  feverFlag: 'false',
}

async function openReadiness(options: Parameters<typeof startApp>[0] = {}): Promise<TestApp> {
  const app = await startApp({ as: 'athlete', ...options })
  await openScreen(app)
  return app
}

async function openScreen(app: TestApp): Promise<void> {
  // The expected dates, such as `11 мар. 2026 г.`, are in Russian format. `configurable` keeps the
  // property open to redefinition, because some tests call this function again after a restart.
  Object.defineProperty(navigator, 'language', { value: 'ru-RU', configurable: true })
  await app.press('[data-screen=readiness]')
}

/**
 * Fields that are missing in `answers` keep their present value, so a correction such as `{
 * bodyWeight: '71,9' }` leaves the other answers as they were. The fields are filled one after
 * another, each after the previous one is finished.
 */
async function fillIn(app: TestApp, answers: Partial<typeof MORNING> = MORNING): Promise<void> {
  for (const [name, value] of Object.entries(answers)) await app.fill(`${FORM} [name=${name}]`, value)
}

const getValue = (app: TestApp, name: string): string =>
  app.find<HTMLInputElement>(`${FORM} [name=${name}]`).value

it('turns off autocomplete for all number fields, because several athletes may use one tablet', async () => {
  const app = await startApp({ as: 'athlete' })
  await app.press('[data-screen=readiness]')
  const fields = [...document.querySelectorAll('input[data-number]')]
  // Without this lower bound, the check below would also pass on a page where the selector finds
  // nothing.
  expect(fields.length).toBeGreaterThan(2)
  expect(fields.filter(field => field.getAttribute('autocomplete') !== 'off')).toEqual([])
})

it('shows a queued entry offline, and sends only its corrected version', async () => {
  const app = await openReadiness()
  await app.goOffline()
  await fillIn(app)
  await app.press(SAVE)
  expect(app.text('[data-status-message]')).toBe('Сохранено локально. Отправим при появлении интернета.')
  expect(app.text('.screen-head')).toContain('Сегодня: 11 мар. 2026 г. · Ожидает отправки')
  expect(app.text('.readiness-card')).not.toContain('чек-ин не заполнен')
  // The comma has become a dot, so the fields now show the queued entry and no longer the typed
  // text.
  expect([getValue(app, 'bodyWeight'), getValue(app, 'sleepHours')]).toEqual(['72.45', '8'])
  // A queued entry is read-only until `data-queue-open` is pressed, as happens further down.
  expect(app.find<HTMLInputElement>(`${FORM} [name=bodyWeight]`).disabled).toBe(true)

  await app.press('[data-screen=dashboard]')
  expect(app.text('.readiness-overview')).toContain('Ожидает отправки')
  expect(app.text()).not.toMatch(/не заполнен/)

  await app.press('[data-screen=readiness]')
  await app.press(`${FORM} [data-queue-open]`)
  // Only the weight changes here. The pain level of 0 has to come from the first version, and the
  // request below is checked for both.
  await fillIn(app, { bodyWeight: '71,9' })
  await app.press(SAVE)
  // The first request is the search for a newer entry. The second one would load the entry from the server.
  app.server.hold('GET /readiness/day').release()
  // This response is never released, so the index on the screen can't depend on it.
  app.server.hold('GET /readiness/day')
  await app.goOnline()
  // `toMatchObject` also compares the length of the list, so a second request with the first
  // weight of 72.45 would fail here.
  expect(app.server.seen(WRITE).map(({ body }) => body)).toMatchObject([{ painLevel: 0, bodyWeight: 71.9 }])
  expect(app.text('.screen-head')).toMatch(/Индекс \d+\/100/)
  expect(getValue(app, 'bodyWeight')).toBe('71.9')
  expect(app.has('.queue-panel')).toBe(false)
})

it('sends an entry only once, and keeps a value that was typed during the request', async () => {
  const app = await openReadiness()
  await fillIn(app)
  // The server stores the entry at once, but the app goes on waiting. Everything up to `release`
  // therefore happens while the request is under way.
  const held = app.server.hold(WRITE)
  await app.press(SAVE)
  expect(app.text(SAVE)).toBe('Сохранение...')

  // `requestSubmit` fires the submit event without a click on the button, so a disabled button
  // alone would not prevent a second request.
  app.find<HTMLFormElement>(FORM).requestSubmit()
  await fillIn(app, { bodyWeight: '73' })
  held.release()
  await app.settled()
  expect(app.server.seen(WRITE)).toHaveLength(1)
  expect(app.server.seen(WRITE)[0]?.headers.get('X-Expected-Athlete-Id')).toBe(app.user?.athleteId)
  // The entry that was sent has 72.45, so 73 is newer than the saved one and must stay as a draft.
  expect([getValue(app, 'bodyWeight'), app.text('[data-form-draft-status]')]).toEqual([
    '73',
    'Черновик на телефоне · ещё не отправлен',
  ])

  // Discarding returns to the confirmed entry. The weight is therefore `72.45` and not `72,45`,
  // the text that was typed before the request.
  await app.press('[data-discard-form-draft]')
  expect(app.text(`${FORM} [data-readiness-edit]`)).toBe('Редактировать готовность')
  expect(getValue(app, 'bodyWeight')).toBe('72.45')
})

// Both replies have status 200, but neither confirms the entry: one is dated a day before 11
// March, and the other has no `entry` at all.
it.each([
  ['for another day', { entry: { athleteId: 'athlete-artyom', entryDate: '2026-03-10', explanation: [] } }],
  ['without an entry', {}],
])('sends an entry again with the same idempotency key after a response %s', async (_case, reply) => {
  const app = await openReadiness()
  await fillIn(app)
  // The reply is used up by one request, and that request never reaches the server. The repeated
  // one gets a real answer, which is where the index at the end comes from.
  app.server.answer(WRITE, reply)
  await app.press(SAVE)
  expect(app.text('[data-status-message]')).toBe('Сервер недоступен. Данные сохранены локально.')

  await app.wait(5_000)
  const keys = app.server.seen(WRITE).map(({ headers }) => headers.get('Idempotency-Key'))
  // Comparing with a list of two checks the count as well as the key: a third request or a new key
  // would both fail.
  expect(keys).toEqual([keys[0], keys[0]])
  expect(app.text('.screen-head')).toMatch(/Индекс \d+\/100/)
})

it('shows “-” as the readiness index if the saved entry has no score', async () => {
  const app = await openReadiness()
  await fillIn(app)
  // Athlete and date match the entry that was sent, so the app accepts the response, and the
  // missing score is the only unusual part.
  const entry = { athleteId: app.user?.athleteId, entryDate: '2026-03-11', explanation: [], score: null }
  app.server.answer(WRITE, { entry })
  // Keeps a later load of the day from replacing the entry under test.
  app.server.hold('GET /readiness/day')
  await app.press(SAVE)

  expect(app.text('.screen-head')).toContain('Индекс -/100')
  // `innerHTML` includes attributes, so a stray `null` in a `value` or a label would be found too.
  expect(document.body.innerHTML).not.toMatch(/null|undefined|NaN/)
})

it('keeps all answers if the server rejects the entry', async () => {
  const app = await openReadiness()
  await fillIn(app)
  app.server.refuse(WRITE, 400, 'entryDate cannot be in the future')
  await app.press(SAVE)
  expect(app.text('[data-status-error]')).toBe('Дата готовности не может быть в будущем.')
  // The comma is still there, so the field has kept the typed text and was not filled from a
  // stored entry.
  expect(getValue(app, 'bodyWeight')).toBe('72,45')
})

it('does not send an entry that was observed in the future', async () => {
  const app = await openReadiness({ now: '2026-03-11T08:00:00' })
  await fillIn(app)
  // The clock stands at 08:00, so this time is 90 minutes ahead of it.
  await app.fill(`${FORM} [name=observedAt]`, '2026-03-11T09:30')
  await app.press(SAVE)
  expect(app.text('[data-status-error]')).toMatch(/^Заполните все показатели/)
  // `server` records a request before it decides on the answer. An empty list means that the app
  // sent nothing, not that the entry was refused.
  expect(app.server.seen(WRITE)).toEqual([])
})

it('shows the new day if the app stays open overnight, and opens no future day', async () => {
  const app = await openReadiness()
  await fillIn(app)
  await app.press(SAVE)
  expect(app.has('[data-readiness-edit]')).toBe(true)

  await app.goOffline()
  // The app is offline, so it has to learn of the new day from the phone's clock. `setSystemTime`
  // changes the date but runs no timers, which is why the wait follows.
  vi.setSystemTime(new Date('2026-03-12T07:00:00'))
  await app.wait(5_000)
  expect(app.text('.screen-head')).toContain('Сегодня: 12 мар. 2026 г.')

  // One day after the new today. The screen has to stay on 12 March.
  await app.fill('[data-readiness-date]', '2026-03-13')
  expect(app.text('.screen-head')).toContain('12 мар.')
})

it('opens the form of today even if an older entry is unsaved, and links to that entry', async () => {
  const app = await openReadiness()
  const getTitle = () => app.text('.screen-head summary')
  await app.fill('[data-readiness-date]', '2025-12-24')
  // One answer without a save is enough to leave a draft for 24 December.
  await fillIn(app, { bodyWeight: '70' })
  await app.press('[data-screen=dashboard]')
  await app.press('.actions [data-screen=readiness]')
  expect(getTitle()).toMatch(/^Сегодня: 11 мар/)

  // After the restart, the app has to find the old draft in storage and still open today.
  await app.close()
  await app.open()
  await openScreen(app)
  // The empty weight shows that the 70 from December has not slipped into the form of today.
  expect([getTitle(), getValue(app, 'bodyWeight')]).toEqual([expect.stringMatching(/^Сегодня: 11 мар/), ''])

  await app.press('[data-readiness-unsent]')
  expect(getTitle()).toContain('Архивная запись: 24 дек. 2025 г.')
  // The link is gone while its own target is open.
  expect([getValue(app, 'bodyWeight'), app.has('[data-readiness-unsent]')]).toEqual(['70', false])
  await app.press('[data-readiness-today]')
  expect(getTitle()).toMatch(/^Сегодня: 11 мар/)
})

it('shows no form for an old day until the app knows whether it has an entry', async () => {
  const app = await openReadiness()
  const old = await readOldEntry(app)
  const answered = app.server.hold('GET /readiness/day')
  await app.fill('[data-readiness-date]', old.entryDate)
  // The response is still held back. An empty form at this point could invite the athlete to write
  // over an entry that exists on the server.
  expect([app.has(FORM), app.text('.empty-state')]).toEqual([false, 'Загружаю…'])

  answered.release()
  await app.settled()
  // The weight is visible but there is no save button: the old entry is shown read-only.
  expect([getValue(app, 'bodyWeight'), app.has(SAVE)]).toEqual([String(old.bodyWeight), false])

  await app.goOffline()
  await app.fill('[data-readiness-date]', '2025-12-20')
  expect([app.has(FORM), app.text('.empty-state')]).toEqual([false, 'Не загружено на телефон'])
  await app.goOnline()
  await app.wait(5_000)
  // Once the server has answered that 20 December has no entry, the form for that day may appear.
  expect(app.has(SAVE)).toBe(true)
})

it('shows the form for today and yesterday offline, even without stored data', async () => {
  const app = await openReadiness()
  await app.goOffline()
  // Without the snapshot and without a network, the app has no source that could tell whether
  // these days have an entry.
  app.storage.removeItem(SNAPSHOT)
  await app.close()
  await app.open()
  await openScreen(app)
  expect(app.has(SAVE)).toBe(true)

  await app.fill('[data-readiness-date]', '2026-03-10')
  expect(app.has(SAVE)).toBe(true)
})

/** Returns an entry from the server that is older than all entries on the phone. */
async function readOldEntry(app: TestApp): Promise<ReadinessEntry> {
  const held = app.stored<MobileDataSnapshot>(SNAPSHOT)?.readinessHistory.map(({ entryDate }) => entryDate)
  // ISO dates sort by time when sorted as text, so the first one is the oldest. The loop steps
  // back before it asks: if the oldest day is 2026-02-10, the first request is for 2026-02-09. It
  // ends only when the server returns an entry.
  for (let day = held?.sort()[0] ?? ''; ; ) {
    day = addDays(day, -1)
    const answer = await fetch(`${location.origin}/api/v1/readiness/day?date=${day}`)
    const { entry } = await answer.json()
    if (entry) return entry
  }
}

it('shows which values come from the watch, until the athlete changes them', async () => {
  const app = await openReadiness()
  const [sleep, pulse] = ['sleepHours', 'restingHr'].map(name => `${FORM} [name=${name}]`)
  const getStatus = () => app.text('[data-readiness-watch-status]')
  const measured = getValue(app, 'restingHr')
  expect(getStatus()).toMatch(/^Часы: сон и пульс подставлены · обновлено /)

  const field = app.find<HTMLInputElement>(pulse ?? '')
  // Assigning `value` fires no event, so the test sends `input` itself. It has to bubble to reach
  // listeners on the form or above.
  field.value = '61'
  field.dispatchEvent(new Event('input', { bubbles: true }))
  expect(getStatus()).toBe('Часы: часть значений изменена вручную')
  expect(field.closest('label')?.textContent).toContain('вручную')

  await app.press('[data-screen=readiness]')
  // The changed pulse survives when the screen is opened again, and the status now names sleep
  // alone as a value of the watch.
  expect([getValue(app, 'restingHr'), getStatus()]).toEqual([
    '61',
    expect.stringMatching(/^Часы: сон подставлены/),
  ])

  // With sleep changed as well, no value of the watch is left to confirm.
  await app.fill(sleep ?? '', '4')
  await app.press('[data-screen=readiness]')
  expect(app.has('[name=confirmWatch]')).toBe(false)

  // Emptying the field undoes the manual value, and the measured pulse returns. Sleep stays at the
  // typed 4, so the status names only the pulse.
  await app.fill(pulse ?? '', '')
  await app.press('[data-screen=readiness]')
  expect([getValue(app, 'restingHr'), getStatus()]).toEqual([measured, expect.stringMatching(/^Часы: пульс/)])
})

it('makes the form read-only again after a correction, even if the app was opened the day before', async () => {
  const app = await openReadiness()
  const save = async (answers: Partial<typeof MORNING>) => {
    await fillIn(app, answers)
    await app.press(SAVE)
    await app.wait(5_000)
  }
  await save(MORNING)
  // Two minutes before midnight leave room for the three waits of five seconds below, so the
  // correction still belongs to 12 March.
  vi.setSystemTime(new Date('2026-03-12T23:58:00'))
  await app.wait(5_000)
  await save(MORNING)
  await app.press('[data-readiness-edit]')
  await save({ bodyWeight: '71' })

  expect(app.text(`${FORM} [data-readiness-edit]`)).toBe('Редактировать готовность')
})

it('shows the new day if the response to a correction arrives after midnight', async () => {
  const app = await openReadiness({ now: '2026-03-11T23:58:00' })
  await fillIn(app)
  await app.press(SAVE)
  await app.press('[data-readiness-edit]')
  await fillIn(app, { bodyWeight: '70' })
  // Set after the first save, so that it catches the correction and not the original entry.
  const response = app.server.hold(WRITE)
  await app.press(SAVE)
  // The date changes between request and response: the correction is for 11 March, but its answer
  // arrives on the 12th.
  vi.setSystemTime(new Date('2026-03-12T00:00:05'))
  response.release()
  await app.wait(5_000)

  expect(app.text('.screen-head')).toContain('Сегодня: 12 мар. 2026 г.')
})

it('updates the values of the watch in an unsaved form until the athlete confirms them', async () => {
  const app = await openReadiness()
  const reopenWith = async (restingBpm: number) => {
    // The snapshot is edited while the app is closed, so that the app reads the new pulse when it
    // opens.
    await app.close()
    const stored = app.storage.getItem(SNAPSHOT) ?? ''
    app.storage.setItem(SNAPSHOT, stored.replace(/"restingBpm":\d+/g, `"restingBpm":${restingBpm}`))
    // A connected server could send its own pulse and replace the edited one.
    app.server.isConnected = false
    await app.open()
    await openScreen(app)
  }
  await fillIn(app, { sleepQuality: '4' })
  await reopenWith(49)
  // The pulse follows the watch although a draft exists, and the athlete's own answer stays.
  expect([getValue(app, 'restingHr'), getValue(app, 'sleepQuality')]).toEqual(['49', '4'])

  await app.press('[name=confirmWatch]')
  await reopenWith(53)
  // The stored pulse is now 53. The field keeps 49, the value that was confirmed.
  expect(getValue(app, 'restingHr')).toBe('49')
})

it.each([
  ['online', false],
  ['offline', true],
])(
  'keeps answers that were corrected %s if the request with the first ones arrives later',
  async (_, isOffline) => {
    const app = await openReadiness()
    await fillIn(app)
    // The first save fails as if the network broke, and the server hasn't seen it yet. `deliver`
    // hands it over later.
    const first = app.server.delay(WRITE)
    await app.press(SAVE)
    await app.press(`${FORM} [data-queue-open]`)
    await fillIn(app, { painLevel: '8' })
    // In the online case the network is back before the second save. In the offline case the
    // correction is queued first, and `goOnline` sends it.
    app.server.isConnected = !isOffline
    await app.press(SAVE)
    await app.goOnline()
    // The old answers with pain level 0 reach the server last and must not replace the 8.
    await first.deliver()

    // Asks the server outside the app, because the app's own screen could show 8 even if the
    // server had stored 0.
    const answer = await app.elsewhere('athlete', 'GET /readiness/day?date=2026-03-11')
    expect(answer).toMatchObject({ entry: { painLevel: 8 } })
  },
)

it('hides the recommendation for the training while newer answers are queued', async () => {
  const app = await openReadiness()
  await fillIn(app)
  await app.press(SAVE)
  await app.goOffline()
  await app.press('[data-readiness-edit]')
  // The saved index was calculated without fever, so advice based on it no longer fits these
  // answers.
  await fillIn(app, { feverFlag: 'true' })
  await app.press(SAVE)
  expect(app.text('.readiness-card')).toContain('Новые ответы ожидают отправки')

  await app.press('[data-screen=dashboard]')
  expect(app.text('.readiness-overview')).toContain('Новые ответы ожидают отправки')
  expect(app.text('main')).not.toMatch(/Плановая нагрузка|Зелёная зона/)
  await app.press('[data-screen=results]')
  expect(app.text('main')).toContain('Готовность: новые ответы ожидают отправки')
  expect(app.has('[data-mobile-adapted-plan]')).toBe(false)
})

it('deletes the draft of an entry that was delivered while the app was closed', async () => {
  const app = await openReadiness()
  await fillIn(app)
  // Never released: the server has stored the entry, but the app closes without learning of it.
  app.server.hold(WRITE)
  await app.press(SAVE)
  await app.close()
  await app.open()
  await openScreen(app)

  expect(app.text(`${FORM} [data-readiness-edit]`)).toBe('Редактировать готовность')
})

it.each([
  ['saved', undefined],
  ['queued', 503],
])('deletes the draft of an entry that is %s after the sign-out', async (_, refusal) => {
  const app = await openReadiness()
  await fillIn(app)
  // Without a status the server stores the entry. With 503 it never gets the entry, which then has
  // to wait in the queue.
  const sent = app.server.hold(WRITE, refusal)
  await app.press(SAVE)
  await app.press('[data-logout]')
  sent.release()
  await app.settled()

  // `Storage` lists its keys by index only. Looking through all of them finds a draft under any
  // user's key.
  const keys = Array.from({ length: app.storage.length }, (_, index) => app.storage.key(index))
  expect(keys.filter(key => key?.includes('formDraft'))).toEqual([])
})

it('deletes the draft of a queued entry that was opened again, but not changed', async () => {
  const app = await openReadiness()
  await app.goOffline()
  await fillIn(app)
  await app.fill(`${FORM} [name=observedAt]`, '2026-03-11T07:30')
  await app.press(SAVE)
  // Opening the entry for editing, without typing anything, must not leave a draft behind once the
  // queue is sent.
  await app.press(`${FORM} [data-queue-open]`)
  await app.goOnline()
  expect(app.text('.screen-head')).toMatch(/Индекс \d+\/100/)
  expect(app.text('[data-form-draft-status]')).toBe('')

  await app.close()
  vi.setSystemTime(new Date('2026-03-12T07:00:00'))
  await app.open()
  await openScreen(app)
  // A leftover draft of 11 March could still hold the screen on that day.
  expect(app.text('.screen-head')).toContain('Сегодня: 12 мар. 2026 г.')
})
