type Method = (...options: unknown[]) => unknown

/**
 * Connects the app to the simulated plugins like the bridge of a native app: all data is converted to JSON
 * and back.
 */
export class Bridge {
  #isOpen = true

  constructor(private readonly platform: 'android' | 'ios') {}

  /** Called when the app is closed. Pending responses no longer reach it. */
  close(): void {
    this.#isOpen = false
  }

  /** Returns the plugin as the app sees it: only its methods, without fields. */
  publish(plugin: object): object {
    const getMember = (name: string | symbol) => {
      const member: unknown = Reflect.get(plugin, name)
      if (typeof member !== 'function') return undefined
      return name === 'addListener'
        ? this.#wrapAddListener(member.bind(plugin))
        : this.#wrapMethod(member.bind(plugin))
    }
    return new Proxy({}, { get: (_, name) => getMember(name) })
  }

  /** `addListener` returns its result directly, without a promise. */
  #wrapAddListener(addListener: Method): Method {
    return (name, listener) => addListener(name, (event: unknown) => (listener as Method)(this.#copy(event)))
  }

  /** Passes only the message of an error to the app. It can be empty. */
  #wrapMethod(call: Method): Method {
    return (options = {}) =>
      new Promise((resolve, reject) => {
        const copiedOptions: unknown = JSON.parse(JSON.stringify(options))
        Promise.resolve(copiedOptions)
          .then(call)
          .then(
            answer => this.#isOpen && resolve(this.#copy(answer)),
            refusal => this.#isOpen && reject(new Error(refusal.message)),
          )
      })
  }

  /**
   * Converts a response like the bridge of each platform. Android removes fields that are null or NaN. An
   * iPhone returns an empty object if any number is NaN.
   */
  #copy(answer: unknown): unknown {
    if (answer === undefined) return undefined
    const isAndroid = this.platform === 'android'
    let isValid = true
    const text = JSON.stringify(answer, function (this: unknown, _, value: unknown) {
      const isInvalidNumber = typeof value === 'number' && !Number.isFinite(value)
      if (isInvalidNumber) isValid = false
      return isAndroid && (value === null || isInvalidNumber) && !Array.isArray(this) ? undefined : value
    })
    return isValid || isAndroid ? JSON.parse(text) : {}
  }
}
