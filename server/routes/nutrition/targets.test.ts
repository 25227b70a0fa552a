/*
 * Exercises the daily-target routes through `TeamAtTable`, with the coach writing and the athlete
 * reading the same day. A fresh team is built before each test. Inside the describe block a target
 * is also created, so those tests start from draft version 1. The `change` helper sends the
 * version number the coach last saw and returns the HTTP status. The table at the end posts
 * invalid targets without creating one first, so the refusals come from the input and not from a
 * duplicate day.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { DAY, TeamAtTable } from '../../../tests/team-at-table'

/**
 * Zero fiber and null sodium are both accepted, because these two nutrients are optional. The
 * other four must be above 0.
 */
const VALUES = {
  energyKcal: 3100,
  proteinG: 140.5,
  carbohydrateG: 420,
  fatG: 85,
  fiberG: 0,
  sodiumMg: null,
}
const TARGET = {
  dayContext: 'double_session',
  privateCoachNote: 'Держим вес до пятницы',
  referenceBodyMass: { valueKg: 74.35, observedDate: DAY, source: 'coach_entered' },
  values: VALUES,
}
const NEW_TARGET = { ...TARGET, athleteId: 'athlete-artyom', targetDate: DAY }

let team: TeamAtTable
beforeEach(() => {
  team = new TeamAtTable()
})

describe('a daily target', () => {
  let id: string
  beforeEach(async () => {
    id = (await team.ask('trener', 'daily-targets', NEW_TARGET)).body.target.id
  })
  const change = async (path: string, expectedVersion: number, body: object = {}) =>
    (await team.ask('trener', `daily-targets/${id}/versions${path}`, { ...body, expectedVersion })).status
  const fetchPublished = async () => (await team.readDay('artyom', 'athlete')).dailyTarget

  it('shows the athlete only the published daily target, without the coach’s note and the body weight', async () => {
    expect((await team.ask('admin', 'daily-targets', NEW_TARGET)).status).toBe(409)
    expect(await fetchPublished()).toBeNull()
    // The second publish sends the right version number, but version 1 is no longer a draft, so it
    // gets a 409.
    expect([await change(`/${id}-v1/publish`, 1), await change(`/${id}-v1/publish`, 1)]).toEqual([200, 409])

    const lighter = { ...TARGET, values: { ...VALUES, energyKcal: 2800 } }
    // The first save raises the current version to 2, so repeating it with 1 gets a 409.
    expect([await change('', 1, lighter), await change('', 1, lighter)]).toEqual([200, 409])
    const published = await fetchPublished()
    expect(published).toMatchObject({ version: 1, values: VALUES })
    expect(JSON.stringify(published)).not.toMatch(/Держим|74\.35/)

    expect(await change(`/${id}-v2/publish`, 2)).toBe(200)
    expect(await fetchPublished()).toMatchObject({ version: 2, values: { energyKcal: 2800 } })
  })

  it('lets the coach withdraw the published daily target after a newer draft was cancelled', async () => {
    await change(`/${id}-v1/publish`, 1)
    await change('', 1, TARGET)
    await change(`/${id}-v2/cancel`, 2)
    const coachDay = await team.readDay('trener', 'coach')
    const target = coachDay.dailyTargets.find(({ athleteId }) => athleteId === NEW_TARGET.athleteId)
    expect(target?.capabilities).toEqual({
      canCreate: false,
      canRevise: true,
      canPublish: false,
      canCancel: true,
    })
    // Cancelling version 2 leaves the current version at 2, so withdrawing version 1 has to send 2
    // as well.
    expect([await change(`/${id}-v1/cancel`, 2), await fetchPublished()]).toEqual([200, null])
  })
})

it.each([
  ['no energy', { values: { ...VALUES, energyKcal: 0 } }],
  ['a value with four decimals', { values: { ...VALUES, energyKcal: 250.0005 } }],
  [
    'a body weight from a later day',
    { referenceBodyMass: { ...TARGET.referenceBodyMass, observedDate: '2026-04-02' } },
  ],
  ['a note that forbids drinking', { privateCoachNote: 'Вода: 0 мл' }],
])('refuses a target with %s', async (_case, invalidFields) => {
  expect((await team.ask('trener', 'daily-targets', { ...NEW_TARGET, ...invalidFields })).status).toBe(400)
})
