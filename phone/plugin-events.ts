type Listener = (event: never) => void

/** The events of a native plugin, subscribed to the way the shell's bridge offers it. */
export class PluginEvents {
  readonly #listeners = new Map<string, Set<Listener>>()
  /** By name, the events that found no listener: the page was closed or still loading. */
  readonly #unheard = new Map<string, unknown[]>()

  addListener(name: string, listener: Listener): { remove(): Promise<void> } {
    const listeners = this.#listeners.get(name) ?? new Set()
    this.#listeners.set(name, listeners.add(listener))
    const unheard = this.#unheard.get(name) ?? []
    this.#unheard.delete(name)
    for (const event of unheard) this.emit(name, event)
    return {
      remove: async () => {
        listeners.delete(listener)
      },
    }
  }

  /** A page that is closed or loaded anew takes its listeners with it. */
  forgetListeners(): void {
    this.#listeners.clear()
  }

  /** Events arrive after the call that caused them has answered. */
  protected emit(name: string, event: unknown): void {
    setTimeout(() => {
      const listeners = [...(this.#listeners.get(name) ?? [])]
      for (const listener of listeners) listener(event as never)
      if (listeners.length === 0) this.#unheard.set(name, [...(this.#unheard.get(name) ?? []), event])
    })
  }
}
