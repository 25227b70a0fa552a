import { isRecord } from '../lib/guards'
import { translateApiErrorMessage } from '../lib/server-messages'
import type { RequestOutcome } from '../types/session'
import { Downloads } from './downloads'

export const DEFAULT_REQUEST_TIMEOUT_MS = 30_000
const MAX_DURATION_MS = 120_000
export const TIME_OUT_MESSAGE = 'Сервер не ответил вовремя. Проверьте интернет и повторите действие.'

/** A failed request, with a message that can be shown to the user. */
export class MobileApiError extends Error {
  override readonly name = 'MobileApiError'

  constructor(
    message: string,
    /**
     * Null if there was no response, for example because of a lost connection, a timeout or a cancellation.
     */
    readonly statusCode: number | null,
    /** The original text of the server, before its translation. */
    readonly serverText = message,
  ) {
    super(message)
  }
}

/**
 * True if the server has responded and refused the request. False if the connection or the server has failed.
 */
export function isRefusal(error: unknown): error is MobileApiError {
  return error instanceof MobileApiError && error.statusCode !== null && error.statusCode < 500
}

/** The HTTP statuses with which a server would refuse a repeat of the request as well. */
const FINAL_STATUSES = new Set<number | null>([400, 403, 404, 409, 422])

/** Like `isRefusal`, but false if a repeat of the request could succeed, for example after a new sign-in. */
export function isFinalRefusal(error: unknown): error is MobileApiError {
  return error instanceof MobileApiError && FINAL_STATUSES.has(error.statusCode)
}

/**
 * True if the login session has expired or the user may not see the data. A load of several parts fails as a
 * whole then.
 */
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

/**
 * Prevents requests for a user who is no longer signed in. Without a session token, the browser sends a
 * cookie, which may belong to another user by now.
 */
export interface SessionCheck {
  /**
   * False if the user has signed out, or if another user has signed in since. Requests with a session token
   * are only refused if this has happened in another tab.
   */
  isSignedIn(): boolean
  /**
   * Checks that the session cookie belongs to the user. Returns undefined if this is already known. Otherwise
   * asks the server, and rejects if the cookie belongs to somebody else.
   */
  confirm?(method: string): Promise<void> | undefined
}

/** Sends requests to one server for one login session. */
export class ServerConnection {
  private readonly downloads = new Downloads()

  constructor(
    readonly apiBaseUrl: string,
    readonly sessionToken: string | null,
    private readonly onOutcome?: (outcome: RequestOutcome) => void,
    private readonly sessionCheck?: SessionCheck,
  ) {}

  /**
   * Sends a request without repeating it. The body is returned unchecked: code that stores it must validate
   * it first.
   */
  request<Result = unknown>(path: string, options?: RequestOptions): Promise<Result> {
    return this.runRequest(path, body => body as Result, false, options)
  }

  /**
   * Like `request`, for data that a screen needs. `parse` must throw if the data is missing in the body: the
   * screen then shows that it could not be loaded.
   */
  requestForScreen<Value>(
    path: string,
    parse: (body: unknown) => Value,
    options?: RequestOptions,
  ): Promise<Value> {
    return this.runRequest(path, parse, true, options)
  }

