import { isListed, readRequest } from '../listed-requests'
import type { LineState } from './schedule'

/** A request on its way to the server, or an answer on its way back. */
interface Parcel {
  to: 'server' | 'phone'
  at: number
  deliver: () => void | Promise<void>
}

const SECOND = 1000

/** The way between the phone and the server: it takes its time and can break in every direction. */
export class FaultyLine {
  state: LineState = 'works'
  /** The keys of writes that the server always fails at. */
  readonly neverTaken = new Set<string | null>()
  #parcels: Parcel[] = []

  constructor(private readonly server: (request: Request) => Response | Promise<Response>) {}

  /** What the phone calls as `fetch`. */
  readonly fetch = (address: string, init: RequestInit): Promise<Response> =>
    new Promise((resolve, reject) => {
      const { state } = this
      const lose = () => reject(new TypeError('Failed to fetch'))
      init.signal?.addEventListener('abort', lose, { once: true })

      const isTaken = !this.neverTaken.has(new Headers(init.headers).get('Idempotency-Key'))
      const status = isTaken ? /^answers (\d+)$/.exec(state)?.[1] : 500
      if (state === 'is cut') lose()
      else if (state === 'loses requests') this.#post('phone', 1, lose)
      else if (status) this.#post('phone', 1, () => resolve(refusal(Number(status))))
      else {
        this.#post('server', state === 'is slow' ? 4 : 1, async () => {
          const request = new Request(address, { ...init, signal: null })
          if (!isListed(await readRequest(request)))
            throw new Error(`Not every server answers ${request.url}`)
          const response = await this.server(request)
          const body = state === 'stalls in the answer' ? new ReadableStream() : await response.text()
          const answer = new Response(body, { status: response.status })
          this.#post('phone', 1, () => (state === 'loses answers' ? lose() : resolve(answer)))
        })
      }
    })

  /** What a device with a working network is answered. */
  async ask(request: Request): Promise<unknown> {
    const response = await this.server(request)
    if (!response.ok) throw new Error(`${request.url} answers ${response.status}: ${await response.text()}`)
    return response.json()
  }

  /** Nothing is on its way. */
  get isQuiet(): boolean {
    return this.#parcels.length === 0
  }

  /** Brings what is due by now, in the order of its times. */
  async deliver(): Promise<void> {
    for (;;) {
      const [next] = this.#parcels.filter(({ at }) => at <= Date.now()).sort((a, b) => a.at - b.at)
      if (!next) return
      this.#parcels = this.#parcels.filter(parcel => parcel !== next)
      await next.deliver()
    }
  }

  /** The phone is switched off: what it has sent still arrives, and nobody hears the answers. */
  async hangUp(): Promise<void> {
    for (const request of this.#parcels.filter(({ to }) => to === 'server')) await request.deliver()
    this.#parcels = []
  }

  #post(to: Parcel['to'], seconds: number, deliver: Parcel['deliver']): void {
    this.#parcels.push({ to, at: Date.now() + seconds * SECOND, deliver })
  }
}

function refusal(status: number): Response {
  return new Response(JSON.stringify({ message: 'Отказ' }), { status })
}
