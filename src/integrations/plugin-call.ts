/** The time limit for calls that only read data. */
export const PLUGIN_READ_TIMEOUT_MS = 20_000
/** The time limit for permission requests, which the user has to read and answer. */
export const PLUGIN_AUTH_TIMEOUT_MS = 45_000

const TICK_MS = 1000

/**
 * Thrown if a plugin does not respond in time. This does not mean that a permission is missing, even if the
 * text mentions permissions.
 */
export class PluginTimeout extends Error {}

/**
 * Calls a native plugin and returns its response. Throws a `PluginTimeout` with this message if there is none
 * in time, and ignores a later response. The time during which the app is hidden does not count, because the
 * phone may be showing a permission screen.
 */
export function callWithTimeout(call: () => unknown, timeoutMs: number, message: string): Promise<unknown> {
  return new Promise((resolve, reject) => {
    let leftMs = timeoutMs
    const clock = setInterval(() => {
      if (document.hidden) return
      leftMs -= TICK_MS
      if (leftMs > 0) return
      clearInterval(clock)
      reject(new PluginTimeout(message))
    }, TICK_MS)
    // Calls the plugin inside a promise, because it can also throw or return synchronously.
    Promise.resolve()
      .then(call)
      .then(resolve, reject)
      .finally(() => clearInterval(clock))
  })
}
