import { isAdaptationOfDay, isListed, isNamed, readRequest, type SeenRequest } from '../listed-requests'

type Answering = (answer: () => Promise<Response>, request: SeenRequest) => Promise<Response>

export interface HeldAnswer {
  /** Lets the answer go; the page sees it after the next `settled`. */
  release(): void
}

/**
 * The line between the page and the server: it can lose, refuse or hold back a single answer.
 * A request is named by its method and path, with `*` for any one part: `GET /athletes/*`.
 */
export class ServerLine {
  readonly requests: SeenRequest[] = []
  /** What the page has asked beyond that which every server answers. */
  readonly unlisted: SeenRequest[] = []
  /** What becomes of the one question beyond that has its reason, as `isAdaptationOfDay` says. */
  adaptationOfDay: 'is not asked' | 'is refused' | 'is told' = 'is not asked'
  isConnected = true
  /** What the server has asked the page to send along. */
  cookie = ''
  /** The page waits for these answers; held ones are not among them. */
  readonly underWay = new Set<SeenRequest>()
  readonly #exceptions: { name: string; treat: Answering }[] = []

  constructor(private readonly server: (request: Request) => Response | Promise<Response>) {}

  /** The server does its work at once, or refuses to; the page learns of it when the answer is released. */
  hold(name: string, refusal?: number): HeldAnswer {
    let release = () => {}
    const released = new Promise<void>(resolve => {
      release = resolve
    })
    this.#exceptNext(name, async (answer, request) => {
      const response = refusal ? new Response(null, { status: refusal }) : await answer()
      this.underWay.delete(request)
      await released
      return response
    })
    return { release }
  }

  /** The request never reaches the server's rules. */
  refuse(name: string, status: number, message = ''): void {
    this.answer(name, message ? { message } : null, status)
  }

  /** Answers in the server's place, also for a service that the application asks elsewhere. */
  answer(name: string, body: unknown, status = 200): void {
    this.#exceptNext(name, async () => new Response(body === null ? null : JSON.stringify(body), { status }))
  }

  /** The server does its work and the connection breaks before the page hears of it. */
  lose(name: string): void {
    this.#exceptNext(name, async answer => {
      await answer()
      throw new TypeError('Failed to fetch')
    })
  }

  /** The server does its work and begins its response, but the body of the response never ends. */
  stall(name: string): void {
    this.#exceptNext(name, async answer => {
      await answer()
      return new Response(new ReadableStream())
    })
  }

  /** Every request of this name so far. */
  seen(name: string): SeenRequest[] {
    return this.requests.filter(request => isNamed(request.name, name))
  }

  /** What the page calls as `fetch`. */
  readonly fetch = async (input: RequestInfo | URL, init?: RequestInit): Promise<Response> => {
    const request = new Request(input, init)
    request.signal.throwIfAborted()
    if (!this.isConnected) throw new TypeError('Failed to fetch')

    const seen = await readRequest(request)
    this.requests.push(seen)
    if (!this.#isAnswered(seen)) return new Response(null, { status: 400 })
    const index = this.#exceptions.findIndex(exception => isNamed(seen.name, exception.name))
    const [exception] = index < 0 ? [] : this.#exceptions.splice(index, 1)

    const answer = () => this.#ask(request, init)
    this.underWay.add(seen)
    try {
      const response = exception ? exception.treat(answer, seen) : answer()
      return await Promise.race([response, failWhenAborted(request.signal)])
    } finally {
      this.underWay.delete(seen)
    }
  }

  #isAnswered(request: SeenRequest): boolean {
    const isElsewhere = !request.name.includes(' /')
    if (isElsewhere || isListed(request)) return true
    if (isAdaptationOfDay(request) && this.adaptationOfDay !== 'is not asked') {
      return this.adaptationOfDay === 'is told'
    }
    this.unlisted.push(request)
    return false
  }

  #exceptNext(name: string, treat: Answering): void {
    this.#exceptions.push({ name, treat })
  }

  async #ask(request: Request, init?: RequestInit): Promise<Response> {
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
