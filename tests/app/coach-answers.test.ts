/*
 * Runs the app against a test server and checks that a coach's comments, corrections and responses
 * survive lost answers, time offline, restarts and changes from other devices. The tests act
 * through the page with `press` and `fill`, and steer the answers to the app's requests through
 * `app.server`. Requests sent with `app.elsewhere` stand for another user or device and do not
 * count in `app.server.seen`. Results are read from the page, the seen requests, and the stored
 * queue and snapshot. `openStrengthReport` and `openReportInInbox` prepare the starting point for
 * corrections and for inbox responses. A disturbance must be set up before the press that sends
 * the request.
 */
import { expect, it, vi } from 'vitest'
import {
  type AthleteSessionDiaryInput,
  serializeAthleteSessionDiary,
} from '../../src/lib/diary/athlete-session-diary'
import {
  getCoachDiaryDisplayText,
  serializeCoachDiaryResponse,
} from '../../src/lib/diary/coach-diary-response'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import type { PendingSyncAction } from '../../src/types/sync'
import type { CoachDiaryEntry } from '../../src/types/training'
import { startApp, type TestApp } from './harness'

/**
 * The storage keys of the unsent actions and of the last loaded data. They have to match the keys
 * that the app uses.
 */
const QUEUE = 'kaldrin.mobile.syncQueue'
const SNAPSHOT = 'kaldrin.mobile.snapshot'
/** The correction form of a block with exercises. Only such a form has fields for their weights. */
const CORRECTION = '[data-coach-execution-correction-form]:has([name^=correctionExerciseWeight])'
const COMMENT = '[data-coach-diary-form]'

it('keeps the report marked as saved after the athlete has confirmed the coach’s response offline', async () => {
  const app = await startApp({ as: 'athlete' })
  await app.press('[data-screen=messages]')
  await app.press('[data-athlete-coach-message-open-date]')
  expect(app.text('[data-execution-session-key]')).toMatch(/Отчёт сохранён.*Новый ответ/)

  await app.goOffline()
  await app.press('[data-ack-coach-response]')
  expect(app.text('[data-status-message]')).toBe(
    'Ознакомление сохранено. Отправим тренеру при появлении интернета.',
  )
  // Used before and after the server's data is loaded, so a confirmation that is only stored
  // locally must look the same as one that the server knows.
  const savedAndConfirmed = /Отчёт сохранён.*Решение тренера.*Ознакомился/
  expect(app.text('[data-execution-session-key]')).toMatch(savedAndConfirmed)
  expect(app.has('[data-ack-coach-response]')).toBe(false)

  await app.goOnline()
  expect(app.server.seen('POST /diary/*/acknowledgement')).toHaveLength(1)
  expect(app.stored(QUEUE)).toEqual([])
  await app.press('[data-refresh]')
  expect(app.text('[data-execution-session-key]')).toMatch(savedAndConfirmed)
  expect(app.has('[data-ack-coach-response]')).toBe(false)
})

it('shows a confirmed coach response as read even while the server refuses the confirmation', async () => {
  const app = await startApp({ as: 'athlete' })
  await app.press('[data-screen=messages]')
  const unread = app.text('[data-screen=messages] .tab-badge')
  await app.press('[data-athlete-coach-message-open-date]')
  // Nine refusals are more than the press and the refresh should use up, so the confirmation is
  // still in the queue when the checks run.
  for (let attempt = 0; attempt < 9; attempt += 1) app.server.refuse('POST /diary/*/acknowledgement', 503)
  await app.press('[data-ack-coach-response]')
  await app.press('[data-refresh]')

  expect(app.stored(QUEUE)).toHaveLength(1)
  expect(app.has('[data-ack-coach-response]')).toBe(false)
  // The badge drops by one although nothing was delivered. If it becomes empty, `Number('')` gives
  // 0, so the check also holds when this was the only unread response.
  expect(Number(app.text('[data-screen=messages] .tab-badge'))).toBe(Number(unread) - 1)
})

it('rejects an empty comment', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=results]')
  // Two spaces instead of an empty text: a comment that consists of whitespace must be refused
  // too.
  await app.fill(`${COMMENT} [name=notes]`, '  ')
  await app.press(`${COMMENT} .primary-action`)
  expect(app.text('[data-status-error]')).toBe('Добавьте текст записи тренера.')
})

