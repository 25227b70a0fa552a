import { expect, it, vi } from 'vitest'
import { addDays } from '../../src/lib/dates'
import type { ReadinessEntry } from '../../src/types/readiness'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import { startApp, type TestApp } from './harness'

const FORM = '[data-readiness-form]'
const SAVE = `${FORM} .primary-action`
const WRITE = 'POST /readiness'
const SNAPSHOT = 'kaldrin.mobile.snapshot'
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
  Object.defineProperty(navigator, 'language', { value: 'ru-RU', configurable: true })
  await app.press('[data-screen=readiness]')
}

async function answer(app: TestApp, answers: Partial<typeof MORNING> = MORNING): Promise<void> {
  for (const [name, value] of Object.entries(answers)) await app.fill(`${FORM} [name=${name}]`, value)
}

const value = (app: TestApp, name: string): string =>
  app.find<HTMLInputElement>(`${FORM} [name=${name}]`).value

it('lets the browser keep no figure of an athlete for the next one on a shared tablet', async () => {
  const app = await startApp({ as: 'athlete' })
  await app.press('[data-screen=readiness]')
  const fields = [...document.querySelectorAll('input[data-number]')]
  expect(fields.length).toBeGreaterThan(2)
  expect(fields.filter(field => field.getAttribute('autocomplete') !== 'off')).toEqual([])
})

it('shows a check-in that waits for the network, and sends what it was corrected to', async () => {
  const app = await openReadiness()
  await app.goOffline()
  await answer(app)
  await app.press(SAVE)
  expect(app.text('[data-status-message]')).toBe('Сохранено локально. Отправим при появлении интернета.')
  expect(app.text('.screen-head')).toContain('Сегодня: 11 мар. 2026 г. · Ожидает отправки')
  expect(app.text('.readiness-card')).not.toContain('чек-ин не заполнен')
  expect([value(app, 'bodyWeight'), value(app, 'sleepHours')]).toEqual(['72.45', '8'])
  expect(app.find<HTMLInputElement>(`${FORM} [name=bodyWeight]`).disabled).toBe(true)
  await app.press('[data-screen=dashboard]')
  expect(app.text('.readiness-overview')).toContain('Ожидает отправки')
  expect(app.text()).not.toMatch(/не заполнен/)

  await app.press('[data-screen=readiness]')
  await app.press(`${FORM} [data-queue-open]`)
  await answer(app, { bodyWeight: '71,9' })
  await app.press(SAVE)
  // The first read asks whether somebody has written anew; the next ones would show the entry by themselves.
  app.server.hold('GET /readiness/day').release()
  app.server.hold('GET /readiness/day')
  await app.goOnline()
  expect(app.server.seen(WRITE).map(({ body }) => body)).toMatchObject([{ painLevel: 0, bodyWeight: 71.9 }])
  expect(app.text('.screen-head')).toMatch(/Индекс \d+\/100/)
  expect(value(app, 'bodyWeight')).toBe('71.9')
  expect(app.has('.queue-panel')).toBe(false)
})

it('sends once, and keeps what was typed while the answer was awaited', async () => {
  const app = await openReadiness()
  await answer(app)
  const held = app.server.hold(WRITE)
  await app.press(SAVE)
  expect(app.text(SAVE)).toBe('Сохранение...')
  app.find<HTMLFormElement>(FORM).requestSubmit()
  await answer(app, { bodyWeight: '73' })
  held.release()
  await app.settled()
  expect(app.server.seen(WRITE)).toHaveLength(1)
  expect(app.server.seen(WRITE)[0]?.headers.get('X-Expected-Athlete-Id')).toBe(app.user?.athleteId)
  expect([value(app, 'bodyWeight'), app.text('[data-form-draft-status]')]).toEqual([
    '73',
    'Черновик на телефоне · ещё не отправлен',
  ])
  await app.press('[data-discard-form-draft]')
  expect(app.text(`${FORM} [data-readiness-edit]`)).toBe('Редактировать готовность')
  expect(value(app, 'bodyWeight')).toBe('72.45')
})

it.each([
  ['of another day', { entry: { athleteId: 'athlete-artyom', entryDate: '2026-03-10', explanation: [] } }],
  ['without an entry', {}],
])('sends the check-in again under its key after an answer %s', async (_case, reply) => {
  const app = await openReadiness()
  await answer(app)
  app.server.answer(WRITE, reply)
  await app.press(SAVE)
  expect(app.text('[data-status-message]')).toBe('Сервер недоступен. Данные сохранены локально.')
  await app.wait(5_000)
  const keys = app.server.seen(WRITE).map(({ headers }) => headers.get('Idempotency-Key'))
  expect(keys).toEqual([keys[0], keys[0]])
  expect(app.text('.screen-head')).toMatch(/Индекс \d+\/100/)
})

