import { isRecord } from '../lib/guards'
import { translateApiErrorMessage } from '../lib/server-messages'

export const DEFAULT_REQUEST_TIMEOUT_MS = 30_000
export const TIME_OUT_MESSAGE = 'Сервер не ответил вовремя. Проверьте интернет и повторите действие.'

/** A refusal or a lost connection, in words for the user. */
export class MobileApiError extends Error {
  override readonly name = 'MobileApiError'

  constructor(
    message: string,
    /** Null when no answer came: no address, no connection, time-out, cancellation. */
    readonly statusCode: number | null,
    /** The server's own words, before they were put into the user's. */
    readonly serverText = message,
  ) {
    super(message)
  }
}

/** The server has understood and said no: a repeat would change nothing. */
export function isRefusal(error: unknown): error is MobileApiError {
  return error instanceof MobileApiError && error.statusCode !== null && error.statusCode < 500
}

/** The server knows the user no longer, or keeps the data from them: no part of a load can stand then. */
export function isAccessRefusal(error: unknown): boolean {
  return error instanceof MobileApiError && (error.statusCode === 401 || error.statusCode === 403)
}

export interface RequestOptions {
  method?: string
  /** JSON text. */
  body?: string
  headers?: Record<string, string>
  idempotencyKey?: string
  signal?: AbortSignal | undefined
  timeoutMs?: number
}

/** How one request ended. */
export interface RequestOutcome {
  /** As it was asked for, query included and server address excluded. */
  path: string
  method: string
  /** Null when no usable answer came. */
  statusCode: number | null
  /** Of a read that a page waits for: whether it has ended without the data, for whatever reason. */
  isMissed?: boolean
}

/** The user in whose name a client asks, where the browser's cookie may be another's by now. */
export interface Sender {
  /** False when somebody else has signed in on this device. */
  isSignedIn(): boolean
  /** Nothing as long as the cookie is known to be the user's own; fails when it is not. */
  confirm?(method: string): Promise<void> | undefined
}

/** Speaks to one server for one sign-in, and keeps nothing between its requests. */
export class ServerConnection {
  constructor(
    readonly apiBaseUrl: string,
    readonly sessionToken: string | null,
    private readonly onOutcome?: (outcome: RequestOutcome) => void,
    private readonly sender?: Sender,
  ) {}

  /**
   * Asks once; whether a failed write is tried again is for its caller to decide. The answer comes back as
   * it was sent: its type is what the server promises, and whoever stores an answer looks at it first.
   */
  request<Answer = unknown>(path: string, options?: RequestOptions): Promise<Answer> {
    return this.ask(path, answer => answer as Answer, false, options)
  }

  /** For what a page waits for: `take` finds it in the answer, and fails when it is not there. */
  read<Value>(path: string, take: (answer: unknown) => Value, options?: RequestOptions): Promise<Value> {
    return this.ask(path, take, true, options)
  }

  private async ask<Value>(
    path: string,
    take: (answer: unknown) => Value,
    isAwaited: boolean,
    options: RequestOptions = {},
  ): Promise<Value> {
    if (!this.apiBaseUrl) throw new MobileApiError('Укажите адрес API сервера', null)
    this.refuseForOtherUser()
    const method = (options.method ?? 'GET').toUpperCase()
    const confirmation = this.sender?.confirm?.(method)
    if (confirmation) {
      await confirmation
      this.refuseForOtherUser()
    }
    const report = (statusCode: number | null, isMissed = true) =>
      this.reportOutcome({ path, method, statusCode, ...(isAwaited && { isMissed }) })

    const init: RequestInit = {
      method,
      headers: this.buildHeaders(options),
      // The page has another origin than the server, and its cookies count all the same.
      credentials: 'include',
      // After a sign-out nothing of an answer can be read on the disk.
      cache: 'no-store',
      ...(options.body && { body: options.body }),
    }
    const response = await fetchHead(this.apiBaseUrl + path, init, options).catch((error: unknown) => {
      if (!options.signal?.aborted) report(null)
      throw error
    })
    // An answer that may have been meant for the next user already. A write has been made, whoever learns of it.
    if (method === 'GET') this.refuseForOtherUser()
    if (!response.ok) {
      report(response.status)
      const text = await readErrorText(response)
      throw new MobileApiError(translateApiErrorMessage(text), response.status, text)
    }
    let statusCode: number | null = null
    try {
      const answer: unknown = response.status === 204 ? undefined : await response.json()
      statusCode = response.status
      const value = take(answer)
      report(statusCode, false)
      return value
    } catch (error) {
      report(statusCode)
      throw error
    }
  }

