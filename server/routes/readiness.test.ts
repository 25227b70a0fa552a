/*
 * Sends readiness entries through the demo API and checks the score, the replacement of an earlier
 * entry and the limit on future dates. The API reads the time from `now`, which the tests share,
 * so a test that moves the clock has to put it back.
 */
import { expect, it, onTestFinished } from 'vitest'
import { createDemoApi } from '../../tests/demo-api'

/**
 * Has no offset, so it is noon in the local time zone and the local date equals `TODAY`.
 */
const NOON = new Date('2026-03-11T12:00:00')
const TODAY = '2026-03-11'
const ARTYOM = 'athlete-artyom'

const GOOD_READINESS = {
  entryDate: TODAY,
  sleepHours: 8,
  sleepQuality: 5,
  generalFeeling: 5,
  fatigueLevel: 1,
  muscleSoreness: 1,
  motivationLevel: 5,
  restingHr: 52,
  bodyWeight: 75,
  painLevel: 0,
  illnessFlag: false,
  feverFlag: false,
}

let now = NOON
const { request } = createDemoApi(() => now)

it('calculates the readiness from the answers, and a newer entry replaces that of the same day', async () => {
  const send = (body: object) =>
    request('POST /readiness', { as: 'artyom', body: { ...GOOD_READINESS, ...body } })
  expect((await send({})).body.entry).toMatchObject({
    athleteId: ARTYOM,
    score: 100,
    status: 'green',
    explanation: [],
  })
  const fever = await send({ feverFlag: true })
  expect(fever.body.entry).toMatchObject({ score: 59, status: 'red', explanation: [{ code: 'fever' }] })
  expect((await request('GET /readiness/today', { as: 'artyom' })).body).toEqual(fever.body)
})

it('accepts a readiness entry for tomorrow as soon as that day has begun in some time zone', async () => {
  // Registered before the clock moves, so the reset runs even if an expectation fails.
  onTestFinished(() => {
    now = NOON
  })
  const send = () =>
    request('POST /readiness', { as: 'vera', body: { ...GOOD_READINESS, entryDate: '2026-03-12' } })
  // In the easternmost time zone, UTC+14, the next day begins at 10:00 UTC.
  now = new Date('2026-03-11T09:30:00Z')
  // 09:30 UTC is 23:30 on 11 March at UTC+14.
  expect(await send()).toMatchObject({
    status: 400,
    body: { message: 'entryDate cannot be in the future' },
  })
  // 10:30 UTC is 00:30 on 12 March there.
  now = new Date('2026-03-11T10:30:00Z')
  expect((await send()).status).toBe(200)
})
