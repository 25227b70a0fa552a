/*
 * Checks that an athlete's report survives when the coach cancels, restores or removes the session
 * in the meantime. The athlete works in the app under test, while the coach's changes go straight
 * to the server from another device, so the open app may still show the old state. A report passes
 * from the draft in the card to the queue on the phone and then to the server. The tests therefore
 * look at three places: the texts on the screen, the stored queue, and what the server returns for
 * the day.
 */
import { expect, it, vi } from 'vitest'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import type { AssignedPlan } from '../../src/types/training'
import { startApp, type TestApp } from './harness'

const QUEUE = 'kaldrin.mobile.syncQueue'
const PLAN = 'plan-artyom-2026-03-11'
const DAY = '2026-03-11'
const SAVE = '[data-execution-save-session]'
const CARD = '[data-execution-session-key]'
const MINUTES = '[data-diary-duration]'

it('sends a queued report if its session was cancelled and restored while the athlete was offline', async () => {
  const app = await reportOffline()
  // The last argument is the revision that the server must currently have. The session starts at 0
  // and each change of status raises it by one, so the cancellation expects 0 and the restore
  // expects 1.
  await changeSession(app, 'cancelled', 0)
  await changeSession(app, 'scheduled', 1)
  await app.goOnline()
  // An empty queue alone could also mean that the report was dropped, so the server is asked as
  // well.
  expect(app.stored(QUEUE)).toEqual([])
  expect(await fetchReportedMinutes(app)).not.toEqual([])
})

it('saves a report online if its session was cancelled and restored while the athlete was writing', async () => {
  const app = await openCard()
  await app.press('[data-diary-completion="completed"]')
  await changeSession(app, 'cancelled', 0)
  await changeSession(app, 'scheduled', 1)
  // The app has not been refreshed since the card was opened, so it saves without having seen
  // either change.
  await app.press(SAVE)

  expect(app.text('[data-status-message]')).toBe('Сохранено выполнение тренировки.')
  expect(await fetchReportedMinutes(app)).not.toEqual([])
})

it('keeps a report whose session was cancelled while the athlete was writing, and sends it after a restore', async () => {
  const app = await openCard()
  await app.press('[data-diary-completion="completed"]')
  await changeSession(app, 'cancelled', 0)
  await app.press(SAVE)
  expect(app.text('[data-status-message]')).toMatch(
    /^Тренер отменил эту тренировку\. Отчёт сохранён на телефоне/,
  )

  // The refused report did not count as a change of the session: only the cancellation did, so the
  // restore expects revision 1.
  await changeSession(app, 'scheduled', 1)
  await app.press('.queue-panel [data-queue-retry]')
  expect(app.stored(QUEUE)).toEqual([])
  expect(await fetchReportedMinutes(app)).not.toEqual([])
})

it('keeps the queued report of a cancelled session, and can send it days later if the session is restored', async () => {
  const app = await reportOffline()
  await changeSession(app, 'cancelled', 0)
  await app.goOnline()
  expect(app.text('[data-status-message]')).toMatch(
    /^Тренировка отменена, записи отчёта ждут на телефоне: \d$/,
  )
  expect(app.text('main')).toContain('Ваш отчёт сохранён на телефоне, тренер его не видит.')
  expect(app.text('.queue-panel')).toContain('Отчёт остаётся на телефоне, тренер его не видит.')

  await changeSession(app, 'scheduled', 1)
  // The restore happens before the app is closed, but the open app is not refreshed. The athlete
  // finds the report again only after a restart two days later.
  await app.close()
  vi.setSystemTime(new Date('2026-03-13T09:00:00'))
  await app.open()
  await app.press('[data-screen="results"]')
  // After the restart the app is on March 13, so the day of the report has to be selected by hand.
  await app.fill('[data-athlete-execution-date]', DAY)
  await app.press(`${CARD} > summary`)
  // These are the minutes that reportOffline typed in, so the card is filled from the queued
  // report.
  expect(app.find<HTMLInputElement>(MINUTES).value).toBe('70')
  expect(app.has(SAVE)).toBe(true)

  await app.press(`${CARD} [data-queue-retry]`)
  expect(app.stored(QUEUE)).toEqual([])
  expect(await fetchReportedMinutes(app)).not.toEqual([])
})

