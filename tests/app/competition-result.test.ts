import { expect, it } from 'vitest'
import { startApp } from './harness'

const FORM = '[data-competition-result-form]'
const SAVE = `${FORM} .primary-action`
const RESULTS = 'POST /competition-results'

it('sends a result once, and never the blank form that follows it', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=calendar]')
  await app.fill(`${FORM} [name=finalPlace]`, '2')
  await app.fill(`${FORM} [name=performanceNotes]`, ' Уступил в финале ')
  const answer = app.server.hold(RESULTS)
  await app.press(SAVE)
  app.find<HTMLFormElement>(FORM).requestSubmit()
  answer.release()
  await app.settled()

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

  await app.press(SAVE)
  expect(app.server.seen(RESULTS)).toHaveLength(1)
  expect(app.text('[data-status-error]')).toBe('Укажите место, схватки, вес или заметку.')
})

it('leads a coach from a start to the athlete’s day', async () => {
  const app = await startApp({ as: 'coach' })
  await app.press('[data-screen=calendar]')
  const day = app.find('[data-coach-open-day]').dataset['coachOpenDay']
  await app.press('[data-coach-open-day]')
  expect(app.find('[aria-current=page]').dataset['screen']).toBe('athletes')
  expect(app.server.seen('GET /coach/diary').at(-1)?.query.get('entryDate')).toBe(day)
})
