/*
 * Swaps the globals for those of a fresh happy-dom window and puts the old ones back afterwards,
 * so one test can start the application several times.
 */
import { Window } from 'happy-dom'
import { populateGlobal } from 'vitest/runtime'
import '../preselected-option'

/** A new DOM for one start of the application. Its objects replace the global ones until `close`. */
export class Page {
  readonly #window: Window
  readonly #globals: ReturnType<typeof populateGlobal>

  constructor(address: string, provided: Record<string, unknown>) {
    this.#window = new Window({ url: address })
    this.#globals = populateGlobal(globalThis, this.#window, {
      bindFunctions: true,
      additionalKeys: ['FormData', ...Object.keys(provided)],
    })
    // Assigned last, so that the provided objects win over happy-dom's.
    Object.assign(globalThis, provided)
    document.body.innerHTML = '<div id="app"></div>'
  }

  async close(): Promise<void> {
    await this.#window.happyDOM.abort()
    const page = globalThis as Record<string | symbol, unknown>
    // Deleting comes first, or it would remove the restored originals.
    for (const key of this.#globals.keys) delete page[key]
    for (const [key, original] of this.#globals.originals) page[key] = original
  }
}
