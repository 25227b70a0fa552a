/*
 * Checks what happens when one record is written from two places: the app under test, whose writes
 * may wait in a queue, and another device, played by `app.elsewhere`, which sends its request
 * straight to the server. A typical case enters something in the app, cuts or delays its
 * connection, writes a competing record elsewhere and reconnects. It then compares the records on
 * the server, the stored queue and the text on the screen, because a conflict is handled correctly
 * only if all of them agree. The helpers operate the real forms and read the server back. Each
 * case starts an app of its own, but inside a case the order of steps decides which write is the
 * newer one.
 */
import { expect, it, vi } from 'vitest'
import {
  parseAthleteSessionDiary,
  serializeAthleteSessionDiary,
} from '../../src/lib/diary/athlete-session-diary'
import {
  parseCoachDiaryResponse,
  serializeCoachDiaryResponse,
} from '../../src/lib/diary/coach-diary-response'
import type { ReadinessEntry } from '../../src/types/readiness'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import type { PendingSyncAction } from '../../src/types/sync'
import type { CoachDiaryEntry, ExecutionResult } from '../../src/types/training'
import { GOOD_MORNING } from '../records'
import { startApp, type TestApp } from './harness'

/**
 * Storage key of the writes that the app has not sent yet. An empty array there means that nothing
 * is waiting, neither for the network nor for a decision of the user.
 */
const QUEUE = 'kaldrin.mobile.syncQueue'
const RESPONSE_FORM = '[data-coach-inbox-response-form]'
const COMMENT_FORM = '[data-coach-diary-form]'
const CORRECTION_FORM = '[data-coach-execution-correction-form]'
const TODAY = '2026-03-11'
const SAVE = '[data-execution-save-session]'
/**
 * The pain level of 8 differs from the 0, 3 and 4 used below, so an assertion can tell which write
 * has won. The keys serve as field names in `saveReadiness`, so each one needs a field in the
 * readiness form.
 */
const PAINFUL_MORNING = { ...GOOD_MORNING, painLevel: 8 }

it('asks before a queued readiness entry replaces a newer one from another device', async () => {
  const app = await startAthlete()
  await app.goOffline()
  await app.press('[data-screen=readiness]')
  await saveReadiness(app)
  // Copies the queued body and changes only the pain level from 8 to 0, so that both entries are
  // for the same day. It is written after the queued one, which makes the entry on the server the
  // newer.
  await app.elsewhere('athlete', 'POST /readiness', { ...readPayload(app), painLevel: 0 })

  await app.goOnline()
  const { entry } = (await app.elsewhere('athlete', `GET /readiness/day?date=${TODAY}`)) as {
    entry: ReadinessEntry
  }
  // Still 0, so reconnecting has not sent the queued 8. The panel has to show both values, since
  // the athlete chooses between them.
  expect(entry.painLevel).toBe(0)
  expect(app.text('.queue-panel')).toMatch(/нужно внимание.*Боль 8.*Сейчас на сервере.*Боль 0/)
})

it('sends the correction of a readiness entry without asking, even if the first response was lost', async () => {
  const app = await startAthlete()
  await app.press('[data-screen=readiness]')
  // The app gets no usable answer to its first save, so it can't know whether the server has
  // stored the pain level of 8. The entry stays queued, and the button that opens it from the
  // queue is needed below.
  app.server.lose('POST /readiness')
  app.server.refuse('POST /readiness', 503)
  await saveReadiness(app)
  await app.goOffline()
  await app.press('[data-readiness-form] [data-queue-open]')
  await app.fill('[data-readiness-form] [name=painLevel]', '3')
  await app.press('[data-readiness-form] .primary-action')
  await app.goOnline()

  // Whatever the first attempt left on the server is the athlete's own entry and no conflict. The
  // correction to 3 therefore goes out without a question and leaves the queue empty.
  const answer = await app.elsewhere('athlete', `GET /readiness/day?date=${TODAY}`)
  expect(answer).toMatchObject({ entry: { painLevel: 3 } })
  expect(app.stored(QUEUE)).toEqual([])
})

