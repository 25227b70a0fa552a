/*
 * Tests the watch screen of an athlete in the evening: the way back through the nested views, and
 * the loading of the samples of a workout. The loading tests control the answers of the simulated
 * server to the workouts request, then check whether the note about missing samples is shown.
 */
import { expect, it } from 'vitest'
import type { DeviceWorkout } from '../../src/types/device-health'
import { startApp } from './harness'

const EVENING = '2026-03-11T21:00:00'
const OPEN = '[data-watch-workout-open]'
const NOTE = '.watch-workout-data-note'
const WORKOUTS = 'GET /device-health/workouts'

async function openWatch() {
  const app = await startApp({ as: 'artyom@kaldrin.example', now: EVENING })
  await app.press('.bottom-nav [data-screen=watches]')
  return app
}

it('returns from a workout to the selected period of the history, and from there to the day', async () => {
  const app = await openWatch()
  await app.press('[data-watch-workouts-open]')
  await app.press('[data-watch-workouts-period=week]')
  await app.press(OPEN)
  await app.press('[data-watch-workout-detail-back]')
  // The detail view of the workout replaces the history, so the selected week has to be remembered
  // outside of the history view.
  expect(app.text('.watch-detail-period-tabs .is-active')).toBe('Неделя')

  await app.press('[data-watch-workouts-back]')
  await app.press('[data-watch-detail=sleep]')
  expect(app.text('.watch-detail-period-tabs .is-active')).toBe('День')
  await app.press('.bottom-nav [data-screen=watches]')
  expect(app.has('.watch-rings')).toBe(true)

  // The sleep view has started with its own period, the day, and the visit to it must not reset
  // the week of the workouts.
  await app.press('[data-watch-workouts-open]')
  expect(app.text('.watch-detail-period-tabs .is-active')).toBe('Неделя')
})

it('offers to load the samples of a workout again after an error, and shows the progress', async () => {
  const app = await openWatch()
  await app.press('[data-watch-workouts-open]')
  app.server.refuse(WORKOUTS, 500)
  await app.press(OPEN)
  expect(app.text(NOTE)).toContain('Точки тренировки не загрузились.')

  // Holds the answer back so that the progress can be seen. Otherwise the samples could arrive
  // before the first check.
  const held = app.server.hold(WORKOUTS)
  await app.press('[data-device-workout-reload]')
  expect(app.text(NOTE)).toContain('Загружаю точки тренировки')
  expect(app.text()).not.toContain('Графики пока недоступны')
  expect(app.text('.status-error')).toBe('')

  held.release()
  await app.settled()
  expect(app.has(NOTE)).toBe(false)
  expect(app.text('.is-approved-detail')).toContain('ТОЧКИ ТРЕНИРОВКИ')
})

it('loads the new samples of an open workout at a refresh', async () => {
  const app = await openWatch()
  await app.press('[data-watch-workouts-open]')
  const answer = await app.elsewhere('athlete', 'GET /device-health/workouts')
  const { workouts } = answer as { workouts: DeviceWorkout[] }
  // The identifier comes from the first button on the screen, so the prepared answer describes
  // exactly the workout that is opened below.
  const openedWorkout = workouts.find(({ id }) => id === app.find(OPEN).dataset['watchWorkoutOpen'])
  // At first, the server has one sample less.
  const samples = openedWorkout?.samples?.slice(1) ?? []
  // The count is lowered together with the samples. With 100 samples on the server, this answer
  // has 99 and also says 99, so the workout counts as complete at first.
  app.server.answer(WORKOUTS, { workouts: [{ ...openedWorkout, samples, sampleCount: samples.length }] })
  await app.press(OPEN)
  expect(app.has(NOTE)).toBe(false)

  await app.press('[data-refresh]')
  // The open workout must not fall back to the note when the refresh brings a different number of
  // samples.
  expect(app.has(NOTE)).toBe(false)
})
