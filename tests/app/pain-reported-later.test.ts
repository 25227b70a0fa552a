/*
 * Checks what happens when an athlete's report with pain reaches the server after someone else has
 * changed the same training blocks. A session is saved as one report per block, so part of it can
 * be delivered while the rest stays in the queue as a conflict. The tests save a session, edit it
 * offline or with held requests, change reports from another device, and reconnect. They then
 * compare the server's reports with the stored queue.
 */
import { expect, it, vi } from 'vitest'
import type { PendingSyncAction } from '../../src/types/sync'
import type { ExecutionResult } from '../../src/types/training'
import { startApp, type TestApp } from './harness'

const QUEUE = 'kaldrin.mobile.syncQueue'
const DAY = '2026-03-11'
const CARD = '[data-execution-session-key]'
const SAVE = '[data-execution-save-session]'
const EVENING = '[data-execution-session-id$="-2"]'
const CORRECTION = '[data-coach-execution-correction-form]'

it('sends new pain after a coach’s correction, but asks the athlete before it replaces the corrected values', async () => {
  const app = await startApp()
  await app.pickUpPhoneOf('athlete')
  await openCard(app)
  await app.press('[data-diary-completion=completed]')
  await app.press(SAVE)

  await app.pickUpPhoneOf('coach', `${DAY}T09:00:00`)
  await app.press('[data-screen=results]')
  await app.fill('[data-athlete-select]', 'athlete-artyom')
  await app.fill('[data-execution-date-filter]', DAY)
  await app.fill(`${CORRECTION} [name=durationMinutes]`, '25')
  await app.fill(`${CORRECTION} [name=correctionReason]`, 'Разминались дольше')
  await app.press(`${CORRECTION} .primary-action`)

  // The athlete's phone is offline before it is picked up again, so the pain is entered without
  // knowledge of the coach's correction.
  app.server.isConnected = false
  await app.pickUpPhoneOf('athlete', `${DAY}T10:00:00`)
  await openCard(app)
  await app.press('[data-execution-edit-session]')
  await enterPain(app)
  await app.press(SAVE)
  await app.goOnline()
  expect(app.text('[data-status-message]')).toBe(
    'Синхронизировано: 2. На сервере данные новее, нужно ваше решение: 1',
  )
  // The other blocks have delivered the pain. Only the values of the corrected block need a decision.
  expect(app.text('.queue-entry')).toMatch(
    /записи Разминка Выполнено Да Сейчас на сервере Разминка .*Время, мин 25 Исправил тренер: \S+ \S+ \S+ Тренировка или/,
  )

  // A conflict waits for the athlete. It must not be sent again by itself, however much time
  // passes.
  const sentCount = app.server.seen('POST /execution').length
  await app.wait(130_000)
  expect(app.server.seen('POST /execution')).toHaveLength(sentCount)

  await app.pickUpPhoneOf('coach', `${DAY}T11:00:00`)
  await app.press('[data-screen=inbox]')
  await app.wait(10_000)
  await app.press('[data-coach-inbox-athlete=athlete-artyom]')
  expect(app.text('main')).toMatch(/Нужен ответ.*Шея или голова.*Что делать дальше/)

  await app.press('[data-screen=results]')
  expect(app.find<HTMLInputElement>(`${CORRECTION} [name=durationMinutes]`).value).toBe('25')

  await app.pickUpPhoneOf('athlete')
  vi.stubGlobal('confirm', () => true)
  // Discarding removes the waiting write for the corrected block. The pain is still shown
  // afterwards, because the other two blocks have delivered it.
  await app.press('[data-queue-discard]')
  await openCard(app)
  expect(app.text(`${CARD} > summary .chip`)).toBe('Отчёт сохранён')
  expect(app.has('[data-diary-blocker=pain_or_restriction][aria-pressed=true]')).toBe(true)
})

