/*
 * Exercises the coach's side in the running app: answering reports from the inbox, and creating a
 * review of an athlete's day. Most tests hold or refuse chosen requests to force an order of
 * events, such as a refresh that ends after a newer write, and then check that the screen keeps
 * the newer state. Reviews come from the server or, if it fails, from a local fallback that isn't
 * stored. Tests of reviews begin with openReviewedDay, which selects an athlete whose review is
 * already out of date.
 */
import { expect, it, vi } from 'vitest'
import type { CoachAiReview } from '../../src/types/coach-review'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import { startApp, type TestApp } from './harness'

/** By this time, the athlete Ilya has reported pain. */
const EVENING = '2026-03-11T20:30:00'
const ILYA = '[data-coach-priority-athlete=athlete-ilya]'
const FORM = '[data-coach-inbox-response-form]'
const REVIEW = '[data-generate-coach-ai-review]'
/**
 * The child combinator picks the section that directly contains the button, not an outer section
 * around it.
 */
const REVIEW_CARD = `section:has(> ${REVIEW})`
const ASK_REVIEW = 'POST /coach/athletes/*/ai-day-review'

it('counts a report as answered as soon as the queued response was sent, without waiting for a refresh', async () => {
  const app = await startApp({ as: 'coach', now: EVENING })
  expect(app.text(ILYA)).toContain('Нужен ответ на отчёты: 1. Спортсмен сообщил о боли')
  await app.press(`${ILYA} [data-coach-priority-open]`)
  await app.goOffline()
  await app.press(`${FORM} [value=stop_contact_work]`)
  await app.fill(`${FORM} [name=notes]`, 'Сегодня только руки')
  await app.press(`${FORM} .primary-action`)
  expect(app.text('main')).toContain('Ответ сохранён в офлайн-очереди')

  await app.press('[data-screen=athletes]')
  // Another athlete is selected before the queue is sent, so the report has to be counted as
  // answered even though its athlete is no longer the selected one.
  await app.fill('[data-athlete-select]', 'athlete-vera')
  await app.press('[data-screen=dashboard]')
  // Holding many diary reads at once keeps every refresh pending. Whatever changes on the screen
  // must then come from sending the response, not from loaded data.
  const reads = Array.from({ length: 30 }, () => app.server.hold('GET /coach/diary'))
  // Before the queue sends the response, it loads the diary to find newer responses.
  reads.shift()?.release()
  await app.goOnline()
  expect(app.server.seen('POST /coach/diary')).toHaveLength(1)
  expect(app.text(ILYA)).not.toContain('Нужен ответ')

  await app.press('[data-screen=inbox]')
  expect(app.text('main')).toContain('Ждём ознакомления')
  // The remaining reads are released so that none is still pending when the test ends.
  for (const read of reads) read.release()
})

it('keeps a text that the coach types while a response is being sent, and sends it as the next one', async () => {
  const app = await startApp({ as: 'coach', now: EVENING })
  await app.press(`${ILYA} [data-coach-priority-open]`)
  await app.press(`${FORM} [value=stop_contact_work]`)
  await app.fill(`${FORM} [name=notes]`, 'Сегодня только руки')
  // The pending answer opens the interval in which the coach types the next text.
  const answer = app.server.hold('POST /coach/diary')
  await app.press(`${FORM} .primary-action`)
  expect(app.text(`${FORM} .primary-action`)).toBe('Отправка...')

  await app.fill(`${FORM} [name=notes]`, 'Завтра к врачу')
  answer.release()
  await app.settled()
  // The card shows the text that was sent, while the form stays open with the newer one. Clearing
  // the form on success would lose what was typed meanwhile.
  expect(app.text('main')).toMatch(/Ждём ознакомления.*Сегодня только руки/)
  expect(app.find<HTMLTextAreaElement>(`${FORM} [name=notes]`).value).toBe('Завтра к врачу')

  await app.wait(1000)
  await app.press(`${FORM} .primary-action`)
  expect(app.text('main')).toMatch(/Ждём ознакомления.*Завтра к врачу/)
  // Nothing was typed during the second send, so this time the form closes.
  expect(app.has(FORM)).toBe(false)
})

