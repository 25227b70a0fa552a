/*
 * Exercises the coach's form for competition results, from typing to what the server ends up with.
 * Results are partial: saves for the same competition are merged, whether they are sent directly
 * or through the offline queue. To see the merged record, tests write a small part as a second
 * client, since the response contains all fields. The other tests cover double submission, late
 * requests, drafts, validation and the choice of the default competition.
 */
import { expect, it, vi } from 'vitest'
import { startApp } from './harness'

const FORM = '[data-competition-result-form]'
const SAVE = `${FORM} .primary-action`
const RESULTS = 'POST /competition-results'

it('sends a result only once if the form is submitted twice, and rejects an empty form', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=calendar]')
  await app.fill(`${FORM} [name=finalPlace]`, '2')
  await app.fill(`${FORM} [name=performanceNotes]`, ' Уступил в финале ')
  // The first request stays pending, so the second submission happens while the result is still
  // being sent.
  const answer = app.server.hold(RESULTS)
  await app.press(SAVE)
  // Submits the form without pressing its button, so disabling the button would not be enough to
  // prevent a second request.
  app.find<HTMLFormElement>(FORM).requestSubmit()
  answer.release()
  await app.settled()

  // The typed "2" is sent as a number and the note without its outer spaces. Number fields left
  // blank are sent as null, not as 0.
  expect(app.server.seen(RESULTS).map(({ body }) => body)).toEqual([
    {
      competitionPlanId: expect.stringMatching(/^start-/),
      finalPlace: 2,
      matchesCount: null,
      weightAtWeighIn: null,
      weightAfter: null,
      performanceNotes: 'Уступил в финале',
      coachNotes: '',
    },
  ])
  expect(app.text('[data-status-message]')).toBe('Сохранено на сервере')

  // The successful save has emptied the form, so saving again must be rejected before a request is
  // made.
  await app.press(SAVE)
  expect(app.server.seen(RESULTS)).toHaveLength(1)
  expect(app.text('[data-status-error]')).toBe('Укажите место, схватки, вес или заметку.')
})

// The two flags tell whether the first and the last part are saved offline. The last case checks
// that a queued part and a later direct one are still combined.
it.each([
  ['are both saved online', false, false],
  ['are both saved offline', true, true],
  ['are saved offline and then online', true, false],
])('merges two parts of a result that %s', async (_case, isFirstOffline, isLastOffline) => {
  const app = await startApp({ as: 'coach' })
  const save = async (values: Record<string, string>, isOffline: boolean) => {
    if (isOffline) await app.goOffline()
    for (const [name, value] of Object.entries(values)) await app.fill(`${FORM} [name=${name}]`, value)
    await app.press(SAVE)
    // Without an "online" event, the queue is not sent yet.
    app.server.isConnected = true
  }
  await app.press('[data-screen=calendar]')
  const start = `${FORM} [name=competitionPlanId]`
  // This is not the competition that the form selects by default, so the checks after each save
  // show that the choice is kept.
  await app.fill(start, 'start-cup-alina')
  await save({ matchesCount: '4', weightAtWeighIn: '74.2', coachNotes: 'Лёгкий' }, isFirstOffline)
  expect(app.find<HTMLSelectElement>(start).value).toBe('start-cup-alina')

  // Zero is a real value here: it has to replace the 4 saved before, while the fields left blank
  // must not erase the weight and the coach's note.
  await save({ finalPlace: '2', matchesCount: '0' }, isLastOffline)
  expect(app.find<HTMLSelectElement>(start).value).toBe('start-cup-alina')
  await app.goOnline()

  expect(app.has('.queue-panel')).toBe(false)
  // The server merges this write too, and responds with all fields.
  const lastPart = { competitionPlanId: 'start-cup-alina', weightAfter: 0 }
  // Matches go from 4 to 0, the place comes from the second part, the weight of 74.2 and the note
  // from the first, and the weight of 0 afterwards from this request.
  expect(await app.elsewhere('coach', 'POST /competition-results', lastPart)).toMatchObject({
    result: { finalPlace: 2, matchesCount: 0, weightAtWeighIn: 74.2, weightAfter: 0, coachNotes: 'Лёгкий' },
  })
})