it.each([
  [
    'two of three blocks with new pain if a coach has corrected one',
    { corrected: 1, replaced: 0, isNew: true, sent: 2 },
  ],
  [
    'one block with new pain if a coach has corrected all three',
    { corrected: 3, replaced: 0, isNew: true, sent: 1 },
  ],
  [
    'no block without new pain if a coach has corrected one',
    { corrected: 1, replaced: 0, isNew: false, sent: 0 },
  ],
  ['no block if another device has reported all three', { corrected: 0, replaced: 3, isNew: true, sent: 0 }],
  [
    'two of three blocks if another device has reported one',
    { corrected: 0, replaced: 1, isNew: true, sent: 2 },
  ],
])('sends %s, even if the app is closed meanwhile', async (_case, { replaced, corrected, isNew, sent }) => {
  const app = await startApp({ as: 'athlete' })
  // Pain from the morning session doesn't count as known pain in the evening session.
  await openCard(app)
  await app.press('[data-diary-completion=completed]')
  await enterPain(app)
  await app.press(SAVE)
  await openCard(app, EVENING)
  await app.press('[data-diary-completion=completed]')
  // If the pain is not new, it is part of the first evening report, and the later offline edit
  // changes nothing but the notes.
  if (!isNew) await enterPain(app)
  await app.press(SAVE)
  await app.goOffline()
  await app.press('[data-execution-edit-session]')
  if (isNew) await enterPain(app)
  await app.fill('[data-execution-session-notes]', 'К вечеру')
  await app.press(SAVE)
  await app.wait(1000)
  const reports = await fetchEveningReports(app)
  for (const report of reports.slice(0, corrected)) await correct(app, report)
  for (const report of reports.slice(0, replaced)) {
    await app.elsewhere('athlete', 'POST /execution', { ...report, notes: 'С планшета' })
  }
  // Taken after the other devices' changes and followed by a pause, so a report that keeps its
  // `updatedAt` was not overwritten by the queue.
  const before = (await fetchEveningReports(app)).map(({ updatedAt }) => updatedAt)
  await app.wait(1000)

  // The held request keeps the sending unfinished when the app is closed. The next start has to
  // complete it.
  app.server.hold('POST /execution')
  await app.goOnline()
  await app.close()
  await app.open()
  const after = await fetchEveningReports(app)
  expect(after.filter(({ notes }) => notes.includes('К вечеру'))).toHaveLength(sent)
  expect(after.filter(({ updatedAt }) => before.includes(updatedAt))).toHaveLength(after.length - sent)
  expect(after.filter(({ corrections }) => corrections?.length)).toHaveLength(corrected)
  // Each report that was not replaced must remain as a conflict. If 2 of 3 are sent, one entry is
  // left with the status `invalid`.
  const conflicts = app.stored<PendingSyncAction[]>(QUEUE) ?? []
  expect(conflicts.map(({ status }) => status)).toEqual(Array(after.length - sent).fill('invalid'))
})

it('asks the athlete before it replaces corrected values if the other blocks have delivered the pain already', async () => {
  const app = await startApp({ as: 'athlete' })
  await openCard(app, EVENING)
  await app.press('[data-diary-completion=completed]')
  await app.press(SAVE)
  await app.press('[data-execution-edit-session]')
  await enterPain(app)
  // The first two requests pass at once. The third is held and fails after the phone has gone
  // offline, so exactly one write remains in the queue.
  for (const _ of [1, 2]) app.server.hold('POST /execution').release()
  const last = app.server.hold('POST /execution', 503)
  await app.press(SAVE)
  await app.goOffline()
  last.release()
  await app.wait(1000)
  const [pendingWrite] = app.stored<PendingSyncAction[]>(QUEUE) ?? []
  const fetchPendingReport = async () =>
    (await fetchEveningReports(app)).find(
      report => report.assignedBlockId === pendingWrite?.body['assignedBlockId'],
    )
  await correct(app, (await fetchPendingReport()) as ExecutionResult)

  await app.goOnline()
  // The empty object matches any correction object. What counts is that the correction and its 25
  // minutes are still there.
  expect(await fetchPendingReport()).toMatchObject({ durationMinutes: 25, latestCorrection: {} })
  // The same id shows that the original write became the conflict and was not replaced by a new
  // one.
  expect(app.stored(QUEUE)).toMatchObject([{ id: pendingWrite?.id, status: 'invalid' }])
})

/** Corrects a report as the coach, on another device. */
async function correct(app: TestApp, report: ExecutionResult): Promise<void> {
  await app.elsewhere('coach', `PATCH /coach/athletes/${report.athleteId}/execution/${report.id}`, {
    ...report,
    durationMinutes: 25,
    exercises: report.exerciseResults?.map(row => ({ ...row, setsCompleted: 1 })),
    correctionReason: 'Уточнено вместе',
  })
}

async function openCard(app: TestApp, card = CARD): Promise<void> {
  // Set at each call because a restart brings a new `navigator`. `configurable` allows the
  // property to be defined again if it is still the same one.
  Object.defineProperty(navigator, 'language', { value: 'ru-RU', configurable: true })
  await app.press('[data-screen=results]')
  await app.press(`${card} > summary`)
}

/** Enters neck pain that stopped the training. */
async function enterPain(app: TestApp): Promise<void> {
  await app.press('[data-diary-blocker=pain_or_restriction]')
  await app.fill('[data-diary-select=body-area]', 'neck_or_head')
  await app.fill('[data-diary-select=change]', 'appeared')
  await app.fill('[data-diary-select=impact]', 'stopped_session')
}

async function fetchEveningReports(app: TestApp): Promise<ExecutionResult[]> {
  const answer = await app.elsewhere('athlete', `GET /execution?scope=all&entryDate=${DAY}`)
  const { results } = answer as { results: ExecutionResult[] }
  // The ids of the blocks contain the day and the number of the session, so this leaves out the
  // morning's reports.
  return results.filter(({ assignedBlockId }) => assignedBlockId.includes(`${DAY}-2-`))
}