it('disables the button of a comment while it is being sent', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=results]')
  // Has to come before the press. Otherwise the request could be answered before the state of the
  // button is checked.
  const answer = app.server.hold('POST /coach/diary')
  await app.fill(`${COMMENT} [name=notes]`, 'Размяться дольше')
  await app.press(`${COMMENT} .primary-action`)
  expect(app.find<HTMLButtonElement>(`${COMMENT} .primary-action`).disabled).toBe(true)

  answer.release()
  await app.settled()
  expect(app.find<HTMLButtonElement>(`${COMMENT} .primary-action`).disabled).toBe(false)
})

it('saves a queued comment only once if the response to its first request was lost', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=results]')
  await app.goOffline()
  await app.fill(`${COMMENT} [name=notes]`, 'Хватит на сегодня')
  await app.press(`${COMMENT} .primary-action`)
  expect(app.text('[data-status-message]')).toBe('Сохранено локально. Отправим при появлении интернета.')
  // The field is emptied as soon as the comment is in the queue, not only after it was delivered.
  expect(app.find<HTMLTextAreaElement>(`${COMMENT} [name=notes]`).value).toBe('')

  // The server handles the request, but its answer does not reach the app. The app therefore has
  // to send a comment again that is already stored.
  app.server.lose('POST /coach/diary')
  await app.goOnline()
  await app.press('[data-refresh]')
  // Makes sure that the comment really was sent again. With a single request, the check for
  // duplicates below would prove nothing.
  expect(app.server.seen('POST /coach/diary').length).toBeGreaterThan(1)
  expect(app.stored(QUEUE)).toEqual([])
  const entries = app.stored<MobileDataSnapshot>(SNAPSHOT)?.coachDiaryEntries ?? []
  expect(entries.filter(({ notes }) => notes === 'Хватит на сегодня')).toHaveLength(1)
})

it('keeps a new comment that the coach types while the previous one is being sent', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=results]')
  await app.fill(`${COMMENT} [name=notes]`, 'Хорошо')
  const answer = app.server.hold('POST /coach/diary')
  await app.press(`${COMMENT} .primary-action`)
  // Typed while the first request is still open. The answer to "Хорошо" may only clear the text
  // that was sent, not this newer one.
  await app.fill(`${COMMENT} [name=notes]`, 'Завтра легче')
  answer.release()
  await app.settled()

  expect(app.text('[data-status-message]')).toBe('Сохранено на сервере')
  expect(app.find<HTMLTextAreaElement>(`${COMMENT} [name=notes]`).value).toBe('Завтра легче')
})

it('clears the field after the comment was saved, even if it has the focus', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=results]')
  await app.fill(`${COMMENT} [name=notes]`, 'Хорошо')
  const answer = app.server.hold('POST /coach/diary')
  await app.press(`${COMMENT} .primary-action`)
  const field = app.find<HTMLTextAreaElement>(`${COMMENT} [name=notes]`)
  field.focus()
  answer.release()
  await app.settled()

  // The element was looked up before the answer arrived. If the page had replaced it, the value
  // below would belong to a field that the coach no longer sees.
  expect(field.isConnected).toBe(true)
  expect(field.value).toBe('')
  // Passes if the draft status is absent or hidden. Either way, the page must not claim that there
  // is still an unsaved draft.
  expect(app.has(`${COMMENT} [data-form-draft-status]:not([hidden])`)).toBe(false)
})

it('stores an unsaved comment when the app is closed if the storage was full while it was typed', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=results]')
  // The storage refuses writes only while the text is typed, so the draft cannot be stored at that
  // time. It has space again before `pagehide`, which is the app's last chance to store the draft
  // before it closes.
  app.storage.isFull = true
  await app.fill(`${COMMENT} [name=notes]`, 'Хорошо')
  app.storage.isFull = false
  window.dispatchEvent(new Event('pagehide'))
  await app.close()
  await app.open()
  await app.press('[data-screen=results]')

  expect(app.find<HTMLTextAreaElement>(`${COMMENT} [name=notes]`).value).toBe('Хорошо')
})