it('asks the coach before a queued response replaces a newer one from another device', async () => {
  const app = await startApp({ as: 'coach', now: '2026-03-11T20:30:00' })
  await app.press('[data-coach-priority-athlete=athlete-ilya] [data-coach-priority-open]')
  await app.goOffline()
  await app.fill(`${RESPONSE_FORM} [name=notes]`, 'Продолжай')
  await app.press(`${RESPONSE_FORM} [value=no_change]`)
  await app.press(`${RESPONSE_FORM} .primary-action`)
  // The queued write is the template for the competing one: athlete, blocks and date are taken
  // over and only the notes are replaced. The notes hold a serialized response, so the id of the
  // report it answers is parsed out and reused. Otherwise the two responses would not concern the
  // same report.
  const [pendingWrite] = app.stored<PendingSyncAction[]>(QUEUE) ?? []
  const { athleteId, assignedBlockIds, entryDate } = pendingWrite?.body ?? {}
  const { sourceExecutionResultId = '' } = parseCoachDiaryResponse(String(pendingWrite?.body['notes'])) ?? {}
  const stop = { sourceExecutionResultId, decision: 'stop_contact_work', message: 'Покажись врачу' }
  const notes = serializeCoachDiaryResponse(stop)
  await app.elsewhere('coach', 'POST /coach/diary', { ...pendingWrite?.body, notes })

  await app.goOnline()
  const answer = await app.elsewhere(
    'coach',
    `GET /coach/diary?athleteId=${athleteId}&entryDate=${entryDate}`,
  )
  // Keeps only the responses to the same blocks. Two arrays are never equal by identity, so their
  // joined ids are compared as strings.
  const answers = (answer as { entries: CoachDiaryEntry[] }).entries.filter(
    entry => String(entry.assignedBlockIds) === String(assignedBlockIds),
  )
  // Exactly one response may be there, the one from the other device. This fails if the queued
  // response has replaced it and also if it was added beside it.
  expect(answers.map(entry => entry.notes)).toEqual([notes])
  expect(app.text('.queue-entry')).toMatch(/Продолжай.*Сейчас на сервере.*Остановить контактную работу/)

  await app.press('[data-queue-open]')
  // Opening the queued response brings its text back into the form. Saving it from there is the
  // coach's decision, so this time it is sent and the queue becomes empty.
  expect(app.find<HTMLTextAreaElement>(`${RESPONSE_FORM} [name=notes]`).value).toBe('Продолжай')
  await app.press(`${RESPONSE_FORM} .primary-action`)
  expect(app.stored(QUEUE)).toEqual([])
})

it('says that another device has saved a newer readiness entry than the one that is being typed', async () => {
  const app = await startAthlete()
  await app.press('[data-screen=readiness]')
  // Typed but not saved. The other device then stores a pain level of 8, and the refresh must
  // announce that entry without overwriting the 4 in the form.
  await app.fill('[data-readiness-form] [name=painLevel]', '4')
  const context = { observedAt: null, trainingRelation: 'unknown' }
  const morning = { ...PAINFUL_MORNING, observationContext: context }
  await app.elsewhere('athlete', 'POST /readiness', { entryDate: TODAY, ...morning })
  await app.press('[data-refresh]')
  expect(app.text('[data-readiness-form]')).toContain('появилась более новая запись этого дня')
  expect(app.find<HTMLSelectElement>('[data-readiness-form] [name=painLevel]').value).toBe('4')

  // Fills in all fields again, so the typed 4 becomes 8, and saves. The notice has to be gone
  // after that, even when the same day is chosen again.
  await saveReadiness(app)
  await app.fill('[data-readiness-date]', TODAY)
  expect(app.text('[data-readiness-form]')).not.toContain('более новая запись')
})