it('shows a saved check-in whose index and status did not come with it', async () => {
  const app = await openReadiness()
  await answer(app)
  const entry = { athleteId: app.user?.athleteId, entryDate: '2026-03-11', explanation: [], score: null }
  app.server.answer(WRITE, { entry })
  app.server.hold('GET /readiness/day')
  await app.press(SAVE)
  expect(app.text('.screen-head')).toContain('Индекс -/100')
  expect(document.body.innerHTML).not.toMatch(/null|undefined|NaN/)
})

it('keeps every answer of a refused check-in', async () => {
  const app = await openReadiness()
  await answer(app)
  app.server.refuse(WRITE, 400, 'entryDate cannot be in the future')
  await app.press(SAVE)
  expect(app.text('[data-status-error]')).toBe('Дата готовности не может быть в будущем.')
  expect(value(app, 'bodyWeight')).toBe('72,45')

  await app.fill(`${FORM} [name=observedAt]`, '2026-03-11T09:30')
  await app.press(SAVE)
  expect(app.text('[data-status-error]')).toMatch(/^Заполните все показатели/)
  expect(app.server.seen(WRITE)).toHaveLength(1)
})

it('goes on to the new day on a page that was open overnight', async () => {
  const app = await openReadiness()
  await answer(app)
  await app.press(SAVE)
  expect(app.has('[data-readiness-edit]')).toBe(true)
  await app.goOffline()
  vi.setSystemTime(new Date('2026-03-12T07:00:00'))
  await app.wait(5_000)
  expect(app.text('.screen-head')).toContain('Сегодня: 12 мар. 2026 г.')

  await app.fill('[data-readiness-date]', '2026-03-13')
  expect(app.text('.screen-head')).toContain('12 мар.')
})

it('opens this morning, whatever day was left unfinished, and leads there from a line of its own', async () => {
  const app = await openReadiness()
  const heads = () => app.text('.screen-head summary')
  await app.fill('[data-readiness-date]', '2025-12-24')
  await answer(app, { bodyWeight: '70' })
  await app.press('[data-screen=dashboard]')
  await app.press('.actions [data-screen=readiness]')
  expect(heads()).toMatch(/^Сегодня: 11 мар/)
  await app.close()
  await app.open()
  await openScreen(app)
  expect([heads(), value(app, 'bodyWeight')]).toEqual([expect.stringMatching(/^Сегодня: 11 мар/), ''])

  await app.press('[data-readiness-unsent]')
  expect(heads()).toContain('Архивная запись: 24 дек. 2025 г.')
  expect([value(app, 'bodyWeight'), app.has('[data-readiness-unsent]')]).toEqual(['70', false])
  await app.press('[data-readiness-today]')
  expect(heads()).toMatch(/^Сегодня: 11 мар/)
})

it('shows an old check-in before it can be written over, and offers no questions of a day that is not there', async () => {
  const app = await openReadiness()
  const old = await readOldEntry(app)
  const answered = app.server.hold('GET /readiness/day')
  await app.fill('[data-readiness-date]', old.entryDate)
  expect([app.has(FORM), app.text('.empty-state')]).toEqual([false, 'Загружаю…'])
  answered.release()
  await app.settled()
  expect([value(app, 'bodyWeight'), app.has(SAVE)]).toEqual([String(old.bodyWeight), false])

  await app.goOffline()
  await app.fill('[data-readiness-date]', '2025-12-20')
  expect([app.has(FORM), app.text('.empty-state')]).toEqual([false, 'Не загружено на телефон'])
  await app.goOnline()
  await app.wait(5_000)
  expect(app.has(SAVE)).toBe(true)

  await app.goOffline()
  app.storage.removeItem(SNAPSHOT)
  await app.close()
  await app.open()
  await openScreen(app)
  expect(app.has(SAVE)).toBe(true)
  await app.fill('[data-readiness-date]', '2026-03-10')
  expect(app.has(SAVE)).toBe(true)
})

/** An entry that is too old to be among the latest, which the phone holds. */
async function readOldEntry(app: TestApp): Promise<ReadinessEntry> {
  const held = app.stored<MobileDataSnapshot>(SNAPSHOT)?.readinessHistory.map(({ entryDate }) => entryDate)
  for (let day = held?.sort()[0] ?? ''; ; ) {
    day = addDays(day, -1)
    const answer = await fetch(`${location.origin}/api/v1/readiness/day?date=${day}`)
    const { entry } = await answer.json()
    if (entry) return entry
  }
}

