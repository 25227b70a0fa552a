import { isAdaptationOfDay, isListed, isNamed, readRequest, type SeenRequest } from '../listed-requests'

type Treatment = (
  answer: () => Promise<Response>,
  request: SeenRequest,
  signal: AbortSignal,
) => Promise<Response>

export interface HeldAnswer {
  /** Lets the response arrive. Wait for `settled` before you check what the application does with it. */
  release(): void
}

/**
 * The connection between the application and the server. `hold`, `refuse`, `answer`, `lose`, `delay` and `stall`
 * each affect the next request that matches `name`: method and path, with `*` for any path segment, for example
 * `GET /athletes/*`.
 */
export class ServerLine {
  readonly requests: SeenRequest[] = []
  /**
   * Requests that are missing in `tests/listed-requests.ts`. They get status 400, and `startApp` fails the
   * test.
   */
  readonly unlisted: SeenRequest[] = []
  /**
   * What happens to a request for the adapted plan of a certain date. 'is not asked': it counts as unlisted.
   */
  adaptationOfDay: 'is not asked' | 'is refused' | 'is told' = 'is not asked'
  isConnected = true
  /** Requests that the application has cancelled while the body of their response was arriving. */
  readonly cancelledDownloads: SeenRequest[] = []
  /** The session cookie. */
  cookie = ''
  /** Requests whose response has not arrived yet, except those that the test holds back. */
  readonly underWay = new Set<SeenRequest>()
  readonly #treatments: { name: string; treat: Treatment }[] = []

  constructor(private readonly server: (request: Request) => Response | Promise<Response>) {}

  /**
   * The server processes the request at once, but the response arrives only after `release`. With `refusal`,
   * the server doesn't get the request, and the response has this error status.
   */
  hold(name: string, refusal?: number): HeldAnswer {
    let release = () => {}
    const released = new Promise<void>(resolve => {
      release = resolve
    })
    this.#treatNext(name, async (answer, request) => {
      const response = refusal ? new Response(null, { status: refusal }) : await answer()
      this.underWay.delete(request)
      await released
      return response
    })
    return { release }
  }

  /** The request gets an error status. It doesn't reach the server. */
  refuse(name: string, status: number, message = ''): void {
    this.answer(name, message ? { message } : null, status)
  }

  /**
   * The request gets this response. It doesn't reach the server. Also works for another service, by its full
   * URL.
   */
  answer(name: string, body: unknown, status = 200): void {
    this.#treatNext(name, async () => new Response(body === null ? null : JSON.stringify(body), { status }))
  }

  /** The server processes the request, but the connection breaks before the response arrives. */
  lose(name: string): void {
    this.#treatNext(name, async answer => {
      await answer()
      throw new TypeError('Failed to fetch')
    })
  }

  /**
   * The phone loses the network before the server gets the request. The request arrives only with `deliver`. Set
   * `isConnected` to end the outage.
   */
  delay(name: string): { deliver(): Promise<unknown> } {
    let deliver = async (): Promise<unknown> => undefined
    this.#treatNext(name, async answer => {
      deliver = answer
      this.isConnected = false
      throw new TypeError('Failed to fetch')
    })
    return { deliver: () => deliver() }
  }

  /** The server processes the request and begins its response, but the body of the response never ends. */
  stall(name: string): void {
    this.drip(name, Number.POSITIVE_INFINITY)
  }

  /**
   * The server begins its response at once, but the body arrives in three pieces. `interval` is the time
   * before each piece in milliseconds.
   */
  drip(name: string, interval: number): void {
    this.#treatNext(name, async (answer, request, signal) => {
      const body = new Uint8Array(await (await answer()).arrayBuffer())
      return new Response(this.#createSlowBody(body, interval, request, signal))
    })
  }

  /** Returns all matching requests so far. */
  seen(name: string): SeenRequest[] {
    return this.requests.filter(request => isNamed(request.name, name))
  }

  /** Replaces the `fetch` of the application. */
  readonly fetch = async (input: RequestInfo | URL, init?: RequestInit): Promise<Response> => {
    const request = new Request(input, init)
    request.signal.throwIfAborted()
    if (!this.isConnected) throw new TypeError('Failed to fetch')

    const seen = await readRequest(request)
    this.requests.push(seen)
    if (!this.#isSupported(seen)) return new Response(null, { status: 400 })
    const index = this.#treatments.findIndex(treatment => isNamed(seen.name, treatment.name))
    const [treatment] = index < 0 ? [] : this.#treatments.splice(index, 1)

    const answer = () => this.#forward(request, init)
    this.underWay.add(seen)
    try {
      const response = treatment ? treatment.treat(answer, seen, request.signal) : answer()
      return await Promise.race([response, failWhenAborted(request.signal)])
    } finally {
      this.underWay.delete(seen)
    }
  }

  #createSlowBody(
    body: Uint8Array,
    interval: number,
    request: SeenRequest,
    signal: AbortSignal,
  ): ReadableStream {
    const size = Math.ceil(body.length / 3)
    let position = 0
    return new ReadableStream({
      start: controller => {
        const cancel = () => {
          this.cancelledDownloads.push(request)
          controller.error(signal.reason)
        }
        const sendPiece = () => {
          controller.enqueue(body.subarray(position, position + size))
          position += size
          if (position < body.length) {
            setTimeout(sendPiece, interval)
            return
          }
          controller.close()
          signal.removeEventListener('abort', cancel)
        }
        signal.addEventListener('abort', cancel)
        if (Number.isFinite(interval)) setTimeout(sendPiece, interval)
      },
    })
  }

  #isSupported(request: SeenRequest): boolean {
    const isOtherService = !request.name.includes(' /')
    if (isOtherService || isListed(request)) return true
    if (isAdaptationOfDay(request) && this.adaptationOfDay !== 'is not asked') {
      return this.adaptationOfDay === 'is told'
    }
    this.unlisted.push(request)
    return false
  }

  #treatNext(name: string, treat: Treatment): void {
    this.#treatments.push({ name, treat })
  }

  async #forward(request: Request, init?: RequestInit): Promise<Response> {
    if (new URL(request.url).origin !== location.origin) throw new TypeError('Failed to fetch')
    const headers = new Headers(init?.headers)
    headers.set('Origin', location.origin)
    if (this.cookie) headers.set('Cookie', this.cookie)
    const response = await this.server(new Request(request.url, { ...init, headers, signal: null }))
    const [cookie] = response.headers.getSetCookie()
    if (cookie) this.cookie = cookie.split(';')[0] ?? ''
    return response
  }
}

function failWhenAborted(signal: AbortSignal): Promise<never> {
  return new Promise((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true })
  })
}