it('shows the old value, the new value and the reason of a correction', async () => {
  const app = await openStrengthReport()
  await app.fill(`${CORRECTION} [name^=correctionExerciseWeight]`, '62.5')
  await app.fill(`${CORRECTION} [name=correctionReason]`, 'Уточнено вместе')
  await app.press(`${CORRECTION} .primary-action`)

  expect(app.text('[data-status-message]')).toBe(
    'Факт исправлен. Исходный план не изменён, запись добавлена в историю.',
  )
  // The report in the test data has a weight of 67.5 kg, and the form above changed it to 62.5 kg.
  // The pattern also fixes the order: reason first, then the change.
  expect(app.text('main')).toMatch(/История исправлений.*Уточнено вместе вес: 67\.5 кг → 62\.5 кг/)
})

// The number is the pause in milliseconds before the coach tries again. With 0 the form still
// works with the old report, with 10,000 the app has loaded the report that already contains the
// correction.
it.each([
  ['at once', 0],
  ['after the report was loaded again', 10_000],
])(
  'saves a correction only once if its response was lost and the coach repeats it %s',
  async (_case, pause) => {
    const app = await openStrengthReport()
    await app.fill(`${CORRECTION} [name^=correctionExerciseWeight]`, '62.5')
    await app.fill(`${CORRECTION} [name=correctionReason]`, 'Уточнено вместе')
    // The server stores the correction, but the coach sees an error and has every reason to press
    // the button again.
    app.server.lose('PATCH /coach/athletes/*/execution/*')
    await app.press(`${CORRECTION} .primary-action`)
    expect(app.text('[data-status-error]')).not.toBe('')

    await app.wait(pause)
    await app.press(`${CORRECTION} .primary-action`)
    expect(app.text('[data-status-message]')).toMatch(/^Факт исправлен\./)
    // One match means one history entry. A second stored correction would repeat the reason.
    expect(app.text('main').match(/Уточнено вместе/g)).toHaveLength(1)
    expect(app.find<HTMLInputElement>(`${CORRECTION} [name=correctionReason]`).value).toBe('')
  },
)

it('keeps the typed reason of a correction when another coach changes the weight, and shows the new weight', async () => {
  const app = await openStrengthReport()
  const getValue = (name: string) => app.find<HTMLInputElement>(`${CORRECTION} [name^=${name}]`).value
  const correctWeight = async (weight: string) => {
    await app.fill(`${CORRECTION} [name^=correctionExerciseWeight]`, weight)
    await app.fill(`${CORRECTION} [name=correctionReason]`, 'Уточнено вместе')
  }
  await correctWeight('62.5')
  await app.press(`${CORRECTION} .primary-action`)
  // Keeps the request that the app has sent, so that its method, path and body can serve as a
  // template for the colleague's correction.
  const [sent] = app.server.seen('PATCH /coach/athletes/*/execution/*')
  expect(getValue('correctionReason')).toBe('')

  // Only the reason is typed now and the weight stays untouched. The form therefore has to keep
  // the first and take over the new value of the second.
  await app.fill(`${CORRECTION} [name=correctionReason]`, 'Время по записи')
  // Swaps the weight in the serialized body, so that the colleague's correction differs from the
  // sent one just in 62.5 becoming 60.
  const correctionOfColleague = JSON.parse(JSON.stringify(sent?.body).replaceAll('62.5', '60'))
  await app.elsewhere('coach', sent?.name ?? '', correctionOfColleague)
  // Leaving the screen, coming back and waiting gives the app the opportunity to load the report
  // again and to rebuild the form.
  await app.press('[data-screen=plans]')
  await app.press('[data-screen=results]')
  await app.wait(10_000)
  expect([getValue('correctionReason'), getValue('correctionExerciseWeight')]).toEqual([
    'Время по записи',
    '60',
  ])
  // The form sits in a collapsible section. It must stay open, or the coach would not see that an
  // unsent reason is waiting there.
  expect(app.find(CORRECTION).closest('details')?.open).toBe(true)

  await app.press(`${CORRECTION} [data-discard-form-draft]`)
  expect(getValue('correctionReason')).toBe('')
})