  /**
   * Waits for the result of many requests on this connection. There is no time limit while data arrives for
   * any of them, because a slow network can need many minutes. If nothing arrives for two minutes, cancels
   * the requests and rejects.
   */
  async waitWhileDataArrives<Result>(result: Promise<Result>): Promise<Result> {
    const { signal } = this.downloads
    const cancelled = new Promise<never>((_, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason), { once: true })
    })
    const stopTimer = this.downloads.startTimer(MAX_DURATION_MS, () => this.cancel(TIME_OUT_MESSAGE))
    try {
      return await Promise.race([result, cancelled])
    } finally {
      stopTimer()
    }
  }

  /**
   * True if data has arrived on this connection in the last three minutes. `waitWhileDataArrives` already
   * rejects after two minutes, but its timer stops while the phone sleeps.
   */
  isReceivingData(): boolean {
    return this.downloads.hasDataWithin(1.5 * MAX_DURATION_MS)
  }

  /**
   * Cancels all requests on this connection and refuses new ones. Their outcomes are not reported, because
   * they say nothing about the server.
   */
  cancel(message = 'The requests were cancelled'): void {
    this.downloads.cancel(new MobileApiError(message, null))
  }

  private async runRequest<Value>(
    path: string,
    parse: (body: unknown) => Value,
    isAwaited: boolean,
    options: RequestOptions = {},
  ): Promise<Value> {
    if (!this.apiBaseUrl) throw new MobileApiError('Укажите адрес API сервера', null)
    this.throwIfUserChanged()
    const method = (options.method ?? 'GET').toUpperCase()
    const confirmation = this.sessionCheck?.confirm?.(method)
    if (confirmation) {
      await confirmation
      this.throwIfUserChanged()
    }
    const { downloads } = this
    downloads.signal.throwIfAborted()
    const report = (statusCode: number | null, isMissed = true) => {
      if (downloads.signal.aborted) return
      this.reportOutcome({ path, method, statusCode, ...(isAwaited && { isMissed }) })
    }

    const init: RequestInit = {
      method,
      headers: this.buildHeaders(options),
      // Sends the cookie, although the app and the server have different origins.
      credentials: 'include',
      // Keeps responses out of the browser cache, where they could be read after a sign-out.
      cache: 'no-store',
      ...(options.body && { body: options.body }),
    }
    const url = this.apiBaseUrl + path
    const response = await fetchWithTimeout(downloads, url, init, options).catch((error: unknown) => {
      if (!options.signal?.aborted) report(null)
      throw error
    })
    // Discards data that may belong to the next user. The result of a write is returned anyway, because the
    // server has already made the change.
    if (method === 'GET') this.throwIfUserChanged()
    if (!response.ok) {
      report(response.status)
      const text = parseErrorText(await downloads.readText(response), response.status)
      throw new MobileApiError(translateApiErrorMessage(text), response.status, text)
    }
    let statusCode: number | null = null
    try {
      const body: unknown =
        response.status === 204 ? undefined : JSON.parse(await downloads.readText(response))
      statusCode = response.status
      const value = parse(body)
      report(statusCode, false)
      return value
    } catch (error) {
      report(statusCode)
      throw error
    }
  }

  /** Like `request`, but rejects if the response isn't complete after two minutes. */
  protected send<Result = unknown>(
    method: 'POST' | 'PUT' | 'PATCH' | 'DELETE',
    path: string,
    body?: object,
    options?: RequestOptions,
  ): Promise<Result> {
    const init = { ...options, method, ...(body && { body: JSON.stringify(body) }) }
    return withTimeout(this.request<Result>(path, init))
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

  private throwIfUserChanged(): void {
    const isSignedIn = this.sessionCheck?.isSignedIn() ?? true
    if (!isSignedIn) throw new MobileApiError('На этом устройстве вошёл другой пользователь.', null)
  }

  private reportOutcome(outcome: RequestOutcome): void {
    try {
      this.onOutcome?.(outcome)
    } catch {
      // An error in the listener must not make the request fail.
    }
  }
}

/**
 * Rejects if the request takes longer than the limit. The request's own timeout is not enough: it ends when the
 * headers of the response arrive, and the body may never follow.
 */
export async function withTimeout<Result>(
  request: Promise<Result>,
  limitMs = MAX_DURATION_MS,
): Promise<Result> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_, reject) => {
    const error = new MobileApiError(TIME_OUT_MESSAGE, null)
    timer = setTimeout(reject, limitMs, error)
  })
  try {
    return await Promise.race([request, limit])
  } finally {
    clearTimeout(timer)
  }
}

/**
 * Returns a header with which the server refuses the request if another athlete has signed in on this phone.
 */
export function createExpectedAthleteHeader(athleteId: string | null): Record<string, string> {
  return athleteId ? { 'X-Expected-Athlete-Id': athleteId } : {}
}

/**
 * Waits only for the headers of the response. After that, neither the timeout nor the caller's signal has an
 * effect, so a large body can take longer. The timeout begins again when data arrives for another request of
 * the connection, because a browser sends only some requests at a time and the others wait.
 */
async function fetchWithTimeout(
  downloads: Downloads,
  url: string,
  init: RequestInit,
  { signal, timeoutMs = DEFAULT_REQUEST_TIMEOUT_MS }: RequestOptions,
): Promise<Response> {
  const cancellation = new AbortController()
  const cancel = () => cancellation.abort(signal?.reason)
  let isTimedOut = false
  const stopTimer = downloads.startTimer(timeoutMs, () => {
    isTimedOut = true
    cancellation.abort()
  })
  if (signal?.aborted) cancel()
  else signal?.addEventListener('abort', cancel, { once: true })

  try {
    return await downloads.fetch(url, init, cancellation)
  } catch (error) {
    if (isTimedOut) {
      throw new MobileApiError(TIME_OUT_MESSAGE, null)
    }
    // Prefers the caller's reason for a cancellation, because older web views replace it by a text of their
    // own.
    const failure: unknown = signal?.aborted ? signal.reason : error
    const message = failure instanceof Error ? failure.message : ''
    throw new MobileApiError(message || 'Нет соединения с сервером', null)
  } finally {
    stopTimer()
    signal?.removeEventListener('abort', cancel)
  }
}

/** Returns the `message` field of the body if there is one, and otherwise the whole text. */
function parseErrorText(body: string, status: number): string {
  const text = body.trim()
  return readMessageField(text) || text || `Ошибка API ${status}`
}

function readMessageField(text: string): string {
  try {
    const body: unknown = JSON.parse(text)
    return isRecord(body) && typeof body['message'] === 'string' ? body['message'].trim() : ''
  } catch {
    return ''
  }
}
