const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-8][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i

/** Returns a new random id that starts with the prefix. */
export function createId(prefix: string): string {
  return `${prefix}-${createUuid()}`
}

/** Returns a random UUID of version 4. `crypto.randomUUID` is missing on pages without HTTPS. */
export function createUuid(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  const hex = Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(13, 16)}-a${hex.slice(17, 20)}-${hex.slice(20)}`
}

export function isUuid(value: unknown): value is string {
  return typeof value === 'string' && UUID.test(value)
}
