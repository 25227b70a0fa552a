import { expect, it } from 'vitest'
import { createDemoApi } from '../tests/demo-api'
import { createServerApp } from './app'

const NOON = new Date('2026-03-11T12:00:00')
const { openSession, server } = createDemoApi()

it('reports that the demo team is not from today if it was created yesterday', () => {
  let demoNow = NOON
  const demo = createServerApp({ now: () => demoNow })
  expect(demo.isTeamOfToday()).toBe(true)
  demoNow = new Date('2026-03-12T08:00:00')
  expect(demo.isTeamOfToday()).toBe(false)
})

it('compresses a response to a fifth of its size or less', async () => {
  const url = 'http://localhost:8787/api/v1/plans/assigned'
  const Authorization = `Bearer ${openSession('trener')}`
  const measure = async (encoding: string) => {
    const headers = { Authorization, 'Accept-Encoding': encoding }
    const response = await server.fetch(new Request(url, { headers }))
    return (await response.arrayBuffer()).byteLength
  }
  expect(await measure('gzip')).toBeLessThan((await measure('identity')) / 5)
})