it('keeps a corrected result if the request with the first one arrives later', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=calendar]')
  await app.fill(`${FORM} [name=competitionPlanId]`, 'start-cup-alina')
  const first = app.server.delay(RESULTS)
  for (const place of ['1', '2']) {
    await app.fill(`${FORM} [name=finalPlace]`, place)
    app.server.isConnected = true
    await app.press(SAVE)
  }
  // Place 1 reaches the server only now, after place 2 was saved. The arrival order must not
  // decide which of them remains.
  await first.deliver()

  // This write changes nothing. The server responds with all fields.
  const answer = await app.elsewhere('coach', RESULTS, { competitionPlanId: 'start-cup-alina' })
  expect(answer).toMatchObject({ result: { finalPlace: 2 } })
})

it('selects the latest competition for a new result, from the evening of its weigh-in', async () => {
  const app = await startApp({ as: 'coach' })
  const getSelectedStart = async () => {
    await app.press('[data-screen=calendar]')
    return app.find<HTMLSelectElement>(`${FORM} [name=competitionPlanId]`).value
  }
  expect(await getSelectedStart()).toBe('start-spring-alina')

  // The app is restarted so that the default is chosen anew with the changed clock, not carried
  // over from the open form.
  await app.close()
  // The cup begins the next day.
  vi.setSystemTime(new Date('2026-03-22T19:00:00'))
  await app.open()
  expect(await getSelectedStart()).toBe('start-cup-alina')
})

it('keeps an unsaved result if the coach changes the tab or the athlete, or signs out', async () => {
  const app = await startApp({ as: 'coach' })
  const openForm = () => app.press('[data-screen=calendar]')
  const getNote = () => app.find<HTMLTextAreaElement>(`${FORM} [name=performanceNotes]`).value
  await openForm()
  // The athlete is remembered so that the test can return to the one to whom the draft belongs.
  const athlete = app.find<HTMLSelectElement>('[data-athlete-select]').value
  await app.fill(`${FORM} [name=performanceNotes]`, 'Уступил в финале')
  await app.press('[data-coach-open-day]')
  await openForm()
  expect(getNote()).toBe('Уступил в финале')

  // A draft belongs to one athlete. It must not appear in the form of another, and has to come
  // back with its owner.
  await app.fill('[data-athlete-select]', 'athlete-vera')
  expect(getNote()).toBe('')
  await app.fill('[data-athlete-select]', athlete)
  expect(getNote()).toBe('Уступил в финале')

  // Signing out must not discard the draft: it is expected again after the same coach signs in and
  // selects the same athlete.
  await app.press('[data-logout]')
  await app.fill('[data-login-form] [name=email]', 'trener@kaldrin.example')
  await app.fill('[data-login-form] [name=password]', 'demo')
  await app.press('[data-login-form] [type=submit]')
  await openForm()
  await app.fill('[data-athlete-select]', athlete)
  expect(getNote()).toBe('Уступил в финале')

  await app.press(SAVE)
  expect(app.server.seen(RESULTS)).toHaveLength(1)
  // Saving is what ends the draft. If it stayed, the same note could be sent again.
  expect(getNote()).toBe('')
})

it('marks a weight above 300 kg as invalid', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=calendar]')
  const weight = app.find<HTMLInputElement>(`${FORM} [name=weightAtWeighIn]`)
  // 740 is what 74.0 becomes if the decimal point is left out. The message has to name the limit
  // of 300.
  await app.fill(`${FORM} [name=weightAtWeighIn]`, '740')
  expect([weight.checkValidity(), weight.validationMessage]).toEqual([false, expect.stringContaining('300')])
})

it('shows the fields of a queued result that the server has rejected', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=calendar]')
  await app.fill(`${FORM} [name=weightAtWeighIn]`, '74')
  await app.goOffline()
  await app.press(SAVE)
  // The refusal is set up before the connection returns, because going online sends the queue at
  // once.
  app.server.refuse(RESULTS, 400)
  await app.goOnline()

  // The rejected result stays in the queue panel, with the label and the value of the field, so
  // that the coach can see what to correct.
  expect(app.text('.queue-panel')).toMatch(/Нужно исправить.*Вес на взвешивании, кг\s*74/)
})

it('opens the date of a competition on the athletes screen, and loads it', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=calendar]')
  // The date is read before the press, which leaves the calendar and its button.
  const entryDate = app.find('[data-coach-open-day]').dataset['coachOpenDay']
  await app.press('[data-coach-open-day]')
  expect(app.find('[aria-current=page]').dataset['screen']).toBe('athletes')
  // Switching the screen is not enough: the diary of that date must also have been requested.
  const loadedDates = app.server.seen('GET /coach/diary').map(({ query }) => query.get('entryDate'))
  expect(loadedDates).toContain(entryDate)
})