it('shows a newer report from another device, and warns before the older draft replaces it', async () => {
  const app = await startAthlete()
  await openCard(app)
  await app.press('[data-diary-completion="completed"]')
  // The open card has one form for each block of the session, and a report belongs to one plan and
  // one block. The loop therefore sends one report for each form, with the ids taken from its own
  // inputs, so that the whole session is reported elsewhere.
  const forms = [...document.querySelectorAll<HTMLFormElement>('[open] [data-execution-form]')]
  const notes = serializeAthleteSessionDiary({ completion: 'partial', comment: 'Колено болит' })
  for (const form of forms) {
    const { value: assignedBlockId } = form.elements.namedItem('assignedBlockId') as HTMLInputElement
    const { value: assignedPlanId } = form.elements.namedItem('assignedPlanId') as HTMLInputElement
    const report = { assignedPlanId, assignedBlockId, completed: false, notes }
    await app.elsewhere('athlete', 'POST /execution', report)
  }
  // The unsaved draft says “completed”, the newer report “partial”. After the refresh the card
  // shows the newer report with its comment, while the draft is kept for the edit below.
  await app.press('[data-refresh]')
  expect(app.text('[open] > summary .chip')).toBe('Отчёт сохранён')
  expect(app.text('[data-execution-session-content]')).toContain('появился более новый отчёт этой тренировки')
  expect(app.find<HTMLTextAreaElement>('[data-execution-session-notes]').value).toBe('Колено болит')

  await app.press('[data-execution-edit-session]')
  // A rejected save must lose neither the draft nor the warning. Switching to another screen and
  // back checks that the warning doesn't depend on the form staying open.
  app.server.refuse('POST /execution', 400)
  await app.press(SAVE)
  await app.press('[data-screen="readiness"]')
  await app.press('[data-screen="results"]')
  expect(app.text('[data-execution-session-content]')).toContain('сохранение заменит новый отчёт')

  await app.press(SAVE)
  expect(app.text('[data-execution-session-content]')).not.toContain('более новый отчёт')
})

it('does not call the athlete’s own report a newer one if the app was closed before the response', async () => {
  const app = await startAthlete()
  await openCard(app)
  await app.press('[data-diary-completion="completed"]')
  // The answer is never released, so the app is closed without learning the result of its save. At
  // the next start it finds a report on the server that it has to recognize as its own.
  app.server.hold('POST /execution')
  await app.press(SAVE)
  await app.close()
  await app.open()
  await openCard(app)

  expect(app.text('[open] > summary .chip')).toBe('Отчёт сохранён')
  expect(app.text('[data-execution-session-content]')).not.toContain('более новый отчёт')
})

// Each row gives the end of the title, the element that leads to the form, the form, the buttons
// to press in it, the expected number of requests and the text left in the comment form.
it.each([
  [
    'sends an order to stop contact training',
    '[data-coach-priority-athlete=athlete-ilya] [data-coach-priority-open]',
    RESPONSE_FORM,
    ['[value=stop_contact_work]'],
    2,
    '',
  ],
  ['keeps a comment in its form', '[data-screen=results]', COMMENT_FORM, [], 1, 'Сегодня без ковра'],
] as const)(
  '%s at the next start if the app was closed during the request',
  async (_, opening, form, choices, sentCount, remainingText) => {
    const app = await startApp({ as: 'coach', now: '2026-03-11T20:30:00' })
    await app.press(opening)
    await app.fill(`${form} [name=notes]`, 'Сегодня без ковра')
    // The comment form has no decision to choose, so its list is empty and only the text is
    // entered.
    for (const choice of choices) await app.press(`${form} ${choice}`)
    app.server.hold('POST /coach/diary', 503)
    await app.press(`${form} .primary-action`)
    await app.close()
    await app.open()
    // An order is sent twice: the request cut off by closing, and its repetition at the next
    // start. A comment is sent once and not repeated; its text waits in the form for the coach
    // instead.
    expect(app.server.seen('POST /coach/diary')).toHaveLength(sentCount)

    await app.press('[data-screen=results]')
    expect(app.find<HTMLTextAreaElement>(`${COMMENT_FORM} [name=notes]`).value).toBe(remainingText)
  },
)

