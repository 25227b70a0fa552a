/** A web view's storage that can be full. It outlives the page, so that the application finds its records. */
export class WebStorage implements Storage {
  isFull = false
  readonly #records = new Map<string, string>();
  [name: string]: unknown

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
    if (this.isFull) throw new DOMException('The quota has been exceeded.', 'QuotaExceededError')
    this.#records.set(key, String(value))
  }

  removeItem(key: string): void {
    this.#records.delete(key)
  }

  clear(): void {
    this.#records.clear()
  }
}