it('shows that a draft is only on the phone if its session was cancelled', async () => {
  const app = await openCard()
  await app.press('[data-diary-completion="completed"]')
  await changeSession(app, 'cancelled', 0)
  // The cancellation came from another device; the refresh brings it to this screen while the
  // report is still an unsaved draft.
  await app.press('[data-refresh]')

  expect(app.text('[data-cancelled-session][open]')).toContain(
    'Ваш отчёт сохранён на телефоне, тренер его не видит.',
  )
})

it('opens the card of a cancelled session if the coach has given a reason', async () => {
  const app = await openCard()
  // The reason is what matters here: no draft exists that could open the card instead.
  await changeSession(app, 'cancelled', 0, 'Зал закрыт')
  await app.press('[data-refresh]')

  expect(app.text('[data-cancelled-session][open]')).toContain('Зал закрыт')
})

it('says that the coach has removed a training session with a draft, and can still send its report', async () => {
  const app = await openCard()
  await app.press('[data-diary-completion="completed"]')
  await app.elsewhere('coach', `DELETE /plans/assigned/${PLAN}`)
  await app.press('[data-refresh]')
  expect(app.text(`${CARD} > summary .chip`)).toBe('Архив · Черновик на телефоне')
  expect(app.text(CARD)).toContain('Тренер убрал эту тренировку')

  // Saving still works although the plan was deleted: the chip changes from draft to saved, and
  // the server has the report.
  await app.press(SAVE)
  expect(app.text(`${CARD} > summary .chip`)).toBe('Архив · Отчёт сохранён')
  expect(app.text(CARD)).not.toContain('Тренер убрал эту тренировку')
  expect(await fetchReportedMinutes(app)).not.toEqual([])
})

it('opens the latest values of a report that was rejected twice', async () => {
  const app = await reportOffline()
  await changeSession(app, 'cancelled', 0)
  await app.goOnline()
  await changeSession(app, 'scheduled', 1)
  await app.press('[data-refresh]')
  await app.press('.queue-panel [data-queue-open]')
  // The first rejected report had 70 minutes. This one has 80 and is rejected too, so reopening
  // must not bring back the 70.
  await app.fill(MINUTES, '80')
  // Cancelling and restoring have already used revisions 0 and 1, so this second round goes on
  // with 2 and 3.
  await changeSession(app, 'cancelled', 2)
  await app.press(SAVE)
  await changeSession(app, 'scheduled', 3)
  await app.press('[data-refresh]')
  // Answers yes to any confirmation, which would otherwise stop the test at a dialog.
  vi.stubGlobal('confirm', () => true)
  await app.press('.queue-panel [data-queue-open]')

  expect(app.find<HTMLInputElement>(MINUTES).value).toBe('80')
})

it('keeps the exercises checked for “Выполнена частично” if the earlier report is queued meanwhile', async () => {
  const app = await openCard()
  await app.press('[data-diary-completion="modified"]')
  // The hold has to be in place before the save, so that the first report is still under way while
  // the athlete changes the answers.
  const first = app.server.hold('POST /execution')
  await app.press(SAVE)
  await app.press('[data-diary-completion="partial"]')
  await app.press('[name^=exerciseCompleted]')
  const checkedStates = readCheckboxes()
  // Both states must occur. If all boxes were equal, the later comparison could not tell the
  // athlete's choice from a default.
  expect(new Set(checkedStates)).toEqual(new Set([true, false]))

  // The connection is cut before the held request is released, so the first report ends up in the
  // queue rather than on the server.
  await app.goOffline()
  first.release()
  await app.settled()
  expect(app.stored(QUEUE)).not.toEqual([])

  await app.goOnline()
  await app.press('[data-execution-edit-session]')
  expect(app.text('[data-diary-completion][aria-pressed=true]')).toBe('Выполнена частично')
  expect(readCheckboxes()).toEqual(checkedStates)
})

