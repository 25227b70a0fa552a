/*
 * Exercises the athlete's side of coach messages through the running app: tests press elements
 * found by data attributes, script the server's answers and read the rendered text back. Coach
 * responses come from a second client, so the app learns of them only when it loads data again,
 * which is why tests refresh after sending one. The first tests follow a confirmation from button
 * to server. Later ones cover the standing order to stop contact training, load order, the unread
 * badge and a damaged stored snapshot. Dates are fixed: 11 March 2026 is today and 10 March is the
 * day that gets answered.
 */
import { expect, it } from 'vitest'
import { serializeCoachDiaryResponse } from '../../src/lib/diary/coach-diary-response'
import type { CoachDiaryResponseDecision } from '../../src/types/diary'
import type { MobileDataSnapshot } from '../../src/types/snapshot'
import type { ExecutionResult } from '../../src/types/training'
import { GOOD_MORNING } from '../records'
import { startApp, type TestApp } from './harness'

const SNAPSHOT = 'kaldrin.mobile.snapshot'
const CONFIRM = '[data-prescription-ack]'
/**
 * Matches only a change card that still has its confirmation button, so it stops matching once the
 * change is confirmed.
 */
const CHANGE = `[data-prescription-change]:has(${CONFIRM})`
const BADGE = '[data-screen=messages] .tab-badge'

it('marks a changed prescription as confirmed only after the server has accepted the confirmation', async () => {
  const app = await openMessages()
  // The id is saved now because CHANGE no longer finds this card after the confirmation, while the
  // card itself has to be checked then.
  const change = app.find(CHANGE).dataset['prescriptionChange']
  await app.goOffline()
  await app.press(CONFIRM)
  expect(app.text('[data-status-error]')).toBe('Для подтверждения актуальной версии нужен интернет.')

  await app.goOnline()
  app.server.answer('POST /plans/assigned-changes/*/acknowledgement', { message: 'Нет такой версии' }, 409)
  await app.press(CONFIRM)
  expect(app.text('[data-status-error]')).toBe('Нет такой версии')

  // Holding the answer keeps the request pending, which is the only time at which the disabled
  // button can be seen.
  const answer = app.server.hold('POST /plans/assigned-changes/*/acknowledgement')
  await app.press(CONFIRM)
  expect(app.find(CONFIRM).matches(':disabled')).toBe(true)
  answer.release()
  await app.settled()
  expect(app.text('[data-status-message]')).toBe('Ознакомление с этой версией задания подтверждено сервером.')
  expect(app.text(`[data-prescription-change="${change}"]`)).toContain('Спортсмен ознакомился')
  expect(app.has(CONFIRM)).toBe(false)
  // The two requests are the one answered with 409 and the accepted one. The offline press must
  // not add a third.
  expect(app.server.seen('POST /plans/assigned-changes/*/acknowledgement')).toHaveLength(2)
})

it('removes the button of a confirmed prescription even if the refresh after it fails', async () => {
  const app = await openMessages()
  // With both reads refused, reloaded data can't be what removes the button. The accepted
  // confirmation has to do it alone.
  app.server.refuse('GET /auth/me', 503)
  app.server.refuse('GET /plans/assigned-changes', 503)
  await app.press(CONFIRM)
  expect(app.has(CONFIRM)).toBe(false)
})

it('shows an order to stop contact training on “Главная” until the athlete confirms it, and longer on “Факт”', async () => {
  const app = await startApp({ as: 'athlete' })
  await answerYesterday(app, 'stop_contact_work', 'Утром к врачу')
  await app.wait(1000)
  // A later response without a stop must not cancel the earlier order. Both have to be visible on
  // the dashboard after the refresh.
  await answerYesterday(app, 'no_change', 'Завтра на ковёр')
  await app.press('[data-refresh]')
  await app.press('[data-screen=dashboard]')
  const getFirstCard = () => app.text('.screen-head + [data-standing-stop]')
  expect(getFirstCard()).toMatch(/^Остановить контактную работу Утром к врачу .*Аксёнов · 11/)
  expect(app.text('main')).toContain('Без изменений. Завтра на ковёр')
  // One occurrence splits the text into two parts, so a length of 2 means that the order is shown
  // exactly once and not repeated in the ordinary list of responses.
  expect(app.text('main').split('Утром к врачу')).toHaveLength(2)

  await app.press('[data-screen=results]')
  expect(getFirstCard()).toContain('Утром к врачу')

  await app.press('[data-standing-stop] [data-screen=messages]')
  await app.press('[data-coach-decision=stop_contact_work] [data-ack-coach-response]')
  await app.press('[data-screen=dashboard]')
  expect(app.has('[data-standing-stop]')).toBe(false)

  await app.press('[data-screen=results]')
  // Confirming removes the order from the dashboard but not from the results screen, where it
  // stays as a reminder without a button.
  expect(getFirstCard()).toContain('Утром к врачу')
  expect(app.has('[data-standing-stop] button')).toBe(false)
})

it('hides the advice to train as planned on “Готовность” while an order to stop contact training applies', async () => {
  const app = await startApp({ as: 'athlete' })
  await app.elsewhere('athlete', 'POST /readiness', { entryDate: '2026-03-11', ...GOOD_MORNING })
  await app.press('[data-refresh]')
  await app.press('[data-screen=readiness]')
  // Proves that the advice is shown for this readiness entry, so its absence below can only come
  // from the order.
  expect(app.text('.readiness-advice')).toMatch(/^Planned load/)

  await answerYesterday(app, 'stop_contact_work', 'Утром к врачу')
  await app.press('[data-refresh]')
  expect(app.has('.readiness-advice')).toBe(false)
})

