/*
 * Requests the team list as a coach through the demo API and looks at a single athlete's record in
 * it.
 */
import { expect, it } from 'vitest'
import { createDemoApi } from '../../tests/demo-api'

const ARTYOM = 'athlete-artyom'
const { request } = createDemoApi()

it('shows coaches the usual heart rate and weight of each athlete, but not the service code', async () => {
  const { body } = await request('GET /coach/athletes', { as: 'trener' })
  const artyom = body.athletes.find(({ athleteId }: { athleteId: string }) => athleteId === ARTYOM)
  expect(artyom).toMatchObject({ baselineRestingHr: 52, baselineWeightKg: 75.6 })
  // `toMatchObject` ignores extra properties, so the absence needs its own check.
  expect(artyom).not.toHaveProperty('serviceCode')
})