it('lets the coach correct a session to not completed, and back to completed', async () => {
  const app = await openStrengthReport()
  const getDaySummary = () => app.text('[data-execution-plan-group] > summary')
  const reported = getDaySummary()
  expect(reported).toContain('Выполнено')

  const correctAll = async (isCompleted: boolean) => {
    const results = document.querySelectorAll<HTMLInputElement>('[name=executionResultId]')
    // Saving one form can render the page again. The loop therefore takes only the id from the old
    // elements and looks up the form anew for each report.
    for (const { value } of [...results]) {
      const form = `[data-coach-execution-correction-form]:has([value="${value}"])`
      for (const checkbox of document.querySelectorAll<HTMLInputElement>(`${form} [type=checkbox]`)) {
        // A click toggles the checkbox, so boxes that already have the wanted state must be
        // skipped. A click also fires the events that a mere change of `checked` would not.
        if (checkbox.checked !== isCompleted) checkbox.click()
      }
      await app.fill(`${form} [name=correctionReason]`, 'Уточнено вместе')
      await app.press(`${form} .primary-action`)
    }
  }
  await correctAll(false)
  // Two of six blocks are still completed: those of the other session, which has not been corrected.
  expect(getDaySummary()).toMatch(/Частично 2\/6 отмечено · Факт нагрузки: 330 /)
  expect(app.text('main')).toContain('скоростно-силовая: Не выполнена · исправлено тренером')

  await correctAll(true)
  // Compares the whole summary with the one from the start, so the load must return to its old
  // value along with the completion.
  expect(getDaySummary()).toBe(reported)
})

/** Opens the results of a past day for which an athlete has reported each block. */
async function openStrengthReport(): Promise<TestApp> {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=results]')
  await app.fill('[data-athlete-select]', 'athlete-kirill')
  await app.fill('[data-execution-date-filter]', '2026-03-08')
  return app
}

const ANSWER = '[data-coach-inbox-response-form]'
/**
 * The common starting point for reports of pain. Tests spread it and change a single value, so
 * that it is clear which change the app reacts to.
 */
const NECK_PAIN = {
  blockers: ['pain_or_restriction'],
  restriction: { bodyArea: 'neck_or_head', side: 'both', change: 'appeared', impact: 'stopped_session' },
}

it('asks the coach to check their response if the athlete has reported new pain in the meantime', async () => {
  const { app, report } = await openReportInInbox()
  await app.fill(`${ANSWER} [name=notes]`, 'Завтра на ковёр')
  await app.press(`${ANSWER} [value=no_change]`)
  await report(NECK_PAIN)
  await app.press(`${ANSWER} .primary-action`)
  // The app still shows the report without pain at the press. It must notice the newer report on
  // the server before it sends anything.
  expect(app.server.seen('POST /coach/diary')).toEqual([])
  expect(app.text('[data-status-error]')).toContain('спортсмен изменил отчёт о боли')
  // The focus has moved to the new pain, so that the coach is led to what has changed. The typed
  // response stays in the form.
  expect(document.activeElement?.textContent).toContain('Шея или голова')
  expect(app.find<HTMLTextAreaElement>(`${ANSWER} [name=notes]`).value).toBe('Завтра на ковёр')

  // The same press works now without any other step, because the coach has been shown the changed
  // report.
  await app.press(`${ANSWER} .primary-action`)
  expect(app.server.seen('POST /coach/diary')).toHaveLength(1)
  expect(app.text('main')).toContain('Ждём спортсмена')
})

it('asks the coach for a new response if the reported pain gets worse, but not if only the comment changes', async () => {
  const { app, report } = await openReportInInbox()
  await report(NECK_PAIN)
  await app.press('[data-refresh]')
  await app.fill(`${ANSWER} [name=notes]`, 'Завтра на ковёр')
  await app.press(`${ANSWER} [value=no_change]`)
  await app.press(`${ANSWER} .primary-action`)
  expect(app.text('main')).toContain('Ждём спортсмена')

  // Only the comment is new, while body area, side, change and impact are the same. The response
  // therefore still counts as given for this report.
  await report({ ...NECK_PAIN, comment: 'Лёд' })
  await app.press('[data-refresh]')
  expect(app.text('main')).toContain('Ждём спортсмена')
  await report({ ...NECK_PAIN, restriction: { ...NECK_PAIN.restriction, change: 'worsened' } })
  await app.press('[data-refresh]')
  expect(app.text('main')).toMatch(/Нужен ответ.*Что делать дальше.*Решение до нового отчёта/)
})