  protected send<Answer = unknown>(
    method: 'POST' | 'PUT' | 'PATCH' | 'DELETE',
    path: string,
    body?: object,
    options?: RequestOptions,
  ): Promise<Answer> {
    return this.request(path, { ...options, method, ...(body && { body: JSON.stringify(body) }) })
  }

  private buildHeaders(options: RequestOptions): Headers {
    const headers = new Headers(options.headers)
    headers.set('X-Kaldrin-Mobile', '1')
    headers.set('X-Kaldrin-Readiness-Policy', 'single-scale-v2')
    if (this.sessionToken && !headers.has('Authorization')) {
      headers.set('Authorization', `Bearer ${this.sessionToken}`)
    }
    if (options.idempotencyKey) {
      headers.set('Idempotency-Key', options.idempotencyKey)
      headers.set('X-Idempotency-Key', options.idempotencyKey)
    }
    if (options.body && !headers.has('Content-Type')) headers.set('Content-Type', 'application/json')
    return headers
  }

  private refuseForOtherUser(): void {
    const isSignedIn = this.sender?.isSignedIn() ?? true
    if (!isSignedIn) throw new MobileApiError('На этом устройстве вошёл другой пользователь.', null)
  }

  private reportOutcome(outcome: RequestOutcome): void {
    try {
      this.onOutcome?.(outcome)
    } catch {
      // A listener's fault is not the request's.
    }
  }
}

/** The server refuses the request when another athlete has signed in on this phone meanwhile. */
export function expectAthlete(athleteId: string | null): Record<string, string> {
  return athleteId ? { 'X-Expected-Athlete-Id': athleteId } : {}
}

/** The time-out and the caller's cancellation end with the response head: a body may take its time. */
async function fetchHead(
  url: string,
  init: RequestInit,
  { signal, timeoutMs = DEFAULT_REQUEST_TIMEOUT_MS }: RequestOptions,
): Promise<Response> {
  const cancellation = new AbortController()
  const cancel = () => cancellation.abort(signal?.reason)
  let isTimedOut = false
  const timer = setTimeout(() => {
    isTimedOut = true
    cancellation.abort()
  }, timeoutMs)
  if (signal?.aborted) cancel()
  else signal?.addEventListener('abort', cancel, { once: true })

  try {
    return await fetch(url, { ...init, signal: cancellation.signal })
  } catch (error) {
    if (isTimedOut) {
      throw new MobileApiError(TIME_OUT_MESSAGE, null)
    }
    // Older web views report a cancellation in words of their own.
    const failure: unknown = signal?.aborted ? signal.reason : error
    const message = failure instanceof Error ? failure.message : ''
    throw new MobileApiError(message || 'Нет соединения с сервером', null)
  } finally {
    clearTimeout(timer)
    signal?.removeEventListener('abort', cancel)
  }
}

/** The server's own message where it sends one, else whatever it did send. */
async function readErrorText(response: Response): Promise<string> {
  const text = (await response.text()).trim()
  return readMessageField(text) || text || `Ошибка API ${response.status}`
}

function readMessageField(text: string): string {
  try {
    const body: unknown = JSON.parse(text)
    return isRecord(body) && typeof body['message'] === 'string' ? body['message'].trim() : ''
  } catch {
    return ''
  }
}
