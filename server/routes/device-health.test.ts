/*
 * Checks through the API that two uploads for the same day and provider add up instead of
 * replacing each other. The first request sends sleep and a sample, the second only steps, and
 * both must be readable afterwards.
 */
import { expect, it } from 'vitest'
import { createDemoApi } from '../../tests/demo-api'

const NOON = new Date('2026-03-11T12:00:00')
const TODAY = '2026-03-11'
const { request } = createDemoApi()

it('keeps the sleep data and the samples of a day if a later request contains only steps', async () => {
  const day = {
    entryDate: TODAY,
    provider: 'apple-health',
    sourceDevice: 'Watch',
    syncedAt: NOON.toISOString(),
  }
  const sleep = { durationMinutes: 455, startTime: '2026-03-10T20:00:00Z', endTime: '2026-03-11T04:00:00Z' }
  const send = (body: object) =>
    request('POST /device-health/daily-summaries', { as: 'nikita', body: { ...day, ...body } })
  await send({ sleep, samples: [{ metric: 'heart_rate', sampledAt: '2026-03-11T05:00:00Z', value: 61 }] })
  await send({ rawPayload: { steps: 4000 } })
  const { body } = await request('GET /device-health/daily-summaries', { as: 'nikita' })
  expect(body.summaries).toMatchObject([{ sleep: { durationMinutes: 455 }, rawPayload: { steps: 4000 } }])
  const samples = await request(`GET /device-health/samples?metric=heart_rate&entryDate=${TODAY}`, {
    as: 'nikita',
  })
  // The sample was sent as `05:00:00Z` and comes back as `05:00:00.000Z`, because the server
  // stores timestamps in one uniform format.
  expect(samples.body.samples).toMatchObject([{ sampledAt: '2026-03-11T05:00:00.000Z', value: 61 }])
})