it('asks the coach to check their response even if a refresh has already shown the new pain', async () => {
  const { app, report } = await openReportInInbox()
  await report(NECK_PAIN)
  await app.press('[data-refresh]')
  await app.fill(`${ANSWER} [name=notes]`, 'Отдыхай')
  await app.press(`${ANSWER} [value=no_change]`)
  // The coach chose "no_change" while the page showed pain in the neck. The report now names the
  // back, and the refresh alone does not count as the coach's consent to the new state.
  await report({ ...NECK_PAIN, restriction: { ...NECK_PAIN.restriction, bodyArea: 'back' } })
  await app.press('[data-refresh]')
  await app.press(`${ANSWER} .primary-action`)
  expect(app.server.seen('POST /coach/diary')).toEqual([])

  await report(NECK_PAIN)
  await app.press('[data-refresh]')
  await app.press(`${ANSWER} [value=stop_contact_work]`)
  await app.press(`${ANSWER} .primary-action`)
  expect(app.text('main')).toContain('Ждём спортсмена')
})

it('sends an order to stop contact training at once, even if the report has changed', async () => {
  const { app, report } = await openReportInInbox()
  await app.fill(`${ANSWER} [name=notes]`, 'Без ковра')
  await app.press(`${ANSWER} [value=stop_contact_work]`)
  await report(NECK_PAIN)
  // The order must not wait for a request for the report.
  app.server.hold('GET /coach/athletes/*/execution')
  await app.press(`${ANSWER} .primary-action`)

  // The same change of the report holds back a "no_change" response. An order to stop contact
  // training goes out without that check.
  expect(app.server.seen('POST /coach/diary')).toHaveLength(1)
})

it('does not show a coach on a new phone an order to stop contact training that the athlete has acknowledged days ago', async () => {
  const app = await startApp({ as: 'coach' })
  const [athleteId, entryDate] = ['athlete-artyom', '2026-03-08']
  const assignedPlanId = `plan-artyom-${entryDate}`
  // Follows the naming of the test data: the plan id, then the numbers of session and block, here
  // `plan-artyom-2026-03-08-1-1`.
  const assignedBlockIds = [`${assignedPlanId}-1-1`]
  const notes = serializeCoachDiaryResponse({
    sourceExecutionResultId: `${assignedPlanId}:${assignedBlockIds}`,
    decision: 'stop_contact_work',
    message: 'К врачу',
  })
  const tasks = { scope: 'tasks', assignedBlockIds, assignedExerciseIds: [] }
  const order = { athleteId, assignedPlanId, entryDate, notes, ...tasks }
  const { entry } = (await app.elsewhere('coach', 'POST /coach/diary', order)) as { entry: CoachDiaryEntry }
  // Moves the clock to a week after the day of the order, so that the order is no longer part of
  // the current day.
  vi.setSystemTime(new Date('2026-03-15T10:00:00'))
  const openResults = async () => {
    await app.close()
    // Without the snapshot, the app starts like on a new phone. It is removed while the app is
    // closed, so that the running app cannot write it back.
    app.storage.removeItem(SNAPSHOT)
    await app.open()
    await app.press('[data-screen=results]')
    await app.fill('[data-athlete-select]', athleteId)
    await app.wait(10_000)
    return app.text('[data-standing-stop] strong')
  }
  // Proves that the order is still shown after a week as long as it is not acknowledged. The empty
  // text below is therefore due to the acknowledgement.
  expect(await openResults()).toBe('Остановить контактную работу')
  await app.elsewhere('artyom@kaldrin.example', `POST /diary/${entry.id}/acknowledgement`)
  expect(await openResults()).toBe('')
})

