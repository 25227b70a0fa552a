/** A local storage that can be full. Its values stay when the application is closed. */
export class WebStorage implements Storage {
  isFull = false
  /** The maximum size of all values together, in characters. */
  room = Number.POSITIVE_INFINITY
  readonly #records = new Map<string, string>();
  [name: string]: unknown

  /** The size of all values together, in characters. */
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

/** If `hasRoom` is false, a stored value can only be replaced by one that is not longer. */
export class SmallStorage extends WebStorage {
  hasRoom = true

  override setItem(key: string, value: string): void {
    this.isFull = !this.hasRoom && value.length > (this.getItem(key)?.length ?? 0)
    super.setItem(key, value)
  }
}
