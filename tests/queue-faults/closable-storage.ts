import { SmallStorage } from '../app/web-storage'
import type { StorageState } from './schedule'

/**
 * The local storage of a page that the phone may close in the middle of an operation. After `changesLeft`
 * more changes the page counts as closed, and nothing more is stored.
 */
export class ClosableStorage extends SmallStorage {
  changesLeft = Number.POSITIVE_INFINITY
  /**
   * True if a change was refused while the storage accepted no changes at all. A full storage doesn't set
   * this flag, because it still accepts smaller records.
   */
  hasRefusedChange = false
  #refusesAll = false

  get isClosed(): boolean {
    return this.changesLeft <= 0
  }

  set state(state: StorageState) {
    this.hasRoom = state === 'has room'
    this.#refusesAll = state === 'takes nothing at all'
  }

  override setItem(key: string, value: string): void {
    if (this.isClosed) return
    this.hasRefusedChange ||= this.#refusesAll
    if (this.#refusesAll) throw new DOMException('The disk is full.', 'QuotaExceededError')
    super.setItem(key, value)
    this.changesLeft -= 1
  }

  override removeItem(key: string): void {
    if (this.isClosed) return
    super.removeItem(key)
    this.changesLeft -= 1
  }
}
