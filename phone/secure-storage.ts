/** The storage of the simulated phone, for example `localStorage`. */
export type PhoneMemory = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>

/**
 * Keeps the app's keys apart from the phone's own entries, such as permissions, in the same
 * memory.
 */
const KEY_PREFIX = 'simulated-phone.secure-storage.'

export class SecureStorage {
  constructor(private readonly memory: PhoneMemory) {}

  async get({ key }: { key: string }): Promise<{ value: string | null }> {
    // A key that was never set gives a null value instead of a rejected promise.
    return { value: this.memory.getItem(KEY_PREFIX + key) }
  }

  async set({ key, value }: { key: string; value: string }): Promise<void> {
    this.memory.setItem(KEY_PREFIX + key, value)
  }

  async remove({ key }: { key: string }): Promise<void> {
    this.memory.removeItem(KEY_PREFIX + key)
  }
}
