/** A web view's storage that can be full. It outlives the page, so that the application finds its records. */
export class WebStorage implements Storage {
  isFull = false
  /** For so many characters in all. */
  room = Number.POSITIVE_INFINITY
  readonly #records = new Map<string, string>();
  [name: string]: unknown

  /** In characters. */
  get size(): number {
    return [...this.#records.values()].reduce((sum, text) => sum + text.length, 0)
  }

  get length(): number {
    return this.#records.size
  }

  key(index: number): string | null {
    return [...this.#records.keys()][index] ?? null
  }

  getItem(key: string): string | null {
    return this.#records.get(key) ?? null
  }

  setItem(key: string, value: string): void {
    const others = [...this.#records].filter(([other]) => other !== key)
    const size = others.reduce((sum, [, text]) => sum + text.length, value.length)
    if (this.isFull || size > this.room)
      throw new DOMException('The quota has been exceeded.', 'QuotaExceededError')
    this.#records.set(key, String(value))
  }

  removeItem(key: string): void {
    this.#records.delete(key)
  }

  clear(): void {
    this.#records.clear()
  }
}

/** A full storage takes nothing that is larger than what it holds. */
export class SmallStorage extends WebStorage {
  hasRoom = true

  override setItem(key: string, value: string): void {
    this.isFull = !this.hasRoom && value.length > (this.getItem(key)?.length ?? 0)
    super.setItem(key, value)
  }
}
