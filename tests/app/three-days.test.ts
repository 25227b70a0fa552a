import { expect, it } from 'vitest'
import { startApp, type TestApp } from './harness'

const HEAD_COACH = 'trener@kaldrin.example'
const ASSISTANT = 'pomoshnik@kaldrin.example'
const ARTYOM = 'artyom@kaldrin.example'
const RUSLAN = 'ruslan@kaldrin.example'
const NIKITA = 'nikita@kaldrin.example'

const YESTERDAY = '[data-coach-day-shift="-1"]'
const CARD = '[data-execution-session-key]'
const ANSWER = '[data-coach-inbox-response-form]'

/** Three athletes and two coaches use the app for three days, partly without a network. */
it('shows reported pain to the coaches and orders to stop contact training to the athletes until they are handled', async () => {
  // Two of three athletes report their first session.
  const app = await startApp({ as: 'coach' })
  for (const athlete of [RUSLAN, NIKITA, ARTYOM] as const) {
    await app.pickUpPhoneOf(athlete)
    if (athlete !== RUSLAN) await report(app, 'modified')
  }

  // The head coach responds to both, to the second one offline.
  await app.pickUpPhoneOf(HEAD_COACH, '2026-03-11T12:00:00')
  await app.wait(5000)
  await respond(app, 'athlete-artyom', 'no_change', 'Завтра на ковёр')
  await app.goOffline()
  await respond(app, 'athlete-nikita', 'no_change', 'Так держать')
  await app.close()
  app.server.isConnected = true

  // In the evening, all three report pain. Ruslan's report is sent the next morning.
  await app.pickUpPhoneOf(ARTYOM, '2026-03-11T21:00:00')
  await confirmNewestResponse(app)
  await report(app, 'modified', 'neck_or_head')
  await app.pickUpPhoneOf(NIKITA)
  await report(app, 'modified', 'back')
  app.server.isConnected = false
  await app.pickUpPhoneOf(RUSLAN)
  await report(app, 'partial', 'knee')
  app.server.isConnected = true
  await app.pickUpPhoneOf(RUSLAN, '2026-03-12T07:00:00')

  // The assistant coach responds to two of the three.
  await app.pickUpPhoneOf(ASSISTANT, '2026-03-12T07:30:00')
  await app.wait(10_000)
  expect(app.text(YESTERDAY)).toBe('Вчера о боли: 3')

  await respond(app, 'athlete-artyom', 'stop_contact_work', 'К врачу', YESTERDAY)
  await respond(app, 'athlete-ruslan', 'discuss_in_person', 'Зайди ко мне')

  // The queued response of the head coach is older than Nikita's pain, so he has to write a new one.
  await app.pickUpPhoneOf(HEAD_COACH)
  await app.wait(10_000)
  expect(app.text('.queue-panel')).toMatch(/нужно внимание.*Так держать.*Спина/)
  expect(app.text(YESTERDAY)).toBe('Вчера о боли: 1')

  await respond(app, 'athlete-nikita', 'stop_contact_work', 'Сегодня лёжа', YESTERDAY)
  expect(app.has('.queue-panel')).toBe(false)

  // The two athletes see the order to stop contact training and confirm it.
  for (const [athlete, stop] of [
    [ARTYOM, 'К врачу'],
    [NIKITA, 'Сегодня лёжа'],
  ] as const) {
    await app.pickUpPhoneOf(athlete, '2026-03-12T09:00:00')
    await app.wait(5000)
    expect(app.text('.screen-head + [data-standing-stop]')).toContain(stop)
    await confirmNewestResponse(app)
  }

  // On the third day, nothing is left to do.
  for (const athlete of [ARTYOM, NIKITA, RUSLAN] as const) {
    await app.pickUpPhoneOf(athlete, '2026-03-13T07:00:00')
    await app.wait(5000)
    expect(app.has('[data-standing-stop]')).toBe(false)
  }
  for (const coach of [HEAD_COACH, ASSISTANT] as const) {
    await app.pickUpPhoneOf(coach)
    await app.wait(15_000)
    expect(app.text('.day-control')).not.toContain('о боли')
  }
})

/** Reports the athlete's first session of today. With `bodyArea`, reports pain that stopped the training. */
async function report(app: TestApp, completion: string, bodyArea?: string): Promise<void> {
  await app.press('[data-screen=results]')
  await app.press(`${CARD} > summary`)
  if (app.has('[data-execution-edit-session]')) await app.press('[data-execution-edit-session]')
  await app.press(`[data-diary-completion=${completion}]`)
  if (bodyArea) {
    await app.press('[data-diary-blocker=pain_or_restriction]')
    await app.fill('[data-diary-select=body-area]', bodyArea)
    await app.fill('[data-diary-select=change]', 'appeared')
    await app.fill('[data-diary-select=impact]', 'stopped_session')
  }
  await app.press('[data-execution-save-session]')
  expect(app.text('[data-status-message]')).toMatch(/^Сохранено/)
}

async function respond(
  app: TestApp,
  athleteId: string,
  decision: string,
  message: string,
  day?: string,
): Promise<void> {
  await app.press('[data-screen=inbox]')
  if (app.has('[data-coach-inbox-back]')) await app.press('[data-coach-inbox-back]')
  if (day) await app.press(day)
  await app.press(`[data-coach-inbox-athlete=${athleteId}]`)
  await app.press(`${ANSWER} [value=${decision}]`)
  await app.fill(`${ANSWER} [name=notes]`, message)
  await app.press(`${ANSWER} .primary-action`)
  expect(app.text('[data-status-message]')).toMatch(/^Сохранено/)
}

/** Confirms the newest response of a coach as the athlete. */
async function confirmNewestResponse(app: TestApp): Promise<void> {
  await app.press('[data-screen=messages]')
  await app.press('[data-ack-coach-response]')
}