it('says which figures are the watch’s, and no longer once they are typed over', async () => {
  const app = await openReadiness()
  const [sleep, pulse] = ['sleepHours', 'restingHr'].map(name => `${FORM} [name=${name}]`)
  const status = () => app.text('[data-readiness-watch-status]')
  const measured = value(app, 'restingHr')
  expect(status()).toMatch(/^Часы: сон и пульс подставлены · обновлено /)

  const field = app.find<HTMLInputElement>(pulse ?? '')
  field.value = '61'
  field.dispatchEvent(new Event('input', { bubbles: true }))
  expect(status()).toBe('Часы: часть значений изменена вручную')
  expect(field.closest('label')?.textContent).toContain('вручную')

  await app.press('[data-screen=readiness]')
  expect([value(app, 'restingHr'), status()]).toEqual(['61', expect.stringMatching(/^Часы: сон подставлены/)])
  await app.fill(sleep ?? '', '4')
  await app.press('[data-screen=readiness]')
  expect(app.has('[name=confirmWatch]')).toBe(false)

  await app.fill(pulse ?? '', '')
  await app.press('[data-screen=readiness]')
  expect([value(app, 'restingHr'), status()]).toEqual([measured, expect.stringMatching(/^Часы: пульс/)])
})

it('locks a correction on the second day of an open page, and lets go of a day that ends before the answer', async () => {
  const app = await openReadiness()
  const save = async (answers: Partial<typeof MORNING>, arrival?: string) => {
    await answer(app, answers)
    const held = app.server.hold(WRITE)
    await app.press(SAVE)
    if (arrival) vi.setSystemTime(new Date(arrival))
    held.release()
    await app.wait(5_000)
  }
  await save(MORNING)
  vi.setSystemTime(new Date('2026-03-12T23:58:00'))
  await app.wait(5_000)
  await save(MORNING)
  await app.press('[data-readiness-edit]')
  await save({ bodyWeight: '71' })
  expect(app.text(`${FORM} [data-readiness-edit]`)).toBe('Редактировать готовность')

  await app.press('[data-readiness-edit]')
  await save({ bodyWeight: '70' }, '2026-03-13T00:00:05')
  expect(app.text('.screen-head')).toContain('Сегодня: 13 мар. 2026 г.')
})

it('follows the watch in a half-filled questionnaire until its figures are confirmed', async () => {
  const app = await openReadiness()
  const reopenWith = async (restingBpm: number) => {
    await app.close()
    const stored = app.storage.getItem(SNAPSHOT) ?? ''
    app.storage.setItem(SNAPSHOT, stored.replace(/"restingBpm":\d+/g, `"restingBpm":${restingBpm}`))
    app.server.isConnected = false
    await app.open()
    await openScreen(app)
  }
  await answer(app, { sleepQuality: '4' })
  await reopenWith(49)
  expect([value(app, 'restingHr'), value(app, 'sleepQuality')]).toEqual(['49', '4'])
  await app.press('[name=confirmWatch]')
  await reopenWith(53)
  expect(value(app, 'restingHr')).toBe('49')
})

it('tells nobody to train as planned while newer answers wait', async () => {
  const app = await openReadiness()
  await answer(app)
  await app.press(SAVE)
  await app.goOffline()
  await app.press('[data-readiness-edit]')
  await answer(app, { feverFlag: 'true' })
  await app.press(SAVE)
  expect(app.text('.readiness-card')).toContain('Новые ответы ожидают отправки')
  await app.press('[data-screen=dashboard]')
  expect(app.text('.readiness-overview')).toContain('Новые ответы ожидают отправки')
  expect(app.text('main')).not.toMatch(/Плановая нагрузка|Зелёная зона/)
  await app.press('[data-screen=results]')
  expect(app.text('main')).toContain('Готовность: новые ответы ожидают отправки')
  expect(app.has('[data-mobile-adapted-plan]')).toBe(false)
})

it('keeps no draft of a check-in that arrived while the phone closed the page', async () => {
  const app = await openReadiness()
  await answer(app)
  app.server.hold(WRITE)
  await app.press(SAVE)
  await app.close()
  await app.open()
  await openScreen(app)
  expect(app.text(`${FORM} [data-readiness-edit]`)).toBe('Редактировать готовность')
})

it.each([
  ['arrives', undefined],
  ['waits', 503],
])('keeps no draft of a check-in that %s after the sign-out', async (_, refusal) => {
  const app = await openReadiness()
  await answer(app)
  const sent = app.server.hold(WRITE, refusal)
  await app.press(SAVE)
  await app.press('[data-logout]')
  sent.release()
  await app.settled()
  const keys = Array.from({ length: app.storage.length }, (_, index) => app.storage.key(index))
  expect(keys.filter(key => key?.includes('formDraft'))).toEqual([])
})

it('keeps no draft of a check-in that was opened again, left as it was and sent', async () => {
  const app = await openReadiness()
  await app.goOffline()
  await answer(app)
  await app.fill(`${FORM} [name=observedAt]`, '2026-03-11T07:30')
  await app.press(SAVE)
  await app.press(`${FORM} [data-queue-open]`)
  await app.goOnline()
  expect(app.text('.screen-head')).toMatch(/Индекс \d+\/100/)
  expect(app.text('[data-form-draft-status]')).toBe('')
  await app.close()
  vi.setSystemTime(new Date('2026-03-12T07:00:00'))
  await app.open()
  await openScreen(app)
  expect(app.text('.screen-head')).toContain('Сегодня: 12 мар. 2026 г.')
})
