import { expect, it } from 'vitest'
import { createDemoApi } from '../tests/demo-api'

const { openSession, server } = createDemoApi()

it('refuses requests from other websites, and requests that contain only the session cookie', async () => {
  const cookie = `kaldrin_session=${openSession('artyom')}`
  const url = 'http://localhost:8787/api/v1/account/deletion-request'
  const send = (headers: Record<string, string>) =>
    server.fetch(new Request(url, { method: 'POST', headers: { Cookie: cookie, ...headers } }))
  expect((await send({})).status).toBe(403)
  // A browser also adds this header without a script, for a URL such as http://name:password@localhost.
  expect((await send({ Authorization: 'Basic bmFtZTpwYXNzd29yZA==' })).status).toBe(403)

  const foreign = await send({ Origin: 'https://foreign.example', 'X-Kaldrin-Mobile': '1' })
  expect([foreign.status, foreign.headers.get('Access-Control-Allow-Origin')]).toEqual([403, null])
  const shell = await send({ Origin: 'capacitor://localhost', 'X-Kaldrin-Mobile': '1' })
  expect([shell.status, shell.headers.get('Access-Control-Allow-Origin')]).toEqual([
    200,
    'capacitor://localhost',
  ])
})
