/** Tracks when data arrives for the requests of one connection, and cancels these requests. */
export class Downloads {
  /** Before the first data: the time at which the connection began. */
  private lastDataAt = Date.now()
  /** Also those of ended requests. There are few, because each operation has its own connection. */
  private readonly abortControllers: AbortController[] = []
  private readonly cancellation = new AbortController()
  readonly signal = this.cancellation.signal

  /** Sends a request and waits for the headers of its response. */
  async fetch(url: string, init: RequestInit, abortController: AbortController): Promise<Response> {
    this.abortControllers.push(abortController)
    const response = await fetch(url, { ...init, signal: abortController.signal })
    this.lastDataAt = Date.now()
    return response
  }

  /** Reads the body of a response piece by piece, to notice when its data arrives. */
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

  /**
   * True if data has arrived in the last `limitMs`, or if the connection began less than `limitMs` ago. False if
   * the user has set the clock back since then.
   */
  hasDataWithin(limitMs: number): boolean {
    const dataAge = Date.now() - this.lastDataAt
    return dataAge >= 0 && dataAge < limitMs
  }

  /** Calls `onStall` when no data has arrived for `limitMs`. Returns a function that stops the timer. */
  startTimer(limitMs: number, onStall: () => void): () => void {
    const check = () => {
      // Waits again if the newest data is clearly younger than `limitMs`.
      if (this.hasDataWithin(limitMs * 0.95)) {
        timer = setTimeout(check, limitMs - (Date.now() - this.lastDataAt))
      } else onStall()
    }
    let timer = setTimeout(check, limitMs)
    return () => clearTimeout(timer)
  }

  /** Cancels all requests, also those whose body is still arriving. */
  cancel(reason: Error): void {
    this.cancellation.abort(reason)
    for (const abortController of this.abortControllers) abortController.abort(reason)
  }
}