it('loads the latest past day first on a new phone, as it may have an order to stop contact training', async () => {
  const app = await startApp({ as: 'athlete' })
  const days = app.server.seen('GET /execution').map(({ query }) => query.get('entryDate') ?? '')
  // The set keeps the first occurrence of a repeated day, so this is the order in which days were
  // first requested. ISO dates compare correctly as strings, and today is left out.
  const past = [...new Set(days)].filter(day => day < '2026-03-11')
  // With a single past day, the order check below would pass whatever the app did.
  expect(past.length).toBeGreaterThan(1)
  // Sorting happens in place, so a copy is sorted to leave the observed order intact.
  expect(past).toEqual([...past].sort().reverse())
})

it('leaves confirmed messages in their place until the athlete opens the screen again', async () => {
  const app = await startApp({ as: 'athlete' })
  await answerYesterday(app, 'no_change', 'Так держать')
  await app.press('[data-refresh]')
  await app.press('[data-screen=messages]')
  const cards = '[data-athlete-coach-message], [data-prescription-change]'
  const listVisibleCards = () => {
    // A card inside a closed details element is in the document but folded away, so it doesn't
    // count as visible.
    const shown = [...document.querySelectorAll<HTMLElement>(cards)].filter(
      card => !card.closest('details:not([open])'),
    )
    return shown.map(({ dataset }) => dataset['athleteCoachMessage'] ?? dataset['prescriptionChange'])
  }
  const before = listVisibleCards()
  expect(document.querySelectorAll(`${cards} .primary-action`).length).toBeGreaterThan(2)
  // The list has to start with an unconfirmed message. Otherwise, moving a confirmed one down
  // might not change the order.
  expect(app.find(cards).querySelector('[data-ack-coach-response]')).not.toBeNull()

  await app.press('[data-ack-coach-response]')
  await app.press(CONFIRM)
  // Ids are compared in order, so a card that moved, vanished or was folded away after its
  // confirmation would fail here.
  expect(listVisibleCards()).toEqual(before)

  // Pressing the tab again counts as opening the screen anew, and only then may the confirmed
  // cards be rearranged.
  await app.press('.bottom-nav [data-screen=messages]')
  expect(listVisibleCards()).not.toEqual(before)
})

it('opens the session to which a message belongs on the results screen', async () => {
  const app = await openMessages()
  const card = '[data-athlete-coach-message]:has([data-athlete-coach-message-open-date])'
  // The title has to be read before the press, which leaves the messages screen.
  const session = app.text(`${card} h3`)
  await app.press(`${card} [data-athlete-coach-message-open-date]`)
  expect(app.find('[aria-current=page]').dataset['screen']).toBe('results')
  expect(app.text('[data-execution-session-key][open] > summary')).toContain(session)
})

it('shows as many unconfirmed messages as the badge counts on a new phone', async () => {
  const app = await startApp({ as: 'athlete' })
  const unread = Number(app.text(BADGE))
  await app.press('[data-screen=messages]')
  // Both kinds of confirmation count towards the badge: coach responses and changed prescriptions.
  expect(document.querySelectorAll(`[data-ack-coach-response], ${CONFIRM}`)).toHaveLength(unread)
})

it('does not load past days again while the messages are open', async () => {
  const app = await openMessages()
  const requestCount = app.server.seen('GET /execution').length
  await app.wait(5000)
  // The only new request is for today.
  expect(app.server.seen('GET /execution')).toHaveLength(requestCount + 1)
})

it('shows "-" as the time of a message with an invalid timestamp', async () => {
  const app = await startApp({ as: 'athlete' })
  const snapshot = app.stored<MobileDataSnapshot>(SNAPSHOT)
  const coachDiaryEntries = snapshot?.coachDiaryEntries.map(entry => ({ ...entry, updatedAt: 'soon' }))
  // The app is closed before the snapshot is edited, so that it can't write its own state over the
  // edit.
  await app.close()
  app.storage.setItem(SNAPSHOT, JSON.stringify({ ...snapshot, coachDiaryEntries }))
  // Without a connection, the app has to render the stored entries and can't replace them with
  // valid ones from the server.
  app.server.isConnected = false
  await app.open()
  await app.press('[data-screen=messages]')

  expect(app.text('[data-athlete-coach-message]')).toMatch(/Аксёнов · -|Исаев · -/)
})

/** Sends a coach's response to the athlete's report of the day before. */
async function answerYesterday(
  app: TestApp,
  decision: CoachDiaryResponseDecision,
  message: string,
): Promise<void> {
  const entryDate = '2026-03-10'
  const answer = await app.elsewhere('athlete', `GET /execution?scope=all&entryDate=${entryDate}`)
  const [report] = (answer as { results: ExecutionResult[] }).results
  if (!report) throw new Error('Nothing was reported')
  const { assignedBlockId, assignedPlanId, athleteId, id } = report
  // The response is stored as a diary entry: the decision and the message are serialized into its
  // notes, together with the id of the report that they answer. The athlete, plan and block are
  // copied from that report so that the entry refers to the same task.
  await app.elsewhere('coach', 'POST /coach/diary', {
    athleteId,
    assignedPlanId,
    entryDate,
    scope: 'tasks',
    assignedBlockIds: [assignedBlockId],
    assignedExerciseIds: [],
    notes: serializeCoachDiaryResponse({ sourceExecutionResultId: id, decision, message }),
  })
}

async function openMessages(): Promise<TestApp> {
  const app = await startApp({ as: 'athlete' })
  await app.press('[data-screen=messages]')
  return app
}
