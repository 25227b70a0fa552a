type Member = (...options: unknown[]) => unknown

/** Between one page and the native plugins, as a shell has it: only text passes. */
export class Bridge {
  #isOpen = true

  constructor(private readonly platform: 'android' | 'ios') {}

  /** The page has gone: nothing that is still on its way reaches it. */
  close(): void {
    this.#isOpen = false
  }

  /** The plugin as the page sees it. */
  publish(plugin: object): object {
    const look = (name: string | symbol) => {
      const member: unknown = Reflect.get(plugin, name)
      if (typeof member !== 'function') return undefined
      return name === 'addListener' ? this.#listen(member.bind(plugin)) : this.#ask(member.bind(plugin))
    }
    return new Proxy({}, { get: (_, name) => look(name) })
  }

  /** Subscribes at once, without a promise. */
  #listen(addListener: Member): Member {
    return (name, listener) => addListener(name, (event: unknown) => (listener as Member)(this.#pass(event)))
  }

  /** Of a refusal only the text arrives, which may be empty. */
  #ask(call: Member): Member {
    return (options = {}) =>
      new Promise((resolve, reject) => {
        const asked: unknown = JSON.parse(JSON.stringify(options))
        Promise.resolve(asked)
          .then(call)
          .then(
            answer => this.#isOpen && resolve(this.#pass(answer)),
            refusal => this.#isOpen && reject(new Error(refusal.message)),
          )
      })
  }

  /** Android leaves out a field without a value. An iPhone sends nothing at all when one figure is none. */
  #pass(answer: unknown): unknown {
    if (answer === undefined) return undefined
    const isAndroid = this.platform === 'android'
    let isWhole = true
    const text = JSON.stringify(answer, function (this: unknown, _, value: unknown) {
      const isNoFigure = typeof value === 'number' && !Number.isFinite(value)
      if (isNoFigure) isWhole = false
      return isAndroid && (value === null || isNoFigure) && !Array.isArray(this) ? undefined : value
    })
    return isWhole || isAndroid ? JSON.parse(text) : {}
  }
}
