import { isListed, readRequest } from '../listed-requests'
import type { ConnectionState } from './schedule'

/** A request on its way to the server, or a response on its way to the phone. */
interface Transfer {
  to: 'server' | 'phone'
  at: number
  /** True for a request that reaches the server even if the phone was restarted after it was sent. */
  isLate?: boolean
  deliver: () => void | Promise<void>
}

const SECOND = 1000
const LATE_REQUEST_DELAY_SECONDS = 300

/**
 * The connection between the phone and the test server. Each request and each response takes at least a
 * second of the simulated time. `state` determines which faults occur.
 */
export class FaultyConnection {
  state: ConnectionState = 'works'
  /** False if a request that got no response never reaches the server later. */
  canDeliverLate = true
  /** The idempotency keys of writes for which the server always responds with an error. */
  readonly failingWriteKeys = new Set<string | null>()
  readonly #refusedKeys = new Set<string | null>()
  #transfers: Transfer[] = []

  constructor(private readonly server: (request: Request) => Response | Promise<Response>) {}

  /** Replaces `fetch` for the app. */
  readonly fetch = (address: string, init: RequestInit): Promise<Response> =>
    new Promise((resolve, reject) => {
      const { state } = this
      const failRequest = () => reject(new TypeError('Failed to fetch'))
      init.signal?.addEventListener('abort', failRequest, { once: true })

      const key = getIdempotencyKey(init)
      const isAccepted = !this.failingWriteKeys.has(key)
      const status = isAccepted ? /^answers (\d+)$/.exec(state)?.[1] : 500
      if (state === 'is cut') failRequest()
      else if (state === 'loses requests') this.#schedule('phone', 1, failRequest)
      else if (status) {
        if (status === '409') this.#refusedKeys.add(key)
        this.#schedule('phone', 1, () => resolve(createErrorResponse(Number(status))))
      } else {
        if (state === 'delivers late' || state === 'delivers twice') this.#scheduleLate(address, init)
        if (state === 'delivers late') return this.#schedule('phone', 1, failRequest)
        this.#schedule('server', state === 'is slow' ? 4 : 1, async () => {
          const request = new Request(address, { ...init, signal: null })
          if (!isListed(await readRequest(request)))
            throw new Error(`Not every server answers ${request.url}`)
          const response = await this.server(request)
          const body = state === 'stalls in the answer' ? new ReadableStream() : await response.text()
          const answer = new Response(body, { status: response.status })
          this.#schedule('phone', 1, () => (state === 'loses answers' ? failRequest() : resolve(answer)))
        })
      }
    })

  /**
   * Sends a request from another device, whose connection has no faults. Returns the parsed response, or
   * throws if the server responds with an error.
   */
  async fetchFromOtherDevice(request: Request): Promise<unknown> {
    const response = await this.server(request)
    if (!response.ok) throw new Error(`${request.url} answers ${response.status}: ${await response.text()}`)
    return response.json()
  }

  /** True if no request or response is on its way. */
  get isIdle(): boolean {
    return this.#transfers.length === 0
  }

  /** Delivers the requests and responses that are due at the current simulated time, in this order. */
  async deliver(): Promise<void> {
    for (;;) {
      const [next] = this.#transfers.filter(({ at }) => at <= Date.now()).sort((a, b) => a.at - b.at)
      if (!next) return
      this.#transfers = this.#transfers.filter(transfer => transfer !== next)
      await next.deliver()
    }
  }

  /**
   * Ends the connection because the phone is switched off. Requests that were already sent still reach the
   * server, but their responses are lost.
   */
  async endConnection(): Promise<void> {
    const late = this.#transfers.filter(({ isLate }) => isLate)
    const sent = this.#transfers.filter(({ isLate, to }) => to === 'server' && !isLate)
    for (const request of sent) await request.deliver()
    this.#transfers = late
  }

  /** Delivers a request to the server when the app no longer waits for the response. */
  #scheduleLate(address: string, init: RequestInit): void {
    // Only readiness entries and reports replace a record.
    if (!this.canDeliverLate || !/\/(readiness|execution)$/.test(address)) return
    const deliver = async () => {
      // Skips a request with a refused key, because the server would refuse it as well.
      if (this.#refusedKeys.has(getIdempotencyKey(init))) return
      await this.server(new Request(address, { ...init, signal: null }))
    }
    this.#transfers.push({
      to: 'server',
      at: Date.now() + LATE_REQUEST_DELAY_SECONDS * SECOND,
      deliver,
      isLate: true,
    })
  }

  #schedule(to: Transfer['to'], seconds: number, deliver: Transfer['deliver']): void {
    this.#transfers.push({ to, at: Date.now() + seconds * SECOND, deliver })
  }
}

function getIdempotencyKey({ headers }: RequestInit): string | null {
  return new Headers(headers).get('Idempotency-Key')
}

function createErrorResponse(status: number): Response {
  return new Response(JSON.stringify({ message: 'Отказ' }), { status })
}
