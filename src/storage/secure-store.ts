import { callWithTimeout, PLUGIN_READ_TIMEOUT_MS, PluginTimeout } from '../integrations/plugin-call'
import { shellPlatform, shellPlugin } from '../integrations/shell'
import { isRecord } from '../lib/guards'

export type ProtectedSlot = 'session-token' | 'direct-watch-auth-key'

interface SecureStorePlugin {
  get(options: { key: string }): Promise<unknown>
  set(options: { key: string; value: string }): Promise<unknown>
  remove(options: { key: string }): Promise<unknown>
}

/** Replaces protected storage in a browser. The values are lost when the page is closed. */
const memorySlots = new Map<ProtectedSlot, string>()

/**
 * Loads a secret from protected storage. Returns null if there is none, and undefined if the phone can't
 * decrypt it, for example after a move to a new phone. Throws if the phone doesn't respond.
 */
export async function readProtectedValue(slot: ProtectedSlot): Promise<string | null | undefined> {
  const store = findSecureStore()
  if (!store) return memorySlots.get(slot) ?? null
  try {
    const response = await callPlugin(() => store.get({ key: slot }))
    const value = isRecord(response) ? response['value'] : null
    return typeof value === 'string' && value ? value : null
  } catch (error) {
    if (error instanceof PluginTimeout) throw error
    return undefined
  }
}

/** Stores a secret in protected storage. Deletes the stored one if `value` is empty or null. */
export async function writeProtectedValue(slot: ProtectedSlot, value: string | null): Promise<void> {
  const store = findSecureStore()
  if (store) await callPlugin(() => (value ? store.set({ key: slot, value }) : store.remove({ key: slot })))
  else if (value) memorySlots.set(slot, value)
  else memorySlots.delete(slot)
}

function callPlugin(call: () => Promise<unknown>): Promise<unknown> {
  return callWithTimeout(call, PLUGIN_READ_TIMEOUT_MS, 'Защищённое хранилище телефона не ответило.')
}

function findSecureStore(): SecureStorePlugin | null {
  if (shellPlatform() === 'web') return null
  const store = shellPlugin<SecureStorePlugin>('SecureStorage')
  if (!store) throw new Error('Защищённое хранилище недоступно в этой сборке приложения.')
  return store
}
