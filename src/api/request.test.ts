/*
 * Exercises `ServerConnection` from outside, with a replaced `fetch`, to pin down what callers
 * receive and what the outcome listener hears. Most tests go through `sendRequest`, which collects
 * both in one object. The listener must hear of an answer, a failure or a timeout once, and of the
 * caller's own cancellation not at all.
 */
import { expect, test, vi } from 'vitest'
import { answerRequests } from '../../tests/api-answers'
import type { RequestOutcome } from '../types/session'
import { MobileApiError, ServerConnection } from './request'

const ADDRESS = 'https://team.example/api/v1'

/** Sends a request. Returns its result or error, and the statuses that were reported before it ended. */
async function sendRequest(options: Parameters<ServerConnection['request']>[1] = {}) {
  const outcomes: RequestOutcome[] = []
  // The listener records the outcome and then throws. Each test that reports an outcome thus also
  // proves that a failing listener doesn't change the result of the request.
  const connection = new ServerConnection(ADDRESS, 'token', outcome => {
    outcomes.push(outcome)
    throw new Error('a listener that fails')
  })
  const result = await connection.request('/day?date=1', options).catch((error: unknown) => error)
  return { result, statuses: outcomes.map(outcome => outcome.statusCode) }
}

/** The server never responds. The request ends only if it is cancelled. */
function neverRespond(): void {
  // Mimics the one part of `fetch` that matters here, rejecting on abort. A signal that is already
  // aborted fires no further event, so it is checked directly; without that, the promise would
  // stay pending.
  vi.stubGlobal('fetch', (_url: string, { signal }: RequestInit) => {
    return new Promise((_, reject) => {
      const stop = () => reject(new DOMException('The user aborted a request.', 'AbortError'))
      if (signal?.aborted) stop()
      signal?.addEventListener('abort', stop)
    })
  })
}

/** Responds with a body that arrives byte by byte, so that the bytes of a Russian letter are separated. */
function respondInBytes(text: string): Response {
  const bytes = new TextEncoder().encode(text)
  const start = (controller: ReadableStreamDefaultController) => {
    // Each byte is a chunk of its own, and a Cyrillic letter takes two bytes in UTF-8. The name
    // arrives intact only if `readText` keeps the first half of a letter until the second comes.
    for (const byte of bytes) controller.enqueue(Uint8Array.of(byte))
    controller.close()
  }
  return new Response(new ReadableStream({ start }))
}

// Each row holds the response, the expected result or error, and the reported status. In the
// `SyntaxError` row the status is null although the server answered 200, because `runRequest`
// records it only after the body has been parsed. A 503 without text of its own gets the fallback
// message with its number.
test.each([
  [{ plan: 1 }, { plan: 1 }, 200],
  [() => respondInBytes('{"name":"Анна"}'), { name: 'Анна' }, 200],
  [204, undefined, 204],
  [200, expect.any(SyntaxError), null],
  [503, new MobileApiError('Ошибка API 503', 503), 503],
  [
    () => Response.json({ message: 'Session expired or invalid' }, { status: 401 }),
    new MobileApiError('Сессия истекла. Войдите снова.', 401, 'Session expired or invalid'),
    401,
  ],
  [
    () => new Response('Not Found', { status: 404 }),
    new MobileApiError('Данные не найдены.', 404, 'Not Found'),
    404,
  ],
  [() => Promise.reject(new TypeError('Failed to fetch')), new MobileApiError('Failed to fetch', null), null],
])('reports the outcome one time if the response is %j', async (response, result, status) => {
  answerRequests({ 'GET /day?date=1': response })
  expect(await sendRequest()).toEqual({ result, statuses: [status] })
})

test('rejects with the reason of the caller after a cancellation, and reports no outcome', async () => {
  neverRespond()
  const caller = new AbortController()
  // Runs as far as the call of `fetch` before it returns, so the next line cancels a request that
  // is already under way.
  const pendingRequest = sendRequest({ signal: caller.signal })
  caller.abort(new Error('Другой спортсмен'))
  const cancelled = { result: new MobileApiError('Другой спортсмен', null), statuses: [] }
  expect(await pendingRequest).toEqual(cancelled)
  // The second request starts with a signal that is already aborted, which takes another branch in
  // `fetchWithTimeout` but must end the same way.
  expect(await sendRequest({ signal: caller.signal })).toEqual(cancelled)
})

test('rejects after the timeout if the server does not respond', async () => {
  neverRespond()
  const text = 'Сервер не ответил вовремя. Проверьте интернет и повторите действие.'
  // Unlike a cancellation by the caller, a timeout is reported, with null as its status. The
  // message is the connection's own and not the text of the abort error.
  expect(await sendRequest({ timeoutMs: 5 })).toEqual({
    result: new MobileApiError(text, null),
    statuses: [null],
  })
})

test('rejects without sending a request if there is no server address', async () => {
  const requests = answerRequests({})
  await expect(new ServerConnection('', null).request('/day')).rejects.toThrow('Укажите адрес API сервера')
  expect(requests).toEqual([])
})

test('adds the standard headers, but does not replace an authorization of the caller', async () => {
  const requests = answerRequests({})
  // The two headers are treated differently: the app's own marker is overwritten, so '0' becomes
  // '1', while an existing authorization wins over the session token.
  const headers = { 'x-kaldrin-mobile': '0', authorization: 'Basic me' }
  await sendRequest()
  await sendRequest({ method: 'delete', body: '{}', idempotencyKey: 'k1' })
  await sendRequest({ headers })
  // `Headers` yields its names in lower case, hence the spelling here. The first entry is compared
  // exactly, which also proves that a request without a body gets no content type and one without
  // a key gets no idempotency headers.
  expect(requests.map(request => Object.fromEntries(request.headers))).toEqual([
    {
      'x-kaldrin-mobile': '1',
      'x-kaldrin-readiness-policy': 'single-scale-v2',
      authorization: 'Bearer token',
    },
    expect.objectContaining({
      'content-type': 'application/json',
      'idempotency-key': 'k1',
      'x-idempotency-key': 'k1',
    }),
    expect.objectContaining({ 'x-kaldrin-mobile': '1', authorization: 'Basic me' }),
  ])
})
