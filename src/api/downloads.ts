/** Tracks when data arrives for the requests of one connection, and cancels these requests. */
export class Downloads {
  private lastDataAt = 0
  /** Also contains ended requests. There are few, because each operation has its own connection. */
  private readonly requests: AbortController[] = []
  private readonly cancellation = new AbortController()
  readonly signal = this.cancellation.signal

  /** Sends a request and waits for the headers of its response. */
  async fetch(url: string, init: RequestInit, request: AbortController): Promise<Response> {
    this.requests.push(request)
    const response = await fetch(url, { ...init, signal: request.signal })
    this.lastDataAt = Date.now()
    return response
  }

  /** Reads the body piece by piece, to notice when its data arrives. */
  async readText(response: Response): Promise<string> {
    if (!response.body) return response.text()
    const reader = response.body.getReader()
    const decoder = new TextDecoder()
    let text = ''
    for (;;) {
      const { done, value } = await reader.read()
      this.lastDataAt = Date.now()
      if (done) return text + decoder.decode()
      text += decoder.decode(value, { stream: true })
    }
  }

  /** Calls `onStall` when no data has arrived for `limitMs`. Returns a function that stops the timer. */
  startTimer(limitMs: number, onStall: () => void): () => void {
    const check = () => {
      const age = Date.now() - this.lastDataAt
      // The age is negative after the user has set the clock back. Doesn't wait again if the limit is nearly
      // reached, for example if only the first response has arrived, soon after the start.
      const mustWait = age >= 0 && age < limitMs * 0.95
      if (mustWait) timer = setTimeout(check, limitMs - age)
      else onStall()
    }
    let timer = setTimeout(check, limitMs)
    return () => clearTimeout(timer)
  }

  /** Cancels all requests, also those whose body is still arriving. */
  cancel(reason: Error): void {
    this.cancellation.abort(reason)
    for (const request of this.requests) request.abort(reason)
  }
}
