/*
 * Sends malformed bodies to two routes of the demo API and checks that each is refused with status
 * 400 and a body that contains only a message.
 */
import { expect, it } from 'vitest'
import { createDemoApi } from '../tests/demo-api'
import { GOOD_MORNING } from '../tests/records'

const NOON = new Date('2026-03-11T12:00:00')
const TODAY = '2026-03-11'
const GOOD_READINESS = { ...GOOD_MORNING, entryDate: TODAY }
const { request } = createDemoApi()

/**
 * Far more than the 50 levels that `rawRecordOrNull` accepts.
 */
const DEEPLY_NESTED = Array.from({ length: 1000 }).reduce<object>(inner => ({ inner }), {})
const WATCH_DAY = { entryDate: TODAY, provider: 'apple-health', syncedAt: NOON.toISOString() }

// `1e999` is valid JSON but is parsed as `Infinity`. It has to be put into the finished text,
// because `JSON.stringify` would turn `Infinity` into null.
it.each([
  ['a text that is not JSON', 'readiness', 'nonsense'],
  ['a list instead of an object', 'readiness', []],
  ['a text instead of a number', 'readiness', { ...GOOD_READINESS, sleepHours: '8' }],
  ['an infinite number', 'readiness', JSON.stringify(GOOD_READINESS).replace('52', '1e999')],
  ['a date that does not exist', 'readiness', { ...GOOD_READINESS, entryDate: '2026-02-30' }],
  ['an invalid timestamp', 'device-health/daily-summaries', { ...WATCH_DAY, syncedAt: 'day 1' }],
  [
    'an object with 1000 levels',
    'device-health/daily-summaries',
    { ...WATCH_DAY, rawPayload: DEEPLY_NESTED },
  ],
])('responds to %s with status 400 and nothing but a message', async (_case, path, body) => {
  const response = await request(`POST /${path}`, { as: 'artyom', body })
  expect(response.status).toBe(400)
  expect(Object.keys(response.body)).toEqual(['message'])
})