it('does not send a queued response if the athlete has reported new pain, but asks the coach again', async () => {
  const { app, report } = await openReportInInbox()
  await app.goOffline()
  await app.fill(`${ANSWER} [name=notes]`, 'Завтра на ковёр')
  await app.press(`${ANSWER} [value=no_change]`)
  await app.press(`${ANSWER} .primary-action`)
  expect(app.text('main')).toContain('Ожидает отправки')

  // Changes the report after the response was queued, while the app is offline. The app can only
  // find out when it is about to send the queue.
  await report(NECK_PAIN)
  await app.goOnline()
  expect(app.server.seen('POST /coach/diary')).toEqual([])
  expect(app.text('main')).toMatch(/Нужен ответ.*Шея или голова.*Что делать дальше/)
  // The unsent text must not get lost. It stays readable next to the current state on the server,
  // so that the coach can decide anew.
  expect(app.text('.queue-entry')).toMatch(/Завтра на ковёр.*Сейчас на сервере/)
})

it('sends a queued order to stop contact training even if report and responses are newer on the server', async () => {
  const { app, report } = await openReportInInbox()
  await report(NECK_PAIN)
  await app.press('[data-refresh]')
  await app.goOffline()
  await app.fill(`${ANSWER} [name=notes]`, 'Без ковра')
  await app.press(`${ANSWER} [value=stop_contact_work]`)
  await app.press(`${ANSWER} .primary-action`)
  const { body } = app.stored<PendingSyncAction[]>(QUEUE)?.at(-1) ?? {}
  // Turns the queued order into a different response with the same target. Sent from elsewhere, it
  // makes the server's response newer than the one that the app knew.
  const notes = String(body?.['notes']).replace('Без ковра', 'К врачу')
  await app.elsewhere('coach', 'POST /coach/diary', { ...body, notes })
  await report({ ...NECK_PAIN, restriction: { ...NECK_PAIN.restriction, change: 'worsened' } })
  await app.goOnline()

  // Counts only the app's own request, not the one from elsewhere. Neither the newer response nor
  // the worsened pain may stop the order.
  expect(app.server.seen('POST /coach/diary')).toHaveLength(1)
  expect(app.text('main')).toMatch(/Нужен ответ.*Усилилось.*Что делать дальше.*Без ковра/)
})

it('removes a queued coach response if the server has already stored it, even without the field readRestriction', async () => {
  const { app } = await openReportInInbox()
  await app.goOffline()
  await app.fill(`${ANSWER} [name=notes]`, 'Завтра на ковёр')
  await app.press(`${ANSWER} [value=no_change]`)
  await app.press(`${ANSWER} .primary-action`)
  const { body } = app.stored<PendingSyncAction[]>(QUEUE)?.[0] ?? {}
  // Cuts the field out of the serialized text together with its leading comma, so that the JSON
  // stays valid. The stored response then differs from the queued one in this field alone, and the
  // app must still recognize it as the same.
  const notes = String(body?.['notes']).replace(',"readRestriction":null', '')
  await app.elsewhere('coach', 'POST /coach/diary', { ...body, notes })
  await app.goOnline()

  expect(app.stored(QUEUE)).toEqual([])
  expect(app.text('main')).toContain('Ждём спортсмена')
})

it('shows an empty form for new pain if the earlier response was delivered while the app was closed', async () => {
  const { app, report } = await openReportInInbox()
  await app.fill(`${ANSWER} [name=notes]`, 'Завтра на ковёр')
  await app.press(`${ANSWER} [value=no_change]`)
  // The app is closed before it gets an answer. After the restart it has to learn from the server
  // that the response has arrived.
  app.server.hold('POST /coach/diary')
  await app.press(`${ANSWER} .primary-action`)
  await app.close()
  await report(NECK_PAIN)
  await app.open()
  await app.press('[data-screen=inbox]')
  await app.wait(10_000)
  await app.press('[data-coach-inbox-athlete=athlete-artyom]')

  expect(app.text('main')).toMatch(/Что делать дальше.*Решение до нового отчёта.*Завтра на ковёр/)
  expect(app.find<HTMLTextAreaElement>(`${ANSWER} [name=notes]`).value).toBe('')
  // Neither the text nor the decision of the earlier response may be left in the form, or the
  // coach could send them for the new pain by mistake.
  expect(app.has(`${ANSWER} :checked`)).toBe(false)
})

