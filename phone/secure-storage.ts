/** Where the simulated phone keeps its secrets; a page's `Storage` is one. */
export type PhoneMemory = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>

const PREFIX = 'simulated-phone.secure-storage.'

export class SecureStorage {
  constructor(private readonly memory: PhoneMemory) {}

  async get({ key }: { key: string }): Promise<{ value: string | null }> {
    return { value: this.memory.getItem(PREFIX + key) }
  }

  async set({ key, value }: { key: string; value: string }): Promise<void> {
    this.memory.setItem(PREFIX + key, value)
  }

  async remove({ key }: { key: string }): Promise<void> {
    this.memory.removeItem(PREFIX + key)
  }
}
