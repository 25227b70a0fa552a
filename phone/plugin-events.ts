type Listener = (event: never) => void

/** Base class of the simulated plugins that send events to the app. */
export class PluginEvents {
  readonly #listeners = new Map<string, Set<Listener>>()
  /**
   * Events without a listener, by name. They are delivered to the next listener, because the app may have
   * been closed or loading.
   */
  readonly #undelivered = new Map<string, unknown[]>()

  addListener(name: string, listener: Listener): { remove(): Promise<void> } {
    const listeners = this.#listeners.get(name) ?? new Set()
    this.#listeners.set(name, listeners.add(listener))
    const unheard = this.#undelivered.get(name) ?? []
    this.#undelivered.delete(name)
    for (const event of unheard) this.emit(name, event)
    return {
      remove: async () => {
        listeners.delete(listener)
      },
    }
  }

  /** Removes all listeners. Call this when the app is closed or loaded again. */
  forgetListeners(): void {
    this.#listeners.clear()
  }

  /** Delivers the event later, after the call that caused it has returned. */
  protected emit(name: string, event: unknown): void {
    setTimeout(() => {
      const listeners = [...(this.#listeners.get(name) ?? [])]
      for (const listener of listeners) listener(event as never)
      if (listeners.length === 0) this.#undelivered.set(name, [...(this.#undelivered.get(name) ?? []), event])
    })
  }
}
