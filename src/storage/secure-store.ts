import { answerInTime, PLUGIN_READ_TIMEOUT_MS, PluginTimeout } from '../integrations/plugin-call'
import { shellPlatform, shellPlugin } from '../integrations/shell'
import { isRecord } from '../lib/guards'

export type ProtectedSlot = 'session-token' | 'direct-watch-auth-key'

interface SecureStorePlugin {
  get(options: { key: string }): Promise<unknown>
  set(options: { key: string; value: string }): Promise<unknown>
  remove(options: { key: string }): Promise<unknown>
}

/** A plain browser has no safe place for a secret: there it lasts as long as the page. */
const pageSlots = new Map<ProtectedSlot, string>()

/** Undefined for a secret that the phone keeps and cannot open any more, as after a move to a new one. */
export async function readProtectedValue(slot: ProtectedSlot): Promise<string | null | undefined> {
  const store = findSecureStore()
  if (!store) return pageSlots.get(slot) ?? null
  try {
    const answer = await ask(() => store.get({ key: slot }))
    const value = isRecord(answer) ? answer['value'] : null
    return typeof value === 'string' && value ? value : null
  } catch (error) {
    if (error instanceof PluginTimeout) throw error
    return undefined
  }
}

/** An empty value removes the slot. */
export async function writeProtectedValue(slot: ProtectedSlot, value: string | null): Promise<void> {
  const store = findSecureStore()
  if (store) await ask(() => (value ? store.set({ key: slot, value }) : store.remove({ key: slot })))
  else if (value) pageSlots.set(slot, value)
  else pageSlots.delete(slot)
}

function ask(call: () => Promise<unknown>): Promise<unknown> {
  return answerInTime(call, PLUGIN_READ_TIMEOUT_MS, 'Защищённое хранилище телефона не ответило.')
}

function findSecureStore(): SecureStorePlugin | null {
  if (shellPlatform() === 'web') return null
  const store = shellPlugin<SecureStorePlugin>('SecureStorage')
  if (!store) throw new Error('Защищённое хранилище недоступно в этой сборке приложения.')
  return store
}