it('names the athlete whose response was rejected if the coach has already opened another report', async () => {
  const app = await startApp({ as: 'coach', now: EVENING })
  await app.press(`${ILYA} [data-coach-priority-open]`)
  await app.press(`${FORM} [value=stop_contact_work]`)
  await app.fill(`${FORM} [name=notes]`, 'Сегодня только руки')
  const answer = app.server.hold('POST /coach/diary', 422)
  await app.press(`${FORM} .primary-action`)
  await app.press('[data-coach-inbox-back]')
  // Opens a report of someone other than Ilya, so that the rejection arrives while his form is not
  // on the screen.
  await app.press('[data-coach-inbox-signal]:not([data-coach-inbox-athlete=athlete-ilya])')
  answer.release()
  await app.settled()
  // The message has to begin with the athlete and the day, because the open form now belongs to
  // someone else, and to end by saying that the text was kept.
  expect(app.text('[data-status-error]')).toMatch(/^Не отправлено: Илья Воронцов, 11 мар.*остался в форме\.$/)

  await app.press('[data-coach-inbox-back]')
  await app.press('[data-coach-inbox-athlete=athlete-ilya]')
  expect(app.find<HTMLTextAreaElement>(`${FORM} [name=notes]`).value).toBe('Сегодня только руки')
})

it('keeps a new day review if a refresh that began earlier ends after it', async () => {
  const app = await openReviewedDay()
  expect(app.text(REVIEW_CARD)).toContain('Разбор устарел: изменилась нагрузка план/факт.')
  const beginRefresh = async () => {
    // The hold must be in place before time advances, or the periodic refresh would get its answer
    // at once.
    const list = app.server.hold('GET /coach/ai-day-reviews')
    const count = app.server.seen('GET /coach/ai-day-reviews').length
    await app.wait(70_000)
    // Exactly one more request proves that a refresh has begun and is now waiting for its list.
    expect(app.server.seen('GET /coach/ai-day-reviews')).toHaveLength(count + 1)
    return list
  }
  const end = async (list: { release: () => void }) => {
    list.release()
    await app.settled()
  }
  const older = await beginRefresh()
  await app.press(REVIEW)
  await end(older)
  expect(app.text(REVIEW_CARD)).not.toContain('Разбор устарел')
  // The history holds the outdated review and the new one. The late list was requested before the
  // new one existed, and must not remove it.
  expect(app.text(REVIEW_CARD)).toContain('История разборов (2)')

  // The same race with a local review: the server's list can't contain it, so replacing the
  // reviews with that list would make it disappear.
  const next = await beginRefresh()
  app.server.refuse(ASK_REVIEW, 503)
  await app.press(REVIEW)
  await end(next)
  expect(app.text(REVIEW_CARD)).toContain('Локальный разбор')
})

it('shows a local review and the reason for it if the server can’t create a day review', async () => {
  const app = await openReviewedDay()
  app.server.refuse(ASK_REVIEW, 503, 'Service unavailable')
  await app.press(REVIEW)
  // The reason must start with a Russian capital letter, so the server's English text can't be
  // shown as it is.
  expect(app.text('[data-status-error]')).toMatch(/^Серверный разбор недоступен: [А-Я]/)
  expect(app.text('[data-status-message]')).toBe(
    'Показан локальный черновой разбор. План и дневник не изменены.',
  )
  expect(app.text(REVIEW_CARD)).toContain('Локальный разбор · KALDRIN wrestling analysis v1')

  // A successful answer without a review also counts as a failure, but there is no reason to add,
  // so the message ends right after the statement.
  app.server.answer(ASK_REVIEW, { review: null })
  await app.press(REVIEW)
  expect(app.text('[data-status-error]')).toBe('Серверный разбор недоступен.')

  await app.goOffline()
  await app.press(REVIEW)
  expect(app.text('[data-status-message]')).toBe(
    'Нет сети: показан локальный черновой разбор. План и дневник не изменены.',
  )
  // The refused request and the one without a review reached the server. The offline press sent
  // nothing.
  expect(app.server.seen(ASK_REVIEW)).toHaveLength(2)
  // Local reviews are only displayed. The stored snapshot must keep none of them.
  expect(readReviews(app).every(({ source }) => source === 'server-rules')).toBe(true)
})