it('asks the coach to check a correction if the athlete has changed the report in the meantime', async () => {
  const app = await startApp({ as: 'coach' })
  const { assignedPlans } = app.stored<MobileDataSnapshot>('kaldrin.mobile.snapshot') ?? {}
  const plan = assignedPlans?.find(({ id }) => id === `plan-artyom-${TODAY}`)
  // The correction form has fields for single exercises, so the case needs a block that contains
  // some.
  const block = plan?.day.sessions.flatMap(({ blocks }) => blocks).find(({ exercises }) => exercises?.length)
  // Reports the same weight and repetitions for every exercise of the block. A value that differs
  // between exercises later can therefore only come from the coach.
  const report = async (weightKg: number, repsCompleted: number) => {
    const fact = { completed: true, weightKg, repsCompleted, notes: '' }
    const exercises = block?.exercises?.map(({ id }) => ({ ...fact, assignedExerciseId: id }))
    const place = { assignedPlanId: plan?.id, assignedBlockId: block?.id }
    await app.elsewhere('athlete', 'POST /execution', { ...place, completed: true, notes: '', exercises })
  }
  await report(100, 5)
  await app.press('[data-screen=results]')
  await app.fill('[data-athlete-select]', plan?.athleteId ?? '')
  await app.fill('[data-execution-date-filter]', TODAY)
  const reps = `${CORRECTION_FORM} [name^=correctionExerciseReps]`
  await app.fill(reps, '6')
  await app.fill(`${CORRECTION_FORM} [name=correctionReason]`, 'Уточнено вместе')
  // Puts time between the report that the coach's form is based on and the one that replaces it.
  await app.wait(1000)
  await report(60, 3)

  // The first press only reports the change and keeps the typed 6. The second press confirms it.
  // The form was filled in over 100 kg × 5 and the newer report says 60 kg × 3, so the first
  // exercise ends as 60 × 6: the weight of the athlete and the repetitions of the coach.
  await app.press(`${CORRECTION_FORM} .primary-action`)
  expect(app.text('[data-status-error]')).toContain('появился более новый отчёт спортсмена')
  expect(app.find<HTMLInputElement>(reps).value).toBe('6')
  await app.press(`${CORRECTION_FORM} .primary-action`)
  const values = (await fetchReports(app))[0]?.exerciseResults?.map(row => [row.weightKg, row.repsCompleted])
  // The coach has changed the repetitions of the first exercise. All other values are from the newer report.
  expect(values?.slice(0, 2)).toEqual([
    [60, 6],
    [60, 3],
  ])
})

/** Opens the application in Russian, as its users have it. */
async function startAthlete(): Promise<TestApp> {
  const app = await startApp({ as: 'athlete' })
  // `language` is a getter without a setter, so a plain assignment would not change it.
  // `configurable` allows later cases to define it again.
  Object.defineProperty(navigator, 'language', { value: 'ru-RU', configurable: true })
  return app
}

async function saveReadiness(app: TestApp): Promise<void> {
  for (const [name, value] of Object.entries(PAINFUL_MORNING)) {
    await app.fill(`[data-readiness-form] [name=${name}]`, String(value))
  }
  await app.press('[data-readiness-form] .primary-action')
}

/**
 * Returns the body of the first queued write, or an empty object if there is none. Call it while
 * the app is still offline, before the write leaves the queue.
 */
function readPayload(app: TestApp): PendingSyncAction['body'] {
  return app.stored<PendingSyncAction[]>(QUEUE)?.[0]?.body ?? {}
}

it('asks only once for the whole session before a queued report replaces a newer one', async () => {
  const app = await startAthlete()
  await openCard(app)
  await app.goOffline()
  await app.press('[data-diary-completion="completed"]')
  await app.press(SAVE)
  const reports = app.stored<PendingSyncAction[]>(QUEUE) ?? []
  const notes = serializeAthleteSessionDiary({ completion: 'partial', comment: 'Колено болит' })
  // Replaces the report of the first block only. The other blocks of the session are queued
  // without a conflict of their own.
  await app.elsewhere('athlete', 'POST /execution', { ...reports[0]?.body, notes })

  await app.goOnline()
  // One conflicting block holds back the whole session. If the others were sent, the server would
  // have a mixture of two reports. The panel likewise shows one entry for the session, not one for
  // each block.
  expect(app.server.seen('POST /execution')).toEqual([])
  expect(await fetchNotes(app)).toEqual([notes])
  expect(document.querySelectorAll('.queue-entry')).toHaveLength(1)
  expect(app.text('.queue-entry')).toMatch(/Дневник: По плану.*Сейчас на сервере.*Колено болит/)

  await app.press('[data-queue-open]')
  expect(app.has('[data-diary-completion="completed"][aria-pressed="true"]')).toBe(true)
  await app.press(SAVE)
  expect(app.stored(QUEUE)).toEqual([])
  // After the decision every block goes out, so the server has as many reports as there were
  // queued writes.
  expect(await fetchNotes(app)).toHaveLength(reports.length)
})

