/** A read that a plugin does not answer in this time has failed. */
export const PLUGIN_READ_TIMEOUT_MS = 20_000
/** Whoever is asked for a permission reads and decides. */
export const PLUGIN_AUTH_TIMEOUT_MS = 45_000

const TICK_MS = 1000

/** A plugin did not answer. Whatever its text names, it proves no refusal: the next attempt may succeed. */
export class PluginTimeout extends Error {}

/**
 * The answer of a native call, or a `PluginTimeout` with this message. The call cannot be ended, so what it
 * answers or throws later is dropped. Only seconds with the page in sight count: the phone lays its own
 * screens over it, and who reads one of them for a minute has not granted in vain.
 */
export function answerInTime(call: () => unknown, timeoutMs: number, message: string): Promise<unknown> {
  return new Promise((resolve, reject) => {
    let leftMs = timeoutMs
    const clock = setInterval(() => {
      if (document.hidden) return
      leftMs -= TICK_MS
      if (leftMs > 0) return
      clearInterval(clock)
      reject(new PluginTimeout(message))
    }, TICK_MS)
    // A plugin may also throw at once, or answer without a promise.
    Promise.resolve()
      .then(call)
      .then(resolve, reject)
      .finally(() => clearInterval(clock))
  })
}