// Columns: the outcome, the records that fail to load, the expected error and the number of review
// requests. Missing execution records block the review, so 0 requests are sent. Missing readiness
// records don't, so 1 is sent.
it.each([
  ['refuses', 'execution', 'День загружен не полностью. Повторите, когда он загрузится.', 0],
  ['creates', 'readiness', '', 1],
])(
  '%s a day review if the %s records of the day could not be loaded',
  async (_result, part, error, count) => {
    const app = await openReviewedDay()
    // Thirty refusals leave room for repeated attempts during the wait below. They are set up
    // before the date changes, as that change starts the loading.
    for (let read = 0; read < 30; read += 1) app.server.refuse(`GET /coach/athletes/*/${part}`, 503)
    await app.fill('[data-execution-date-filter]', '2026-03-08')
    await app.wait(5000)
    await app.press(REVIEW)
    expect(app.text('[data-status-error]')).toBe(error)
    expect(app.server.seen(ASK_REVIEW)).toHaveLength(count)

    await app.goOffline()
    await app.press(REVIEW)
    expect(app.text('[data-status-error]')).toBe(error)
    // The rule is the same offline: a count of 0 means that no local review may be made from the
    // incomplete day either, and a count of 1 means that one appears.
    expect(app.text(REVIEW_CARD).includes('Локальный разбор')).toBe(count > 0)
  },
)

it('does not show the response to a report as being sent while a day review is created', async () => {
  const app = await openReviewedDay()
  const review = app.server.hold(ASK_REVIEW)
  await app.press(REVIEW)
  expect(app.text(REVIEW)).toBe('Формируется...')

  await app.press('[data-screen=dashboard]')
  // openReviewedDay went one day back, and Ilya's report belongs to today, so the day is moved
  // forward again.
  await app.press('[data-coach-day-shift="1"]')
  await app.press(`${ILYA} [data-coach-priority-open]`)
  // The review request is still pending here. Its busy state must not leak into the button of the
  // response form.
  expect(app.text(`${FORM} .primary-action`)).toBe('Отправить спортсмену')
  review.release()
})

it('shows a new day review as up to date after a restart', async () => {
  const app = await openReviewedDay()
  const answer = app.server.hold(ASK_REVIEW)
  await app.press(REVIEW)
  expect(app.text(REVIEW)).toBe('Формируется...')
  expect(app.find(REVIEW).matches(':disabled')).toBe(true)

  answer.release()
  await app.settled()
  expect(app.text('[data-status-message]')).toBe('Разбор дня сформирован. План и дневник не изменены.')

  await app.close()
  await app.open()
  // The app starts on the current day again, so the reviewed day has to be selected once more.
  await app.press('[data-coach-day-shift="-1"]')
  await app.press('[data-coach-priority-open=athlete-artyom]')
  expect(app.text(REVIEW_CARD)).not.toContain('Разбор устарел')
})

/** Opens yesterday's results of an athlete whose day review is older than his report. */
async function openReviewedDay(): Promise<TestApp> {
  const app = await startApp({ as: 'coach', now: EVENING })
  await app.press('[data-coach-day-shift="-1"]')
  // The reports of the whole team are loaded, not only those of the selected athlete.
  expect(app.text('[data-coach-priority-athlete=athlete-magomed]')).toContain('Нужен ответ')
  await app.press('[data-coach-priority-open=athlete-artyom]')
  return app
}

function readReviews(app: TestApp): CoachAiReview[] {
  return app.stored<MobileDataSnapshot>('kaldrin.mobile.snapshot')?.coachAiReviews ?? []
}

it('mentions missing reports only after the end of their day, and pain always', async () => {
  const app = await startApp({ as: 'coach', now: '2026-03-11T07:50:00' })
  // At 07:50 the day is still running: 0 of 9 is shown, but nothing is said about missing reports.
  expect(readVisibleText(app, 'vera')).toBe('83 Вера Ким 0/9 Green index zone')
  expect(readVisibleText(app, 'magomed')).toContain('Pain reported')
  expect(app.text('.priority-list > article')).toContain('Магомед')

  vi.setSystemTime('2026-03-12T07:50:00')
  // Changing the clock alone triggers nothing. The wait lets the app's timers run and notice the
  // new day.
  await app.wait(70_000)
  // Today is now 12 March, so one step back leads to the same day as before, which has ended.
  await app.press('[data-coach-day-shift="-1"]')
  await app.wait(10_000)
  expect(readVisibleText(app, 'vera')).toContain('Не получен отчёт по тренировкам: 2.')
  expect(readVisibleText(app, 'magomed')).toContain('Pain reported')
})

function readVisibleText(app: TestApp, athlete: string): string {
  // Works on a copy, because removing the hidden elements from the page itself would change what
  // later steps see.
  const row = app.find(`[data-coach-priority-athlete=athlete-${athlete}]`).cloneNode(true) as HTMLElement
  for (const hidden of row.querySelectorAll('.visually-hidden')) hidden.remove()
  return row.textContent.replace(/\s+/g, ' ').trim()
}