it('keeps the exercises checked for “Выполнена частично” while the earlier report is being sent', async () => {
  const app = await openCard()
  await app.press('[data-diary-completion="modified"]')
  await app.press('[name^=exerciseCompleted]')
  const checkedStates = readCheckboxes()
  expect(checkedStates).toContain(false)

  const first = app.server.hold('POST /execution')
  // This saves “modified”. The switch to “partial” comes while that request is still held, and
  // must not reset the boxes.
  await app.press(SAVE)
  await app.press('[data-diary-completion="partial"]')
  expect(readCheckboxes()).toEqual(checkedStates)

  first.release()
  await app.settled()
  expect(app.text('[data-diary-completion][aria-pressed=true]')).toBe('Выполнена частично')
  expect(readCheckboxes()).toEqual(checkedStates)
})

it('keeps the checked exercises of a newer draft when the athlete discards the rejected report', async () => {
  const app = await openCard()
  await app.goOffline()
  await app.press('[data-diary-completion="modified"]')
  await app.press(SAVE)
  await changeSession(app, 'cancelled', 0)
  await app.goOnline()
  await changeSession(app, 'scheduled', 1)
  await app.press('[data-refresh]')
  // This newer draft lives beside the rejected “modified” report in the queue. Discarding removes
  // only the queued one.
  await app.press('[data-diary-completion="partial"]')
  await app.press('[name^=exerciseCompleted]')
  const checkedStates = readCheckboxes()
  expect(checkedStates).toContain(true)

  vi.stubGlobal('confirm', () => true)
  await app.press('.queue-panel [data-queue-discard]')
  expect(app.stored(QUEUE)).toEqual([])
  expect(app.text('[data-diary-completion][aria-pressed=true]')).toBe('Выполнена частично')
  expect(readCheckboxes()).toEqual(checkedStates)
})

/**
 * Leaves the app on the results screen with the session card unfolded, which the diary buttons and
 * the minutes field need.
 */
async function openCard(): Promise<TestApp> {
  const app = await startApp({ as: 'athlete' })
  Object.defineProperty(navigator, 'language', { value: 'ru-RU', configurable: true })
  await app.press('[data-screen="results"]')
  await app.press(`${CARD} > summary`)
  return app
}

function readCheckboxes(): boolean[] {
  // The states come in document order, so comparing two lists also shows whether a different box
  // is checked.
  const checkboxes = document.querySelectorAll<HTMLInputElement>('[name^=exerciseCompleted]')
  return [...checkboxes].map(({ checked }) => checked)
}

async function reportOffline(): Promise<TestApp> {
  const app = await openCard()
  await app.goOffline()
  await app.press('[data-diary-completion="completed"]')
  await app.fill(MINUTES, '70')
  await app.press(SAVE)
  return app
}

/** Changes the status of the first session as the coach, on another device. */
async function changeSession(
  app: TestApp,
  status: string,
  expectedRevision: number,
  reason = '',
): Promise<void> {
  // The session id is read from the snapshot that the app has stored, so the app must have loaded
  // its plans first.
  const plans = app.stored<MobileDataSnapshot>('kaldrin.mobile.snapshot')?.assignedPlans ?? []
  const plan = plans.find(({ id }) => id === PLAN) as AssignedPlan
  // A cancelled session moves to a list of its own. Joining both lists and sorting by orderIndex
  // finds the same first session before and after a cancellation, even if the snapshot is not up
  // to date.
  const session = [...plan.day.sessions, ...(plan.day.cancelledSessions ?? [])].sort(
    (left, right) => left.orderIndex - right.orderIndex,
  )[0]
  const path = `/plans/assigned/${PLAN}/sessions/${session?.id}/status`
  await app.elsewhere('coach', `PATCH ${path}`, { status, expectedRevision, reason })
}

async function fetchReportedMinutes(app: TestApp): Promise<number[]> {
  // Asks the server from another device, so a report that is only on this phone does not appear in
  // the result.
  const answer = await app.elsewhere('athlete', `GET /execution?scope=all&entryDate=${DAY}`)
  return (answer as { results: { durationMinutes: number }[] }).results.map(result => result.durationMinutes)
}