it.each([
  ['comment', '[data-screen=results]'],
  ['response', '[data-screen=inbox]'],
])(
  'keeps the order of two coach entries if the request with the first %s arrives last',
  async (_, screen) => {
    const { app } = await openReportInInbox()
    await app.press(screen)
    // Only the response form in the inbox has this choice. The check below lets the same steps run
    // for both screens.
    const choice = `${ANSWER} [value=no_change]`
    await app.fill(`${COMMENT} [name=notes]`, 'Первая запись')
    if (app.has(choice)) await app.press(choice)
    const first = app.server.delay('POST /coach/diary')
    // A plain click returns at once, so the second entry is typed before the app can handle the
    // outcome of the first request.
    app.find(`${COMMENT} .primary-action`).click()
    await typeNextEntry(app, 'Вторая запись')
    app.server.isConnected = true
    await app.press(`${COMMENT} .primary-action`)
    // The delayed request reaches the server only now, after the second entry was submitted. Its
    // arrival must neither change the order nor add the first entry again.
    await first.deliver()
    await app.wait(10_000)

    const { entries } = (await app.elsewhere('coach', 'GET /coach/diary?entryDate=2026-03-11')) as {
      entries: CoachDiaryEntry[]
    }
    // A response is stored in serialized form and a comment as plain text. This function gives the
    // readable text for both.
    const texts = entries.map(({ notes }) => getCoachDiaryDisplayText(notes))
    // Ignores other entries of the day. Comparing the whole list checks the order and also that
    // neither entry is stored twice.
    expect(texts.filter(text => text.endsWith('запись'))).toEqual(['Первая запись', 'Вторая запись'])
    expect(app.stored(QUEUE)).toEqual([])
  },
)

it('sends a comment without queueing it, even if the server has an error for the previous one', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=results]')
  await app.fill(`${COMMENT} [name=notes]`, 'Первая запись')
  // The second refusal is there for a repeated attempt, so that the first comment is still
  // undelivered when the second one is sent.
  for (let attempt = 0; attempt < 2; attempt += 1) app.server.refuse('POST /coach/diary', 500)
  app.find(`${COMMENT} .primary-action`).click()
  await typeNextEntry(app, 'Вторая запись')
  await app.press(`${COMMENT} .primary-action`)

  // This message means that the server has the comment. A queued one would be reported as saved
  // locally.
  expect(app.text('[data-status-message]')).toBe('Сохранено на сервере')
})

/** Types a coach entry without leaving the field, because the queue is not flushed while it has the focus. */
async function typeNextEntry(app: TestApp, text: string): Promise<void> {
  const field = app.find<HTMLTextAreaElement>(`${COMMENT} [name=notes]`)
  field.focus()
  field.value = text
  // Setting `value` in a script fires no event, so the app would not notice the text. The event
  // bubbles to reach listeners on parent elements too.
  field.dispatchEvent(new Event('input', { bubbles: true }))
  await app.settled()
}

/**
 * Opens an athlete's report of a hard session in the coach's inbox. The returned `report` changes this report
 * from the athlete's device.
 */
async function openReportInInbox() {
  const app = await startApp({ as: 'coach' })
  const plan = app
    .stored<MobileDataSnapshot>(SNAPSHOT)
    ?.assignedPlans.find(({ id }) => id === 'plan-artyom-2026-03-11')
  const assignedBlockId = plan?.day.sessions[0]?.blocks[0]?.id
  const report = async (diary: AthleteSessionDiaryInput) => {
    // `diary` comes last and can override the defaults. Without it, the report describes a
    // completed session with an RPE of 9 and no pain.
    const notes = serializeAthleteSessionDiary({ completion: 'completed', actualRpe: 9, ...diary })
    // Lets a second pass, so that this report is later than whatever the test did before.
    await app.wait(1000)
    await app.elsewhere('athlete', 'POST /execution', {
      assignedPlanId: plan?.id,
      assignedBlockId,
      completed: true,
      notes,
    })
  }
  // The first report has no pain and is loaded by the refresh. `report` itself does not refresh
  // the app, so after later calls the page is outdated until the test or the app loads the data.
  await report({})
  await app.press('[data-refresh]')
  await app.press('[data-screen=inbox]')
  await app.press(`[data-coach-inbox-athlete=${plan?.athleteId}]`)
  return { app, report }
}
