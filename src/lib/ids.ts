/** A new id that starts with its prefix. A page that is not served securely has no source of UUIDs. */
export function createId(prefix: string): string {
  // Typed as always there, yet missing on such a page.
  const uuid = (globalThis.crypto as Partial<Crypto> | undefined)?.randomUUID?.()
  return `${prefix}-${uuid ?? `${Date.now()}-${Math.random().toString(36).slice(2)}`}`
}
