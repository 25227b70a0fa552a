import { expect, test, vi } from 'vitest'
import { answerRequests } from '../../tests/api-answers'
import { MobileApiError, type RequestOutcome, ServerConnection } from './request'

const ADDRESS = 'https://team.example/api/v1'

/** Every outcome that was reported before the request ended, and how it ended. */
async function follow(options: Parameters<ServerConnection['request']>[1] = {}) {
  const outcomes: RequestOutcome[] = []
  const connection = new ServerConnection(ADDRESS, 'token', outcome => {
    outcomes.push(outcome)
    throw new Error('a listener that fails')
  })
  const ending = await connection.request('/day?date=1', options).catch((error: unknown) => error)
  return { ending, statuses: outcomes.map(outcome => outcome.statusCode) }
}

/** The server never answers; only a cancellation ends the wait. */
function keepSilent(): void {
  vi.stubGlobal('fetch', (_url: string, { signal }: RequestInit) => {
    return new Promise((_, reject) => {
      const stop = () => reject(new DOMException('The user aborted a request.', 'AbortError'))
      if (signal?.aborted) stop()
      signal?.addEventListener('abort', stop)
    })
  })
}

test.each([
  [{ plan: 1 }, { plan: 1 }, 200],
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
])('an answer of %j ends the request and is reported once', async (answer, ending, status) => {
  answerRequests({ 'GET /day?date=1': answer })
  expect(await follow()).toEqual({ ending, statuses: [status] })
})

test('a caller who cancels gets its own reason, and no outcome is reported', async () => {
  keepSilent()
  const caller = new AbortController()
  const underWay = follow({ signal: caller.signal })
  caller.abort(new Error('Другой спортсмен'))
  const cancelled = { ending: new MobileApiError('Другой спортсмен', null), statuses: [] }
  expect(await underWay).toEqual(cancelled)
  expect(await follow({ signal: caller.signal })).toEqual(cancelled)
})

test('a server that stays silent is given up after the time allowed', async () => {
  keepSilent()
  const text = 'Сервер не ответил вовремя. Проверьте интернет и повторите действие.'
  expect(await follow({ timeoutMs: 5 })).toEqual({ ending: new MobileApiError(text, null), statuses: [null] })
})

test('without an address nothing is sent', async () => {
  const requests = answerRequests({})
  await expect(new ServerConnection('', null).request('/day')).rejects.toThrow('Укажите адрес API сервера')
  expect(requests).toEqual([])
})

test('the headers of a request', async () => {
  const requests = answerRequests({})
  const headers = { 'x-kaldrin-mobile': '0', authorization: 'Basic me' }
  await follow()
  await follow({ method: 'delete', body: '{}', idempotencyKey: 'k1' })
  await follow({ headers })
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
