import { beforeEach, expect, it } from 'vitest'
import { DAY, TeamAtTable } from '../../../tests/team-at-table'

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

it('shows the athlete the published version alone, without what only coaches may know', async () => {
  const { id } = (await team.ask('trener', 'daily-targets', NEW_TARGET)).body.target
  const change = async (path: string, expectedVersion: number, body: object = {}) =>
    (await team.ask('trener', `daily-targets/${id}/versions${path}`, { ...body, expectedVersion })).status
  const readPublished = async () => (await team.readDay('artyom', 'athlete')).dailyTarget

  expect((await team.ask('admin', 'daily-targets', NEW_TARGET)).status).toBe(409)
  expect(await readPublished()).toBeNull()
  expect([await change(`/${id}-v1/publish`, 1), await change(`/${id}-v1/publish`, 1)]).toEqual([200, 409])

  const lighter = { ...TARGET, values: { ...VALUES, energyKcal: 2800 } }
  expect([await change('', 1, lighter), await change('', 1, lighter)]).toEqual([200, 409])
  const published = await readPublished()
  expect(published).toMatchObject({ version: 1, values: VALUES })
  expect(JSON.stringify(published)).not.toMatch(/Держим|74\.35/)

  expect(await change(`/${id}-v2/publish`, 2)).toBe(200)
  expect(await readPublished()).toMatchObject({ version: 2, values: { energyKcal: 2800 } })

  // A newer draft does not keep the coach from withdrawing what the athlete sees.
  await change('', 2, TARGET)
  await change(`/${id}-v3/cancel`, 3)
  const coachDay = await team.readDay('trener', 'coach')
  const projection = coachDay.dailyTargets.find(({ athleteId }) => athleteId === NEW_TARGET.athleteId)
  expect(projection?.capabilities).toEqual({
    canCreate: false,
    canRevise: true,
    canPublish: false,
    canCancel: true,
  })
  expect([await change(`/${id}-v2/cancel`, 3), await readPublished()]).toEqual([200, null])
})

it.each([
  ['no energy', { values: { ...VALUES, energyKcal: 0 } }],
  ['four decimals', { values: { ...VALUES, energyKcal: 250.0005 } }],
  [
    'a weight of tomorrow',
    { referenceBodyMass: { ...TARGET.referenceBodyMass, observedDate: '2026-04-02' } },
  ],
  ['an order not to drink', { privateCoachNote: 'Вода: 0 мл' }],
])('takes no target with %s', async (_case, fault) => {
  expect((await team.ask('trener', 'daily-targets', { ...NEW_TARGET, ...fault })).status).toBe(400)
})
