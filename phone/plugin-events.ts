type Listener = (event: never) => void

/** The events of a native plugin, subscribed to the way the shell's bridge offers it. */
export class PluginEvents {
  readonly #listeners = new Map<string, Set<Listener>>()

  async addListener(name: string, listener: Listener): Promise<{ remove(): Promise<void> }> {
    const listeners = this.#listeners.get(name) ?? new Set()
    this.#listeners.set(name, listeners.add(listener))
    return {
      remove: async () => {
        listeners.delete(listener)
      },
    }
  }

  /** Events arrive after the call that caused them has answered. */
  protected emit(name: string, event: unknown): void {
    setTimeout(() => {
      for (const listener of [...(this.#listeners.get(name) ?? [])]) listener(event as never)
    })
  }
}