it('sends a newer report without a question if an older one is queued too and a response was lost', async () => {
  const app = await startAthlete()
  await openCard(app)
  await app.press('[data-diary-completion="completed"]')
  // Keeps the older report unanswered through the logout, the new login and the newer report. Its
  // failure then arrives when the newer one is already queued.
  const olderReport = app.server.hold('POST /execution', 503)
  await app.press(SAVE)
  await app.press('[data-logout]')
  await app.fill('[data-login-form] [name=email]', app.user?.email ?? '')
  await app.fill('[data-login-form] [name=password]', 'demo')
  await app.press('[data-login-form] [type=submit]')
  await app.wait(1000)
  await openCard(app)
  await app.goOffline()
  await app.press('[data-diary-completion="partial"]')
  await app.press(SAVE)
  // The request of the older report fails only now, so that this report joins the newer one in the queue.
  olderReport.release()
  await app.settled()
  // Both reports have three blocks.
  expect(app.stored(QUEUE)).toHaveLength(6)

  // With one response lost, the app has to send again and meets its own report on the server. It
  // must not take that for a write from another device. The minute of waiting leaves time for the
  // repetition.
  app.server.lose('POST /execution')
  await app.goOnline()
  await app.wait(60_000)
  expect(app.stored(QUEUE)).toEqual([])
  const completions = (await fetchNotes(app)).map(notes => parseAthleteSessionDiary(notes)?.completion)
  // “completed” from the older report must not be the last write for any of the three blocks.
  expect(completions).toEqual(['partial', 'partial', 'partial'])
})

it('asks before a queued report replaces the correction of a coach', async () => {
  const app = await startAthlete()
  await openCard(app)
  await app.press('[data-diary-completion="completed"]')
  await app.press(SAVE)
  await app.goOffline()
  await app.press('[data-execution-edit-session]')
  await app.fill('[data-execution-session-notes]', 'Ещё кое-что')
  await app.press(SAVE)
  await app.wait(1000)
  const [report] = await fetchReports(app)
  const values = { setsCompleted: 1, repsCompleted: null, weightKg: null, durationMinutes: null, rpe: null }
  // `values` is spread last, so it overrides the athlete's numbers in each row but keeps the ids
  // of the exercises.
  const rows = (report?.exerciseResults ?? []).map(row => ({ ...row, ...values }))
  await app.elsewhere('coach', `PATCH /coach/athletes/${report?.athleteId}/execution/${report?.id}`, {
    ...report,
    ...values,
    correctionReason: 'Было меньше',
    exercises: rows,
  })
  await app.goOnline()
  // The notes are still those of the first save, so the edit made offline has not been sent over
  // the correction.
  expect((await fetchReports(app))[0]).toMatchObject({ latestCorrection: {}, notes: report?.notes })
  expect(app.text('.queue-entry')).toMatch(/Ещё кое-что.*Исправил тренер/)

  // Answers the question that the app asks before it discards a queued write. Only the edit made
  // offline is dropped; the report saved earlier remains.
  vi.stubGlobal('confirm', () => true)
  await app.press('[data-queue-discard]')
  expect(app.has('.queue-panel')).toBe(false)
  expect(app.text('[open] > summary .chip')).toBe('Отчёт сохранён')
})

/**
 * Leaves the card of the first session open, which the selectors starting with `[open]` rely on.
 */
async function openCard(app: TestApp): Promise<void> {
  await app.press('[data-screen="results"]')
  await app.press('[data-execution-session-key] > summary')
}

/** Returns today's reports from the server, one for each block. */
async function fetchReports(app: TestApp): Promise<ExecutionResult[]> {
  // Reads as the athlete even in cases where a coach uses the app. The answer has no static type,
  // hence the cast below.
  const answer = await app.elsewhere('athlete', `GET /execution?scope=all&entryDate=${TODAY}`)
  return (answer as { results: ExecutionResult[] }).results
}

async function fetchNotes(app: TestApp): Promise<string[]> {
  return (await fetchReports(app)).map(({ notes }) => notes)
}
